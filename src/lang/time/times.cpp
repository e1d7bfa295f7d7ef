/*
 * Passes each question on to the function pointers of a grammar, together with the stored options,
 * and turns the answers into the types of the core and the fast path. A Result becomes a TimeValue
 * in ValueOf, whichever method asked for it. Extract and FindTime both search with the grammar's
 * extract and work out from the found view where the phrase stands.
 */
#include "lang/time/times.h"

#include <string>
#include <utility>

#include "base/text.h"

namespace kesp::lang::time {
namespace {

// "2026-03-11 09:30", or the day alone; empty for a reading that has neither.
std::string Told(const Result& reading) {
  if (!reading.start) return reading.date;
  return ToText(CivilMinute(reading.start->Reading()));
}

// The end of the last day, of several; none for one day and for a clock time.
std::optional<Time> EndOfDays(const Result& result, const Zone& zone) {
  const std::optional<CivilDay> last = ParseDay(result.to);
  // Days written as year, month and day sort as text in the order of time, so no second parse is
  // needed.
  if (!last || result.start || result.to <= result.from) return std::nullopt;
  // The end is the midnight after the last day: a span to 2026-03-13 ends at 2026-03-14 00:00 in
  // the zone.
  return Time::At(CivilSecond(*last + 1), zone);
}

// The initializers run in the order written, and EndOfDays still reads the first and last day.
// That is why the first day is moved out only after the value is built.
core::TimeValue ValueOf(Result result, const Zone& zone) {
  core::TimeValue value = {.type = std::move(result.type),
                           .start = result.start ? result.start : result.dtstart,
                           .end = result.end ? result.end : EndOfDays(result, zone),
                           .date = std::move(result.date),
                           .rrule = std::move(result.rrule),
                           .certainty = std::move(result.certainty),
                           .rules = std::move(result.rules),
                           .reason = std::move(result.reason)};
  if (value.date.empty() && value.type == type::kAllDay) value.date = std::move(result.from);
  for (const Result& reading : result.alternatives) {
    // A reading with neither a start nor a date has nothing to show and is dropped.
    if (std::string told = Told(reading); !told.empty()) value.alternatives.push_back(std::move(told));
  }
  return value;
}

// Both views must lie in the same buffer, so a grammar's extract has to return a piece of the text
// it was given, not a copy.
size_t StartOf(std::string_view phrase, std::string_view text) {
  return static_cast<size_t>(phrase.data() - text.data());
}

}  // namespace

Times::Times(const Grammar& grammar, Options options) : grammar_(grammar), options_(std::move(options)) {}

std::optional<core::TimeResolver::Extraction> Times::Extract(std::string_view text, const Time& reference,
                                                             core::TimeKind kind) const {
  std::optional<time::Extraction> found = grammar_.extract(text, reference, kind, options_);
  if (!found) return std::nullopt;
  const size_t start = StartOf(found->phrase, text);
  // The blank keeps the words on either side of the phrase from growing together.
  const std::string rest = Format("{} {}", text.substr(0, start), text.substr(start + found->phrase.size()));
  // The configured location decides the zone; without one, the reference time does.
  return Extraction{std::string(found->phrase), text::OneLine(rest),
                    ValueOf(std::move(found->result), options_.location.value_or(reference.zone()))};
}

core::TimeValue Times::Resolve(std::string_view phrase, const Time& reference, core::TimeKind kind) const {
  return ValueOf(grammar_.parse(phrase, reference, kind, options_), options_.location.value_or(reference.zone()));
}

std::optional<core::Window> Times::WindowOf(std::string_view phrase, const Time& reference) const {
  return grammar_.window(phrase, reference, options_);
}

core::TimeValue Times::Moved(std::string_view phrase, const core::Event& event, const Time& reference) const {
  return ValueOf(grammar_.moved(phrase, event, reference, options_), options_.location.value_or(reference.zone()));
}

std::optional<fastpath::TimeExtractor::Phrase> Times::FindTime(std::string_view text, core::TimeKind kind,
                                                               const Time& reference) const {
  const std::optional<time::Extraction> found = grammar_.extract(text, reference, kind, options_);
  if (!found) return std::nullopt;
  const size_t start = StartOf(found->phrase, text);
  // The end is exclusive, one past the last character.
  return Phrase{.start = start, .end = start + found->phrase.size()};
}

}  // namespace kesp::lang::time
