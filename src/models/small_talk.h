// Greetings, thanks and the like, which ask for nothing.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace kesp::models {

// Whether the text holds small talk, and at most `others` words beside it.
bool IsSmallTalk(std::string_view text, size_t others = SIZE_MAX);

// The words in lower case, with straight apostrophes and a blank behind each: how phrases are looked for.
std::string Normal(std::string_view text);

// The first of these phrases that such words begin with; empty for none.
std::string_view PhraseAt(std::string_view normal, std::span<const std::string_view> phrases);

}  // namespace kesp::models
