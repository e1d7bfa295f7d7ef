// The resolvers of phrases that name a day, a time of day or both, and what others need of them.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "lang/time/resolver.h"

namespace kesp::lang::time {

// The day that a phrase means.
struct ResolvedDay {
  CivilDay date;  // without meaning when undecided
  core::Certainty certainty;
  std::vector<std::string_view> rules;
  std::vector<CivilDay> alternatives;
  bool undecided = false;     // impossible, or several days without a likeliest one
  bool same_weekday = false;  // a plain weekday that is today's, so the date is a week ahead
  bool is_today = false;      // "heute"
};
ResolvedDay Day(const Resolver& resolver, const DaySpec& spec);

// The last day of what begins on `first`. A date is the next one as seen from there, a weekday or "morgen" is counted
// from today.
ResolvedDay LastDay(const Resolver& resolver, const DaySpec& spec, const CivilDay& first);

// The answer for a day that is undecided.
Result NoneDay(const ResolvedDay& day);

// An hour of 24 or more belongs to the night that begins on the day.
struct ClockTime {
  int h = 0;
  int m = 0;
};

// The time of a daypart for which no clock time was said, except for deadlines.
ClockTime DaypartTime(Daypart daypart);

// The hour that a bare hour means in a daypart. In the evening and at night 12 gives 24 and the 0 of "halb eins" too:
// the midnight that ends a named day. Where no day was said, and in a series, 24 is the hour 0.
int ApplyDaypart(Daypart daypart, int hour);

// The fixed rule for the hour of appointments, deadlines and their series.
struct ApptHour {
  int hour = 0;  // 24 and more: after the midnight that ends the day
  core::Certainty certainty;
  std::vector<std::string_view> rules;
  bool six_seven = false;  // a bare 6 or 7, which may as well be 12 hours later
};
ApptHour ReadApptHour(Daypart daypart, const ClockSpec& clock);

// The same time for a phrase with this day or none. Without a day, an hour of 24 or more is the next time that clocks
// show it, counted from today; so it is for "heute", said when the night has begun.
ClockTime OfNight(const Resolver& resolver, const std::optional<ResolvedDay>& day, const ClockTime& time);

// What a day and its clock time add to a point that stands for them: grades, rules and other readings. `length` is that
// of an appointment.
void AddDay(const Resolver& resolver, const ResolvedDay& day, const ClockTime& time, Duration length, Result& result);

// Tells of a time that clocks skip or show twice on the day.
void AddSummerTime(const Resolver& resolver, const CivilDay& day, const ClockTime& time, Duration length,
                   Result& result);

// "gegen", "kurz vor", "kurz nach" and the doubtful "viertel acht"; the last step of an answer.
void AddModifiers(const ClockSpec& clock, Duration length, Result& result);

// The end of an appointment as it was said, else an hour after the start.
Time EndOf(const Resolver& resolver, const Phrase& phrase, const Time& start);

Result Reminder(const Resolver& resolver, const Phrase& phrase);
Result Appointment(const Resolver& resolver, const Phrase& phrase);
Result Deadline(const Resolver& resolver, const Phrase& phrase);

}  // namespace kesp::lang::time
