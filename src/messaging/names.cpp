/*
 * Brings names, phone numbers, networks and channels into forms that can be compared with ==. The
 * functions keep no state and work on views of the caller's text until they build their result.
 * FirstWord builds on NormalizeName, and CleanName uses PhoneDigits to tell a number in brackets
 * from other remarks. Network and Canon look for known parts in lower-cased text but name the same
 * service differently: "element" is "matrix" as a network, and "matrix" is "element" as a channel.
 */
#include "messaging/names.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/text.h"

namespace kesp::messaging {
namespace {

// Small letters suffice, because NormalizeName looks up characters after lowering them.
constexpr std::pair<char32_t, std::string_view> kUmlauts[] = {{U'ä', "ae"}, {U'ö', "oe"}, {U'ü', "ue"}, {U'ß', "ss"}};

// What channels are called by a part of their spoken name; the first that fits.
constexpr std::pair<std::string_view, std::string_view> kChannels[] = {
    {"mail", "mail"},     {"whatsapp", "whatsapp"}, {"element", "element"}, {"matrix", "element"},
    {"signal", "signal"}, {"telegram", "telegram"}, {"sms", "sms"},
};

// Expects a lower-case word without marks around it. The results are literals, so they outlive the
// word.
std::string_view NetworkOf(std::string_view word) {
  for (const std::string_view network : {"whatsapp", "telegram", "signal"}) {
    if (word.contains(network)) return network;
  }
  if (word == "sms" || word == "text" || word.starts_with("sms-")) return "sms";
  return word.contains("matrix") || word.contains("element") ? "matrix" : "";
}

// Where " (+49 1234)" begins at the end of a name; its size when there is no such number.
size_t StartOfNumber(std::string_view name) {
  const size_t start = name.rfind(" (");
  if (!name.ends_with(')') || start == name.npos || start == 0 || PhoneDigits(name.substr(start)).empty()) {
    return name.size();
  }
  // In "Anna (+49 1234)" start is 4 and the size 15, so the inside is the 8 characters from 6 on.
  // A letter among them, as in "(Raum 123456)", keeps the brackets.
  const std::string_view inside = name.substr(start + 2, name.size() - start - 3);
  return inside.find_first_not_of("+0123456789 -/.") == inside.npos ? start : name.size();
}

}  // namespace

std::string NormalizeName(std::string_view name) {
  std::string normalized;
  bool apart = false;
  while (!name.empty()) {
    const char32_t character = text::Lower(text::Next(name));
    const auto umlaut = std::ranges::find(kUmlauts, character, &std::pair<char32_t, std::string_view>::first);
    if (!text::IsLetter(character) && !text::IsDigit(character)) {
      apart = true;
      continue;
    }
    // The blank is written when the next word begins, so none can stand at either end: " -a/b- "
    // becomes "a b".
    if (apart && !normalized.empty()) normalized += ' ';
    apart = false;
    if (umlaut != std::end(kUmlauts)) {
      normalized += umlaut->second;
    } else {
      text::Append(normalized, character);
    }
  }
  return normalized;
}

std::string FirstWord(std::string_view name) {
  const std::string normalized = NormalizeName(name);
  return normalized.substr(0, normalized.find(' '));
}

std::string PhoneDigits(std::string_view text) {
  std::string digits;
  std::ranges::copy_if(text, std::back_inserter(digits), [](char c) { return c >= '0' && c <= '9'; });
  // Counted before "00" is cut off: "0001234" has seven digits and yields the five of "01234".
  if (digits.size() < 6) return "";
  return digits.starts_with("00") ? digits.substr(2) : digits;
}

std::string CleanName(std::string_view name, std::span<const std::string> suffixes) {
  name = text::Trim(name);
  // A name of nothing but "~" finds no other character; the minimum then cuts at the end and
  // leaves it empty.
  name = text::Trim(name.substr(std::min(name.find_first_not_of('~'), name.size())));
  name = text::Trim(name.substr(0, StartOfNumber(name)));
  // Each suffix is tried once, in the order given, and after the number. "Anna (+49 1234) (WA)"
  // therefore keeps its number, which was not at the end when it was looked for. A suffix that is
  // the whole name stays.
  for (const std::string& suffix : suffixes) {
    if (suffix.empty() || suffix.size() >= name.size()) continue;
    const size_t start = name.size() - suffix.size();
    if (text::EqualIgnoringCase(name.substr(start), suffix)) name = text::Trim(name.substr(0, start));
  }
  return text::OneLine(name);
}

std::string_view Network(std::string_view text) {
  const std::string lower = text::Lower(text);
  for (const std::string_view word : text::Words(lower)) {
    if (const std::string_view network = NetworkOf(text::Trim(word, ".,:;")); !network.empty()) return network;
  }
  return "";
}

std::string Canon(std::string_view channel) {
  const std::string lower = text::Lower(text::Trim(channel));
  std::string_view name = lower;
  // The endings need a blank or hyphen in front, so "Nachricht" alone remains a channel name.
  for (const std::string_view ending : {"-nachricht", " nachricht", "-message", " message"}) {
    if (name.ends_with(ending)) name.remove_suffix(ending.size());
  }
  for (const auto& [part, known] : kChannels) {
    if (name.contains(part)) return std::string(known);
  }
  return std::string(name);
}

}  // namespace kesp::messaging
