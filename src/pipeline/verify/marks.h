// The marks between words.
#pragma once

#include <string_view>

namespace kesp::pipeline::verify {

inline constexpr std::u32string_view kMarks = U",.;:!?…–-";

bool HasMark(std::string_view text, std::u32string_view marks = kMarks);

// The text without white space and marks at both ends.
std::string_view WithoutMarks(std::string_view text, std::u32string_view marks = kMarks);

}  // namespace kesp::pipeline::verify
