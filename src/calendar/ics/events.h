// What a calendar's text says will take place.
#pragma once

#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/zone.h"
#include "core/event.h"
#include "core/window.h"

namespace kesp::calendar::ics {

// The events of the text that touch the window, in its order and with each occurrence of a series by itself. They are
// shown in `zone`, which is also that of days and of times that name none. What cannot be read is left out; a text that
// is no calendar at all is an error, and so are events by the hundred thousand.
Result<std::vector<core::Event>> ReadEvents(const Context& ctx, std::string_view text, const Zone& zone,
                                            const core::Window& window);

}  // namespace kesp::calendar::ics
