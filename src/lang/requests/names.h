// Names of people inside a request.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lang/requests/expressions.h"

namespace kesp::lang::requests {

// What an expression for a name takes with it and must not.
struct NameWords {
  Phrases times;                            // with one of them it is no name: "gestern"
  std::vector<std::string_view> followers;  // no part of the name before them: "bekommen"; in lower case
};

// The phrase without the followers and the full stop at its end.
std::string_view WithoutFollowers(std::string_view phrase, const NameWords& words);

// A match with whom its group "p" names; empty when that took no part.
struct Named {
  Match match;
  std::string person;
};

// The match of the first phrase that fits; none when a time stands in place of a person.
std::optional<Named> FindNamed(const Phrases& phrases, const Sentence& sentence, const NameWords& words);

// Expressions for a text that names several people, alone or before a colon: "Anna, Bob und Carl: …".
std::vector<std::string> SeveralNames(const std::string& conjunction);

}  // namespace kesp::lang::requests
