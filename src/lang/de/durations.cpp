/*
 * Reads a German phrase as a length of time. SpokenDuration leaves the walk over the text to
 * time::SumOfLengths, which gets "und" and TakeLength, the reader of a single length. TakeLength
 * tries a fraction, then a clock form, then a number with a unit, and cuts what it has understood
 * from the front of the text.
 */
#include "lang/de/durations.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/number_words.h"
#include "lang/time/durations.h"

namespace kesp::lang::de {
namespace {

using namespace std::chrono_literals;
using time::Take;
using time::ValueWord;

// The numbers are seconds in one unit, so "zweieinhalb Minuten" is 2.5 times 60, which makes 150
// seconds.
constexpr ValueWord kUnits[] = {
    {"sekunde", 1},   {"sekunden", 1},   {"sek", 1},    {"sec", 1},        {"s", 1},
    {"minute", 60},   {"minuten", 60},   {"min", 60},   {"minütigen", 60}, {"minütiger", 60},
    {"stunde", 3600}, {"stunden", 3600}, {"std", 3600}, {"h", 3600},       {"stündigen", 3600},
};

constexpr std::string_view kOne[] = {"ein", "eine", "einen", "einer"};

std::optional<double> WholeNumber(std::string_view word) {
  std::string typed(word);
  // Numeral gets "0.5" for the German "0,5".
  std::ranges::replace(typed, ',', '.');
  if (const std::optional<double> number = time::Numeral(typed)) return number;
  return Contains(kOne, word) ? 1 : NumberOf(word);
}

std::optional<double> Number(std::string_view word) {
  if (word == "anderthalb") return 1.5;
  constexpr std::string_view kHalf = "einhalb";
  // "zweieinhalb" leaves "zwei", which gives 2, and 0.5 is added below. "einhalb" alone leaves an
  // empty word, and the tests want that refused.
  if (!word.ends_with(kHalf)) return WholeNumber(word);
  const std::optional<double> whole = WholeNumber(word.substr(0, word.size() - kHalf.size()));
  if (!whole) return std::nullopt;
  return *whole + 0.5;
}

// "halbe Stunde", "eine Viertelstunde".
std::optional<Duration> TakeFraction(std::string_view& rest) {
  // Works on a copy: "eine Stunde" loses its "eine" here without being a fraction, and rest must
  // still hold that word for TakeLength to read it as 1.
  std::string_view words = rest;
  Take(words, "ein") || Take(words, "eine") || Take(words, "ne") || Take(words, "einer");
  std::optional<Duration> length;
  if (Take(words, "viertelstunde")) {
    length = 15min;
  } else if (Take(words, "dreiviertelstunde")) {
    length = 45min;
  } else if (Take(words, "halbe") || Take(words, "halben") || Take(words, "1/2")) {
    if (const std::optional<int> unit = time::TakeUnit(words, kUnits)) length = time::Of(0.5, *unit);
  }
  if (length) rest = words;
  return length;
}

std::optional<Duration> TakeLength(std::string_view& rest) {
  if (const std::optional<Duration> length = TakeFraction(rest)) return length;
  if (const std::optional<Duration> length = time::TakeClockForm(rest, kUnits)) return length;
  const std::string_view word = time::FirstWord(rest);
  const std::optional<double> number = Number(word);
  if (!number) return std::nullopt;
  Take(rest, word);
  const std::optional<int> unit = time::TakeUnit(rest, kUnits);
  if (!unit) return std::nullopt;
  return time::Of(*number, *unit);
}

}  // namespace

std::optional<Duration> SpokenDuration(std::string_view text) { return time::SumOfLengths(text, "und", TakeLength); }

}  // namespace kesp::lang::de
