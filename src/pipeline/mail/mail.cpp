/*
 * Receives the commands about mail and passes each to the method that does it. Handle takes the
 * first request, CarryOut what follows a yes, and PutRight a correction towards another channel.
 * AsMail decides whether a general message is really a mail, relying on what the session has
 * heard. Finished keeps that memory up to date after each card, along with the writer a pronoun
 * can mean and the answer that can be shared, and has the mails that were read out marked in the
 * mailbox.
 */
#include "pipeline/mail/mail.h"

#include <string>
#include <utility>

#include "base/contains.h"
#include "base/log.h"
#include "core/list.h"
#include "pipeline/mail/answers.h"
#include "pipeline/road/message.h"

namespace kesp::pipeline {
namespace {

using core::status::kRejected;

constexpr std::string_view kWriting[] = {"mail.compose", "mail.forward", "mail.reply"};

// What was read out of a list or in full. A search and a briefing only tell that there are mails.
std::vector<std::string> ReadOutIn(const core::Action& action) {
  const core::Params& params = action.params;
  const bool is_read = action.capability == "query.mail" && action.status == core::status::kDone;
  if (!is_read || params.Flag("ended") || params.Flag("briefing")) return {};
  std::vector<std::string> ids;
  if (const auto one = params.As<mail::Item>("mail")) ids.push_back(one->id);
  // Read in full, the one mail counts and a list beside it does not.
  if (params.Text("what") == "full") return ids;
  const std::vector<mail::Item> mails = params.List<mail::Item>("mails");
  const auto offset = static_cast<size_t>(params.Int("offset"));
  // Only the chunk that was spoken: an offset of 5 and a chunk of 5 give the places 5 to 9.
  const size_t end = offset + core::ListChunk(offset, mails.size());
  for (size_t i = offset; i < end; ++i) ids.push_back(mails[i].id);
  return ids;
}

}  // namespace

std::vector<std::string_view> Mail::Capabilities() const {
  return {"mail.ask", "mail.compose", "mail.forward", "mail.reply", "mail.search", "message.send", "query.mail"};
}

std::optional<Reply> Mail::Handle(Command command) const {
  const std::string& capability = command.intent.capability;
  // Comes before the check for privacy, so that a message which is no mail is left to other
  // domains instead of being rejected here. AsMail has changed the capability by the time the road
  // gets the command, so it does not take this branch again.
  if (capability == "message.send") {
    std::optional<core::Intent> intent = AsMail(command);
    if (!intent) return std::nullopt;
    command.intent = *std::move(intent);
    return road_.Handle(command);
  }
  if (!command.is_private()) {
    command.action.rules.emplace_back("V42");
    return End(command, kRejected, "mail only for the household, not in a public room", "private");
  }
  const std::string spoken = command.Said("account");
  const std::optional<std::string> account = mail_.config().ParseAccount(spoken);
  if (!account) {
    command.action.params.Set("account_spoken", spoken);
    return End(command, kRejected, "no such mail account", "no_account");
  }
  // The methods below and Finished read the account from here, not from what was said.
  command.action.params.Set("account", *account);
  if (capability == "query.mail") {
    // The reading may end after this call has returned, so it gets a command of its own, and this
    // domain has to outlive it.
    return road_.Later(command, kPatience, [this](Command reading) { return Read(std::move(reading)); });
  }
  if (capability == "mail.search") {
    return road_.Later(command, kPatience, [this](Command searching) { return Search(std::move(searching)); });
  }
  if (capability == "mail.ask") return Answer(std::move(command));
  // What is left are the three capabilities in kWriting. A new one in Capabilities needs its own
  // branch above, or it ends up here.
  return Write(std::move(command));
}

std::optional<Reply> Mail::CarryOut(Command command) const {
  const std::string& capability = command.intent.capability;
  if (Contains(kWriting, capability)) return Send(std::move(command));
  if (capability == "mail.ask") return Deepen(std::move(command));
  // Tell in answers.cpp puts "mail" into the action when it offers the whole mail. Without it
  // there is nothing to carry out.
  const auto offered = capability == "query.mail" ? command.action.params.As<mail::Item>("mail") : std::nullopt;
  return offered ? std::optional(ReadWhole(std::move(command), *offered)) : std::nullopt;
}

bool Mail::ReadsBack(const Command& message) const { return AsMail(message).has_value(); }

// "Lieber per WhatsApp" is understood by whoever sends that.
std::optional<core::Intent> Mail::PutRight(const Command& waiting, std::string_view said) const {
  constexpr std::string_view kMessage = "message.send";
  // Falls back to "to_name" further down, for a mail whose receiver was not named in the command
  // itself.
  const std::string person = waiting.Said("person");
  const core::Intent intent = {.capability = std::string(kMessage),
                               .spans = {{"person", person.empty() ? waiting.action.params.Text("to_name") : person},
                                         {"text", waiting.Said("text")}}};
  if (waiting.intent.capability == kMessage || waiting.Said("text").empty()) return std::nullopt;
  const Command message = road_.Begin(waiting.ctx, intent, waiting.place);
  for (const std::unique_ptr<Domain>& domain : road_.domains()) {
    // This domain lists message.send too and must not ask itself. Of the others, the first that
    // understands the words wins.
    if (domain.get() == this || !Contains(domain->Capabilities(), kMessage)) continue;
    if (auto put_right = domain->PutRight(message, said)) return put_right;
  }
  return std::nullopt;
}

std::optional<core::Intent> Mail::AsMail(const Command& message) const {
  const bool is_by_mail = ChannelOf(message) == "mail";
  const bool answers = message.intent.Has("reply");
  const core::PersonValue person = road_.Person(message, message.Said("person"), core::PersonPurpose::kMention);
  const bool names_way = !ChannelOf(message).empty() || !message.Said("identity").empty();
  // A pronoun can mean the writer only when neither a reply nor any channel or identity was named;
  // otherwise WrittenBy is not even asked.
  const bool is_to_writer = !answers && !names_way && WrittenBy(road_.parts(), message, person);
  if (!is_by_mail && !answers && !is_to_writer) return std::nullopt;
  if (!is_by_mail && names_way) return std::nullopt;  // "Antworte ihr per WhatsApp: …"
  core::Intent intent = message.intent;
  intent.spans.erase("channel");
  intent.capability = answers ? "mail.reply" : "mail.compose";
  const bool is_named = !message.Said("person").empty() && !person.stage.starts_with("pronoun");
  // A pronoun is no name to search for: without it, the reply goes by the mail that was heard.
  if (answers && !is_named) intent.spans.erase("person");  // "Antworte ihr danke"
  // From here on it is a reply without a channel, which counts as mail only if a mail was heard
  // last.
  if (is_by_mail || is_to_writer) return intent;

  // Who is named must have written: "Antworte Anna: ich komme" is no answer to somebody else's mail.
  const std::shared_ptr<const Heard> heard = HeardOn(message);
  if (heard == nullptr || IsChatLast(message, heard.get())) return std::nullopt;
  const Sender sender = is_named ? senders_.Known(message, message.Said("person")) : Sender();
  const bool is_pronoun = !is_named && !message.Said("person").empty();
  // After mails from Anna and Max with none of them current, a pronoun alone is open and the
  // message is not taken. An ordinal such as "die zweite" settles it.
  const bool is_open = message.Said("ordinal").empty() && IsOfSeveral(*heard);
  if (is_pronoun && (is_open || IsAnother(road_.parts(), message))) return std::nullopt;
  return heard->Find(message.Said("ordinal"), is_named ? &sender : nullptr) ? std::optional(intent) : std::nullopt;
}

void Mail::Finished(const Context& ctx, const core::Card& card, core::Session& session) const {
  // After gets the old state before the exchange replaces it. An unchanged pointer means that no
  // mail was told of, and then the writer stays too.
  const std::shared_ptr<const Heard> before = std::exchange(session.heard, After(card, session.heard));
  if (session.heard != nullptr && session.heard != before) {
    const mail::Item* const current = CurrentOf(*session.heard);
    // Empty when several mails were told of and none is current. It still replaces the former
    // writer, so that a pronoun does not reach back to him.
    const std::string writer = current != nullptr ? senders_.IdOf(current->from, current->email) : "";
    session.writer = std::make_shared<const core::Writer>(writer, card.recorded_at);
  }
  for (const core::Action& action : card.actions) {
    std::optional<core::ShareItem> item = ToShare(road_.parts(), *ctx.Get<core::Request>(), action);
    // The last answer of the card wins; a card without one leaves the earlier share in place.
    if (item) session.share = std::make_shared<const core::ShareItem>(*std::move(item));
  }
  // The session is updated even in a test or when nothing was spoken, but the mailbox is not
  // touched.
  if (road_.parts().test || card.spoken.empty()) return;
  for (const core::Action& action : card.actions) {
    const std::vector<std::string> ids = ReadOutIn(action);
    if (ids.empty()) continue;
    // Nobody waits for the mailbox here, but the next list does.
    const std::string account = action.params.Text("account");
    // Locked before the task starts, so the account is already held when Finished returns. If it
    // cannot be had at once, the mails are marked without it.
    Result<KeyedMutex::Hold> hold = marking_.Lock(ctx.Within(Duration()), account);
    const auto held = std::make_shared<KeyedMutex::Hold>(hold ? *std::move(hold) : nullptr);
    Tasks& tasks = road_.parts().tasks;
    // The task outlives the request, hence the detached context and the copies. `held` is not used
    // inside: it keeps the account locked until the task is gone.
    tasks.Go("mails heard", [this, call = ctx.Detached(tasks), account, ids, held](const Context&) {
      if (const Result<> marked = mail_.Heard(call, account, ids); !marked) {
        log::Warn("mails not marked as heard", {{"account", account}, {"err", marked.error()}});
      }
    });
  }
}

}  // namespace kesp::pipeline
