// The English words of time phrases and the German that the time grammar reads. Words are given in lower case.
#pragma once

#include <optional>
#include <string_view>

namespace kesp::lang::en {

// Takes a phrase that means more than its words off `rest` ("black friday", "tomorrow night") and gives its German; an
// empty text when none stands there.
std::string_view TakePhrase(std::string_view& rest);

// The German of names and nouns: "friday", "hours".
std::optional<std::string_view> FindNoun(std::string_view word);

// The German of the small words around them: "until". Some have none, such as "please".
std::optional<std::string_view> FindConnective(std::string_view word);

// "five", "fifth". They end at 59, "oh" is none.
struct Numeral {
  int value = 0;
  bool is_ordinal = false;
};
std::optional<Numeral> FindNumeral(std::string_view word);

}  // namespace kesp::lang::en
