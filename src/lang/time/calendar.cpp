/*
 * Arithmetic on civil days, weeks and months, and the step from a wall clock reading to a point in
 * time. Days are counted without a zone; only Wall and CeilMinutes deal with points in time.
 */
#include "lang/time/calendar.h"

#include <algorithm>

namespace kesp::lang::time {

using namespace std::chrono_literals;

CivilDay DayOf(const Time& time) { return CivilDay(time.Reading()); }

bool Exists(int64_t year, int month, int day) {
  // CivilDay carries what doesn't fit, so February 30 turns into a day in March and no longer
  // matches.
  const CivilDay carried(year, month, day);
  return carried.month() == month && carried.day() == day;
}

Weekday WeekdayOf(const CivilDay& day) { return cctz::get_weekday(day); }

bool IsWeekend(const CivilDay& day) {
  const Weekday weekday = WeekdayOf(day);
  return weekday == Weekday::saturday || weekday == Weekday::sunday;
}

int DaysInMonth(const CivilDay& day) { return LastOfMonth(day).day(); }

CivilDay LastOfMonth(const CivilDay& day) { return CivilDay(CivilMonth(day) + 1) - 1; }

CivilDay AddMonths(const CivilDay& day, int months) {
  const CivilDay first(CivilMonth(day) + months);
  // Starts from the first of the month and caps the day, so January 31 plus one month is the last
  // of February, not a day in March.
  return first + (std::min(day.day(), DaysInMonth(first)) - 1);
}

// prev_weekday looks strictly before its argument, so the extra day lets a Monday count as its
// own.
CivilDay MondayOf(const CivilDay& day) { return cctz::prev_weekday(day + 1, Weekday::monday); }

CivilDay NextWeekday(const CivilDay& day, Weekday weekday) { return cctz::next_weekday(day, weekday); }

CivilDay OnOrAfterWeekday(const CivilDay& day, Weekday weekday) { return cctz::next_weekday(day - 1, weekday); }

// A week belongs to the year of its Thursday.
IsoWeek IsoWeekOf(const CivilDay& day) {
  const CivilDay thursday = MondayOf(day) + 3;
  // January 1, 2027 is a Friday. Its Thursday is day 365 of 2026, and 364 / 7 + 1 makes it week 53
  // of 2026.
  return {.year = thursday.year(), .number = (cctz::get_yearday(thursday) - 1) / 7 + 1};
}

// January 4 is in week 1 of its year, just as December 28 below is in the last week.
CivilDay IsoWeekMonday(const IsoWeek& week) { return MondayOf(CivilDay(week.year, 1, 4)) + 7 * (week.number - 1); }

int IsoWeeksInYear(int64_t year) { return IsoWeekOf(CivilDay(year, 12, 28)).number; }

WallTime Wall(const CivilDay& day, int hour, int minute, const Zone& zone) {
  const CivilSecond reading = CivilSecond(day) + 3600 * hour + 60 * minute;
  const Time time = Time::At(reading, zone);
  // A reading that clocks skip can't be shown, so the time found reads differently.
  if (time.Reading() != reading) return {.time = time, .kind = WallTime::Kind::kSkipped, .other = time - 1h};

  // Clocks that are set back show the reading again after as long as they lose.
  const Time again = time + (time.Offset() - (time + 24h).Offset());
  if (again > time && again.Reading() == reading) return {.time = time, .kind = WallTime::Kind::kTwice, .other = again};
  return {.time = time};
}

Time CeilMinutes(const Time& time, int step) {
  const CivilSecond reading = time.Reading();
  const int over = reading.minute() % step;
  // With a step of 5, 10:07:30 moves 3 minutes on and drops its seconds: 10:10:00.
  const int forward = over == 0 ? 0 : step - over;
  return Time(time.seconds() - reading.second() + 60 * forward, 0, time.zone());
}

}  // namespace kesp::lang::time
