/*
 * Holds the small rules that client and server share for messages: finding values by name, writing
 * and reading dates, and telling which characters a header may have. Both Find functions return
 * views into the list they search, so a result lasts only as long as the entry it came from.
 */
#include "base/http/message.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/text.h"

namespace kesp::http {
namespace {

constexpr char kDate[] = "%a, %d %b %Y %H:%M:%S GMT";

bool IsTokenCharacter(char c) {
  return ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z') || ('0' <= c && c <= '9') ||
         std::string_view("!#$%&'*+-.^_`|~").contains(c);
}

}  // namespace

std::string_view Find(const Headers& headers, std::string_view name) {
  const auto found = std::ranges::find_if(
      headers, [name](const Header& header) { return text::EqualIgnoringCase(header.name, name); });
  return found != headers.end() ? std::string_view(found->value) : "";
}

std::string_view Find(const std::vector<Parameter>& parameters, std::string_view name) {
  const auto found = std::ranges::find(parameters, name, &Parameter::name);
  return found != parameters.end() ? found->value : std::string_view();
}

std::string Date(time_t time) {
  tm civil = {};
  gmtime_r(&time, &civil);
  std::array<char, 40> date;
  // A date takes 29 characters and a closing zero, so 40 are enough.
  return {date.data(), strftime(date.data(), date.size(), kDate, &civil)};
}

std::optional<time_t> ParseDate(std::string_view date) {
  const std::string text(date);
  tm civil = {};
  const char* end = strptime(text.c_str(), kDate, &civil);
  // Text left over after "GMT" makes the date invalid. timegm takes the fields as UTC, whatever
  // the machine's time zone.
  return end != nullptr && *end == '\0' ? std::optional(timegm(&civil)) : std::nullopt;
}

bool IsToken(std::string_view word) { return !word.empty() && std::ranges::all_of(word, IsTokenCharacter); }

// Without the cast, bytes of UTF-8 such as 0xC3 would be negative where char is signed, and count
// as control characters.
bool IsControl(char c) { return (static_cast<unsigned char>(c) < ' ' && c != '\t') || c == '\x7F'; }

bool IsValid(const Header& header) { return IsToken(header.name) && std::ranges::none_of(header.value, IsControl); }

Request PostJson(std::string url, std::string json) {
  return {.method = "POST",
          .url = std::move(url),
          .headers = {{"Content-Type", "application/json"}},
          .body = std::move(json)};
}

void Authorize(Request& request, std::string_view token) {
  if (!token.empty()) request.headers.push_back({"Authorization", "Bearer " + std::string(token)});
}

}  // namespace kesp::http
