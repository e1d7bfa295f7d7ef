/*
 * Brings text into forms that can be compared, one by spelling and one by sound. Normalize lowers
 * and folds one character after another, and Joined and Tokens build on its result. PhoneticCode
 * works on the text as given: it splits at white space, reduces each word to the letters a to z,
 * turns each letter into digits by its neighbours and merges repeated digits. The two paths have
 * fold tables of their own, so a change to one leaves the other as it was.
 */
#include "people/phonetic.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"

namespace kesp::people {
namespace {

struct Fold {
  std::string_view replacement;
  std::u32string_view letters;
};

// Looked up after lowering, so the rows need lower-case letters only. An umlaut becomes two
// letters here: "ü" gives "ue".
constexpr Fold kNormalFolds[] = {
    {"ae", U"äæ"},   {"oe", U"öø"},   {"ue", U"ü"},  {"ss", U"ß"},   {"a", U"àáâãå"}, {"c", U"çčć"},
    {"e", U"èéêëě"}, {"i", U"ìíîïı"}, {"n", U"ñńň"}, {"o", U"òóôõ"}, {"u", U"ùúûů"},  {"y", U"ýÿ"},
    {"s", U"šśş"},   {"z", U"žźż"},   {"r", U"ř"},   {"l", U"ł"},    {"d", U"đ"},     {"g", U"ğ"},
};

// One letter for each, unlike above: "ü" gives "u". A letter in no row is dropped from the sound:
// "Łódź" is coded as "od" and gives "02", while "lodz" gives "58".
constexpr Fold kSoundFolds[] = {
    {"s", U"ß"}, {"a", U"àáâäå"}, {"c", U"ç"}, {"e", U"èéêë"}, {"o", U"òóôöø"}, {"u", U"ùúûü"},
};

// What stands for the letter; empty when it is in no row.
template <size_t kRows>
std::string_view Replacement(const Fold (&folds)[kRows], char32_t letter) {
  const Fold* fold = std::ranges::find_if(folds, [letter](const Fold& row) { return row.letters.contains(letter); });
  return fold == std::end(folds) ? std::string_view() : fold->replacement;
}

bool IsPlainLetter(char32_t character) { return character >= U'a' && character <= U'z'; }

// The letters a to z that are coded; what is left out makes its neighbours adjacent.
std::string SoundLetters(std::string_view word) {
  std::string letters;
  while (!word.empty()) {
    const char32_t letter = text::Lower(text::Next(word));
    if (IsPlainLetter(letter)) {
      letters += static_cast<char>(letter);
    } else {
      letters += Replacement(kSoundFolds, letter);
    }
  }
  return letters;
}

// After the first letter, l and r no longer make a c hard, and an s or z before it makes it soft.
bool SoundsLikeK(bool is_first, char previous, char next) {
  if (is_first) return std::string_view("ahkloqrux").contains(next);
  return previous != 's' && previous != 'z' && std::string_view("ahkoqux").contains(next);
}

// The digits of a letter between its neighbours; a neighbour is 0 at either end of the word.
std::string_view SoundDigits(char previous, char letter, char next) {
  switch (letter) {
    case 'b': return "1";
    case 'p': return next == 'h' ? "3" : "1";
    case 'd':
    // At the end of a word `next` is 0, which is in none of these sets, so a final d or t gives
    // "2".
    case 't': return std::string_view("csz").contains(next) ? "8" : "2";
    case 'f':
    case 'v':
    case 'w': return "3";
    case 'g':
    case 'k':
    case 'q': return "4";
    case 'c': return SoundsLikeK(previous == 0, previous, next) ? "4" : "8";
    // The only letter with two digits; after c, k or q the "4" has been given already.
    case 'x': return std::string_view("ckq").contains(previous) ? "8" : "48";
    case 'l': return "5";
    case 'm':
    case 'n': return "6";
    case 'r': return "7";
    case 's':
    case 'z': return "8";
    // No digit at all, so `last` stays as it is and "ghg" gives "4". The h still counts as a
    // neighbour, as in "ph" and "ch".
    case 'h': return "";
    default: return "0";
  }
}

// Repeated digits count once, and a 0 counts only at the start; between two equal digits it keeps both.
std::string WordCode(std::string_view word) {
  const std::string letters = SoundLetters(word);
  std::string code;
  char last = 0;
  for (size_t i = 0; i < letters.size(); ++i) {
    const char previous = i == 0 ? '\0' : letters[i - 1];
    const char next = i + 1 == letters.size() ? '\0' : letters[i + 1];
    for (const char digit : SoundDigits(previous, letters[i], next)) {
      // The start is where the code is still empty, not the first letter: "Hahn" gives "06".
      // Setting `last` for a dropped 0 too is what keeps both digits in "Sause", "88".
      if (digit != last && (digit != '0' || code.empty())) code += digit;
      last = digit;
    }
  }
  return code;
}

}  // namespace

std::string Normalize(std::string_view text) {
  std::string normal;
  normal.reserve(text.size());
  while (!text.empty()) {
    const char32_t character = text::Lower(text::Next(text));
    const std::string_view replacement =
        IsPlainLetter(character) ? std::string_view() : Replacement(kNormalFolds, character);
    if (!replacement.empty()) {
      normal += replacement;
    } else if (text::IsLetter(character) || text::IsDigit(character)) {
      text::Append(normal, character);
    } else if (!normal.empty() && normal.back() != ' ') {
      // A separator adds a blank only after a word, so none leads, none is doubled and at most one
      // is left to remove at the end.
      normal += ' ';
    }
  }
  if (normal.ends_with(' ')) normal.pop_back();
  return normal;
}

std::string Joined(std::string_view text) {
  std::string joined = Normalize(text);
  std::erase(joined, ' ');
  return joined;
}

std::vector<std::string> Tokens(std::string_view text) {
  const std::string normal = Normalize(text);
  const std::vector<std::string_view> words = text::Words(normal);
  // The views point into `normal`, which ends with this function, so the words are copied.
  return {words.begin(), words.end()};
}

std::string PhoneticCode(std::string_view text) {
  std::string codes;
  for (const std::string_view word : text::Words(text)) {
    const std::string code = WordCode(word);
    // A word without a code must not leave a blank behind: "h 123 Axt" gives "0482".
    if (!code.empty() && !codes.empty()) codes += ' ';
    codes += code;
  }
  return codes;
}

}  // namespace kesp::people
