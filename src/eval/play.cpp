/*
 * Plays the turns of a case's setup in their order and then the case itself, all on one stage.
 * Every turn is derived from the case's own request, so device, speaker, room and language stay
 * the same while text and time change. The stage's clock is moved before each request, and what
 * the turns leave open is checked before the case is played.
 */
#include "eval/play.h"

#include <algorithm>
#include <chrono>
#include <string>
#include <vector>

#include "base/duration.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

constexpr Duration kBetweenTurns = std::chrono::seconds(30);

// Satellites take a voice that they do not recognise for the one who lives there.
std::string SpeakerOf(const Case& test) {
  if (test.speaker == "unknown") return "";
  if (test.speaker != "unrecognized") return test.speaker;
  return test.device.starts_with("satellite") ? kDefaultSpeaker : "";
}

core::Request RequestOf(const Case& test, std::string_view language) {
  core::Request request = {.id = test.id,
                           .text = test.text,
                           .language = std::string(language),
                           .device = test.device,
                           .speaker = SpeakerOf(test),
                           .mode = test.mode,
                           .recorded_at = test.recorded_at,
                           .room = test.room,
                           .room_public = test.device == "satellite_workshop"};
  if (!test.room.empty()) request.origin = {.connector = "homeassistant", .area = test.room};
  return request;
}

// The turn with this place among the setup's, counted from 0.
core::Request TurnOf(const core::Request& request, const Setup& setup, size_t place) {
  const Turn& turn = setup.turns[place];
  // Turns without a usable `before` lie 30 seconds apart: of two, the first is 60 seconds before
  // the case and the second 30.
  const Duration usual = Times(kBetweenTurns, static_cast<int64_t>(setup.turns.size() - place));
  core::Request earlier = request;
  // A turn with `same_id` keeps the case's id, so the stage gets two requests with one id. The
  // others become "id#1", "id#2" and so on.
  if (!turn.same_id) earlier.id = Format("{}#{}", request.id, place + 1);
  earlier.text = turn.text;
  // `before` counts back from the case, not from the next turn.
  earlier.recorded_at = request.recorded_at - ParseDuration(turn.before).value_or(usual);
  return earlier;
}

// Cards of the same request differ at least in the time that they took.
bool IsSame(const core::Card& a, const core::Card& b) {
  return a.request_id == b.request_id && a.at == b.at && a.timings == b.timings;
}

}  // namespace

Result<Played> Play(const Context& ctx, const Stage& stage, const Case& test, std::string_view language) {
  const core::Request request = RequestOf(test, language);
  const Setup setup = test.setup.value_or(Setup());
  std::vector<core::Card> earlier;
  for (size_t i = 0; i < setup.turns.size(); ++i) {
    const core::Request turn = TurnOf(request, setup, i);
    stage.set_clock(ctx, turn.recorded_at);
    earlier.push_back(stage.handle(ctx, turn));
    TRY(ctx.Alive());
  }
  stage.set_clock(ctx, test.processed_at.value_or(request.recorded_at));
  // The stage is asked only if the setup names something open. Otherwise both sides are empty and
  // the check passes, whatever the turns left.
  const std::string open = setup.open.empty() ? "" : stage.open(request);
  if (open != setup.open) {
    return Error(Format("setup: the turns leave {} open, want {}", text::Quote(open), text::Quote(setup.open)));
  }
  Played played = {.card = stage.handle(ctx, request)};
  played.repeated = std::ranges::any_of(earlier, [&](const core::Card& card) { return IsSame(card, played.card); });
  return played;
}

}  // namespace kesp::eval
