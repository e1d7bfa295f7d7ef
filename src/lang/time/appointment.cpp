/*
 * Works out when an appointment is from the parts of a phrase. Appointment settles the day first
 * and then branches: whole days, a clock time, or neither. With a clock time but no day, AtClock
 * looks for the date that fits next, and OnDate turns date and time into a result. Where more than
 * one reading is left, the result is marked ambiguous and carries the candidates as alternatives.
 * The resolver supplies the current moment that past and future are judged by.
 */
#include <algorithm>
#include <chrono>
#include <utility>

#include "lang/time/answers.h"
#include "lang/time/calendar.h"
#include "lang/time/clock.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;
using namespace std::chrono_literals;

Result AllDay(const Resolver& resolver, const Phrase& phrase) {
  // A phrase with a last day but no first one ends up here as well.
  if (!phrase.day) return NotUnderstood("ganztägig ohne Tag");
  const ResolvedDay first = Day(resolver, *phrase.day);
  if (first.undecided) return NoneDay(first);
  // The last day is resolved from the first one, not from today. Without one the appointment
  // covers a single day.
  const ResolvedDay last = phrase.day_end ? LastDay(resolver, *phrase.day_end, first.date) : first;
  if (last.undecided) return NoneDay(last);
  Result result = AlldayRes(first.date, last.date);
  // The certainty comes from the first day alone; that of the last day is not carried over.
  result.certainty = first.certainty;
  AddRules(result, first.rules);
  AddRules(result, {"L4"});
  return result;
}

Result WithoutClock(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day) {
  const CivilDay& date = day ? day->date : resolver.today;
  if (phrase.only_end) {
    const int hour = ReadApptHour(phrase.daypart, *phrase.only_end).hour;
    const ClockTime time = OfNight(resolver, day, {.h = hour, .m = phrase.only_end->m});
    // With only the end known an hour is assumed: "bis 15 Uhr" would offer 14:00 to 15:00, as an
    // alternative and not as the settled answer.
    return AmbiguousOf("nur das Ende genannt", "L5", {ApptRes(resolver.At(date, time.h, time.m) - 1h, 1h)});
  }
  if (phrase.daypart == Daypart::kNone) {
    Result result = Graded(AlldayRes(date, date), kAmbiguous, {"T4"});
    result.reason = "Termin ohne Uhrzeit";
    return result;
  }
  const ClockTime time = DaypartTime(phrase.daypart);
  const Time start = resolver.At(date, time.h, time.m);
  Result result = Graded(ApptRes(start, 1h), kAmbiguous, {"T4"});
  // A part of the day is vague, so the hour before and the hour after are offered too: a start at
  // 15:00 brings 14:00 and 16:00.
  result.alternatives = {ApptRes(start - 1h, 1h), ApptRes(start + 1h, 1h)};
  return result;
}

Result From(const Resolver& resolver, const Phrase& phrase, const Time& start) {
  return ApptRes(start, EndOf(resolver, phrase, start) - start);
}

// When clocks next show a bare hour, morning and evening, the earliest first. Nobody meets before 06:00.
std::vector<Time> NextReadings(const Resolver& resolver, const ClockSpec& clock) {
  std::vector<Time> readings;
  // For 9 the hours are 9 and 21, for 12 they are 0 and 12. The second is at least 12 and passes
  // the check below, so the list is not empty.
  for (const int hour : {clock.h % 12, clock.h % 12 + 12}) {
    if (hour < 6) continue;
    const Time today = resolver.At(resolver.today, hour, clock.m);
    readings.push_back(today > resolver.now ? today : resolver.At(resolver.today + 1, hour, clock.m));
  }
  // A reading that has passed moves to tomorrow and can overtake the other: at 10:00, 9 gives
  // tomorrow 9:00 and today 21:00.
  std::ranges::sort(readings);
  return readings;
}

void AddHints(const Resolver& resolver, const CivilDay& day, Result& result) {
  // A public holiday on a weekend gives only the holiday hint.
  if (resolver.language.holidays.IsPublic(day)) {
    result.hints.emplace_back(resolver.language.holiday_hint);
    AddRules(result, {"H4"});
  } else if (IsWeekend(day)) {
    result.hints.emplace_back("wochenende");
  }
}

// An appointment whose date is settled.
Result OnDate(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day,
              const CivilDay& date, const ApptHour& said) {
  // The caller must have made sure that the phrase has a clock time.
  const ClockSpec& clock = *phrase.clock;
  const auto at = [&resolver, &date](const ClockTime& time) { return resolver.At(date, time.h, time.m); };
  ClockTime time = OfNight(resolver, day, {.h = said.hour, .m = clock.m});
  ClockTime evening = {.h = time.h + 12, .m = time.m};
  // If the morning has gone by but the evening is still ahead, the evening is taken: at 10:00, 7
  // on the current day means 19:00.
  if (said.six_seven && at(time) <= resolver.now && at(evening) > resolver.now) std::swap(time, evening);

  const Time start = at(time);
  // A start that has passed is not moved silently; the same time a day later is offered as an
  // alternative.
  if (start <= resolver.now) {
    const Time next = resolver.At(date + 1, time.h, time.m);
    return AmbiguousOf("Termin läge in der Vergangenheit", "V2", {From(resolver, phrase, next)});
  }
  Result result = From(resolver, phrase, start);
  // Taken from the result, so that alternatives last as long as the appointment, whether its end
  // was said or assumed.
  const Duration length = *result.end - start;
  result.certainty = said.certainty;
  AddRules(result, said.rules);
  if (said.six_seven) {
    result.alternatives.push_back(ApptRes(at(evening), length));
    result.reason = "6/7 Uhr ohne Tageszeit: morgens angenommen";
  }
  AddRules(result, {phrase.clock_end ? "L2" : phrase.dur != Duration(0) ? "L3" : "L1"});
  if (day) AddDay(resolver, *day, time, length, result);
  // Goes by the day on which the start really falls, not by the date that was asked for.
  AddHints(resolver, DayOf(start), result);
  AddSummerTime(resolver, date, time, length, result);
  AddModifiers(clock, length, result);
  return result;
}

Result AtClock(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day) {
  const ClockSpec& clock = *phrase.clock;
  const ApptHour said = ReadApptHour(phrase.daypart, clock);
  if (day) return OnDate(resolver, phrase, day, day->date, said);
  // A time that isn't bare, or has a part of the day with it, needs no choice between morning and
  // evening: it is today if still ahead, otherwise tomorrow.
  if (!clock.bare || phrase.daypart != Daypart::kNone) {
    const bool is_today = resolver.At(resolver.today, said.hour, clock.m) > resolver.now;
    return OnDate(resolver, phrase, day, is_today ? resolver.today : resolver.today + 1, said);
  }
  const std::vector<Time> readings = NextReadings(resolver, clock);
  const CivilDay date = DayOf(readings.front());
  // The date is settled if one reading is left, as for 3, where only 15:00 counts, or if both fall
  // on one day: at 8:00, 9 and 21 are both today. At 10:00 they fall on different days, so both
  // are offered. Six and seven are offered twice in any case.
  if (readings.size() == 1 || (!said.six_seven && DayOf(readings.back()) == date)) {
    return OnDate(resolver, phrase, day, date, said);
  }
  Result result = AmbiguousOf("Uhrzeit ohne Tag mehrdeutig", "U4");
  for (const Time& start : readings) result.alternatives.push_back(From(resolver, phrase, start));
  return result;
}

}  // namespace

Result Appointment(const Resolver& resolver, const Phrase& phrase) {
  // Goes first, so a clock time in a phrase about whole days has no effect.
  if (phrase.all_day || phrase.day_end) return AllDay(resolver, phrase);
  std::optional<ResolvedDay> day;
  if (phrase.day) day = Day(resolver, *phrase.day);
  if (day && day->undecided) return NoneDay(*day);
  return phrase.clock ? AtClock(resolver, phrase, day) : WithoutClock(resolver, phrase, day);
}

}  // namespace kesp::lang::time
