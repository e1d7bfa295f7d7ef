// The names of HTML's character references; the build makes the table from those that Python knows.
#pragma once

#include <span>
#include <string_view>

namespace kesp::mail {

struct CharacterReference {
  std::string_view name;  // "amp;", and "amp" too for the old ones, which need no semicolon
  std::string_view text;
};

extern const std::span<const CharacterReference> kCharacterReferences;  // in the order of their names

}  // namespace kesp::mail
