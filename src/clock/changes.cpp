/*
 * Decides how a timer or alarm gets from one state to the next, given the item and the current
 * time; it neither locks nor stores. The functions that return a Change wrap what a user asks for,
 * and each of them checks before it modifies, so a refused change leaves the item as it was.
 * Advance does the same for time that has passed: it rings, rings again or finishes. In an item,
 * `end` is the coming ring, `at` the regular time that a series is counted from, and next_ring the
 * repeat while it rings.
 */
#include <algorithm>
#include <utility>

#include "base/recurrence.h"
#include "clock/item.h"

namespace kesp::clock {
namespace {

constexpr std::chrono::minutes kLate(1);

Error Refusal() { return Error("not possible in this state", NotPossible()); }

bool IsTimer(const Item& item) { return item.kind == kind::kTimer; }

CivilDay DayOf(const Time& time, const Zone& zone) { return CivilDay(time.In(zone).Reading()); }

// Clears the snoozed mark as well, so callers that want it set it afterwards.
void Start(Item& item, const Time& end) {
  item.state = state::kRunning;
  item.end = end;
  item.rings = 0;
  item.next_ring = Time();
  item.snoozed = false;
}

// The next time of the item's series after `after`, on the full minute.
std::optional<Time> Next(const Item& item, const Time& after) {
  if (item.rrule.empty()) return std::nullopt;
  const CivilMinute first(item.at.In(after.zone()).Reading());
  return NextOccurrence(item.rrule, Time::At(CivilSecond(first), after.zone()), after);
}

// The series rings then.
void GoOn(Item& item, const Time& next) {
  Start(item, next);
  // Where clocks skip an hour, only this ring is later: the next one has the old time of day again.
  const CivilSecond usual = item.at.In(next.zone()).Reading();
  const CivilSecond reading = next.Reading();
  // Take 02:30 on a day when the ring comes out at 03:30: the mark is set and `at` keeps 02:30,
  // from which the following ring is counted.
  item.snoozed = usual.hour() != reading.hour() || usual.minute() != reading.minute();
  if (!item.snoozed) item.at = next;
}

// What the item's next ring replaces is over too: one that was moved to an earlier or a later time of its day.
Time PastRing(const Item& item, const Time& now) { return std::max({now, item.at, item.end}).In(now.zone()); }

void Finish(Item& item, const Time& now, const char* end) {
  // An alarm for 07:00 that was moved to 06:00 and stopped at 06:05 is counted on from 07:00; from
  // 06:05 it would ring again the same day.
  if (const std::optional<Time> next = Next(item, PastRing(item, now))) return GoOn(item, *next);
  // Resets the rings but keeps the end. It also sets the item running, so the final state has to
  // come after it.
  Start(item, item.end);
  item.state = end;
}

Ring RingOf(Item& item, const Time& now, const Rules& rules, bool late) {
  item.state = state::kRinging;
  item.next_ring = now + rules.every;
  ++item.rings;
  return {.item = item, .count = item.rings, .late = late};
}

}  // namespace

bool IsActive(const Item& item) {
  return item.state == state::kRunning || item.state == state::kPaused || item.state == state::kRinging;
}

Change Cancel() {
  return [](Item& item, const Time&) -> Result<> {
    item.state = state::kCancelled;
    return {};
  };
}

Change Stop() {
  return [](Item& item, const Time& now) -> Result<> {
    if (item.state != state::kRinging) return Refusal();
    Finish(item, now, state::kDone);
    return {};
  };
}

Change Pause() {
  return [](Item& item, const Time& now) -> Result<> {
    if (!IsTimer(item) || item.state != state::kRunning) return Refusal();
    item.remaining = Left(item, now);
    // Without an end, RingFrom finds no ring for a paused timer.
    item.end = Time();
    item.state = state::kPaused;
    return {};
  };
}

Change Resume() {
  return [](Item& item, const Time& now) -> Result<> {
    if (item.state != state::kPaused) return Refusal();
    // With three minutes remaining, a timer resumed at 10:00 ends at 10:03.
    Start(item, now + std::exchange(item.remaining, {}));
    return {};
  };
}

Change Snooze(Duration span) {
  return [span](Item& item, const Time& now) -> Result<> {
    if (item.state != state::kRinging) return Refusal();
    // `at` stays, so a series goes on from its regular time after the snoozed ring.
    Start(item, now + span);
    item.snoozed = true;
    return {};
  };
}

Change SetLength(Duration length) {
  return [length](Item& item, const Time& now) -> Result<> {
    if (!IsTimer(item) || length <= Duration()) return Refusal();
    item.duration = length;
    item.remaining = Duration();
    Start(item, now + length);
    return {};
  };
}

Change MoveTo(Time time, std::string rrule) {
  return [time, rrule = std::move(rrule)](Item& item, const Time& now) -> Result<> {
    if (IsTimer(item) || !time.IsSet()) return Refusal();
    // A series given no new rule has just one ring moved; otherwise the time and the rule are
    // replaced for good.
    const bool moves_one = !item.rrule.empty() && rrule.empty();
    if (moves_one && DayOf(time, now.zone()) != DayOf(item.end, now.zone())) {
      // While it rings, people speak of the ring after this one.
      const std::optional<Time> next = item.state == state::kRinging ? Next(item, PastRing(item, now)) : std::nullopt;
      if (!next || DayOf(time, now.zone()) != DayOf(*next, now.zone())) return Refusal();
      // Brings `at` to the day of the moved ring. If it stayed on today, tomorrow's ring moved
      // from 07:00 to 06:00 would be followed by another at 07:00.
      GoOn(item, *next);
    }
    Start(item, time);
    item.snoozed = moves_one && time != item.at;
    if (!moves_one) {
      item.at = time;
      item.rrule = rrule;
    }
    return {};
  };
}

Change Skip(core::Window days) {
  return [days](Item& item, const Time& now) -> Result<> {
    const bool is_next = item.end >= days.from && (!days.to.IsSet() || item.end < days.to);
    if (item.rrule.empty() || !is_next) return Refusal();
    // Next looks for times after the one it gets, so one tick less lets a ring exactly at the end
    // of the window take place.
    Finish(item, std::max(now, days.to - Duration(1)).In(now.zone()), state::kCancelled);
    return {};
  };
}

Change PutBack(Item before) {
  return [before = std::move(before)](Item& item, const Time& now) -> Result<> {
    Item back = before;
    // The ring passed in the meantime: a series goes on to its next one, while a single alarm for
    // 07:00 cannot come back at 07:05.
    if (back.state == state::kRunning && back.end <= now) {
      const std::optional<Time> next = Next(back, PastRing(back, now));
      if (!next) return Refusal();
      GoOn(back, *next);
    }
    item = std::move(back);
    return {};
  };
}

bool FollowClock(Item& item, Duration by) {
  const bool is_ringing = item.state == state::kRinging;
  if (!is_ringing && (!IsTimer(item) || item.state != state::kRunning)) return false;
  // These two are spans counted from some moment and must keep their length when the clock is set.
  // A waiting alarm is meant by time of day and stays.
  Time& due = is_ringing ? item.next_ring : item.end;
  due = due + by;
  return true;
}

std::optional<Time> RingFrom(const Item& item, const Time& from) {
  if (!item.end.IsSet()) return std::nullopt;
  return item.end >= from ? item.end : Next(item, std::max(item.at.In(from.zone()), from - Duration(1)));
}

Time DueAt(const Item& item) {
  if (item.state == state::kRunning) return item.end;
  return item.state == state::kRinging ? item.next_ring : Time();
}

std::optional<Ring> Advance(Item& item, const Time& now, const Rules& rules) {
  const Time due = DueAt(item);
  if (!due.IsSet() || due > now) return std::nullopt;

  // After a long silence the last time of a series counts, which may be minutes ago.
  const Time rang = item.state == state::kRinging ? std::max(item.end, item.at) : item.end;
  // Each step starts the item afresh, so one that was still ringing when its next time came begins
  // again with its first ring.
  for (std::optional<Time> next = Next(item, rang.In(now.zone())); next && *next <= now; next = Next(item, *next)) {
    GoOn(item, *next);
  }
  const Duration late = now - DueAt(item);
  const bool rings_again = item.state == state::kRinging;
  if (late > rules.max_late) {
    std::optional<Ring> missed;
    // Taken before Finish changes the item, so it tells of the missed ring and not of the next. An
    // item that had already rung is not reported.
    if (!rings_again && late <= rules.max_told) missed = {.item = item, .count = 0, .late = true};
    if (missed) missed->item.state = state::kMissed;
    Finish(item, now, state::kMissed);
    return missed;
  }
  // With three repeats the counts run 1, 2, 3; the item then stays ringing for one more interval
  // until it is finished below.
  if (!rings_again || item.rings < rules.repeats) return RingOf(item, now, rules, !rings_again && late > kLate);
  Finish(item, now, state::kDone);
  return std::nullopt;
}

}  // namespace kesp::clock
