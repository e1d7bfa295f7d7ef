// Questions and wishes that are understood alike in both languages, and before anything else: the time, the date,
// holidays, the days until then, and the way somewhere.
#pragma once

#include <optional>
#include <string_view>

#include "core/intent.h"

namespace kesp::wire {

// The intent "query.time" or "nav.route", or none. Any thread may call this at any time.
std::optional<core::Intent> Question(std::string_view text);

}  // namespace kesp::wire
