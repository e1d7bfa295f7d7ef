// UTF-8 text. Offsets and lengths are bytes unless a name says characters (code points); cuts fall on their borders.
// Each byte that belongs to no valid character counts as one U+FFFD. Nothing depends on a locale.
#pragma once

#include <fmt/core.h>

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kesp {

// A pattern that is checked against its values when compiled; for functions that take one and hand it to Format.
template <class... Args>
using Pattern = fmt::format_string<Args...>;

// Text by a pattern: Format("{} bytes, limit {}", size, limit).
template <class... Args>
std::string Format(Pattern<Args...> pattern, Args&&... args) {
  return fmt::vformat(pattern, fmt::make_format_args(args...));
}

}  // namespace kesp

namespace kesp::text {

inline constexpr char32_t kReplacement = U'\uFFFD';

// Takes the first character off `rest`, which must not be empty.
char32_t Next(std::string_view& rest);

void Append(std::string& text, char32_t character);

std::u32string Characters(std::string_view text);
size_t CountCharacters(std::string_view text);

// The text with U+FFFD in place of each invalid byte.
std::string Valid(std::string_view text);

bool IsLetter(char32_t character);       // general category L*
bool IsDigit(char32_t character);        // decimal digits (Nd) alone
bool IsSpace(char32_t character);        // the property White_Space
bool IsPunctuation(char32_t character);  // P*
bool IsSymbol(char32_t character);       // S*, emoji among them

// Simple lower case, one character for one: capital sigma is always σ, U+0130 becomes i.
char32_t Lower(char32_t character);
std::string Lower(std::string_view text);

// With its first character in upper case.
std::string Capitalized(std::string_view text);

// Equal by simple case folding.
bool EqualIgnoringCase(std::string_view a, std::string_view b);

// Whether nothing but the digits 0 to 9 stands in it.
bool IsNumber(std::string_view text);

// Whether it begins with a capital letter.
bool IsCapitalized(std::string_view text);

// Without the white space at both ends.
std::string_view Trim(std::string_view text);

// Without these characters at both ends; the second one, at the end alone.
std::string_view Trim(std::string_view text, std::string_view characters);
std::string_view TrimEnd(std::string_view text, std::string_view characters);

// From its first letter or digit to its last.
std::string_view Bare(std::string_view text);

// The runs of characters between white space; never an empty one.
std::vector<std::string_view> Words(std::string_view text);

// These words with single blanks between them.
std::string OneLine(std::string_view text);

std::string Join(std::span<const std::string> parts, std::string_view separator);
std::vector<std::string_view> Split(std::string_view text, std::string_view separator);

// `text` with "…" wherever `secret` stands.
std::string Without(std::string_view text, std::string_view secret);

// At most the first `count` characters.
std::string_view First(std::string_view text, size_t count);

// `text` when it has at most `limit` characters, else as many from its start and " …". It is cut at a blank when one
// stands in the second half.
std::string Truncate(std::string_view text, size_t limit);

// In double quotes, with backslash escapes for quotes, backslashes and what cannot be printed.
std::string Quote(std::string_view text);

// A single character in single quotes, escaped likewise.
std::string Quote(char32_t character);

// "[a b]", and "[]" for none.
std::string List(std::span<const std::string> parts);

}  // namespace kesp::text
