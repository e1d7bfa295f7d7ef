/*
 * Turns the replies to one utterance into a single card and carries the result over into the
 * session. Finish first settles which reply may ask, then stores inbox entries, words the answer,
 * copies the actions to the card and last updates the session. The order matters: closing a
 * question can change the status of an action, storing can turn it into an error, and both decide
 * what is spoken and what the card reports.
 */
#include "pipeline/road/finish.h"

#include <functional>
#include <memory>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/guard.h"
#include "base/log.h"
#include "base/text.h"
#include "pipeline/road/dialogue.h"
#include "pipeline/road/history.h"

namespace kesp::pipeline {
namespace {

// What others do with a card must not cost the user its answer.
void Aside(std::string_view name, const std::function<void()>& work) { const Result<> done = Do(name, work); }

bool ReadsOn(const Reply& reply) { return reply.question->intent.capability == "system.next"; }

// The one reply that may ask: the first that does, but a list to read on gives way to whatever comes later. Null for
// none.
const Reply* OneAsks(std::vector<Reply>& replies) {
  // With a list to read on, then questions A and B, the list is closed, A asks and B is closed. Of
  // two lists the later one stays. The pointer leads into the vector, which must not grow or be
  // reordered while it is in use.
  Reply* asking = nullptr;
  for (Reply& reply : replies) {
    if (!reply.question) continue;
    if (asking != nullptr && !ReadsOn(*asking)) {
      Close(reply);
      continue;
    }
    if (asking != nullptr) Close(*asking);
    asking = &reply;
  }
  return asking;
}

// Whoever asks speaks last.
std::string Spoken(const Parts& parts, const core::Request& request, const std::vector<Reply>& replies,
                   const Reply* asking) {
  std::vector<std::string> sentences;
  const auto add = [&](const Reply& reply) {
    std::string said = Spoken(parts, request, reply);
    // The same sentence from two replies is said once.
    if (!said.empty() && !Contains(sentences, said)) sentences.push_back(std::move(said));
  };
  for (const Reply& reply : replies) {
    if (&reply != asking) add(reply);
  }
  if (asking != nullptr) add(*asking);
  return text::Join(sentences, " ");
}

// "Danke" and "Das war falsch": what was done before stays the last thing, and "Und Eier" goes on with it.
bool IsAboutLast(const core::Card& card) {
  if (card.actions.size() != 1) return false;
  const std::string& capability = card.actions.front().capability;
  return capability == "feedback" || (capability == "chat.reply" && card.path == core::path::kSystem);
}

// What was said and done is there for the next utterance.
void Remember(const Road& road, const Context& ctx, const Reply* asking, core::Card& card) {
  const Parts& parts = road.parts();
  const core::Request& request = *ctx.Get<core::Request>();
  const Time now = parts.now();
  parts.sessions.Update(core::SessionKey(request), now, [&](core::Session& session) {
    NoteHeard(road, ctx, card, session);
    AddTurn(request, card, now, session);
    if (!IsAboutLast(card)) session.last_card = card.request_id;
    // Before the check below, which needs the question as this turn leaves it.
    if (asking != nullptr) Open(parts, *asking->question, session);
    // Compares the pointers, not the texts: the question counts as still open only if it is the
    // very object that this turn started with. Open makes a new object for each question, so a
    // replacement is noticed.
    const bool stays_open = session.question != nullptr && session.question == ctx.Get<core::Session>()->question;
    card.expects_reply = asking != nullptr || stays_open;
    session.expires = now + parts.windows.session;
  });
}

}  // namespace

void Finish(const Road& road, const Context& ctx, std::vector<Reply> replies, core::Card& card) {
  const Parts& parts = road.parts();
  const core::Request& request = *ctx.Get<core::Request>();
  const Reply* const asking = OneAsks(replies);
  if (asking != nullptr) card.question = asking->question->text;
  // The place counts all replies, not just those for the inbox, so an entry's id follows from the
  // position of its reply. Keep comes before the wording because a failed entry clears its
  // sentence.
  for (int place = 0; Reply & reply : replies) Keep(parts, ctx, place++, reply);
  Aside("speech", [&] { AlsoSay(card, Spoken(parts, request, replies, asking)); });
  for (const Reply& reply : replies) {
    const std::string agent = reply.action.params.Text("agent");
    if (reply.action.capability.starts_with("agent.") && !agent.empty()) {
      if (!card.trace) card.trace.emplace();
      card.trace->by["agent"] = agent;
    }
    card.actions.push_back(reply.action);
  }
  card.status = core::Aggregate(card.actions);
  card.at = parts.now();
  // Here the session is left alone: no turn is added, its expiry is not moved, and a question that
  // was open goes on waiting.
  if (card.status == core::status::kDiscarded && card.spoken.empty()) {  // a cough or kesp's own voice changes nothing
    card.expects_reply = ctx.Get<core::Session>()->question != nullptr;
  } else {
    Remember(road, ctx, asking, card);
  }
}

void AlsoSay(core::Card& card, std::string_view more) {
  if (!card.spoken.empty() && !more.empty()) card.spoken += ' ';
  card.spoken += more;
}

void Open(const Parts& parts, core::Question question, core::Session& session) {
  // The time to answer runs from now, when the question is put, whatever expiry it came with.
  question.expires = parts.now() + parts.windows.dialog;
  session.question = std::make_shared<const core::Question>(std::move(question));
}

// The reply must have a question, which both branches read before it is reset. A list to read on
// keeps its status and is marked as closed; another reply falls back to the status its question
// holds for this case and loses its offer.
void Close(Reply& reply) {
  if (ReadsOn(reply)) {
    reply.action.params.Set("closed", true);
  } else {
    reply.action.status = reply.question->unasked;
    reply.action.params.Remove("offer");
    // An empty question text means that the question itself stood in say, so it goes too.
    if (reply.question->text.empty()) reply.say.clear();  // that asked
  }
  reply.question.reset();
}

std::string Spoken(const Parts& parts, const core::Request& request, const Reply& reply) {
  if (reply.question && !reply.question->text.empty()) {
    return reply.say.empty() ? reply.question->text : reply.say + " " + reply.question->text;
  }
  if (!reply.say.empty()) return reply.say;
  // Without words of its own the reply is worded from its action. This is also how a reply whose
  // say was cleared by Close or Keep still gets a sentence.
  return parts.LanguageOf(request).speech->Spoken(
      {.speaker = request.speaker, .recorded_at = request.recorded_at, .actions = {reply.action}});
}

void Keep(const Parts& parts, const Context& ctx, int place, Reply& reply) {
  const core::Action& action = reply.action;
  if (action.status == core::status::kError) {
    const core::Request& failed = *ctx.Get<core::Request>();
    log::Warn("action failed", {{"request", failed.id},
                                {"device", failed.device},
                                {"capability", action.capability},
                                {"retry", action.retry},
                                {"err", action.reason}});
  }
  if (reply.action.status != core::status::kInbox || !parts.inbox) return;
  core::Request request = *ctx.Get<core::Request>();
  request.text = AllSaid(ctx);
  // The place keeps several entries of one request apart: the second reply of request "r7" gets
  // "r7#inbox1".
  const std::string id = Format("{}#inbox{}", request.id, place);
  // Words are kept also when their device has hung up.
  const Context words = ctx.With(std::move(request)).Detached(parts.tasks);
  const Result<std::string> kept = Do("inbox", [&] { return parts.inbox(words, id, reply.action); });
  if (kept) {
    reply.action.target_id = *kept;
    return;
  }
  log::Warn("inbox entry could not be written", {{"key", id}, {"err", kept.error()}});
  // The action becomes an error and its sentence is dropped, so the user is not told that
  // something was noted. The warning for failed actions above has been passed by then, so this
  // failure is logged just once here.
  reply.action.status = core::status::kError;
  reply.action.reason = Format("inbox: {}", kept.error().text());
  reply.say.clear();
}

void Publish(const Parts& parts, const core::Card& card, std::string id) {
  // Without a publish service nothing is sent. The status of the card is part of the topic, so it
  // must be final before this call.
  if (!parts.services.publish) return;
  Aside("publish", [&] { parts.services.publish("kesp.event.card." + card.status, std::move(id), json::Write(card)); });
}

}  // namespace kesp::pipeline
