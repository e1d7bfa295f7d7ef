/*
 * Splits phrases into words for comparison. Fold comes first: it lowers the letters and turns
 * separators into blanks, as TakeWord splits at blanks and commas alone. TakeWord then shortens
 * the view it is given word by word, without copying, so the folded string must outlive the words.
 */
#include "lang/time/words.h"

#include <charconv>

#include "base/text.h"

namespace kesp::lang::time {
namespace {

// Without the punctuation at its end. The dot of "3." or "24.12." and one that stands alone belong to the word.
std::string_view Clean(std::string_view word) {
  const size_t end = word.find_last_not_of("!?:.") + 1;
  // Nothing but punctuation: "..." shrinks to ".", "?!" to nothing. The +1 above turns npos into
  // 0.
  if (end == 0) return word.substr(0, word.front() == '.' ? 1 : 0);
  // "24.12." keeps its last dot, "17:00." and "morgen." lose it.
  const bool has_dot = word.substr(end).starts_with('.') && IsDigit(word.front()) && IsDigit(word[end - 1]);
  return word.substr(0, end + (has_dot && !word.contains(':') ? 1 : 0));
}

}  // namespace

std::string Fold(std::string_view phrase) {
  std::string words;
  words.reserve(phrase.size());
  while (!phrase.empty()) {
    const char32_t character = text::Next(phrase);
    if (character >= U'a' && character <= U'z') {  // most are
      words += static_cast<char>(character);
      continue;
    }
    switch (character) {
      case U'–':
      case U'—': words += '-'; break;
      case U'’': words += '\''; break;
      case U'„':
      case U'“':
      case U'"':
      case U';':
      case U'(':
      case U')': words += ' '; break;
      default: text::Append(words, text::IsSpace(character) ? U' ' : text::Lower(character));
    }
  }
  return words;
}

std::string_view TakeWord(std::string_view& rest) {
  std::string_view word;
  // Goes on past words that Clean empties, so an empty result means the end of the phrase.
  while (word.empty()) {
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    if (rest.empty()) return {};
    size_t size = 1;
    while (rest.front() != ',' && size < rest.size() && rest[size] != ' ' && rest[size] != ',') ++size;
    word = rest.substr(0, size);
    rest.remove_prefix(size);
    word = Clean(word);
  }
  return word;
}

bool TakeWords(std::string_view words, std::string_view& rest) {
  // Works on a copy, so `rest` stays untouched when a word differs.
  std::string_view behind = rest;
  while (!words.empty()) {
    if (TakeWord(words) != TakeWord(behind)) return false;
  }
  rest = behind;
  return true;
}

std::optional<int> Digits(std::string_view text) {
  int value = 0;
  // Nine digits fit into an int, so the conversion cannot overflow.
  if (text.empty() || text.size() > 9 || !std::ranges::all_of(text, IsDigit)) return {};
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

}  // namespace kesp::lang::time
