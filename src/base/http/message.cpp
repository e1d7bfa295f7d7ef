#include "base/http/message.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::http {
namespace {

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

bool IsToken(std::string_view word) { return !word.empty() && std::ranges::all_of(word, IsTokenCharacter); }

bool IsControl(char c) { return (static_cast<unsigned char>(c) < ' ' && c != '\t') || c == '\x7F'; }

bool IsValid(const Header& header) { return IsToken(header.name) && std::ranges::none_of(header.value, IsControl); }

}  // namespace kesp::http
