/*
 * Turns text of uncertain encoding into UTF-8, copying runs of ASCII whole and passing what lies
 * between them, one character at a time, through the Windows-1252 table.
 */
#include "mail/charset.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::mail {
namespace {

// From 0x80 on, where it differs from Latin-1.
constexpr char32_t kWindows1252[] = {
    0x20ac, 0x81,   0x201a, 0x0192, 0x201e, 0x2026, 0x2020, 0x2021, 0x02c6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x8d,   0x017d, 0x8f,   0x90,   0x2018, 0x2019, 0x201c, 0x201d, 0x2022,
    0x2013, 0x2014, 0x02dc, 0x2122, 0x0161, 0x203a, 0x0153, 0x9d,   0x017e, 0x0178,
};

}  // namespace

char32_t FromWindows1252(char32_t number) {
  // The 32 entries cover 0x80 to 0x9f: 0x80 gives 0x20ac, while 0xe4 is returned as it came.
  return number >= 0x80 && number < 0x80 + std::size(kWindows1252) ? kWindows1252[number - 0x80] : number;
}

std::string ToUtf8(std::string_view bytes) {
  std::string utf8;
  utf8.reserve(bytes.size());
  for (;;) {
    const auto ascii = std::ranges::find_if(bytes, [](char byte) { return (byte & 0x80) != 0; });
    utf8.append(bytes.begin(), ascii);
    bytes.remove_prefix(static_cast<size_t>(ascii - bytes.begin()));
    if (bytes.empty()) return utf8;
    const auto first = static_cast<unsigned char>(bytes.front());
    const size_t length = bytes.size();
    char32_t character = text::Next(bytes);
    // A U+FFFD that the text itself holds takes three bytes and stays; one that used up a single
    // byte marks a broken byte, which then counts as its own number.
    if (character == text::kReplacement && length - bytes.size() == 1) character = first;
    text::Append(utf8, FromWindows1252(character));
  }
}

}  // namespace kesp::mail
