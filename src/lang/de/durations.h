// German lengths of time: "zehn Minuten", "anderthalb Stunden", "eine Viertelstunde", "5:30". Any thread may call this
// at any time.
#pragma once

#include <optional>
#include <string_view>

#include "base/duration.h"

namespace kesp::lang::de {

// More than nothing and at most a day; none for any other text.
std::optional<Duration> SpokenDuration(std::string_view text);

}  // namespace kesp::lang::de
