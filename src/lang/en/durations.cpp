#include "lang/en/durations.h"

#include "base/number_words.h"
#include "base/text.h"
#include "lang/time/durations.h"

namespace kesp::lang::en {
namespace {

using time::Take;
using time::ValueWord;

constexpr ValueWord kUnits[] = {
    {"second", 1}, {"seconds", 1}, {"sec", 1},     {"secs", 1},     {"s", 1},     {"minute", 60}, {"minutes", 60},
    {"min", 60},   {"mins", 60},   {"hour", 3600}, {"hours", 3600}, {"hr", 3600}, {"hrs", 3600},  {"h", 3600},
};

// Phrases without a number, in seconds.
constexpr ValueWord kFractions[] = {
    {"half an hour", 1800},        {"half hour", 1800},         {"a half hour", 1800},   {"half a minute", 30},
    {"a quarter of an hour", 900}, {"quarter of an hour", 900}, {"a quarter hour", 900},
};

std::optional<int> SpokenNumber(std::string_view word) { return word == "a" || word == "an" ? 1 : SimpleNumber(word); }

// One word, or two as in "twenty five".
std::optional<double> TakeNumber(std::string_view& rest) {
  const std::string_view word = time::FirstWord(rest);
  if (const std::optional<double> number = time::Numeral(word)) {
    Take(rest, word);
    return number;
  }
  const std::optional<int> number = SpokenNumber(word);
  if (!number) return std::nullopt;
  Take(rest, word);
  if (*number < 20) return *number;

  const std::string_view next = time::FirstWord(rest);
  const std::optional<int> ones = SimpleNumber(next);
  if (!ones || *ones < 1 || *ones > 9) return *number;
  Take(rest, next);
  return *number + *ones;
}

std::optional<Duration> TakeLength(std::string_view& rest) {
  for (const auto& [words, seconds] : kFractions) {
    if (Take(rest, words)) return std::chrono::seconds(seconds);
  }
  if (const std::optional<Duration> length = time::TakeClockForm(rest, kUnits)) return length;
  std::optional<double> number = TakeNumber(rest);
  if (!number) return std::nullopt;
  if (Take(rest, "and a half")) *number += 0.5;  // "two and a half hours"
  const std::optional<int> unit = time::TakeUnit(rest, kUnits);
  if (!unit) return std::nullopt;
  if (rest == "and a half" || rest == "and one half") {  // "an hour and a half"
    *number += 0.5;
    rest = {};
  }
  return time::Of(*number, *unit);
}

}  // namespace

std::optional<Duration> SpokenDuration(std::string_view text) { return time::SumOfLengths(text, "and", TakeLength); }

bool IsNumber(std::string_view word) { return time::Numeral(word) || SpokenNumber(text::Lower(word)); }

}  // namespace kesp::lang::en
