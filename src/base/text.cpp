/*
 * Reads, cuts, compares and quotes UTF-8 text. Next is the base of it: each call takes at least
 * one byte off a view, which is what brings the loops here to their end, and Append writes
 * characters back. Categories and case beyond ASCII come from utf8proc, while ASCII is often
 * handled without it for speed. A returned view that holds text points into the caller's memory
 * and must not outlive it.
 */
#include "base/text.h"

#include <utf8proc.h>

#include <algorithm>

namespace kesp::text {
namespace {

constexpr char32_t kDottedCapitalI = U'\u0130';

bool IsAscii(char32_t character) { return character < 0x80; }
bool IsAsciiByte(char byte) { return static_cast<unsigned char>(byte) < 0x80; }

char LowerAscii(char byte) { return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + ('a' - 'A')) : byte; }

// The ASCII characters at the start of `text`.
std::string_view AsciiStart(std::string_view text) {
  return {text.data(), static_cast<size_t>(std::ranges::find_if_not(text, IsAsciiByte) - text.begin())};
}

// The last character of `text` as a part of it; an invalid byte stands alone.
std::string_view LastCharacter(std::string_view text) {
  // `text` must not be empty, or this wraps around. The loop steps back over continuation bytes,
  // to four bytes from the end at most, the longest form of a character.
  size_t start = text.size() - 1;
  while (start > 0 && text.size() - start < 4 && (text[start] & 0xc0) == 0x80) --start;
  std::string_view rest = text.substr(start);
  Next(rest);
  // Something is left when the character found does not reach the end, so the last byte belongs to
  // none. In "a\x80" the search goes back to the a, Next takes it, and \x80 remains as a character
  // of its own.
  return rest.empty() ? text.substr(start) : text.substr(text.size() - 1);
}

// Simple case folding. The library folds fully, into several characters where Unicode has no single one; lower case is
// the single one where there is one, but for the dotted I, which folds to itself alone.
char32_t Fold(char32_t character) {
  if (IsAscii(character)) return LowerAscii(static_cast<char>(character));
  if (character == kDottedCapitalI) return character;
  utf8proc_int32_t folded[4];
  int boundary = 0;
  const auto length =
      utf8proc_decompose_char(static_cast<utf8proc_int32_t>(character), folded, 4, UTF8PROC_CASEFOLD, &boundary);
  // ẞ (U+1E9E) folds fully to "ss", which is two characters, so its lower case ß is taken. It thus
  // equals ß but not "ss".
  return length == 1 ? static_cast<char32_t>(folded[0]) : Lower(character);
}

char32_t ValidOrReplacement(char32_t character) {
  // Surrogates and numbers above U+10FFFF have no form in UTF-8.
  return utf8proc_codepoint_valid(static_cast<utf8proc_int32_t>(character)) ? character : kReplacement;
}

bool IsPrintable(char32_t character) {
  if (IsAscii(character)) return character >= ' ' && character != 0x7f;
  switch (utf8proc_category(static_cast<utf8proc_int32_t>(character))) {
    case UTF8PROC_CATEGORY_CN:
    // Blanks beyond ASCII, such as U+00A0, are escaped because they look like the plain one, which
    // has passed above.
    case UTF8PROC_CATEGORY_ZS:
    case UTF8PROC_CATEGORY_ZL:
    case UTF8PROC_CATEGORY_ZP:
    case UTF8PROC_CATEGORY_CC:
    case UTF8PROC_CATEGORY_CF:
    case UTF8PROC_CATEGORY_CS:
    case UTF8PROC_CATEGORY_CO: return false;
    default: return true;
  }
}

// Appends a valid character as it stands between `quote` characters.
void AppendEscaped(std::string& quoted, char32_t character, char quote) {
  constexpr std::string_view kShort = "abtnvfr";  // of the characters from 7 on
  // Comes before the test for printable characters, which quotes and backslashes would pass
  // unescaped.
  if (character == static_cast<unsigned char>(quote) || character == '\\') {
    quoted += '\\';
    quoted += static_cast<char>(character);
  } else if (IsPrintable(character)) {
    Append(quoted, character);
  } else if (character >= 7 && character < 7 + kShort.size()) {
    quoted += '\\';
    // A newline is 10, so index 3 gives the n of "\n".
    quoted += kShort[character - 7];
  } else if (IsAscii(character)) {
    quoted += Format("\\x{:02x}", static_cast<uint32_t>(character));
  } else if (character < 0x10000) {
    quoted += Format("\\u{:04x}", static_cast<uint32_t>(character));
  } else {
    quoted += Format("\\U{:08x}", static_cast<uint32_t>(character));
  }
}

}  // namespace

char32_t Next(std::string_view& rest) {
  if (IsAsciiByte(rest.front())) {
    const char character = rest.front();
    rest.remove_prefix(1);
    return static_cast<unsigned char>(character);
  }
  utf8proc_int32_t character = 0;
  const auto length = utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(rest.data()),
                                       static_cast<utf8proc_ssize_t>(rest.size()), &character);
  // Only one byte goes, and the next call starts at the one after it: "\xe2\x82A", a character cut
  // short, gives two replacements and then A. A replacement that took one byte therefore marks an
  // invalid byte, which Quote relies on.
  if (length <= 0) {
    rest.remove_prefix(1);
    return kReplacement;
  }
  rest.remove_prefix(static_cast<size_t>(length));
  return static_cast<char32_t>(character);
}

void Append(std::string& text, char32_t character) {
  if (IsAscii(character)) {
    text += static_cast<char>(character);
    return;
  }
  utf8proc_uint8_t bytes[4];
  const auto length = utf8proc_encode_char(static_cast<utf8proc_int32_t>(ValidOrReplacement(character)), bytes);
  text.append(reinterpret_cast<const char*>(bytes), static_cast<size_t>(length));
}

std::u32string Characters(std::string_view text) {
  std::u32string characters;
  // No text has more characters than bytes.
  characters.reserve(text.size());
  while (!text.empty()) characters += Next(text);
  return characters;
}

size_t CountCharacters(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); ++count) Next(text);
  return count;
}

std::string Valid(std::string_view text) {
  std::string valid;
  valid.reserve(text.size());
  while (!text.empty()) {
    // Runs of ASCII are copied whole, and only what stands between them is decoded. An invalid
    // byte grows to the three bytes of U+FFFD, so the result can outgrow the space reserved.
    const std::string_view ascii = AsciiStart(text);
    valid += ascii;
    text.remove_prefix(ascii.size());
    if (!text.empty()) Append(valid, Next(text));
  }
  return valid;
}

bool IsLetter(char32_t character) {
  // Setting this bit turns A to Z into a to z and brings no other character into that range: @
  // becomes ` just before a, and [ becomes { just after z.
  if (IsAscii(character)) return (character | 0x20) >= 'a' && (character | 0x20) <= 'z';
  const utf8proc_category_t category = utf8proc_category(static_cast<utf8proc_int32_t>(character));
  // Relies on utf8proc numbering its letter categories in one run from LU to LO. IsPunctuation and
  // IsSymbol use their runs the same way.
  return category >= UTF8PROC_CATEGORY_LU && category <= UTF8PROC_CATEGORY_LO;
}

bool IsDigit(char32_t character) {
  if (IsAscii(character)) return character >= '0' && character <= '9';
  return utf8proc_category(static_cast<utf8proc_int32_t>(character)) == UTF8PROC_CATEGORY_ND;
}

bool IsSpace(char32_t character) {
  // The range from tab to carriage return is 9 to 13, with newline, vertical tab and form feed
  // between them.
  if (character <= ' ') return character == ' ' || (character >= '\t' && character <= '\r');
  if (character < 0x1680) return character == 0x85 || character == 0xa0;
  // The range ends before U+200B, the zero width space, which is not white space in Unicode.
  return character == 0x1680 || (character >= 0x2000 && character <= 0x200a) || character == 0x2028 ||
         character == 0x2029 || character == 0x202f || character == 0x205f || character == 0x3000;
}

bool IsPunctuation(char32_t character) {
  const utf8proc_category_t category = utf8proc_category(static_cast<utf8proc_int32_t>(character));
  return category >= UTF8PROC_CATEGORY_PC && category <= UTF8PROC_CATEGORY_PO;
}

bool IsSymbol(char32_t character) {
  // ASCII needs no case of its own: $ and + are symbols, while _ and % are punctuation.
  const utf8proc_category_t category = utf8proc_category(static_cast<utf8proc_int32_t>(character));
  return category >= UTF8PROC_CATEGORY_SM && category <= UTF8PROC_CATEGORY_SO;
}

char32_t Lower(char32_t character) {
  if (IsAscii(character)) return static_cast<char32_t>(LowerAscii(static_cast<char>(character)));
  return static_cast<char32_t>(utf8proc_tolower(static_cast<utf8proc_int32_t>(character)));
}

std::string Lower(std::string_view text) {
  std::string lower;
  lower.reserve(text.size());
  while (!text.empty()) {
    const std::string_view ascii = AsciiStart(text);
    // Marks where the new run begins, so that only its bytes are changed and not what is finished
    // already.
    const size_t start = lower.size();
    lower += ascii;
    std::transform(lower.begin() + static_cast<ptrdiff_t>(start), lower.end(),
                   lower.begin() + static_cast<ptrdiff_t>(start), LowerAscii);
    text.remove_prefix(ascii.size());
    if (!text.empty()) Append(lower, Lower(Next(text)));
  }
  return lower;
}

std::string Capitalized(std::string_view text) {
  std::string capitalized;
  // Next moves `text` on, so what is appended below is the rest as it stands, invalid bytes
  // included. An invalid first byte becomes U+FFFD.
  if (!text.empty()) Append(capitalized, static_cast<char32_t>(utf8proc_toupper(static_cast<int32_t>(Next(text)))));
  return capitalized.append(text);
}

// True for an empty text as well, so a caller that needs a digit must check for that.
bool IsNumber(std::string_view text) { return text.find_first_not_of("0123456789") == std::string_view::npos; }

bool IsCapitalized(std::string_view text) {
  // A blank has no lower case of its own, so an empty text gives false.
  const char32_t first = text.empty() ? U' ' : Next(text);
  return Lower(first) != first;
}

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  while (!a.empty() && !b.empty()) {
    const char32_t left = Next(a);
    const char32_t right = Next(b);
    // Equal characters skip the folding. Invalid bytes all read as U+FFFD and so equal one
    // another. Characters are compared one to one, and the texts must end together.
    if (left != right && Fold(left) != Fold(right)) return false;
  }
  return a.empty() && b.empty();
}

std::string_view Trim(std::string_view text) {
  // `text` follows `rest` only after a space has been taken, so it still begins with the first
  // character that is none.
  for (std::string_view rest = text; !rest.empty() && IsSpace(Next(rest));) text = rest;
  while (!text.empty()) {
    std::string_view last = LastCharacter(text);
    // Noted first, because Next shortens `last`.
    const size_t length = last.size();
    if (!IsSpace(Next(last))) break;
    text.remove_suffix(length);
  }
  return text;
}

std::string_view Trim(std::string_view text, std::string_view characters) {
  const auto begins = [&](std::string_view rest) {
    // `rest` is a copy. What it has lost in size is the length of the first character, which is
    // then looked up whole in `characters`.
    Next(rest);
    return characters.contains(text.substr(0, text.size() - rest.size()));
  };
  while (!text.empty() && begins(text)) Next(text);
  return TrimEnd(text, characters);
}

std::string_view TrimEnd(std::string_view text, std::string_view characters) {
  while (!text.empty()) {
    const std::string_view last = LastCharacter(text);
    if (!characters.contains(last)) break;
    text.remove_suffix(last.size());
  }
  return text;
}

std::string_view Bare(std::string_view text) {
  // These values stand for nothing found, as `start` is then not below `end`. For "(a-b)!" they
  // become 1 and 4, which gives "a-b": what stands between two letters stays, whatever it is.
  size_t start = text.size();
  size_t end = 0;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t place = text.size() - rest.size();
    const char32_t character = Next(rest);
    if (!IsLetter(character) && !IsDigit(character)) continue;
    start = std::min(start, place);
    end = text.size() - rest.size();
  }
  return start < end ? text.substr(start, end - start) : "";
}

std::vector<std::string_view> Words(std::string_view text) {
  std::vector<std::string_view> words;
  const char* start = text.data();  // of the word being read
  while (!text.empty()) {
    const char* const end = text.data();
    if (!IsSpace(Next(text))) continue;
    // Equal pointers mean that a space follows another one or begins the text, so there is no word
    // between them.
    if (end != start) words.emplace_back(start, end);
    start = text.data();
  }
  // The last word has no space after it to end it. The view's pointer stays usable when nothing is
  // left, as it then stands at the end of the text.
  if (text.data() != start) words.emplace_back(start, text.data());
  return words;
}

std::string OneLine(std::string_view text) {
  std::string line;
  line.reserve(text.size());
  for (const std::string_view word : Words(text)) {
    if (!line.empty()) line += ' ';
    line += word;
  }
  return line;
}

std::string Join(std::span<const std::string> parts, std::string_view separator) {
  std::string joined;
  for (const std::string& part : parts) {
    // Compares addresses, not contents, so a later part that equals the first still gets its
    // separator.
    if (&part != &parts.front()) joined += separator;
    joined += part;
  }
  return joined;
}

std::vector<std::string_view> Split(std::string_view text, std::string_view separator) {
  std::vector<std::string_view> parts;
  while (true) {
    // An empty separator would be found at 0 again and again, so it leaves the text in one piece.
    // There is always at least one part, and separators side by side or at an end give empty ones:
    // "a,,b" has three parts.
    const size_t end = separator.empty() ? std::string_view::npos : text.find(separator);
    parts.push_back(text.substr(0, end));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + separator.size());
  }
}

std::string Without(std::string_view text, std::string_view secret) {
  std::string rest;
  for (const std::string_view part : Split(text, secret)) {
    // Only the first part begins where the text does, so each later one has a separator before it.
    // "xabx" without "x" splits into "", "ab" and "" and becomes "…ab…". An empty `secret` changes
    // nothing.
    if (part.data() != text.data()) rest += "…";
    rest += part;
  }
  return rest;
}

std::string_view First(std::string_view text, size_t count) {
  // With no more bytes than `count` there cannot be more characters, which saves the walk.
  if (text.size() <= count) return text;
  std::string_view rest = text;
  for (; count > 0 && !rest.empty(); --count) Next(rest);
  return text.substr(0, text.size() - rest.size());
}

std::string Truncate(std::string_view text, size_t limit) {
  std::string_view start = First(text, limit);
  if (start.size() == text.size()) return std::string(text);
  const size_t blank = start.find_last_of(" \n");
  // With a limit of 10, "a longer word" starts with "a longer w"; 8 characters stand before the
  // last blank, more than 5, so it becomes "a longer …". "hello wide world" has only 5 there and
  // becomes "hello wide …". The ending is not counted, so the result may be two characters longer
  // than the limit.
  if (blank != std::string_view::npos && CountCharacters(start.substr(0, blank)) > limit / 2) {
    start = start.substr(0, blank);
  }
  return std::string(Trim(start)) + " …";
}

std::string Quote(std::string_view text) {
  std::string quoted = "\"";
  while (!text.empty()) {
    const auto byte = static_cast<unsigned char>(text.front());
    const size_t size = text.size();
    const char32_t character = Next(text);
    // A U+FFFD that stands in the text takes three bytes, so one byte means an invalid one. It is
    // shown by its value, such as \xff, and not lost in the replacement.
    if (character == kReplacement && size - text.size() == 1) {
      quoted += Format("\\x{:02x}", byte);
    } else {
      AppendEscaped(quoted, character, '"');
    }
  }
  return quoted + '"';
}

std::string Quote(char32_t character) {
  std::string quoted = "'";
  // AppendEscaped needs a valid character, and a caller may pass any number. Here the single quote
  // is escaped and the double one is not.
  AppendEscaped(quoted, ValidOrReplacement(character), '\'');
  return quoted + '\'';
}

std::string List(std::span<const std::string> parts) { return "[" + Join(parts, " ") + "]"; }

}  // namespace kesp::text
