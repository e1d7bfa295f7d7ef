// German commands and questions about timers and alarms: "stell einen Timer auf 10 Minuten", "mach den Wecker aus".
#pragma once

#include <optional>
#include <string_view>

#include "core/intent.h"

namespace kesp::lang::de {

// One intent of the capabilities "clock.…", or none when any part of the text is not understood. Any thread may call
// this at any time.
std::optional<core::Intent> ClockCommand(std::string_view text);

}  // namespace kesp::lang::de
