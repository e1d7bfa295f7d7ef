// What several calendars have in a window, as one list.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "calendar/source.h"

namespace kesp::calendar {

// The same for copies of one event, whichever calendars they come from: when it starts, to the minute, and its title.
std::string KeyOf(const core::Event& event);

// Asks all sources at once and gives their events by start, copies folded into one. The first source is the user's own
// calendar: without it there is no list. The events of others that fail, or take seconds, are missing, and the log says
// so.
Result<std::vector<core::Event>> ListAll(const Context& ctx, std::span<const std::shared_ptr<Source>> sources,
                                         const core::Window& window);

}  // namespace kesp::calendar
