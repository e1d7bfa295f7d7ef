// Calendar days, and the instants at which clocks of a zone show a time. Any thread may call these at any time.
#pragma once

#include <cstdint>

#include "base/time.h"

namespace kesp::lang::time {

// The day that the calendar shows in the time's own zone.
CivilDay DayOf(const Time& time);

// CivilDay carries what does not fit into the next month: 31 April becomes 1 May. This tells the two apart.
bool Exists(int64_t year, int month, int day);

Weekday WeekdayOf(const CivilDay& day);
bool IsWeekend(const CivilDay& day);

int DaysInMonth(const CivilDay& day);
CivilDay LastOfMonth(const CivilDay& day);

// The same day of another month, or that month's last when it is shorter.
CivilDay AddMonths(const CivilDay& day, int months);

// Weeks run from Monday to Sunday.
CivilDay MondayOf(const CivilDay& day);

// The first such weekday after `day`, and on or after it.
CivilDay NextWeekday(const CivilDay& day, Weekday weekday);
CivilDay OnOrAfterWeekday(const CivilDay& day, Weekday weekday);

// Weeks by their ISO number. Around New Year a day may belong to a week of the other year.
struct IsoWeek {
  int64_t year = 0;
  int number = 0;
};
IsoWeek IsoWeekOf(const CivilDay& day);
CivilDay IsoWeekMonday(const IsoWeek& week);
int IsoWeeksInYear(int64_t year);

// When clocks show a time of day. An hour of 24 or more belongs to the next day.
struct WallTime {
  enum class Kind { kOnce, kSkipped, kTwice };

  Time time;  // the first of two, or as long after the gap as the reading lies behind its start
  Kind kind = Kind::kOnce;
  Time other;  // the second of two, or one hour earlier on the clock, before the gap; unset for a time that exists once
};
WallTime Wall(const CivilDay& day, int hour, int minute, const Zone& zone);

// The whole minute, moved forward to the next one of the hour that `step` divides.
Time CeilMinutes(const Time& time, int step);

}  // namespace kesp::lang::time
