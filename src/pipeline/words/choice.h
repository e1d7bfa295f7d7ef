// Which of several things an answer names: people, devices, timers, to-dos, messages.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/question.h"

namespace kesp::pipeline::words {

struct Pick {
  std::optional<size_t> choice;
  bool unclear = false;  // the utterance is an answer, but does not tell which
  bool several = false;  // it wants more than one of them: "Beide"
};

// Names may be those of all choices; "the second" and "the last" count the first `read_out`, which the user has heard.
Pick PickCandidate(std::string_view utterance, std::span<const core::Choice> choices, size_t read_out);

// The choice that has all words of the utterance when no other has them: "Die zweite Rate". Such an answer goes before
// any command that it could be.
std::optional<size_t> PickNamed(std::string_view utterance, std::span<const core::Choice> choices);

// "Alle beide", "all of them": whether the utterance names all choices and nothing else.
bool MeansAll(std::string_view utterance);

// The words of answers and labels in the form in which they are compared: small letters without accents, digits for
// numbers.
std::vector<std::string> AnswerTokens(std::string_view text);

// Whether such a word names nothing, like "die", "bitte" and "number".
bool IsFiller(std::string_view token);

// Whether one of a label's words is this one or, unless it is short, begins with it.
bool Mentions(std::span<const std::string> label, std::string_view token);

// Which of `count` things these words name by its place: "zweite", "last", or a number alone.
std::optional<size_t> PlaceAmong(std::span<const std::string> tokens, size_t count);

}  // namespace kesp::pipeline::words
