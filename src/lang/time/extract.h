// Finds the time phrase inside a whole utterance: "erinnere mich [morgen um 9] an den Müll".
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>

#include "lang/time/result.h"

namespace kesp::lang::time {

// What a language brings to the search.
struct Search {
  std::function<bool(std::string_view word)> is_trigger;  // may a phrase begin with it? in lower case
  std::function<Result(std::string_view phrase)> parse;   // the answer becomes the phrase's result
  std::span<const std::string_view> never_last;           // in lower case; these end no longer phrase

  // Whether `word` would count what follows it, as in "morgen zwei Eier kaufen", and be no hour. The word and the one
  // before it are in lower case.
  std::function<bool(std::string_view previous, std::string_view word, std::string_view next)> is_count = {};
};

struct Extraction {
  std::string_view phrase;  // a part of the utterance
  Result result;
};

// The longest phrase of at most ten words that is understood and is more than prepositions; the first of equally long
// ones. Gives up after 1000 phrases that were not understood, which only long texts have.
std::optional<Extraction> Extract(std::string_view utterance, const Search& search);

}  // namespace kesp::lang::time
