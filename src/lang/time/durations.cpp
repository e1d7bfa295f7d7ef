/*
 * Reads lengths of time by taking words off the front of a string_view until nothing is left.
 * SumOfLengths cleans the text and lets the language's `take` function consume one length after
 * another, which can build on the small Take helpers here. Difference strips lead and direction
 * words, hands the remainder to a `length` reader and applies the sign.
 */
#include "lang/time/durations.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

#include "base/number.h"
#include "base/text.h"
#include "lang/time/words.h"

namespace kesp::lang::time {
namespace {

// TakeClockForm recognises hours by this value, so unit tables must list them as exactly 3600.
constexpr int kHour = 3600;  // in seconds, as all units
constexpr int kDay = 24 * kHour;

std::optional<Duration> ClockForm(std::string_view word) {
  const std::vector<std::string_view> parts = text::Split(word, ":");
  if (parts.size() != 2 && parts.size() != 3) return std::nullopt;
  int64_t seconds = 0;
  for (const std::string_view part : parts) {
    const std::optional<uint32_t> value = ParseNumber<uint32_t>(part);
    // The parts are views into `word`, so equal addresses mark the first one. It alone may exceed
    // 59 or have other than two digits: "90:00" is 5400 seconds.
    const bool is_first = part.data() == word.data();
    if (!value || (!is_first && (part.size() != 2 || *value > 59))) return std::nullopt;
    // Each further part shifts the sum by 60: "1:05:00" goes 1, 65, 3900, and "5:30" gives 330.
    seconds = seconds * 60 + *value;
  }
  if (seconds > kDay) return std::nullopt;
  return std::chrono::seconds(seconds);
}

// Lower case and single blanks, without hyphens and the punctuation around it.
std::string Normal(std::string_view text) {
  constexpr std::string_view kEnds = " .!?";
  text = text::Trim(text);
  // For text of nothing but these characters the search gives npos, and npos + 1 wraps to 0,
  // leaving an empty view.
  text = text.substr(0, text.find_last_not_of(kEnds) + 1);
  const bool is_fraction = text.size() > 1 && text[0] == '.' && IsDigit(text[1]);  // ".5 hours"
  if (!text.empty() && !is_fraction) text.remove_prefix(text.find_first_not_of(kEnds));

  std::string lower = text::Lower(text);
  std::ranges::replace(lower, '-', ' ');
  return text::OneLine(lower);
}

// Behind a length.
constexpr ValueWord kDirections[] = {
    {" nach hinten", 1}, {" nach vorne", -1}, {" nach vorn", -1}, {" vor", -1},    {" später", 1},   {" länger", 1},
    {" mehr", 1},        {" früher", -1},     {" eher", -1},      {" kürzer", -1}, {" weniger", -1}, {" later", 1},
    {" longer", 1},      {" more", 1},        {" earlier", -1},   {" sooner", -1}, {" shorter", -1}, {" less", -1},
};

// Before a length they say the same as "später".
constexpr std::string_view kDifferenceLeads[] = {"add", "back", "by", "um"};

}  // namespace

std::optional<int> Find(std::span<const ValueWord> words, std::string_view word) {
  const auto found = std::ranges::find(words, word, &ValueWord::word);
  if (found == words.end()) return std::nullopt;
  return found->value;
}

std::string_view FirstWord(std::string_view rest) { return rest.substr(0, rest.find(' ')); }

bool Take(std::string_view& rest, std::string_view words) {
  if (!rest.starts_with(words)) return false;
  // Only whole words match: "um" is not taken from "umbau". On failure `rest` stays untouched, so
  // callers can try something else.
  if (rest.size() > words.size() && rest[words.size()] != ' ') return false;
  rest.remove_prefix(std::min(rest.size(), words.size() + 1));
  return true;
}

std::optional<int> TakeUnit(std::string_view& rest, std::span<const ValueWord> units) {
  const std::string_view word = FirstWord(rest);
  const std::optional<int> unit = Find(units, word);
  if (unit) Take(rest, word);
  return unit;
}

std::optional<Duration> TakeClockForm(std::string_view& rest, std::span<const ValueWord> units) {
  const std::string_view word = FirstWord(rest);
  const std::optional<Duration> length = ClockForm(word);
  if (!length) return std::nullopt;
  Take(rest, word);
  // ClockForm read "1:30" as 90 seconds; with an hour unit behind it, times 60 makes 5400.
  // TakeUnit stands first in the condition so that the unit is consumed even where it changes
  // nothing, as in "1:05:00 hours".
  const bool counts_hours = TakeUnit(rest, units) == kHour && std::ranges::count(word, ':') == 1;
  return counts_hours ? *length * 60 : *length;
}

std::optional<double> Numeral(std::string_view word) {
  // The first character must be a digit or dot, which keeps out signs and words such as "inf"
  // before parsing.
  if (word.empty() || (!IsDigit(word[0]) && word[0] != '.')) return std::nullopt;
  return ParseNumber<double>(word);
}

std::optional<Duration> Of(double number, int unit) {
  // Checked before rounding, so that the nanoseconds fit the integer llround returns.
  if (number * unit > kDay) return std::nullopt;
  return Duration(std::llround(number * (unit * 1e9)));
}

std::optional<Duration> SumOfLengths(std::string_view text, std::string_view conjunction, TakeLength take) {
  const std::string normal = Normal(text);
  std::string_view rest = normal;
  Duration sum{};
  while (!rest.empty()) {
    const bool is_first = rest.size() == normal.size();
    // A joining word is accepted only after something has been read. `take` must shorten `rest`
    // whenever it gives a length, because the loop ends on an empty `rest`.
    if (!is_first && (Take(rest, conjunction) || Take(rest, ","))) continue;
    const std::optional<Duration> length = take(rest);
    if (!length) return std::nullopt;
    sum += *length;
    if (sum > std::chrono::seconds(kDay)) return std::nullopt;
  }
  // Covers empty text as well as lengths that add up to zero.
  if (sum == Duration(0)) return std::nullopt;
  return sum;
}

std::optional<Duration> Difference(std::string_view text,
                                   const std::function<std::optional<Duration>(std::string_view text)>& length) {
  const std::string lower = text::Lower(text::Trim(text));
  std::string_view rest = lower;
  bool is_difference = false;
  // Each lead is tried once in table order without stopping at a match, so "back by 10 minutes"
  // loses both "back" and "by".
  for (const std::string_view lead : kDifferenceLeads) is_difference |= Take(rest, lead);
  const auto* const direction =
      std::ranges::find_if(kDirections, [rest](const ValueWord& each) { return rest.ends_with(each.word); });
  const bool has_direction = direction != std::end(kDirections);
  if (has_direction) rest.remove_suffix(direction->word.size());
  // Digits and colons alone are a time of day unless a direction follows. An empty `rest`, as left
  // by "um" alone, also ends here.
  const bool is_reading = !has_direction && rest.find_first_not_of("0123456789:") == rest.npos;  // "um 7:30"
  if (is_reading || (!is_difference && !has_direction)) return std::nullopt;
  const std::optional<Duration> span = length(rest);
  // Without a direction word the lead means later: "um 10 minuten" gives plus ten minutes, "5
  // minutes less" minus five.
  return span ? std::optional(*span * (has_direction ? direction->value : 1)) : std::nullopt;
}

}  // namespace kesp::lang::time
