// What is new, whose mails there are, and one of them in full.
#include <utility>

#include "base/text.h"
#include "mail/letter.h"
#include "pipeline/mail/mail.h"
#include "pipeline/words/guards.h"

namespace kesp::pipeline {
namespace {

using core::status::kDone;
using core::status::kError;
using core::status::kRejected;

constexpr size_t kGist = 140;  // characters of a listed mail

// The words can mean a chat message just as well, and one was read out later than any mail.
bool MeansMessage(const Command& command, const Heard* heard) {
  // A question for the date stays with the mails, even if a chat message was heard last.
  return command.intent.Has("bare") && !command.intent.Has("date") && IsChatLast(command, heard);
}

// Whether "Lies die letzte Mail vor" asks for a mail though none was read before: the newest that is unread.
bool MayBeNewest(std::string_view place) {
  constexpr std::string_view kPlaces[] = {"diese", "erste", "letzte", "nächste", "this", "first", "last", "next"};
  const std::string said = text::Lower(place);
  // Compared by the start, so that "letzten" and "nächsten" count, too. "Zweite" does not: a
  // second one needs a list that was heard.
  return std::ranges::any_of(kPlaces, [&](std::string_view each) { return said.starts_with(each); });
}

// "Und die nächste" refers to nothing that was heard.
Reply Fragment(Command command) {
  command.action.capability = "none";
  if (!command.interactive()) command.action.params.Set("one_way", true);
  return End(command, core::status::kDiscarded, "fragment: short utterance starting with a conjunction");
}

}  // namespace

// Decides whether the words mean a mail that was heard, a chat message, the briefing or a new
// list. The branch for a place or a date comes first and returns on every path, so what follows it
// deals with neither.
Reply Mail::Read(Command command) const {
  const std::shared_ptr<const Heard> heard = HeardOn(command);
  const std::string place = command.Said("ordinal");
  const bool asks_when = command.intent.Has("date");
  if (!place.empty() || asks_when) {
    if (MeansMessage(command, heard.get())) {
      // Becomes a request for messages and goes back to the road, with the place as it was said.
      command.intent = {.capability = "query.messages", .spans = {{"ordinal", place}}};
      return road_.Handle(command);
    }
    // Only when nothing was heard; after a list, "Und die nächste" is a place in it.
    if (heard == nullptr && command.intent.Has("bare") &&
        words::IsFragment(command.request().text, *command.language.words)) {
      return Fragment(std::move(command));
    }
    const std::optional<size_t> meant = heard != nullptr ? senders_.Meant(command, *heard) : std::nullopt;
    const bool names_sender = !command.Said("person").empty();
    const bool is_newest = heard == nullptr && !asks_when && !command.intent.Has("bare") && MayBeNewest(place);
    // No heard mail fits, but a sender or a word like "letzte" is enough for a new search. The
    // place stays in the command, and List derives the scope from it.
    if (!meant && (names_sender || is_newest)) return List(std::move(command));
    if (!meant) {
      const bool is_end = place.starts_with('n');  // "nächste", "next"
      // Tells apart why no mail is meant. If mails were heard, "nächste" means that the list is at
      // its end, and "fünfte" that it is too short.
      const char* const failure = heard == nullptr ? "no_context" : is_end ? "end" : "too_few";
      return End(command, kRejected, "no mail read before", failure);
    }
    // Refers into the list that heard keeps alive, so it stays valid when the command is moved
    // away.
    const mail::Item& item = heard->items[*meant];
    // The date is known from the heard item, so the mailbox is asked only for a mail in full.
    if (!asks_when) return ReadWhole(std::move(command), item);
    command.action.params.Set("account", item.account);
    command.action.params.Set("mail", json::ToValue(item));
    command.action.params.Set("what", "date");
    return End(command, kDone);
  }
  if (command.Said("scope") == "briefing") return Brief(std::move(command));
  if (command.intent.Has("pick") && IsChatLast(command, heard.get())) {  // "Read the one from Anna"
    command.intent = {.capability = "query.messages",
                      .spans = {{"person", command.Said("person")}, {"scope", "latest"}}};
    return road_.Handle(command);
  }
  if (command.intent.Has("pick") && heard != nullptr) {
    // If none of the heard mails is meant, the request falls through to a new list.
    if (const auto meant = senders_.Meant(command, *heard)) return ReadWhole(std::move(command), heard->items[*meant]);
  }
  return List(std::move(command));
}

Reply Mail::ReadWhole(Command command, const mail::Item& item) const {
  // Fetched by its ids, as the heard item need not hold the whole text. The result has two layers:
  // an error means that the mailbox could not be asked, and an empty value that it no longer has
  // the mail.
  const Result<std::optional<mail::Message>> message = mail_.Get(command.ctx, item.account, item.thread, item.id);
  if (!message) return Fail(command, message.error());
  core::Params& params = command.action.params;
  params.Set("account", item.account);
  if (!*message) return End(command, kError, "the mail is gone", "not_found");
  const auto spoken = static_cast<size_t>(mail_.config().limits.spoken_chars);
  params.Set("mail", json::ToValue(mail::ItemOf(**message, kGist, spoken)));
  params.Set("what", "full");
  return End(command, kDone);
}

Reply Mail::List(Command command) const {
  // May come back with a question to the user, which is then the reply.
  std::variant<Sender, Reply> who = senders_.Who(command, command.Said("person"), Senders::Several::kAll);
  if (Reply* asked = std::get_if<Reply>(&who)) return std::move(*asked);
  const Sender& sender = std::get<Sender>(who);

  core::Params& params = command.action.params;
  const std::string account = params.Text("account");
  std::string scope = command.Said("scope");
  // A place gets here only if no heard mail fits it, and it overrides the scope that was said.
  // "Die letzte Mail" looks among the unread, "die letzte von Anna" takes the latest of hers.
  if (!command.Said("ordinal").empty()) scope = sender.match.empty() ? "unread" : "latest";  // none was read before
  // Without a place or a scope, a sender widens the list from what is new to what is recent.
  if (scope.empty()) scope = sender.match.empty() ? "new" : "recent";
  if (!sender.name.empty()) params.Set("person_name", sender.name);
  const core::PersonValue person = road_.Person(command, command.Said("person"), core::PersonPurpose::kMention);
  // Sender and person are looked up separately, so the id is kept only if both lookups agree on
  // the name.
  if (!person.id.empty() && person.name == sender.name) params.Set("person", person.id);
  params.Set("scope", scope);

  // The next list does not tell of what is being marked as heard just now.
  (void)marking_.Lock(command.ctx.Within(std::chrono::seconds(1)), account);
  // The outcome of the wait above is dropped: a slow marking holds the list up for about a second
  // at most, and doesn't make it fail.
  Result<mail::Overview> found = mail_.List(command.ctx, account, scope, sender.match);
  // Nothing is unread, so the latest is taken even if it was read. No sender gets lost by the
  // empty filter, as a place with a sender has set the scope to "latest" above.
  const bool has_read_all = found && found->personal.empty() && scope == "unread" && !command.Said("ordinal").empty();
  if (has_read_all) found = mail_.List(command.ctx, account, "latest", {});
  if (!found) return Fail(command, found.error());

  const bool is_full = command.intent.Has("full") || scope == "latest";
  const auto spoken = static_cast<size_t>(mail_.config().limits.spoken_chars);
  json::Array mails;
  for (const mail::Message& message : found->personal) {
    // Only the first mail gets its text, and only if it is to be read in full; the others get zero
    // characters of it.
    mails.push_back(json::ToValue(mail::ItemOf(message, kGist, is_full && mails.empty() ? spoken : 0)));
  }
  const auto newsletters = std::ranges::count(found->automatic, "newsletter", &mail::Message::kind);
  params.Set("newsletters", newsletters);
  // Whatever is automatic and no newsletter counts as a notice.
  params.Set("notices", std::ssize(found->automatic) - newsletters);
  params.Set("count", mails.size());
  // Taken before the mails are moved into the parameters below, as is the copy of the first one.
  const size_t count = mails.size();
  if (is_full && count > 0) {
    params.Set("mail", mails.front());
    params.Set("what", command.intent.Has("date") ? "date" : "full");
  }
  params.Set("mails", std::move(mails));
  return is_full ? End(command, kDone) : ReadOut(command, count);
}

}  // namespace kesp::pipeline
