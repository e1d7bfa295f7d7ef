#include "base/http/message.h"

#include <algorithm>

namespace kesp::http {
namespace {

char Lower(char c) { return 'A' <= c && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

bool IsTokenCharacter(char c) {
  return ('a' <= Lower(c) && Lower(c) <= 'z') || ('0' <= c && c <= '9') ||
         std::string_view("!#$%&'*+-.^_`|~").contains(c);
}

bool IsControl(char c) { return (static_cast<unsigned char>(c) < ' ' && c != '\t') || c == '\x7F'; }

}  // namespace

std::string_view Find(const Headers& headers, std::string_view name) {
  const auto found = std::ranges::find_if(
      headers, [name](const Header& header) { return std::ranges::equal(header.name, name, {}, Lower, Lower); });
  return found != headers.end() ? std::string_view(found->value) : "";
}

bool IsToken(std::string_view word) { return !word.empty() && std::ranges::all_of(word, IsTokenCharacter); }

bool IsValid(const Header& header) { return IsToken(header.name) && std::ranges::none_of(header.value, IsControl); }

}  // namespace kesp::http
