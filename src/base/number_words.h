// Numbers as people say them in German and English.
#pragma once

#include <optional>
#include <string_view>

namespace kesp {

// The number that a word in lower case says, such as 10 for "zehn", also without its umlauts; articles say none.
std::optional<int> SimpleNumber(std::string_view word);

// Likewise, also for one that is joined: 25 for "fünfundzwanzig" and "twenty-five".
std::optional<int> NumberOf(std::string_view word);

}  // namespace kesp
