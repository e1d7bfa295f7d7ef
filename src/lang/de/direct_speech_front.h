// How a German clause begins. A statement has its first part before the verb, so it must be certain where that ends.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string_view>

#include "lang/de/direct_speech_verbs.h"

namespace kesp::lang::de {

struct Front {
  size_t length = 0;           // words
  unsigned verb = kEr | kWir;  // of one of these Subjects
};

// The first part of a clause, whose last word is its verb: "Anna", "das neue Auto", "morgen früh". Nothing when it may
// end elsewhere.
std::optional<Front> FirstPart(std::span<const std::string_view> words);

// The pronoun with which a question begins; of length 0 when it begins with anything else. `words` as above.
Front FirstPronoun(std::span<const std::string_view> words);

// "morgen", "Samstagabend"
bool IsTime(std::string_view word);

}  // namespace kesp::lang::de
