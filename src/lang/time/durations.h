// What reading a spoken length of time has in common in both languages: "zehn Minuten", "1:30 hours". A language adds
// its words and turns of phrase. The text still to be read is in lower case, with single blanks between its words.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>

#include "base/duration.h"

namespace kesp::lang::time {

// A word that stands for a number, or for a unit of so many seconds.
struct ValueWord {
  std::string_view word;
  int value;
};
std::optional<int> Find(std::span<const ValueWord> words, std::string_view word);

std::string_view FirstWord(std::string_view rest);

// Takes the words off the front of `rest` when they stand there.
bool Take(std::string_view& rest, std::string_view words);

// Takes a unit off and gives its seconds.
std::optional<int> TakeUnit(std::string_view& rest, std::span<const ValueWord> units);

// Takes off minutes and seconds as in "5:30" or "5:30 minutes", hours and minutes as in "1:30 hours", or all three as
// in "1:05:00".
std::optional<Duration> TakeClockForm(std::string_view& rest, std::span<const ValueWord> units);

// A number as people type it: "10", "1.5". Never negative and never infinite.
std::optional<double> Numeral(std::string_view word);

// So many units, rounded to the nanosecond; none beyond a day.
std::optional<Duration> Of(double number, int unit);

// Takes one length off the front of the text.
using TakeLength = std::optional<Duration> (*)(std::string_view& rest);

// The sum of all lengths in a text as it was said, between which `conjunction` or a comma may stand. More than nothing
// and at most a day; none for any other text.
std::optional<Duration> SumOfLengths(std::string_view text, std::string_view conjunction, TakeLength take);

// How much later or longer something is to be than it was: "eine Stunde später", "um 10 Minuten", "5 minutes less".
// Below zero for earlier and shorter, none for any other text. `length` reads lengths of time.
std::optional<Duration> Difference(std::string_view text,
                                   const std::function<std::optional<Duration>(std::string_view text)>& length);

}  // namespace kesp::lang::time
