#include "pipeline/road/pipeline.h"

#include <memory>
#include <string>
#include <utility>

#include "base/guard.h"
#include "capability/target.h"
#include "pipeline/road/dialogue.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/history.h"
#include "pipeline/road/repeat.h"
#include "pipeline/road/share.h"
#include "pipeline/road/understand.h"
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
  if (!reading.answer && !reading.error) trace.understood = understanding;
  if (reading.answer && reading.answer->status == core::status::kDiscarded) {
    trace.checks.push_back(reading.guard + ":discarded");
  }
  return trace;
}

// What nothing could be done with is not lost.
Reply Kept(const core::Request& request, std::string reason) {
  return {.action = {.capability = "inbox",
                     .params = {{"text", request.text}},
                     .status = core::status::kInbox,
                     .reason = std::move(reason)}};
}

}  // namespace

Pipeline::Pipeline(Parts parts) : parts_(std::move(parts)), road_(parts_) {
  road_.Add(std::make_unique<Sharing>(parts_));
}

core::Card Pipeline::Handle(const Context& ctx, core::Request request) const {
  const Monotonic::time_point start = Monotonic::now();
  if (!request.recorded_at.IsSet()) request.recorded_at = parts_.now();
  const auto turn = same_words_.Lock(ctx, store::ContentHash(request.device, request.text));
  const core::Session session = Recall(parts_, request);
  if (std::optional<core::Card> earlier = Repeated(parts_, request, session)) return *std::move(earlier);
  request.text = WithoutEcho(request.text, session.last_spoken);

  Context call = ctx.With(request).With(session);
  core::Card card = CardOf(request, parts_);
  road_.Hold(request.id);
  Result<std::vector<Reply>> replies =
      Do("request", [&]() -> Result<std::vector<Reply>> { return Answer(call, card); });
  if (!replies) replies = std::vector{Kept(request, replies.error().text())};
  Finish(road_, call, *std::move(replies), card);
  card.timings["total"] = Monotonic::now() - start;
  parts_.cards.SaveCard(card);
  Publish(parts_, card, card.request_id);
  road_.Release(request.id);
  return card;
}

std::vector<Reply> Pipeline::Answer(Context& ctx, core::Card& card) const {
  const core::Request& request = *ctx.Get<core::Request>();
  const core::Session& session = *ctx.Get<core::Session>();
  if (IsEcho(request.text, session.last_spoken)) {
    card.path = core::path::kSystem;
    return {
        {.action = {.capability = "none", .status = core::status::kDiscarded, .reason = "echo of kesp's own output"}}};
  }

  if (std::optional<Reply> reply = Answered(road_, ctx, card)) return {*std::move(reply)};

  Reading reading = Understand(road_, ctx, card.timings);
  card.path = reading.understanding.path;
  card.trace = TraceOf(reading);
  if (reading.answer) return {{.action = *reading.answer}};
  if (reading.error) {
    Reply kept = Kept(request, "translator unavailable: " + reading.error->text());
    const std::string failure = capability::FailureKind(*reading.error);
    if (!failure.empty()) kept.action.params.Set("provider_failure", failure);
    return {kept};
  }
  std::vector<core::Action> checked;
  if (reading.understanding.path == core::path::kTranslator) {
    checked = Verify(parts_, ctx, reading.understanding, *card.trace);
  }
  if (reading.understanding.intents.empty() && checked.empty()) return {Kept(request, "out of scope")};

  const Monotonic::time_point start = Monotonic::now();
  std::vector<Reply> replies;
  for (core::Intent intent : reading.understanding.intents) {
    if (intent.capability == "feedback") card.trace->refers_to = intent.spans["refers_to"] = session.last_card;
    replies.push_back(CarryOut(ctx, std::move(intent), static_cast<int>(replies.size())));
  }
  for (core::Action& action : checked) replies.push_back({.action = std::move(action)});
  card.timings["resolve_execute"] = Monotonic::now() - start;
  return replies;
}

Reply Pipeline::CarryOut(const Context& ctx, core::Intent intent, int place) const {
  const Command command = road_.Begin(ctx, std::move(intent), place);
  const Result<Reply> reply = Do("command", [&]() -> Result<Reply> { return road_.Handle(command); });
  return reply ? *reply : End(command, core::status::kInbox, reply.error().text());
}

}  // namespace kesp::pipeline
