#include "pipeline/words/things.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"

namespace kesp::pipeline::words {
namespace {

// clang-format off

// What is on one shelf or one plate. Both languages stand together: people shop in either.
constexpr std::string_view kWhole[] = {
    "erbsen und karotten", "erbsen und möhren", "fisch und chips", "herr und frau",

    "arm and hammer", "ben and jerry's", "cheese and onion", "cookies and cream", "cream and onion", "fish and chips",
    "half and half", "head and shoulders", "mac and cheese", "macaroni and cheese", "m and m's", "mr and mrs",
    "pork and beans", "salt and vinegar", "spaghetti and meatballs"};

// They go with both words before them: "ham and cheese sandwiches".
constexpr std::string_view kOfBoth[] = {"grinder", "grinders", "mill",   "mills",      "sandwich", "sandwiches",
                                        "set",     "shaker",   "shakers"};

// They go with what follows: "red and white wine". German ones are not capitalized, and so are told from things.
constexpr std::string_view kQualities[] = {
    "big", "black", "blue", "brown", "cold", "dark", "dry", "fresh", "green", "hot", "large", "light", "long", "red",
    "short", "small", "sour", "sweet", "thick", "thin", "warm", "wet", "white", "yellow"};

constexpr std::string_view kWith[] = {"for", "für", "mit", "ohne", "with", "without"};

// Lists of what has a title of its own, by a part of their names.
constexpr std::string_view kTitles[] = {"book",  "buch", "bücher", "film",  "lese",  "lied",  "movie", "musi",
                                        "playl", "read", "serien", "shows", "songs", "watch"};

// clang-format on

bool IsCapitalized(const Token& token, std::string_view text) {
  const std::string_view word = token.place.In(text);
  return text::Lower(word) != word;
}

// "Müll rausbringen" ends in a verb, "frische Milch" does not.
bool EndsInVerb(const std::vector<Token>& tokens, std::string_view text) {
  return !IsCapitalized(tokens.back(), text) && tokens.back().word.ends_with("n");
}

// Whether the words on both sides of an "and" are one thing, or nobody can tell.
bool AreOne(std::string_view before, std::string_view after, bool german, const Lexicon& lexicon) {
  static const Phrases whole(kWhole);
  const std::vector<Token> first = Tokens(before);
  const std::vector<Token> second = Tokens(after);
  if (first.empty() || second.empty() || before.ends_with('-')) return true;
  if (whole.In(Format("{} {} {}", first.back().word, german ? "und" : "and", Joined(second)))) return true;
  if (std::ranges::any_of(first, [](const Token& token) { return Contains(kWith, token.word); })) return true;
  if (lexicon["number"].Is(before)) return true;  // "one and a half pounds of beef"

  const bool does_something = lexicon["verify:imperative"].At(first) > 0;  // "Buy milk and eggs"
  if (does_something && lexicon["verify:imperative"].At(second) == 0) return true;
  if (!german)
    return Contains(kQualities, first.back().word) || (second.size() > 1 && Contains(kOfBoth, second.back().word));

  const auto names = [](const std::vector<Token>& tokens, std::string_view text) {
    return std::ranges::any_of(tokens, [text](const Token& token) { return IsCapitalized(token, text); });
  };
  const bool one_names = names(first, before);
  if (one_names != names(second, after)) return true;  // "roten und weißen Wein", "Fenster putzen und streichen"
  return one_names && EndsInVerb(second, after) && !EndsInVerb(first, before);  // "Milch und Brot kaufen"
}

// "1,5 Liter Milch"
bool IsDecimal(std::string_view before, std::string_view mark, std::string_view after) {
  return mark == "," && !before.empty() && !after.empty() && text::IsDigit(static_cast<unsigned char>(before.back())) &&
         text::IsDigit(static_cast<unsigned char>(after.front()));
}

}  // namespace

std::vector<std::string_view> Things(std::string_view said, std::string_view list, const Lexicon& lexicon) {
  static const Expression kBetween(R"((?i)\s*,\s*(?:(?:und|and)\s+)?|\s+(und|and|sowie)\s+)");
  std::vector<std::string_view> things;
  const std::string name = text::Lower(list);
  const bool has_titles = std::ranges::any_of(kTitles, [&](std::string_view part) { return name.contains(part); });
  if (has_titles && !said.contains(',')) return {text::Trim(said)};
  const std::vector<Match> marks = kBetween.FindAll(said);
  size_t start = 0;
  for (size_t i = 0; i < marks.size(); ++i) {
    const size_t place = marks[i].start();
    const size_t end = place + marks[i][0].size();
    const std::string_view before = text::Trim(said.substr(start, place - start));
    const std::string_view after = said.substr(end, (i + 1 < marks.size() ? marks[i + 1].start() : said.size()) - end);
    const bool are_one = marks[i].Has(1) ? AreOne(before, after, text::Lower(marks[i][1]) != "and", lexicon)
                                         : IsDecimal(before, marks[i][0], after);
    if (are_one) continue;
    if (!before.empty()) things.push_back(before);
    start = end;
  }
  if (start < said.size()) things.push_back(text::Trim(said.substr(start)));
  return things;
}

}  // namespace kesp::pipeline::words
