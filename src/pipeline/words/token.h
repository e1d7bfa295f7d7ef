// A text as words and sentences. Offsets are bytes, and fall between characters.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kesp::pipeline::words {

// A part of a text, from `start` to before `end`.
struct Span {
  size_t start = 0;
  size_t end = 0;

  std::string_view In(std::string_view text) const { return text.substr(start, end - start); }
  bool Holds(const Span& other) const { return start <= other.start && other.end <= end; }

  bool operator==(const Span&) const = default;
};

// The form in which characters are compared: lower case, and one apostrophe and one blank for those of every kind.
char32_t Folded(char32_t character);

// Whether this folded character belongs to a word: letters, digits, hyphens and apostrophes do.
bool IsInWord(char32_t character);

// A word without the hyphens and apostrophes at its ends.
struct Token {
  std::string word;  // folded
  Span place;
};

// Those of a part of a text get their places in the whole when `start` is the offset of the part.
std::vector<Token> Tokens(std::string_view text, size_t start = 0);

// The words with single blanks between them.
std::string Joined(std::span<const Token> tokens);

inline constexpr std::string_view kSentenceEnds = ".!?…";
inline constexpr std::string_view kPieceEnds = ".!?…:;";  // also between a command and what is dictated

// The sentences with the marks at their ends, but without white space around them. A mark ends one when white space or
// nothing follows; a full stop not in "Dr. Weber", "z. B. Milch", "3. Mai" or "im 2. Stock".
std::vector<Span> Split(std::string_view text, std::string_view marks = kSentenceEnds);

}  // namespace kesp::pipeline::words
