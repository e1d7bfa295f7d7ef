// Greetings, thanks and the like, which ask for nothing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace kesp::models {

// Whether the text holds small talk, and at most `others` words beside it.
bool IsSmallTalk(std::string_view text, size_t others = SIZE_MAX);

}  // namespace kesp::models
