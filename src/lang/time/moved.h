// Where an event goes that is moved: "auf 15 Uhr", "to Thursday".
#pragma once

#include "core/event.h"
#include "lang/time/resolver.h"

namespace kesp::lang::time {

// The phrase as an appointment, with the event's own day and time of day for what it leaves out. A weekday is that of
// the event's week, if that week lies ahead, and what takes place in the evening stays there: "auf 8 Uhr".
Phrase Completed(const Resolver& resolver, Phrase phrase, const core::Event& event);

// The event's length for an answer that tells none. Whole days get a start and an end too, and what has no start is
// ambiguous at best.
void AddLength(const Resolver& resolver, const core::Event& event, Result& result);

}  // namespace kesp::lang::time
