#include "pipeline/road/another_time.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/filling.h"
#include "pipeline/words/answer.h"

namespace kesp::pipeline {
namespace {

bool CanMoveEvents(const Parts& parts) {
  const std::shared_ptr<capability::Target> target = parts.targets.For("event.move");
  const auto* const writer = dynamic_cast<const capability::CalendarWriter*>(target.get());
  return writer != nullptr && writer->Caps().update;
}

// What is meant in place of what was done: "um elf" of "Nein, doch lieber um elf". Empty where nothing is put right.
std::string Instead(std::string_view utterance, const words::Lexicon& lexicon) {
  const std::string_view behind = words::BehindNo(utterance);
  if (behind.size() == utterance.size()) return "";
  const std::vector<words::Token> tokens = words::Tokens(behind);
  const auto said = std::ranges::find_if_not(
      tokens, [&](const words::Token& token) { return lexicon["verify:correction_skip"].Is(token.word); });
  return said == tokens.end() ? "" : std::string(behind.substr(said->place.start));
}

core::TimeValue Resolve(const Command& command, std::string_view said, core::TimeKind kind) {
  return command.language.times->Resolve(said, command.request().recorded_at, kind);
}

// The parts of a text from its first word on, and up to its last, the longest first.
std::vector<std::string> Ends(const std::string& text) {
  const std::vector<std::string_view> words = text::Words(text);
  std::vector<std::string> ends;
  for (size_t count = words.size(); count-- > 1;) {
    ends.emplace_back(words.front().data(), words[count - 1].data() + words[count - 1].size());
    ends.emplace_back(words[words.size() - count].data(), words.back().data() + words.back().size());
  }
  return ends;
}

// What was said, with the day or the hour of the reminder that it leaves as it was: "morgen um neun" for "um neun".
std::string Completed(const Command& reminder, const Time& before, const std::string& said) {
  constexpr std::chrono::hours kDay(24);
  const Time& now = reminder.request().recorded_at;
  const core::TimeValue alone = Resolve(reminder, said, core::TimeKind::kReminder);
  const core::TimeValue day = Resolve(reminder, said, core::TimeKind::kAppointment);
  const bool has_hour = day.start || day.date.empty();
  const bool has_day = (*reminder.language.words)["verify:day"].In(said) || (alone.start && *alone.start - now > kDay);
  if (has_hour && has_day) return said;
  const CivilSecond old = before.In(reminder.language.zone).Reading();
  for (const std::string& part : Ends(reminder.Said("time"))) {
    std::string both = Format("{} {}", part, said);
    const core::TimeValue time = Resolve(reminder, both, core::TimeKind::kReminder);
    if (!time.start || *time.start == before) continue;
    const CivilSecond reading = time.start->In(reminder.language.zone).Reading();
    const bool keeps_day = CivilDay(reading) == CivilDay(old);
    const bool keeps_hour = reading.hour() == old.hour() && reading.minute() == old.minute();
    if (has_hour ? keeps_day : keeps_hour) return both;
  }
  return said;
}

// "Erinnere mich an die Wäsche" has no time yet, and is a to-do.
bool AsksToRemind(const core::Card& card) {
  const std::string text = text::Lower(card.text);
  return card.actions.front().capability == "todo.create" && (text.contains("erinner") || text.contains("remind"));
}

// The card of one thing that was done a moment ago; null for any other.
store::Cards::CardPtr JustDone(const Parts& parts, const Context& ctx) {
  const core::Request& request = *ctx.Get<core::Request>();
  const store::Cards::CardPtr last = parts.cards.Card(ctx.Get<core::Session>()->last_card);
  if (last == nullptr || last->actions.size() != 1 || !last->trace || !last->trace->understood) return nullptr;
  const bool is_recent = request.recorded_at - last->recorded_at <= parts.windows.dialog;
  const bool is_own = is_recent && last->speaker == request.speaker;
  const bool is_one = last->trace->understood->intents.size() == 1;
  return is_own && is_one && last->actions.front().status == core::status::kDone ? last : nullptr;
}

// A timer takes another length, an alarm another time.
std::optional<core::Intent> OnClock(const Command& before, const core::Action& done, const std::string& said) {
  const bool is_timer = done.capability == "clock.timer";
  if ((!is_timer && done.capability != "clock.alarm") || done.target_id.empty()) return std::nullopt;
  std::string value = is_timer ? LengthFrom(before, said, true) : TimeFrom(before, said, true);
  if (value.empty()) return std::nullopt;
  return core::Intent{.capability = "clock.change",
                      .spans = {{"id", done.target_id}, {is_timer ? "duration" : "time", std::move(value)}}};
}

}  // namespace

std::optional<core::Understanding> AnotherTime(const Road& road, const Context& ctx) {
  const Parts& parts = road.parts();
  const core::Request& request = *ctx.Get<core::Request>();
  const store::Cards::CardPtr last = JustDone(parts, ctx);
  if (last == nullptr) return std::nullopt;
  std::string said = Instead(request.text, *parts.LanguageOf(request).words);
  const bool lacks_time = AsksToRemind(*last);
  if (said.empty() && lacks_time) said = request.text;
  if (said.empty()) return std::nullopt;

  const core::Action& done = last->actions.front();
  core::Intent intent = last->trace->understood->intents.front();
  if (intent.capability != done.capability) return std::nullopt;
  if (lacks_time) intent.capability = "reminder.create";
  const Command before = road.Begin(ctx, intent);
  if (std::optional<core::Intent> changed = OnClock(before, done, said)) {
    return core::Understanding{.intents = {*std::move(changed)}, .path = core::path::kFastPath};
  }
  const std::string time = TimeFrom(before, said, true);
  const Result<Time> start = ParseRfc3339(done.params.values()["time"]["start"].TextOrEmpty());
  if (time.empty() || (!start && !lacks_time)) return std::nullopt;
  if (intent.capability == "reminder.create") {
    const std::string filling = words::Filling(said, "time", *before.language.words);
    intent.spans["time"] = lacks_time ? time : Completed(before, *start, filling);
    intent.spans["instead_of"] = done.target_id;
  } else if (intent.capability == "event.create" && CanMoveEvents(parts)) {
    intent = {.capability = "event.move", .spans = {{"event", done.params.Text("title")}, {"time", said}}};
  } else {
    return std::nullopt;
  }
  return core::Understanding{.intents = {std::move(intent)}, .path = core::path::kFastPath};
}

}  // namespace kesp::pipeline
