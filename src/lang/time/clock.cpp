/*
 * Settles which hour a spoken clock time means and writes the consequences into a Result. Hours
 * are first fixed from the daypart or by rules for bare hours, and may then be 24 or more for the
 * time after midnight. The Add functions work on a Result that already has its start: they lower
 * its certainty, note rules and append other readings. AddModifiers moves the start itself and
 * therefore goes last.
 */
#include "lang/time/clock.h"

#include <chrono>
#include <utility>

#include "lang/time/calendar.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;
using namespace std::chrono_literals;

// In the order of Daypart.
struct DaypartHours {
  int usual;  // the hour when none is said
  int first;  // of the twelve that a bare hour may mean
};
constexpr DaypartHours kDayparts[] = {
    {0, 0},    // none
    {7, 0},    // früh
    {8, 0},    // morgens
    {10, 1},   // vormittags
    {12, 5},   // mittags
    {15, 12},  // nachmittags
    {19, 13},  // abends
    {22, 18},  // nachts
};

struct BareHour {
  int hour;
  const char* certainty;
  std::string_view rule = {};
  bool six_seven = false;
};

// People meet and finish by day.
BareHour ByDay(int hour) {
  // Noon is kept apart, as adding 12 would make it midnight.
  if (hour == 12) return {12, kSure};
  if (hour < 6) return {hour + 12, kMinor};
  // 6 and 7 stay in the morning but are flagged, since the evening is nearly as likely.
  if (hour < 8) return {hour, kRelevant, "F3", true};
  return {hour, kMinor};
}

// The first time after the start at which clocks show the end. Only on the start's own day a bare hour may be the later
// of two.
Time EndAt(const Resolver& resolver, const Time& start, const ClockSpec& clock) {
  // With a start at 10:00, a bare end of 2 gives 14:00 the same day. With a start at 22:00, both
  // 2:00 and 14:00 are past, so it is 2:00 on the next day.
  const CivilDay day = DayOf(start);
  const Time early = resolver.At(day, clock.h, clock.m);
  if (early > start) return early;
  const Time late = resolver.At(day, clock.h + 12, clock.m);
  return clock.bare && late > start ? late : resolver.At(day + 1, clock.h, clock.m);
}

// Another reading in the shape of the answer.
Result Like(const Result& result, const Time& start, Duration length) {
  // Only type and date are taken over, so both must be set in `result` before; certainty and rules
  // are not.
  Result other = result.end ? ApptRes(start, length) : PointRes(start);
  other.type = result.type;
  other.date = result.date;
  return other;
}

}  // namespace

ClockTime DaypartTime(Daypart daypart) { return {.h = kDayparts[std::to_underlying(daypart)].usual}; }

int ApplyDaypart(Daypart daypart, int hour) {
  const int first = kDayparts[std::to_underlying(daypart)].first;
  // Picks the hour in the twelve from `first` on that shows the same on a dial. At night, 2 gives
  // 18 + (2 - 6 + 12) % 12 = 26, which is 2:00 after midnight. The added 12 keeps the remainder
  // from going negative.
  return first + (hour % 12 - first % 12 + 12) % 12;
}

ApptHour ReadApptHour(Daypart daypart, const ClockSpec& clock) {
  if (!clock.bare) return {.hour = clock.h, .certainty = kSure, .rules = {clock.rule}};
  if (daypart != Daypart::kNone) {
    return {.hour = ApplyDaypart(daypart, clock.h), .certainty = kSure, .rules = {"T1", "U2"}};
  }
  const BareHour bare = ByDay(clock.h);
  return {.hour = bare.hour,
          .certainty = bare.certainty,
          .rules = {clock.rule, "U4", bare.rule},
          .six_seven = bare.six_seven};
}

int AlarmHour(const ClockSpec& clock) {
  const int morning = clock.h % 12;
  // 12 becomes 0 and then noon again; 3 gives 15, while 4 stays 4.
  return morning < 4 ? morning + 12 : morning;
}

ClockTime OfNight(const Resolver& resolver, const std::optional<ResolvedDay>& day, const ClockTime& time) {
  if (time.h < 24) return time;
  const ClockTime early = {.h = time.h - 24, .m = time.m};
  const bool is_tonight = !day || day->is_today;
  // At 1:00, an hour of 26 is 2:00 today; at 3:00 that has passed and 26 stays, meaning tomorrow.
  // On another named day 26 becomes 2 of that day, but 24 remains its end.
  const bool is_early = is_tonight ? resolver.At(resolver.today, early.h, early.m) > resolver.now : early.h > 0;
  return is_early ? early : time;
}

Time EndOf(const Resolver& resolver, const Phrase& phrase, const Time& start) {
  if (phrase.clock_end) return EndAt(resolver, start, *phrase.clock_end);
  // A length of zero stands for none said.
  return start + (phrase.dur == Duration(0) ? 1h : phrase.dur);
}

void AddDay(const Resolver& resolver, const ResolvedDay& day, const ClockTime& time, Duration length, Result& result) {
  Worsen(result, day.certainty);
  AddRules(result, day.rules);
  for (const CivilDay& other : day.alternatives) {
    result.alternatives.push_back(Like(result, resolver.At(other, time.h, time.m), length));
  }
  // When the phrase names today's weekday, today is a further reading, but only while the time is
  // still ahead.
  if (!day.same_weekday) return;
  const Time today = resolver.At(resolver.today, time.h, time.m);
  if (today <= resolver.now) return;
  Worsen(result, kRelevant);
  result.alternatives.push_back(Like(result, today, length));
}

void AddSummerTime(const Resolver& resolver, const CivilDay& day, const ClockTime& time, Duration length,
                   Result& result) {
  const WallTime wall = Wall(day, time.h, time.m, resolver.now.zone());
  if (wall.kind == WallTime::Kind::kOnce) return;
  Worsen(result, kRelevant);
  AddRules(result, {wall.kind == WallTime::Kind::kSkipped ? "S2" : "S3"});
  result.alternatives.push_back(Like(result, wall.other, length));
}

void AddModifiers(const ClockSpec& clock, Duration length, Result& result) {
  if (clock.viertel_x) {
    Worsen(result, kRelevant);
    AddRules(result, {"U5"});
  }
  if (clock.approx) {
    result.approx = true;
    Worsen(result, kMinor);
    AddRules(result, {"U7"});
  }
  if (clock.short_of == 0) return;
  // Kept before the start moves, because the second reading counts from it as well: with
  // `short_of` at -1 and 20:00 said, the start becomes 19:55 and the alternative 19:50.
  const Time said = *result.start;
  result.start = said + clock.short_of * 5min;
  if (result.end) result.end = *result.start + length;
  result.alternatives.push_back(Like(result, said + clock.short_of * 10min, length));
  Worsen(result, kRelevant);
  AddRules(result, {"U7"});
}

}  // namespace kesp::lang::time
