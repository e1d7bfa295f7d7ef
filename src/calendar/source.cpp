/*
 * Builds the errors of calendars and settles when an appointment ends and whether it touches a
 * window, so that all who call these functions agree.
 */
#include "calendar/source.h"

#include <chrono>

namespace kesp::calendar {

using namespace std::chrono_literals;

Error Failed(std::string_view kind, std::string_view message, bool final, int status) {
  return capability::Failed("calendar", kind, message, final, status);
}

Error ReadOnly() { return Failed("read_only", "the calendar is read-only", true); }

Time EndOf(const Time& start, const Time& end, bool all_day) {
  if (!all_day) return end > start ? end : start + 1h;
  // Days are compared, not times: an end later on the same day counts as none, and the appointment
  // lasts until the next midnight in the zone of its start.
  const CivilDay day(start.Reading());
  return CivilDay(end.Reading()) > day ? end : Time::At(CivilSecond(day + 1), start.zone());
}

bool Touches(const core::Event& event, const core::Window& window) {
  const Time end = event.end > event.start ? event.end : event.start + 1min;
  // Both bounds are sharp: what ends at `from` or starts at `to` is outside.
  return end > window.from && (!window.to.IsSet() || event.start < window.to);
}

}  // namespace kesp::calendar
