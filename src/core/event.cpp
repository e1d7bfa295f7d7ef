/*
 * Gives calendar events their JSON form, which also lets them travel inside an action's parameters
 * and be read back from there.
 */
#include "core/event.h"

#include "base/json_fields.h"

namespace kesp::core {

// Title, start and end are written even when unset, so an event without an end carries the year 1
// time there.
JSON_FIELDS(Event,
            Field("title", &Event::title),
            Field("start", &Event::start),
            Field("end", &Event::end),
            Field("all_day", &Event::all_day, kOmitEmpty),
            Field("location", &Event::location, kOmitEmpty),
            Field("attendees", &Event::attendees, kOmitEmpty),
            Field("source", &Event::source, kOmitEmpty),
            Field("kind", &Event::kind, kOmitEmpty),
            Field("customer", &Event::customer, kOmitEmpty),
            Field("id", &Event::id, kOmitEmpty),
            Field("calendar", &Event::calendar, kOmitEmpty),
            Field("read_only", &Event::read_only, kOmitEmpty),
            Field("organizer", &Event::organizer, kOmitEmpty))

}  // namespace kesp::core
