// A timer, an alarm or a reminder, and what people and time do to it.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/duration.h"
#include "base/json.h"
#include "base/time.h"
#include "core/window.h"

namespace kesp::clock {

namespace kind {
inline constexpr char kTimer[] = "timer";        // rings after a length of time
inline constexpr char kAlarm[] = "alarm";        // rings at a time of day
inline constexpr char kReminder[] = "reminder";  // is told once; the journal keeps it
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
  Time at;               // the time that an alarm was set for; with `rrule` its series
  std::string rrule;     // of an alarm that repeats
  std::string state;
  bool snoozed = false;  // this one ring is not at `at`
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

// The payload of an error about an item that is not there any more.
struct NotFound : Error::Detail {};

// The payload of an error that says that the item, as it is now, cannot be changed so.
struct NotPossible : Error::Detail {};

// What people do to an item. `now` is shown in the clock's zone.
using Change = std::function<Result<>(Item& item, const Time& now)>;

Change Cancel();
Change Stop();    // what rings
Change Pause();   // a running timer
Change Resume();  // a paused one
Change Snooze(Duration span);
Change SetLength(Duration length);  // of a timer, which starts anew

// Gives an alarm or a reminder another time, and a series with `rrule` another rule. Without one, a time on the day of
// the series' next ring moves that ring alone; for any other day the series stays, and it takes an alarm of its own.
Change MoveTo(Time time, std::string rrule);

// Lets the rings of a series fall out that lie in `days`, the next one alone where these have no end. Those of later
// days cannot.
Change Skip(core::Window days = {});

// Makes it what it was before another change. The rings of a series that have passed since then are over.
Change PutBack(Item before);

// The first ring from this time on; none when it does not ring any more.
std::optional<Time> RingFrom(const Item& item, const Time& from);

struct Ring {
  Item item;          // as it is now
  int64_t count = 1;  // 0 for one that is missed: it comes too late to ring, and is only told of
  bool late = false;  // by more than a minute
};

struct Rules {
  Duration every = std::chrono::minutes(1);      // between the rings of one item
  int64_t repeats = 3;                           // rings, until it is silent by itself
  Duration max_late = std::chrono::minutes(30);  // what comes later is missed: it does not ring …
  Duration max_told = std::chrono::hours(12);    // … and after this nobody hears of it
};

// When Advance has work to do; unset for never.
Time DueAt(const Item& item);

// What time has done to the item by `now`: it rings, rings again, ends, or goes on with its series.
std::optional<Ring> Advance(Item& item, const Time& now, const Rules& rules);

// What becomes of the item when the clock is set by so much: a timer takes as long as it was to, and an alarm keeps its
// time of day. Says whether that changed it.
bool FollowClock(Item& item, Duration by);

bool IsActive(const Item& item);

}  // namespace kesp::clock
