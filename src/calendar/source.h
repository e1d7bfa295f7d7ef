// Where appointments come from, and who writes them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/time.h"
#include "capability/target.h"
#include "core/event.h"
#include "core/window.h"

namespace kesp::calendar {

// A failure of a calendar, with a capability::Failure. Its kind is "auth", "bad_request", "forbidden", "gone",
// "no_calendar", "not_found", "rate_limited", "read_only", "timeout" or "unavailable".
Error Failed(std::string_view kind, std::string_view message, bool final = false, int status = 0);

// What every write to a calendar that can only be read fails with.
Error ReadOnly();

class Source {
 public:
  virtual ~Source() = default;

  virtual std::string Name() const = 0;

  // The appointments that touch the window. May be called from many requests at once.
  virtual Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) = 0;

  // Something was written: what it keeps of earlier listings no longer counts.
  virtual void Forget() {}
};

// A new appointment. One of whole days takes them as its times' own zones show them.
struct Draft {
  std::string calendar = {};  // its id; the usual one when empty
  std::string title;
  Time start;
  Time end = {};  // the usual one when unset
  bool all_day = false;
  std::string location = {};
  std::vector<std::string> attendees = {};  // addresses of those who are invited
  std::string rrule = {};                   // of a series
};

// What becomes different: title, time or both. What is empty or unset stays.
struct Change {
  std::string title = {};
  Time start = {};
  Time end = {};         // of the new start, as for a draft
  bool all_day = false;  // likewise
  bool notify = false;   // the attendees are told
};

// A calendar that can be written to. All operations may be called from many requests at once.
class Provider : public Source {
 public:
  virtual capability::CalendarCaps Caps() const = 0;

  // A second call with the same key gives the event of the first one.
  virtual Result<core::Event> Create(const Context& ctx, std::string_view key, const Draft& draft) = 0;

  virtual Result<core::Event> Update(const Context& ctx, const core::Event& event, const Change& change) = 0;

  // An event that has gone already is no error.
  virtual Result<> Delete(const Context& ctx, const core::Event& event, bool notify) = 0;
};

// When an appointment ends: at `end` if that lies behind its start, or behind that day; else after an hour, or with the
// day.
Time EndOf(const Time& start, const Time& end, bool all_day);

// Whether the appointment touches the window. Without an end it lasts a minute.
bool Touches(const core::Event& event, const core::Window& window);

}  // namespace kesp::calendar
