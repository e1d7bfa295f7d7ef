// English lengths of time: "ten minutes", "an hour and a half", "1:30 hours". Any thread may call these at any time.
#pragma once

#include <optional>
#include <string_view>

#include "base/duration.h"

namespace kesp::lang::en {

// More than nothing and at most a day; none for any other text.
std::optional<Duration> SpokenDuration(std::string_view text);

// Whether the word is a number, in digits or letters, and so nobody's name.
bool IsNumber(std::string_view word);

}  // namespace kesp::lang::en
