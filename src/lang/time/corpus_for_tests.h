// How tests of time phrases are written: one answer, then all the phrases that must give it.
//
//   Expect(de::ParseTime, TimeKind::kReminder, "2026-03-11T10:00:00+01:00",
//          {{"point 2026-03-12T09:00 assumption_minor R2 T2", {"morgen", "Morgen!", "bitte noch morgen"}}});
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "core/corpus_for_tests.h"
#include "core/ports/time_resolver.h"
#include "core/window.h"
#include "lang/time/extract.h"
#include "lang/time/options.h"
#include "lang/time/result.h"

namespace kesp::lang::time {

using Parser = std::function<Result(std::string_view phrase, const Time& now, core::TimeKind kind, const Options&)>;
using Finder = std::function<std::optional<Extraction>(std::string_view utterance, const Time& now, core::TimeKind kind,
                                                       const Options&)>;

// Minutes suffice, seconds are shown when there are any.
inline std::string Shown(const Time& time) {
  const std::string text = Rfc3339(time);
  return text.substr(0, time.Reading().second() == 0 ? 16 : 19);
}

// The parts that are there, in this order: type, date, from..to, start-end, series, grade, rules, then each alternative
// after "|" and the reason after "--".
inline std::string Told(const Result& result) {
  std::vector<std::string> parts;
  const auto add = [&parts](const std::string& part) {
    if (!part.empty()) parts.push_back(part);
  };
  add(result.type);
  add(result.date);
  if (!result.from.empty()) add(result.from + ".." + result.to);
  if (result.start) add(Shown(*result.start));
  if (result.dtstart) add(Shown(*result.dtstart));
  if (result.end) add("-" + Shown(*result.end));
  add(result.rrule);
  if (result.approx) add("approx");
  add(result.priority);
  add(text::Join(result.hints, " "));
  add(result.certainty);
  add(text::Join(result.rules, " "));
  for (const Result& other : result.alternatives) add("| " + Told(other));
  if (!result.reason.empty()) add("-- " + result.reason);
  return text::Join(parts, " ");
}

inline void Expect(const Parser& parse, core::TimeKind kind, std::string_view now, const std::vector<core::Case>& cases,
                   const Options& options = {}) {
  SCOPED_TRACE(Format("said at {}", now));
  const Time reference = *ParseRfc3339(now);
  core::Expect([&](std::string_view phrase) { return Told(parse(phrase, reference, kind, options)); }, cases);
}

using Asked = std::function<std::optional<core::Window>(std::string_view phrase, const Time& now, const Options&)>;

// What questions look at: "2026-03-13T18:00..2026-03-14", without midnights, and "-" for nothing.
inline void ExpectWindows(const Asked& window_of, std::string_view now, const std::vector<core::Case>& cases) {
  SCOPED_TRACE(Format("said at {}", now));
  const auto shown = [](const Time& time) {
    const std::string text = Shown(time);
    return text.ends_with("T00:00") ? text.substr(0, 10) : text;
  };
  const auto told = [&](std::string_view phrase) {
    const auto window = window_of(phrase, *ParseRfc3339(now), {});
    return window ? Format("{}..{}", shown(window->from), shown(window->to)) : "-";
  };
  core::Expect(told, cases);
}

using Mover = std::function<Result(std::string_view phrase, const core::Event& event, const Time& now, const Options&)>;

// Where an event goes from `start` and `end`, which are days for one of whole days: "2026-03-12T15:00..T16:00", with
// "all day" behind days and "?" behind what is asked about.
inline void ExpectMoves(const Mover& moved, std::string_view now, std::string_view start, std::string_view end,
                        const std::vector<core::Case>& cases) {
  SCOPED_TRACE(Format("said at {} of {} to {}", now, start, end));
  const Time reference = *ParseRfc3339(now);
  const auto at = [&](std::string_view reading) {
    const std::string text = Format("{}{}", reading, reading.size() == 10 ? "T00:00" : "");
    return Time::At(ParseRfc3339(text + ":00Z")->Reading(), reference.zone());
  };
  const core::Event event = {.start = at(start), .end = at(end), .all_day = start.size() == 10};
  const auto told = [&](std::string_view phrase) -> std::string {
    const Result result = moved(phrase, event, reference, {.location = reference.zone()});
    const bool is_asked = core::Rank(result.certainty) >= core::Rank(core::certainty::kAmbiguous);
    if (is_asked || !result.start || !result.end) return "?";
    const std::string from = Shown(*result.start);
    const std::string to = Shown(*result.end);
    if (result.type == type::kAllDay) return Format("{}..{} all day", from.substr(0, 10), to.substr(0, 10));
    return Format("{}..{}", from, from.substr(0, 10) == to.substr(0, 10) ? to.substr(10) : to);
  };
  core::Expect(told, cases);
}

// Each utterance has its time phrase in brackets, as in "ruf Anna [morgen] an".
inline void ExpectFound(const Finder& find, std::string_view now, std::span<const std::string_view> marked) {
  for (const std::string_view expected : marked) {
    std::string utterance(expected);
    std::erase_if(utterance, [](char c) { return c == '[' || c == ']'; });
    const auto found = find(utterance, *ParseRfc3339(now), core::TimeKind::kReminder, {});
    std::string told = utterance;
    if (found) {
      const auto start = static_cast<size_t>(found->phrase.data() - utterance.data());
      told.replace(start, found->phrase.size(), Format("[{}]", found->phrase));
    }
    EXPECT_EQ(told, expected);
  }
}

}  // namespace kesp::lang::time
