#include "lang/de/durations.h"

#include <algorithm>
#include <string>

#include "lang/time/durations.h"

namespace kesp::lang::de {
namespace {

using namespace std::chrono_literals;
using time::Take;
using time::ValueWord;

constexpr ValueWord kUnits[] = {
    {"sekunde", 1},   {"sekunden", 1},   {"sek", 1},    {"sec", 1},        {"s", 1},
    {"minute", 60},   {"minuten", 60},   {"min", 60},   {"minütigen", 60}, {"minütiger", 60},
    {"stunde", 3600}, {"stunden", 3600}, {"std", 3600}, {"h", 3600},       {"stündigen", 3600},
};

constexpr ValueWord kOnes[] = {
    {"null", 0}, {"ein", 1},  {"eins", 1}, {"eine", 1},  {"einen", 1},  {"einer", 1}, {"zwei", 2},
    {"drei", 3}, {"vier", 4}, {"fünf", 5}, {"sechs", 6}, {"sieben", 7}, {"acht", 8},  {"neun", 9},
};

constexpr ValueWord kTens[] = {
    {"zehn", 10},     {"elf", 11},      {"zwölf", 12},    {"dreizehn", 13}, {"vierzehn", 14},
    {"fünfzehn", 15}, {"sechzehn", 16}, {"siebzehn", 17}, {"achtzehn", 18}, {"neunzehn", 19},
    {"zwanzig", 20},  {"dreißig", 30},  {"vierzig", 40},  {"fünfzig", 50},  {"sechzig", 60},
    {"siebzig", 70},  {"achtzig", 80},  {"neunzig", 90},  {"hundert", 100},
};

// "fünfundzwanzig".
std::optional<double> OnesAndTens(std::string_view word) {
  const size_t und = word.find("und");
  if (und == std::string_view::npos) return std::nullopt;
  const std::optional<int> ones = time::Find(kOnes, word.substr(0, und));
  const std::optional<int> tens = time::Find(kTens, word.substr(und + 3));
  if (!ones || !tens || *tens < 20) return std::nullopt;
  return *ones + *tens;
}

std::optional<double> WholeNumber(std::string_view word) {
  std::string typed(word);
  std::ranges::replace(typed, ',', '.');
  if (const std::optional<double> number = time::Numeral(typed)) return number;
  if (const std::optional<int> ones = time::Find(kOnes, word)) return *ones;
  if (const std::optional<int> tens = time::Find(kTens, word)) return *tens;
  return OnesAndTens(word);
}

std::optional<double> Number(std::string_view word) {
  if (word == "anderthalb") return 1.5;
  constexpr std::string_view kHalf = "einhalb";
  if (!word.ends_with(kHalf)) return WholeNumber(word);
  const std::optional<double> whole = WholeNumber(word.substr(0, word.size() - kHalf.size()));
  if (!whole) return std::nullopt;
  return *whole + 0.5;
}

// "halbe Stunde", "eine Viertelstunde".
std::optional<Duration> TakeFraction(std::string_view& rest) {
  std::string_view words = rest;
  Take(words, "ein") || Take(words, "eine") || Take(words, "einer");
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
