/*
 * Takes an utterance from request to stored card. `Handle` waits for its turn, gives back an
 * earlier card if there is one, and otherwise lets `Answer` make the replies, from which the card
 * is completed, saved and published. `Answer` tries an echo and a pending question before it has
 * the words understood, and then carries out the intents one after the other, each with what the
 * ones before it have switched.
 */
#include "pipeline/road/pipeline.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "base/guard.h"
#include "pipeline/road/dialogue.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/history.h"
#include "pipeline/road/questions.h"
#include "pipeline/road/repeat.h"
#include "pipeline/road/share.h"
#include "pipeline/road/understand.h"
#include "pipeline/road/undo.h"
#include "pipeline/road/verified.h"

namespace kesp::pipeline {
namespace {

core::Card CardOf(const core::Request& request, const Parts& parts) {
  return {.request_id = request.id,
          .text = request.text,
          .audio = request.audio,
          .device = request.device,
          .speaker = request.speaker,
          .recorded_at = request.recorded_at,
          .path = core::path::kNone,
          .versions = parts.versions,
          .test = parts.test};
}

core::Trace TraceOf(const Reading& reading) {
  core::Trace trace{.fast_guard = reading.guard};
  const core::Understanding& understanding = reading.understanding;
  const bool by_rules = understanding.path == core::path::kFastPath || understanding.path == core::path::kSystem;
  const std::string by = by_rules ? core::path::kFastPath : understanding.model;
  if (!by.empty()) trace.by["understood"] = by;
  // With an answer or an error there is no understanding worth showing.
  if (!reading.answer && !reading.error) trace.understood = understanding;
  if (reading.answer && reading.answer->status == core::status::kDiscarded) {
    trace.checks.push_back(reading.guard + ":discarded");
  }
  return trace;
}

}  // namespace

// The road gets the member, not the argument, which is empty after the move; `parts_` must
// therefore stay declared before `road_`.
Pipeline::Pipeline(Parts parts) : parts_(std::move(parts)), road_(parts_) {
  road_.Add(std::make_unique<Sharing>(parts_));
  road_.Add(std::make_unique<Undoing>(road_));
}

core::Card Pipeline::Handle(const Context& ctx, core::Request request) const {
  const Monotonic::time_point start = Monotonic::now();
  if (!request.recorded_at.IsSet()) request.recorded_at = parts_.now();
  const auto same_request = turns_.Lock(ctx, "request " + request.id);
  if (!same_request) {  // whoever repeats it has hung up, and the first one goes on
    return {.request_id = request.id, .status = core::status::kDiscarded, .path = core::path::kNone};
  }
  // Taken after the lock for the id in each request, so that two cannot hold one each and wait for
  // the other's. Both last until the return, when the card is saved and whoever waited can find
  // it.
  const auto same_words = turns_.Lock(ctx, store::ContentHash(request.device, request.text));
  const core::Session session = Recall(parts_, request);
  if (std::optional<core::Card> earlier = Repeated(parts_, request, session)) return *std::move(earlier);
  // Cut only after the search for a repeat, which compares the words as they came in. The context
  // is built below, so that the later steps see the shorter text.
  request.text = WithoutEcho(request.text, session.last_spoken);

  Context call = ctx.With(request).With(session);
  core::Card card = CardOf(request, parts_);
  // A late answer may be there before its card is. It is held back until the card is saved.
  road_.Hold(request.id);
  Result<std::vector<Reply>> replies =
      Do("request", [&]() -> Result<std::vector<Reply>> { return Answer(call, card); });
  // The steps below need a list of replies, so the request itself is kept in their place.
  if (!replies) replies = std::vector{Kept(request, replies.error().text())};
  // This and the notice read the replies, which `Finish` then takes away.
  TakeUpQuestion(parts_, call, *replies, card);
  notices_.Add(parts_, request, *replies, card);
  Finish(road_, call, *std::move(replies), card);
  // Measured before the save, since it is stored with the card; saving and publishing are not in
  // it.
  card.timings["total"] = Monotonic::now() - start;
  parts_.cards.SaveCard(card);
  Publish(parts_, card, card.request_id);
  road_.Release(request.id);
  return card;
}

std::vector<Reply> Pipeline::Answer(Context& ctx, core::Card& card) const {
  const core::Request& request = *ctx.Get<core::Request>();
  const core::Session& session = *ctx.Get<core::Session>();
  if (IsEcho(request.text, session)) {
    card.path = core::path::kSystem;
    return {
        {.action = {.capability = "none", .status = core::status::kDiscarded, .reason = "echo of kesp's own output"}}};
  }

  if (std::optional<Reply> reply = Answered(road_, ctx, card)) return {*std::move(reply)};

  std::optional<Answerer> answerer;
  // Made at first need, by `Understand` through the callback or by a return below, and then used
  // again, so that an answer begun early is the one that is given.
  const auto answering = [&]() -> Answerer& { return answerer ? *answerer : answerer.emplace(road_, ctx, card); };
  Reading reading = Understand(road_, ctx, card.timings, [&] { answering().Begin(); });
  card.path = reading.understanding.path;
  // Copied before `Verify` runs, so that the trace shows what the model gave.
  card.trace = TraceOf(reading);
  if (reading.answer) return {{.action = *reading.answer}};
  if (reading.error) return answering().Answer(*reading.error);
  std::vector<core::Action> checked;
  if (reading.understanding.path == core::path::kTranslator) {
    checked = Verify(parts_, ctx, reading.understanding, *card.trace);
    answering().Check(reading.understanding);
  }
  // An action from `Verify` is an outcome, too, so a question is assumed only when both are empty.
  if (reading.understanding.intents.empty() && checked.empty()) return answering().Answer(reading.understanding);
  answerer.reset();  // nobody waits for it any more

  const Monotonic::time_point start = Monotonic::now();
  std::vector<Reply> replies;
  for (core::Intent intent : reading.understanding.intents) {
    if (intent.capability == "feedback") card.trace->refers_to = intent.spans["refers_to"] = session.last_card;
    // The number is the action's place in the card, from 0; a second action's late result is
    // published as `r1#1:done`.
    replies.push_back(road_.Handle(ctx, std::move(intent), static_cast<int>(replies.size())));
    auto switched = SwitchedBy(replies.back().action, request.recorded_at);
    if (switched != nullptr) ctx = ctx.With(Switched{std::move(switched)});
  }
  // These are finished actions, not intents, so they do not go down the road.
  for (core::Action& action : checked) replies.push_back({.action = std::move(action)});
  card.timings["resolve_execute"] = Monotonic::now() - start;
  return replies;
}

}  // namespace kesp::pipeline
