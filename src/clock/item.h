// A timer or an alarm.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/duration.h"
#include "base/json.h"
#include "base/time.h"

namespace kesp::clock {

// What rings: after a length of time, or at a time of day.
namespace kind {
inline constexpr char kTimer[] = "timer";
inline constexpr char kAlarm[] = "alarm";
}  // namespace kind

namespace state {
inline constexpr char kRunning[] = "running";  // a timer counts down, an alarm waits for its time
inline constexpr char kPaused[] = "paused";
inline constexpr char kRinging[] = "ringing";
inline constexpr char kDone[] = "done";
inline constexpr char kMissed[] = "missed";
inline constexpr char kCancelled[] = "cancelled";
}  // namespace state

struct Item {
  std::string id;
  std::string key;  // of the request's intent that set it, so that a repeat sets nothing new
  std::string kind;
  std::string name;      // given by the user
  Duration duration{};   // of a timer
  Time end;              // when it rings next; unset while paused
  Duration remaining{};  // of a paused timer
  Time at;               // of an alarm: the time it was set for, which a snooze does not move
  std::string rrule;     // of an alarm that repeats
  std::string state;
  bool snoozed = false;  // `end` comes from a snooze
  int64_t rings = 0;     // since it began to ring
  Time next_ring;
  std::string device;
  std::string device_name;
  std::string area;
  std::string language;  // of the request that set it
  Time created;
  Time updated;
};
const json::Table& JsonTable(const Item*);

// How long it still runs: 0 unless it is running or paused.
Duration Left(const Item& item, const Time& now);

// The days on which an alarm with this rule rings; none when it rings on the weekday of its time. Nothing for a rule
// that no alarm can have: they repeat daily or on weekdays.
std::optional<std::set<Weekday>> Weekdays(std::string_view rrule);

}  // namespace kesp::clock
