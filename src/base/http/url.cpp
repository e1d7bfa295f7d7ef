/*
 * Escapes and unescapes texts for URLs byte by byte, so a character of several bytes becomes
 * several %xx. Both encoders share one loop and differ only in how they write a blank. WriteQuery
 * and ReadQuery build on them, and keep the order of parameters as well as names that repeat.
 */
#include "base/http/url.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"

namespace kesp::http {
namespace {

bool IsPlain(char c) {
  return ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z') || ('0' <= c && c <= '9') ||
         std::string_view("-_.~").contains(c);
}

std::string Encode(std::string_view text, std::string_view blank) {
  std::string encoded;
  for (const char c : text) {
    if (IsPlain(c)) {
      encoded += c;
    } else if (c == ' ') {
      encoded += blank;
    } else {
      // Without the cast a byte from 128 up could count as negative; as it is, "ü" in UTF-8
      // becomes "%C3%BC".
      encoded += Format("%{:02X}", static_cast<unsigned char>(c));
    }
  }
  return encoded;
}

}  // namespace

std::string WithoutSlash(std::string url) {
  while (url.ends_with('/')) url.pop_back();
  return url;
}

std::string EncodeSegment(std::string_view text) { return Encode(text, "%20"); }

std::string EncodeValue(std::string_view text) { return Encode(text, "+"); }

std::optional<std::string> DecodeSegment(std::string_view encoded) {
  std::string text;
  for (size_t i = 0; i < encoded.size(); ++i) {
    unsigned char byte = static_cast<unsigned char>(encoded[i]);
    if (byte == '%') {
      const std::string_view digits = encoded.substr(i + 1, 2);
      const auto read = std::from_chars(digits.begin(), digits.end(), byte, 16);
      // Success alone is not enough: for "%4g" from_chars reads the 4 and stops, which only its
      // end pointer tells.
      if (read.ec != std::errc() || read.ptr != digits.begin() + 2) return std::nullopt;
      i += 2;
    }
    text += static_cast<char>(byte);
  }
  return text;
}

std::string WriteQuery(const std::vector<Parameter>& parameters) {
  std::string query;
  for (const Parameter& parameter : parameters) {
    query += (query.empty() ? "" : "&") + EncodeValue(parameter.name) + "=" + EncodeValue(parameter.value);
  }
  return query;
}

std::optional<std::vector<Parameter>> ReadQuery(std::string_view query) {
  std::vector<Parameter> parameters;
  std::string blanks(query);
  // Goes before the decoding, so that an escaped plus survives: "a+b%2Bc" is read as "a b+c".
  std::ranges::replace(blanks, '+', ' ');
  for (const std::string_view part : text::Split(blanks, "&")) {
    if (part.empty()) continue;
    // The first "=" divides, so "a=b=c" has the value "b=c"; without one the whole part is the
    // name and the value is empty.
    const size_t equals = std::min(part.find('='), part.size());
    std::optional<std::string> name = DecodeSegment(part.substr(0, equals));
    std::optional<std::string> value = DecodeSegment(part.substr(std::min(equals + 1, part.size())));
    if (!name || !value) return std::nullopt;
    parameters.push_back({*std::move(name), *std::move(value)});
  }
  return parameters;
}

}  // namespace kesp::http
