// Names of people inside a request.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lang/requests/expressions.h"

namespace kesp::lang::requests {

// An expression for a name: one to three words, as few as possible.
inline const std::string kName = R"([\p{L}][\p{L}.'’-]*(?:\s+[\p{L}][\p{L}.'’-]*){0,2}?)";
inline const std::string kPerson = "(?P<p>" + kName + ")";

// What such an expression takes with it and must not.
struct NameWords {
  Phrases no_names;                         // what holds one of them is no name: "gestern"
  std::vector<std::string_view> followers;  // no part of the name before them: "bekommen"; in lower case
  std::vector<std::string_view> anybody;    // who is nobody in particular: "jemand"; in lower case
};

// The name in `phrase`, without the followers and the full stop at its end; empty for an empty phrase. Nothing when it
// is no name.
std::optional<std::string> NameIn(std::string_view phrase, const Sentence& sentence, const NameWords& words);

// A match with whom its group "p" names; empty when that took no part.
struct Named {
  Match match;
  std::string person;
};

// The match of the first phrase that fits; none when something else stands in place of a name.
std::optional<Named> FindNamed(const Phrases& phrases, const Sentence& sentence, const NameWords& words);

// Expressions for a text that names several people, alone or before a colon: "Anna, Bob und Carl: …".
std::vector<std::string> SeveralNames(const std::string& conjunction);

}  // namespace kesp::lang::requests
