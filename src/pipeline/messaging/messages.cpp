/*
 * Answers what is said about chat messages and decides when mails or the world's news are meant
 * instead. A command is sorted by its capability: sending and reacting are prepared, the question
 * for news has its own path, and the rest runs through a table. Other domains are reached over the
 * road and only asked if one of them offers the capability. What was prepared comes back to be
 * carried out, and at the end the finished card is noted in the session, on which later words like
 * "the second one" rest.
 */
#include "pipeline/messaging/messages.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/log.h"
#include "pipeline/messaging/meant.h"
#include "pipeline/messaging/outgoing.h"
#include "pipeline/messaging/received.h"
#include "pipeline/messaging/settings.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/unserved.h"

namespace kesp::pipeline {
namespace {

constexpr char kSend[] = "message.send";
constexpr char kReact[] = "message.react";
constexpr char kRead[] = "query.messages";
constexpr char kNews[] = "query.news";
constexpr char kMails[] = "query.mail";

// What needs no chat to go to.
constexpr struct {
  // Handle looks a row up by this, and Capabilities announces the same rows, so a new operation
  // needs only a new row.
  std::string_view capability;
  Reply (*handle)(const Road&, messaging::Service&, Command);
} kOperations[] = {
    {"message.default", AskForDefault}, {"message.link", AskToLink},     {"message.mark_read", MarkRead},
    {"message.summarize", Summarize},   {"message.unlink", AskToUnlink}, {kRead, ReadMessages},
};

}  // namespace

std::vector<std::string_view> Messages::Capabilities() const {
  // Handle treats these three itself. Mails are not among them, because another domain serves
  // those.
  std::vector<std::string_view> capabilities = {kSend, kReact, kNews};
  for (const auto& operation : kOperations) capabilities.push_back(operation.capability);
  return capabilities;
}

std::optional<Reply> Messages::Handle(Command command) const {
  const std::string_view capability = command.intent.capability;
  if (capability == kNews) return News(std::move(command));
  if (capability == kSend || capability == kReact) {
    // The command is copied into the function before the next line moves it away. The copy is what
    // another domain gets to see, without anything Prepare changes.
    const auto others = [&, begun = command] { return ByOthers(begun); };
    return Prepare(road_, chats_, polisher_, std::move(command), others);
  }
  // Sending, reacting and news have already branched off and deal with strangers in the room
  // themselves. Everything below would read or change what belongs to the owner.
  if (!command.is_private()) {
    return End(command, core::status::kRejected, "only for the owner, not from a public room", "private");
  }
  // After mails were read out, "die zweite" counts in them and not in an older list of chats. A
  // named place is needed for this; any other question stays with the chats.
  if (capability == kRead && IsMailLast(command.session()) && !command.Said("ordinal").empty() && OthersServe(kMails)) {
    command.intent = {.capability = kMails, .spans = {{"ordinal", command.Said("ordinal")}}, .features = {"full"}};
    return road_.Handle(command);
  }
  // Needs a capability that Capabilities announces: the table has a row for each one not handled
  // above. A new capability needs a row or a branch of its own.
  const auto* const operation =
      std::ranges::find(kOperations, capability, [](const auto& row) { return row.capability; });
  // Gets a copy, since the question is still needed to look for mails.
  Reply reply = operation->handle(road_, chats_, command);
  if (capability != kRead || command.Said("person").empty() || !OthersServe(kMails)) return reply;
  // With nothing in the chats the mails answer in their place, otherwise they are told beside
  // them.
  return FoundNothing(command, reply) ? ByMail(command, reply) : WithMails(command, std::move(reply));
}

// "Hat der Zahnarzt geschrieben?"
Reply Messages::ByMail(const Command& question, const Reply& messages) const {
  // Takes over the person and everything else that was said; only the capability changes.
  Command asked = question;
  asked.intent.capability = kMails;
  Reply mails = road_.Handle(asked);
  if (mails.action.params.Int("count") > 0) return mails;
  // There is a chat, only nothing in it that was asked for, and then the answer of the chats is
  // the right one.
  if (IsReachable(question, messages)) return messages;
  // Covers what the mails could not finish, such as a question back.
  if (mails.action.status != core::status::kDone) return mails;
  // Neither side has anything. A new answer without groups says so, with the name that the mails
  // found or else the one that was said.
  Command nobody = road_.Begin(question.ctx, {.capability = kRead}, question.place);
  const std::string name = mails.action.params.Text("person_name");
  nobody.action.params = {{"groups", json::Array()},
                          {"person_name", name.empty() ? question.Said("person") : name},
                          {"scope", mails.action.params.Text("scope")}};
  return End(nobody, core::status::kDone);
}

// Who asks whether somebody has written means mails, too. They are only told of, and stay new.
Reply Messages::WithMails(const Command& question, Reply messages) const {
  // Whoever speaks of messages or chats does not mean mails. The parts match inside words such as
  // "Nachrichten", but "text" only at the start of one, so "Kontext" does not count.
  static const Expression kOnlyChats(R"((?i)nachricht|message|chat|\btext)");
  // The chats have their answer already, so it waits only briefly for the mails.
  constexpr std::chrono::seconds kPatience(2);
  const bool asks_for_all = messages.action.status == core::status::kDone && !messages.question &&
                            question.Said("scope") == "new" && question.Said("account").empty() &&
                            !IsGroup(question.Said("person")) && !kOnlyChats.In(question.request().text);
  if (!asks_for_all) return messages;
  core::Request request = question.request();
  request.mode = core::mode::kOneWay;  // nobody waits for a late answer
  const core::Intent intent = {.capability = kMails, .spans = {{"person", question.Said("person")}, {"scope", "new"}}};
  Reply mails = road_.Handle(road_.Begin(question.ctx.With(std::move(request)).Within(kPatience), intent));
  // A mailbox that fails, asks back or has nothing leaves the answer of the chats as it was.
  if (mails.action.status != core::status::kDone || mails.action.params.Int("count") == 0) return messages;
  // Has to be set before the mails are put into words below.
  mails.action.params.Set("beside", true);
  const Parts& parts = road_.parts();
  // Only the words are joined. The actions of the reply remain those of the chats.
  messages.say = Format("{} {}", Spoken(parts, question.request(), messages), Spoken(parts, question.request(), mails));
  return messages;
}

std::optional<Reply> Messages::CarryOut(Command command) const {
  constexpr std::string_view kSettings[] = {"message.default", "message.link", "message.unlink"};
  // Settings are told apart first, because the check for an endpoint below is about messages only.
  if (Contains(kSettings, command.action.capability)) return KeepSetting(chats_, command);
  if (!command.action.params.Has("endpoint")) return std::nullopt;  // somebody else's way
  return Deliver(road_, chats_, std::move(command));
}

// Whether the chats have nothing of whom the question is about, who may have mailed instead.
bool Messages::FoundNothing(const Command& question, const Reply& reply) {
  // A named account speaks of a certain chat, and mails are no substitute for that.
  if (question.Said("person").empty() || !question.Said("account").empty()) return false;
  // A question with choices means that somebody was found, and only the open one means nobody.
  if (reply.question) return reply.question->slot == "person" && reply.question->choices.empty();
  const json::Array* const groups = reply.action.params.values()["groups"].List();
  // A reply without any list of groups, such as a refusal, is no proof that there is nothing.
  return groups != nullptr && groups->empty();
}

// Whether there is a chat with whom the question is about, or a group was meant.
bool Messages::IsReachable(const Command& question, const Reply& reply) const {
  if (IsGroup(question.Said("person"))) return true;
  const Result<std::shared_ptr<const messaging::Book>> book = chats_.GetBook(question.ctx);
  // If the book cannot be read, the person counts as reachable and the answer of the chats stands.
  return !book || !(*book)->Of(reply.action.params.Text("person")).empty();
}

bool Messages::OthersServe(std::string_view capability) const {
  return std::ranges::any_of(road_.domains(), [&](const std::unique_ptr<Domain>& domain) {
    // This domain offers some of the same capabilities and must not count itself.
    return domain.get() != this && Contains(domain->Capabilities(), capability);
  });
}

std::optional<Reply> Messages::ByOthers(const Command& command) const {
  for (const std::unique_ptr<Domain>& domain : road_.domains()) {
    if (domain.get() == this || !Contains(domain->Capabilities(), command.intent.capability)) continue;
    // The first domain with a reply wins; one that returns nothing passes the command on. They are
    // called directly, since going over the road could lead back here.
    if (std::optional<Reply> reply = domain->Handle(command)) return reply;
  }
  return std::nullopt;
}

// "Was gibt's Neues?" means the messages, and the world's news where there are none or others would hear them.
std::optional<Reply> Messages::News(Command command) const {
  const bool has_web = OthersServe(kNews);
  std::vector<std::string>& features = command.intent.features;
  // The erasing is part of the test: it tells whether the question was ambiguous and removes the
  // mark. Without the mark, or where others listen, the world's news are meant.
  if (!command.is_private() || std::erase(features, "ambiguous") == 0) {
    // Returning nothing leaves the question to the domain that has the news.
    return has_web ? std::nullopt : Unserved(command);
  }
  const Command messages = road_.Begin(command.ctx, {.capability = kRead, .spans = {{"scope", "new"}}}, command.place);
  Reply read = ReadMessages(road_, chats_, messages);
  const json::Array* const groups = read.action.params.values()["groups"].List();
  // The headlines are offered only after an empty list of new messages, to somebody who can
  // answer. A reply without a list is a failure or a question and is passed on.
  if (!has_web || !command.interactive() || groups == nullptr || !groups->empty()) return read;
  core::Action& offer = command.action;
  offer.params.Set("offer", "news");
  offer.status = core::status::kClarify;
  offer.reason = "nothing new: offer the headlines";
  // The action is put into words after the offer is complete, because the sentence is made from
  // it.
  const std::string asked = command.language.speech->Spoken({.actions = {offer}});
  return Ask(command, {.slot = "topic", .choices = {{"news", ""}}, .text = asked});
}

bool Messages::ReadsBack(const Command& message) const {
  if (chats_.config().min_level == "S" || !message.is_private()) return false;
  // A place in the list or a reply refers to a message that was heard, so no person has to be
  // looked up.
  if (!message.Said("ordinal").empty() || message.intent.Has("reply")) return true;
  const Result<std::shared_ptr<const messaging::Book>> book = chats_.GetBook(message.ctx);
  if (!book) return false;
  const std::string person = Meant(road_, chats_.config(), **book, message).Person(message.Said("person")).id;
  // Similar chats are enough, because then there is something to ask about. With neither, the
  // person cannot be reached here.
  return !person.empty() && (!(*book)->Of(person).empty() || !(*book)->Similar(person).empty());
}

std::optional<core::Intent> Messages::PutRight(const Command& waiting, std::string_view said) const {
  // A reaction belongs to its message and cannot go another way.
  if (waiting.intent.capability != kSend) return std::nullopt;
  return Rerouted(chats_.config(), waiting.intent, said);
}

// "Ist Mia auf Signal dieselbe Person wie Mia Berg?" – "Nein". Nobody waits for the disk.
void Messages::NoteStranger(const std::string& endpoint, const std::string& person) const {
  // The task may run after this call has returned, so it takes copies of both texts. The state is
  // only referred to and has to outlive the tasks.
  road_.parts().tasks.Go("stranger", [&state = chats_.state(), endpoint, person](const Context&) {
    const Result<> noted = state.SetDistinct(endpoint, person);
    if (!noted) log::Warn("whose chat this is not will be asked again", {{"err", noted.error()}});
  });
}

void Messages::Finished(const Context& ctx, const core::Card& card, core::Session& session) const {
  for (const core::Action& action : card.actions) {
    const core::Params& params = action.params;
    // A discarded action with this entry was the question whether two are the same person, and the
    // answer was no.
    const std::string stranger = action.status == core::status::kDiscarded ? params.Text("same") : "";
    if (!stranger.empty()) NoteStranger(stranger, params.Text("person"));
    // Only messages that were really read out count as heard.
    if (action.capability != kRead || action.status != core::status::kDone || params.Flag("ended")) continue;
    // Writes into the session what Meant later takes as heard and listed.
    const std::vector<messaging::Group> groups = NoteHeard(action, card.recorded_at, session);
    // The session is updated in any case, but the chats learn of it only if something was spoken
    // and this is no test.
    if (!road_.parts().test && !card.spoken.empty()) chats_.Heard(ctx, groups);
  }
}

}  // namespace kesp::pipeline
