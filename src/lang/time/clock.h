// Which time of day a phrase means, and what that time adds to an answer.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "lang/time/days.h"

namespace kesp::lang::time {

// An hour of 24 or more belongs to the night that begins on the day.
struct ClockTime {
  int h = 0;
  int m = 0;
};

// The time of a daypart for which no clock time was said, except for deadlines.
ClockTime DaypartTime(Daypart daypart);

// The hour that a bare hour means in a daypart; 24 and more are the hours after midnight of an evening or night.
int ApplyDaypart(Daypart daypart, int hour);

// The fixed rule for the hour of appointments, deadlines and their series.
struct ApptHour {
  int hour = 0;
  core::Certainty certainty;
  std::vector<std::string_view> rules;
  bool six_seven = false;  // a bare 6 or 7, which may as well be 12 hours later
};
ApptHour ReadApptHour(Daypart daypart, const ClockSpec& clock);

// The hour at which an alarm rings that is set for a bare one: people get up from four on and nap before that.
int AlarmHour(const ClockSpec& clock);

// The same time, counted from the day of the phrase or from today. Without a day and for "heute" the next such time is
// meant. Of any other day midnight is the end, but "Freitag nachts um 2" is early on Friday.
ClockTime OfNight(const Resolver& resolver, const std::optional<ResolvedDay>& day, const ClockTime& time);

// The end of an appointment as it was said, else an hour after the start.
Time EndOf(const Resolver& resolver, const Phrase& phrase, const Time& start);

// What a day and its clock time add to a point that stands for them: grades, rules and other readings. `length` is that
// of an appointment.
void AddDay(const Resolver& resolver, const ResolvedDay& day, const ClockTime& time, Duration length, Result& result);

// Tells of a time that clocks skip or show twice on the day.
void AddSummerTime(const Resolver& resolver, const CivilDay& day, const ClockTime& time, Duration length,
                   Result& result);

// "gegen", "kurz vor", "kurz nach" and the doubtful "viertel acht"; the last step of an answer.
void AddModifiers(const ClockSpec& clock, Duration length, Result& result);

}  // namespace kesp::lang::time
