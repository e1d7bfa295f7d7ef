/*
 * Reads number words by looking them up in one table for both languages. NumberOf tries the whole
 * word first and then splits it at a hyphen or at "und", leaving Sum to look up and check both
 * parts.
 */
#include "base/number_words.h"

#include <algorithm>
#include <iterator>

namespace kesp {
namespace {

struct NumberWord {
  std::string_view word;
  int number;
};

// Between 20 and 90 only whole tens may stand here, since Sum accepts any entry in that range as
// the tens.
constexpr NumberWord kNumbers[] = {
    {"null", 0},       {"eins", 1},      {"zwei", 2},      {"zwo", 2},       {"drei", 3},      {"vier", 4},
    {"fünf", 5},       {"sechs", 6},     {"sieben", 7},    {"acht", 8},      {"neun", 9},      {"zehn", 10},
    {"elf", 11},       {"zwölf", 12},    {"dreizehn", 13}, {"vierzehn", 14}, {"fünfzehn", 15}, {"sechzehn", 16},
    {"siebzehn", 17},  {"achtzehn", 18}, {"neunzehn", 19}, {"zwanzig", 20},  {"dreißig", 30},  {"vierzig", 40},
    {"fünfzig", 50},   {"sechzig", 60},  {"siebzig", 70},  {"achtzig", 80},  {"neunzig", 90},  {"hundert", 100},
    {"tausend", 1000},

    {"fuenfzehn", 15}, {"fuenf", 5},     {"zwoelf", 12},   {"dreissig", 30}, {"fuenfzig", 50},

    {"zero", 0},       {"one", 1},       {"two", 2},       {"three", 3},     {"four", 4},      {"five", 5},
    {"six", 6},        {"seven", 7},     {"eight", 8},     {"nine", 9},      {"ten", 10},      {"eleven", 11},
    {"twelve", 12},    {"thirteen", 13}, {"fourteen", 14}, {"fifteen", 15},  {"sixteen", 16},  {"seventeen", 17},
    {"eighteen", 18},  {"nineteen", 19}, {"twenty", 20},   {"thirty", 30},   {"forty", 40},    {"fifty", 50},
    {"sixty", 60},     {"seventy", 70},  {"eighty", 80},   {"ninety", 90},   {"hundred", 100}, {"thousand", 1000},
};

std::optional<int> Sum(std::string_view tens, std::string_view ones) {
  const std::optional<int> ten = SimpleNumber(tens);
  // "ein" counts as 1 only within a joined word, as in "einundzwanzig"; alone it is an article and
  // missing from the table.
  const std::optional<int> one = ones == "ein" ? 1 : SimpleNumber(ones);
  if (!ten || *ten < 20 || *ten > 90 || !one || *one < 1 || *one > 9) return std::nullopt;
  return *ten + *one;
}

}  // namespace

std::optional<int> SimpleNumber(std::string_view word) {
  const auto found = std::ranges::find(kNumbers, word, &NumberWord::word);
  return found != std::end(kNumbers) ? std::optional(found->number) : std::nullopt;
}

std::optional<int> NumberOf(std::string_view word) {
  // Must come before the split, as "hundert" and "hundred" themselves contain "und".
  if (const std::optional<int> number = SimpleNumber(word)) return number;
  constexpr std::string_view kAnd = "und";
  if (const size_t hyphen = word.find('-'); hyphen != word.npos) {
    return Sum(word.substr(0, hyphen), word.substr(hyphen + 1));
  }
  const size_t joint = word.find(kAnd);
  // German puts the ones first, so the parts change places: "fünfundzwanzig" gives Sum "zwanzig"
  // and "fünf", which makes 25.
  return joint != word.npos ? Sum(word.substr(joint + kAnd.size()), word.substr(0, joint)) : std::nullopt;
}

}  // namespace kesp
