// English commands and questions about timers and alarms: "set a timer for 10 minutes", "turn off the alarm".
#pragma once

#include <optional>
#include <string_view>

#include "core/intent.h"

namespace kesp::lang::en {

// One intent of the capabilities "clock.…", or none when any part of the text is not understood. Any thread may call
// this at any time.
std::optional<core::Intent> ClockCommand(std::string_view text);

}  // namespace kesp::lang::en
