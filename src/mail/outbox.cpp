/*
 * Delivers a mail once per key by writing down its progress before and after the mailbox is
 * called. Deliver holds the key's lock and returns a recorded result if there is one; otherwise it
 * makes a draft or goes through Send. Send first marks the mail as leaving, and if the outcome
 * stays unclear, FindSent looks for the mail among those sent around that time. A mark left by an
 * earlier attempt leads to the same search before anything is sent again.
 */
#include "mail/outbox.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "base/log.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

using namespace std::chrono_literals;

constexpr Duration kClocksDiffer = 1min;  // the mailbox's and ours
constexpr Duration kLongestDelivery = 5min;
constexpr size_t kMostOfThen = 10;        // mails among which a lost one is looked for
constexpr Duration kPauses[] = {0s, 2s};  // before each look: a mailbox may list a mail late

// Whether the mail may have left although it failed.
bool MayHaveLeft(const Error& error) {
  // After these failures the mailbox may have taken the mail and only its answer is missing. Other
  // failures count as a clear no.
  const std::string kind = capability::FailureKind(error);
  return kind == "timeout" || kind == "unavailable" || error.Is<Cancelled>();
}

// A failed write is only logged; the delivery goes on with its own result.
void WarnUnless(const Result<>& written) {
  if (!written) log::Warn("mail: what leaves is not written down", {{"err", written.error()}});
}

// A set in lower case ignores order, duplicates and whether an address stood in To or Cc, as the
// mailbox may list them differently.
std::set<std::string> AddressesOf(const std::vector<Address>& to, const std::vector<Address>& cc) {
  std::set<std::string> addresses;
  for (const std::vector<Address>* const list : {&to, &cc}) {
    for (const Address& address : *list) addresses.insert(text::Lower(address.email));
  }
  return addresses;
}

}  // namespace

Result<Sent> Outbox::Deliver(const Context& ctx, const std::string& key, const Outgoing& mail, bool draft) {
  // The lock comes before the look at the state, so a second caller with the same key waits and
  // then finds the first one's result.
  const KeyedMutex::Hold turn = TRY(delivering_.Lock(ctx, key));
  if (std::optional<Sent> known = state_->Delivered(key)) return *std::move(known);

  Result<Sent> sent =
      draft ? provider_->Draft(ctx, mail.account, Write(mail, now_()), mail.thread) : Send(ctx, key, mail);
  if (!sent) return sent;
  sent->draft = draft;
  WarnUnless(state_->SetDelivered(key, *sent, now_()));
  return sent;
}

Result<Sent> Outbox::Send(const Context& ctx, const std::string& key, const Outgoing& mail) {
  if (const std::optional<Time> earlier = state_->Leaving(key)) {
    // If the search itself fails, TRY returns its error and nothing is sent, as it is still open
    // whether the earlier attempt got through.
    const std::optional<Sent> found = TRY(FindSent(ctx, mail, *earlier));
    if (found) return *found;
  }

  const Time since = now_();
  // The mark has to be written before the call: should the program end during it, the next attempt
  // knows that it must search, and around which time.
  WarnUnless(state_->SetLeaving(key, since));
  Result<Sent> sent = provider_->Send(ctx, mail.account, Write(mail, since), mail.thread);
  if (sent) return sent;
  if (!MayHaveLeft(sent.error())) {
    // The mail certainly stayed here, so the next attempt may send without searching.
    WarnUnless(state_->SetLeaving(key, std::nullopt));
    return sent;
  }
  // When the looks end without a find, the mark stays for the next attempt and the caller gets the
  // failure of the sending, not that of the search.
  for (const Duration pause : kPauses) {
    if (!Sleep(ctx, pause)) break;
    Result<std::optional<Sent>> found = FindSent(ctx, mail, since);
    if (!found) break;
    if (*found) return **std::move(found);
  }
  return sent;
}

Result<std::optional<Sent>> Outbox::FindSent(const Context& ctx, const Outgoing& mail, const Time& since) const {
  // For a mail sent at 10:00 this spans 09:59 to 10:06: five minutes for delivery and one at each
  // end for the clocks.
  const Query then = {.after = since - kClocksDiffer, .before = since + kLongestDelivery + kClocksDiffer, .sent = true};
  const Found found = TRY(provider_->Search(ctx, mail.account, then, kMostOfThen));
  const auto same = std::ranges::find_if(found.messages, [&](const Message& message) {
    return AddressesOf(message.to, message.cc) == AddressesOf(mail.to, mail.cc) &&
           people::Normalize(message.subject) == people::Normalize(mail.subject) &&
           people::Normalize(message.text).starts_with(people::Normalize(mail.body));
  });
  if (same == found.messages.end()) return std::nullopt;
  return Sent{.id = same->id, .thread = same->thread};
}

}  // namespace kesp::mail
