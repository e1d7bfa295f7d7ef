// Whether a title that a language model proposes for an issue may stand in place of what was said.
#pragma once

#include <string_view>

namespace kesp::capture::linear {

// Whether the title says nothing that the utterance does not: each of its words is one of the utterance or begins like
// one, and at least one of them tells what it is about.
bool IsFaithful(std::string_view title, std::string_view utterance);

}  // namespace kesp::capture::linear
