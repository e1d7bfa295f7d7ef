/*
 * Answers for one account at a time from three sources: the configuration, the provider's mailbox
 * and the remembered state. Heard writes the state that List reads in its "new" mode. From and
 * Signature prefer the configuration and fall back on SenderOf, which remembers its answers under
 * `mutex_`; IsOwn builds on From. Deliver hands the outbox to a background task, so that a mail
 * does not depend on the caller who waits for it.
 */
#include "mail/service.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "base/file.h"
#include "base/guard.h"
#include "base/queue.h"
#include "base/text.h"
#include "mail/html.h"

namespace kesp::mail {
namespace {

using text::EqualIgnoringCase;

constexpr int64_t kSenderDays = 90;  // how old somebody's latest mail may be
constexpr int kMostOlder = 5;        // searches for older mails behind those that nobody wants to hear

// What a list looks for, and how many mails it has.
struct Wanted {
  Query query;
  // Both the number of mails asked of each search and the limit for personal ones.
  size_t most;
};

// With senders, "latest" and "recent" look back 90 days, read mails and those outside the inbox
// included. What is left over ends in the search for unread mails of the inbox, where "unread"
// alone has no limit of age.
Wanted WantedIn(std::string_view mode, const std::vector<std::string>& senders, const Limits& limits) {
  const bool is_latest = mode == "latest";
  if (!senders.empty() && (is_latest || mode == "recent")) {
    return {{.from = senders, .newer_than_days = kSenderDays}, is_latest ? size_t{1} : size_t{5}};
  }
  if (is_latest) return {{.newer_than_days = limits.new_days, .inbox = true}, 1};
  Query query = {.from = senders, .unread = true, .inbox = true};
  if (mode != "unread") query.newer_than_days = limits.new_days;
  return {std::move(query), static_cast<size_t>(limits.overview)};
}

// The configured signature holds a backslash and an n as two characters; each such pair becomes a
// real line break.
std::string WithLineBreaks(std::string_view signature) {
  std::vector<std::string> lines;
  for (const std::string_view line : text::Split(signature, "\\n")) lines.emplace_back(line);
  return text::Join(lines, "\n");
}

}  // namespace

// Members are initialised in the order of their declaration, so `options_` is ready when the state
// and the outbox read it. Both share one state.
Service::Service(Options options)
    : options_(std::move(options)),
      state_(std::make_shared<State>(options_.state_path)),
      outbox_(std::make_shared<Outbox>(options_.provider, state_, options_.now)) {}

Context Service::Patient(const Context& ctx) const { return ctx.Within(Times(options_.config.timeout, 3)); }

Result<Overview> Service::List(const Context& ctx, const std::string& account, std::string_view mode,
                               const std::vector<std::string>& senders) const {
  const Context patient = Patient(ctx);
  Wanted wanted = WantedIn(mode, senders, config().limits);
  Overview overview;
  std::set<std::string> seen;
  // One search and up to five older ones, six in all, under the one `patient` context.
  for (int older = 0; older <= kMostOlder; ++older) {
    const Found found = TRY(provider().Search(patient, account, wanted.query, wanted.most));
    // Later searches are narrowed by `before`, so their estimates would leave out the newer mails.
    if (older == 0) overview.estimate = found.estimate;
    const size_t known = seen.size();
    for (const Message& message : found.messages) {
      // The id is noted before own mails are skipped, so a page full of them still counts as
      // progress below.
      if (!seen.insert(message.id).second || message.own) continue;
      if (mode == "new" && state_->WasHeard(account, message.id)) continue;
      const bool is_apart = message.IsAutomatic() && senders.empty();
      if (is_apart) overview.automatic.push_back(message);
      if (!is_apart && overview.personal.size() < wanted.most) overview.personal.push_back(message);
    }
    // Mails that are gone count as delivered: with 20 wanted, 19 found and 1 gone is still a full
    // page, and older ones may follow. A page without a new id ends the loop, which also keeps
    // `back()` below from meeting an empty list.
    const bool is_all = found.messages.size() + found.gone < wanted.most || seen.size() == known;
    if (is_all || overview.personal.size() == wanted.most) break;
    // The second of the last mail is searched again, as others of that second may not have fitted
    // on the page; `seen` drops the repeated ones.
    wanted.query.before = Time(found.messages.back().date.seconds() + 1);  // mailboxes know whole seconds
  }
  return overview;
}

Result<Found> Service::Search(const Context& ctx, const std::string& account, const Query& query) const {
  return provider().Search(Patient(ctx), account, query, static_cast<size_t>(config().limits.search_results));
}

Result<std::optional<Message>> Service::Get(const Context& ctx, const std::string& account, const std::string& thread,
                                            const std::string& message) const {
  // A thread that cannot be fetched is an error, while a thread without this mail gives an empty
  // optional.
  const std::vector<Message> messages = TRY(provider().Thread(Patient(ctx), account, thread));
  const auto found = std::ranges::find(messages, message, &Message::id);
  return found == messages.end() ? std::nullopt : std::optional(*found);
}

Result<> Service::Heard(const Context& ctx, const std::string& account,
                        const std::vector<std::string>& messages) const {
  if (messages.empty()) return {};
  // A failure to write the state is held back until the mailbox has been told; if that fails as
  // well, its error is the one returned.
  const Result<> kept = state_->SetHeard(account, messages, options_.now());
  if (config().mark_read == "when_spoken") TRY(provider().MarkRead(Patient(ctx), account, messages));
  return kept;
}

// The lock is not held while the mailbox is asked, so a slow answer for one account does not block
// the others. A failure is not stored, and the next call asks again.
Result<Sender> Service::SenderOf(const Context& ctx, const std::string& account) const {
  {
    const std::lock_guard lock(mutex_);
    if (const auto known = senders_.find(account); known != senders_.end()) return known->second;
  }
  const Sender sender = TRY(provider().SenderOf(ctx.Within(config().timeout), account));  // somebody dictates and waits
  const std::lock_guard lock(mutex_);
  senders_[account] = sender;
  return sender;
}

Result<Address> Service::From(const Context& ctx, const std::string& account) const {
  const Account* const known = config().Find(account);
  Address address;
  if (known != nullptr) address = {.name = known->from_name, .email = known->address};
  // Complete in the configuration: the mailbox is not asked at all.
  if (!address.name.empty() && !address.email.empty()) return address;
  const Result<Sender> sender = SenderOf(ctx, account);
  if (sender && address.name.empty()) address.name = sender->name;
  if (sender && address.email.empty()) address.email = sender->email;
  // An address is enough. The name may stay empty, and a mailbox that did not answer is no error
  // then.
  if (!address.email.empty()) return address;
  return sender ? Failed("not_found", "no send-as identity", true) : sender.error();
}

std::string Service::Signature(const Context& ctx, const std::string& account) const {
  const Account* const known = config().Find(account);
  if (known != nullptr && !known->signature.empty()) {
    const std::string_view signature = text::Trim(known->signature);
    // The second trim removes line breaks that were written as \n at either end and have only now
    // become real.
    return EqualIgnoringCase(signature, "none") ? "" : std::string(text::Trim(WithLineBreaks(signature)));
  }
  if (known != nullptr && !known->signature_file.empty()) {
    // An unreadable file means no signature; the mailbox's own is not used in its place.
    const Result<std::string> signature = file::Read(file::ExpandHome(known->signature_file));
    return signature ? std::string(text::Trim(*signature)) : "";
  }
  const Result<Sender> sender = SenderOf(ctx, account);
  return sender ? TextOfHtml(sender->signature_html) : "";
}

bool Service::IsOwn(const Context& ctx, const std::string& account, std::string_view address) const {
  // The addresses of all accounts count, not just this one's, and comparing them first spares a
  // question to the mailbox.
  const bool is_configured = std::ranges::any_of(
      config().accounts, [&](const Account& known) { return EqualIgnoringCase(known.address, address); });
  if (is_configured) return true;
  const Result<Address> from = From(ctx, account);
  return from && EqualIgnoringCase(from->email, address);
}

// The task works on copies: [=] copies what the references `key` and `mail` stand for, and the
// shared pointer keeps the outbox alive. The queue has room for the one outcome, so the task can
// leave it there even if nobody waits any more.
Result<Sent> Service::Deliver(const Context& ctx, const std::string& key, const Outgoing& mail, bool draft) const {
  Queue<Result<Sent>> outcomes(1);
  const Context call = Patient(ctx.Detached(options_.tasks));
  TRY(call.Alive());
  options_.tasks.Go("mail delivery", [=, outbox = outbox_](const Context&) mutable {
    outcomes.TryPush(Do("mail delivery", [&] { return outbox->Deliver(call, key, mail, draft); }));
  });
  // This wait follows the caller's own context. When it is cancelled, the caller gets an error
  // while the task goes on.
  Result<Sent> outcome = TRY(outcomes.Pop(Patient(ctx)));
  return outcome;
}

}  // namespace kesp::mail
