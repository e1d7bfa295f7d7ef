/*
 * Wraps a mailbox so that mails read through it carry a mark on senders who bear a name from the
 * directory but write from an address that is not listed for it. The names and addresses are
 * copied out of the directory once, when the wrapper is made. Searches and thread reads go to the
 * inner mailbox first, and their messages are marked on the way back. Everything else is handed
 * through unchanged.
 */
#include "mail/strangers.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

// One name with the full address list of its owner. A person with two aliases gives three of
// these.
struct Known {
  std::string name;  // normalized
  std::vector<std::string> addresses;
};

// By all names under which somebody can be spoken of.
std::vector<Known> KnownIn(const people::Directory& people) {
  std::vector<Known> known;
  for (const people::Entity* person : people.Entities()) {
    const std::vector<std::string> addresses = person->MailAddresses();
    if (addresses.empty()) continue;
    known.push_back({people::Normalize(person->name), addresses});
    for (const std::string& alias : person->aliases) known.push_back({people::Normalize(alias), addresses});
  }
  return known;
}

class Marking final : public Provider {
 public:
  Marking(std::shared_ptr<Provider> mailbox, const people::Directory& people)
      : mailbox_(std::move(mailbox)), known_(KnownIn(people)) {}

  Result<Found> Search(const Context& ctx, const std::string& account, const Query& query, size_t limit) override {
    Found found = TRY(mailbox_->Search(ctx, account, query, limit));
    Mark(found.messages);
    return found;
  }

  Result<std::vector<Message>> SearchAll(const Context& ctx, const std::string& account,
                                         const std::vector<Query>& queries, size_t limit) override {
    std::vector<Message> messages = TRY(mailbox_->SearchAll(ctx, account, queries, limit));
    Mark(messages);
    return messages;
  }

  Result<std::vector<Message>> Thread(const Context& ctx, const std::string& account,
                                      const std::string& thread) override {
    std::vector<Message> messages = TRY(mailbox_->Thread(ctx, account, thread));
    Mark(messages);
    return messages;
  }

  Result<std::string> Fetch(const Context& ctx, const std::string& account, const std::string& message,
                            const Attachment& attachment) override {
    return mailbox_->Fetch(ctx, account, message, attachment);
  }
  Result<Sender> SenderOf(const Context& ctx, const std::string& account) override {
    return mailbox_->SenderOf(ctx, account);
  }
  Result<Sent> Send(const Context& ctx, const std::string& account, const std::string& raw,
                    const std::string& thread) override {
    return mailbox_->Send(ctx, account, raw, thread);
  }
  Result<Sent> Draft(const Context& ctx, const std::string& account, const std::string& raw,
                     const std::string& thread) override {
    return mailbox_->Draft(ctx, account, raw, thread);
  }
  Result<> MarkRead(const Context& ctx, const std::string& account, const std::vector<std::string>& messages) override {
    return mailbox_->MarkRead(ctx, account, messages);
  }

 private:
  // Sets the mark anew on the sender and on the reply addresses, as an answer would go to the
  // latter.
  void Mark(std::vector<Message>& messages) const {
    for (Message& message : messages) {
      // The user's own mails keep whatever the inner mailbox set.
      if (message.own) continue;
      message.from.stranger = IsStranger(message.from);
      for (Address& address : message.reply_to) address.stranger = IsStranger(address);
    }
  }

  // "Anna Berg (Büro)" is a name of Anna Berg's, too, and "Anna Kraus" none of somebody who is only called Anna.
  bool IsStranger(const Address& address) const {
    const std::string name = people::Normalize(address.name);
    bool has_name = false;
    for (const Known& known : known_) {
      // A name of several words may stand anywhere in the shown name, but the added spaces let it
      // match whole words only: "Anna Berg" does not fit "Anna Bergmann". A single word has to be
      // the whole shown name.
      const bool is_full = known.name.contains(' ');
      const bool fits = is_full ? Format(" {} ", name).contains(Format(" {} ", known.name)) : name == known.name;
      // An alias of which nothing is left after normalizing would otherwise equal the missing name
      // of a nameless sender.
      if (!fits || known.name.empty()) continue;
      const auto is_theirs = [&](std::string_view own) { return text::EqualIgnoringCase(own, address.email); };
      // One owner of the name with this address is enough, so two people of the same name do not
      // make strangers of each other. That is why a mismatch goes on to the next entry instead of
      // ending the loop.
      if (std::ranges::any_of(known.addresses, is_theirs)) return false;
      has_name = true;
    }
    return has_name;
  }

  const std::shared_ptr<Provider> mailbox_;
  // Holds copies, so later changes to the directory do not show here.
  const std::vector<Known> known_;
};

}  // namespace

std::shared_ptr<Provider> WithStrangersMarked(std::shared_ptr<Provider> mailbox, const people::Directory& people) {
  return std::make_shared<Marking>(std::move(mailbox), people);
}

}  // namespace kesp::mail
