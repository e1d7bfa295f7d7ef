// A time that is put right once everything is done.
#include <algorithm>
#include <chrono>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/behind.h"
#include "pipeline/road/filling.h"
#include "pipeline/words/answer.h"

namespace kesp::pipeline {
namespace {

bool CanMoveEvents(const Parts& parts) {
  const std::shared_ptr<capability::Target> target = parts.targets.For("event.move");
  const auto* const writer = dynamic_cast<const capability::CalendarWriter*>(target.get());
  return writer != nullptr && writer->Caps().update;
}

core::TimeValue Resolve(const Command& command, std::string_view said, core::TimeKind kind) {
  return command.language.times->Resolve(said, command.request().recorded_at, kind);
}

// The parts of a text from its first word on, and up to its last, the longest first; then the whole.
std::vector<std::string> Ends(const std::string& text) {
  const std::vector<std::string_view> words = text::Words(text);
  std::vector<std::string> ends;
  for (size_t count = words.size(); count-- > 1;) {
    ends.emplace_back(words.front().data(), words[count - 1].data() + words[count - 1].size());
    ends.emplace_back(words[words.size() - count].data(), words.back().data() + words.back().size());
  }
  ends.push_back(text);
  return ends;
}

// Whether it names a day and no hour: "Montag".
bool IsDay(const core::TimeValue& appointment) { return !appointment.start && !appointment.date.empty(); }

// What was said, with the day or the hour of the reminder that it leaves as it was: "morgen um neun" for "um neun".
std::string Completed(const Command& reminder, const Time& before, const std::string& said) {
  constexpr std::chrono::hours kDay(24);
  constexpr int kHalfDay = 12 * 3600;  // in seconds
  const Time& now = reminder.request().recorded_at;
  const core::TimeValue alone = Resolve(reminder, said, core::TimeKind::kReminder);
  const core::TimeValue day = Resolve(reminder, said, core::TimeKind::kAppointment);
  const bool has_hour = !IsDay(day);
  const bool has_day = (*reminder.language.words)["verify:day"].In(said) || (alone.start && *alone.start - now > kDay);
  if (has_hour && has_day) return said;
  const CivilSecond old = before.In(reminder.language.zone).Reading();
  for (const std::string& part : Ends(reminder.Said("time"))) {
    std::string both = Format("{} {}", part, said);
    const core::TimeValue time = Resolve(reminder, both, core::TimeKind::kReminder);
    if (!time.start || *time.start == before) continue;
    const CivilSecond reading = time.start->In(reminder.language.zone).Reading();
    const bool keeps_day = CivilDay(reading) == CivilDay(old);
    const bool keeps_hour = reading.hour() == old.hour() && reading.minute() == old.minute() &&
                            (day.date.empty() || Rfc3339(time.start->In(reminder.language.zone)).starts_with(day.date));
    if (has_hour ? keeps_day : keeps_hour) return both;
  }
  const bool is_same = alone.start && Contains(alone.rules, "U3") &&  // the bare hour that it already has
                       (alone.start->In(reminder.language.zone).Reading() - old) % kHalfDay == 0;
  return is_same ? reminder.Said("time") : said;
}

// "elf" of "Verschieb ihn auf elf": right behind an appointment or an alarm, that is what is meant. Empty for any other
// utterance.
std::string MovesIt(std::string_view utterance) {
  static const Expression kMoves(
      R"((?i)^\s*(?:bitte\s+|please\s+)?(?:(?:verschieb|verleg|verlänger)e?\s+(?:ihn|es|das|sie|den)|(?:stelle?|ändere?)\s+ihn|)"
      R"((?:move|shift|push|reschedule|postpone|change|make|set)\s+(?:it|that))\s+)"
      R"((?:bitte\s+)?(?:auf\s+|(?:back\s+)?to\s+|(?P<back>back)\s+(?:by\s+)?)?)"
      R"((?P<time>.+?)(?:,?\s+(?:bitte|please))?\s*[.!]*\s*$)");
  const std::optional<Match> moves = kMoves.Find(utterance);
  if (!moves) return "";
  return Format("{}{}", (*moves)["time"], moves->Has("back") ? " later" : "");
}

// "Was steht morgen an?" once more, for the day of "Und übermorgen?"
std::optional<core::Intent> AskedOnce(const Command& before) {
  constexpr std::string_view kQuestions[] = {"query.calendar", "query.free_time"};
  static const Expression kAnd(
      R"((?i)^\s*(?:(?:und|and)\s+)?(?:und|and|was\s+ist\s+mit|wie\s+sieht\s+es|what\s+about|how\s+about)\s+)"
      R"((?P<time>.+?)(?:\s+aus)?\s*[?.!]*\s*$)");
  if (!Contains(kQuestions, before.intent.capability)) return std::nullopt;
  const std::optional<Match> match = kAnd.Find(before.request().text);
  if (!match || !before.language.times->WindowOf((*match)["time"], before.request().recorded_at)) return std::nullopt;
  core::Intent again = before.intent;
  std::erase(again.features, "next");
  again.spans["time"] = (*match)["time"];
  return again;
}

// Names the event that was made, moved or found, and its day; empty when it was none, or several.
std::map<std::string, std::string> EventOf(const core::Action& done) {
  const json::Value& time = done.params.values()["time"];
  std::string title = done.params.Text(done.capability == "event.create" ? "title" : "resolved");
  std::string start = time[time["start"].IsNull() ? "date" : "start"].TextOrEmpty();
  if (done.capability == "query.event_search") {
    const json::Array& found = done.params.values()["events"].ListOrEmpty();
    if (found.size() != 1) return {};
    title = found.front()["title"].TextOrEmpty();
    start = found.front()["start"].TextOrEmpty();
  }
  constexpr size_t kDay = 10;  // "2026-03-12"
  if (title.empty()) return {};
  return {{"event", title}, {"event_day", start.substr(0, kDay)}};
}

// "Erinnere mich an die Wäsche" has no time yet, and is a to-do.
bool AsksToRemind(const core::Card& card) {
  const std::string text = text::Lower(card.text);
  const bool is_todo = card.actions.size() == 1 && card.actions.front().capability == "todo.create";
  return is_todo && (text.contains("erinner") || text.contains("remind"));
}

// A timer takes another length, an alarm or a reminder on the clock another time.
std::optional<core::Intent> OnClock(const Command& before, const core::Action& done, const std::string& said) {
  const json::Array& items = done.params.values()["items"].ListOrEmpty();
  if (items.size() != 1) return std::nullopt;
  const json::Value& item = items.front();
  const std::string& kind = item["kind"].TextOrEmpty();
  const bool is_timer = kind == "timer";
  std::string value = is_timer ? LengthFrom(before, said, true) : TimeFrom(before, said, true);
  const bool is_later = LaterBy(before, said).has_value();
  if (is_later) value = said;
  if (value.empty()) return std::nullopt;
  const Result<Time> start = ParseRfc3339(done.params.values()["time"]["start"].TextOrEmpty());
  const std::string filling = words::Filling(said, "time", *before.language.words);
  const bool is_series = !item["rrule"].TextOrEmpty().empty();  // all its rings, not the next one alone
  const bool keeps_hour = !is_timer && !is_later && IsDay(Resolve(before, filling, core::TimeKind::kAppointment));
  if (start && (is_series || keeps_hour)) value = Completed(before, *start, filling);
  return core::Intent{
      .capability = "clock.change",
      .spans = {{"id", item["id"].TextOrEmpty()}, {"kind", kind}, {is_timer ? "duration" : "time", std::move(value)}}};
}

// What is to be done in place of `done`, which `intent` has asked for; nothing where `said` is no time for it.
std::optional<core::Intent> Anew(const Road& road, const Context& ctx, core::Intent intent, const core::Action& done,
                                 const std::string& said, bool lacks_time) {
  constexpr std::string_view kClocks[] = {"clock.alarm", "clock.change", "clock.timer"};
  const bool is_done = done.status == core::status::kDone || done.status == core::status::kDraft;  // none that rings
  if (!is_done || intent.capability != done.capability) return std::nullopt;
  if (lacks_time) intent.capability = "reminder.create";
  const Command before = road.Begin(ctx, intent);
  if (Contains(kClocks, done.capability)) return OnClock(before, done, said);
  if (core::Intent move = {.capability = "event.move", .spans = EventOf(done)}; !move.spans.empty()) {
    if (!CanMoveEvents(road.parts()) || TimeFrom(road.Begin(ctx, move), said, true).empty()) return std::nullopt;
    move.spans["time"] = said;
    return move;
  }
  const std::string time = TimeFrom(before, said, true);
  const Result<Time> start = ParseRfc3339(done.params.values()["time"]["start"].TextOrEmpty());
  if (intent.capability != "reminder.create" || time.empty() || (!start && !lacks_time)) return std::nullopt;
  const std::string filling = words::Filling(said, "time", *before.language.words);
  intent.spans["time"] = lacks_time ? time : Completed(before, *start, filling);
  intent.spans["instead_of"] = done.target_id;
  return intent;
}

}  // namespace

std::vector<core::Intent> AboutTime(const Behind& behind) {
  const std::vector<core::Intent>& commands = behind.last.trace->understood->intents;
  if (commands.size() == 1) {
    if (auto again = AskedOnce(behind.road.Begin(behind.ctx, commands.front()))) return {*std::move(again)};
  }
  std::string said = behind.instead ? behind.said : MovesIt(behind.request.text);
  const bool lacks_time = AsksToRemind(behind.last);
  if (said.empty() && lacks_time) said = behind.request.text;
  if (said.empty()) return {};

  std::vector<core::Intent> anew;
  for (size_t i = 0; i < commands.size(); ++i) {
    auto intent = Anew(behind.road, behind.ctx, commands[i], behind.last.actions[i], said, lacks_time);
    if (intent) anew.push_back(*std::move(intent));
  }
  return anew.size() == 1 ? anew : std::vector<core::Intent>();  // which one is meant, nobody can tell
}

}  // namespace kesp::pipeline
