/*
 * Fills the gaps in a phrase that moves an event before it is resolved, and gives the resolved
 * answer a length afterwards. Completed takes the missing day and hour from the event, and
 * AddLength then works on the answer's start and end. Both only read the event, and Completed
 * changes its own copy of the phrase.
 */
#include "lang/time/moved.h"

#include <algorithm>
#include <chrono>

#include "base/contains.h"
#include "lang/time/calendar.h"
#include "lang/time/periods.h"

namespace kesp::lang::time {
namespace {

using namespace std::chrono_literals;

constexpr int kEvening = 18;  // the hour with which it begins

DaySpec On(const CivilDay& day) {
  return {.kind = DaySpec::Kind::kDate, .day = day.day(), .month = day.month(), .year = static_cast<int>(day.year())};
}

// Whether the phrase names a week and the event lies in another one.
bool IsOtherWeek(const Resolver& resolver, const PeriodSpec& spec, const CivilDay& own) {
  if (spec.kind != PeriodSpec::Kind::kWeek && spec.kind != PeriodSpec::Kind::kKw) return false;
  // At the weekend "diese Woche" is undecided and has no days to compare, so it does not count as
  // another week.
  const ResolvedPeriod week = Days(resolver, spec);
  return !week.undecided && (own < week.from || week.to < own);
}

void CompleteDay(const Resolver& resolver, const CivilDay& own, Phrase& phrase) {
  if (phrase.period) {
    if (phrase.day || !IsOtherWeek(resolver, *phrase.period, own)) return;
    phrase.day = DaySpec{.kind = DaySpec::Kind::kWeekday, .weekday = WeekdayOf(own)};
  } else if (!phrase.day) {
    phrase.day = On(std::max(own, resolver.today));
  } else if (phrase.day->IsPlainWeekday() && phrase.day->plus_weeks == 0 && MondayOf(own) > resolver.today) {
    // With today at Wednesday 2026-03-11 and the event on Thursday the 26th, "Freitag" counts from
    // Monday the 23rd and becomes the 27th.
    phrase.day = On(OnOrAfterWeekday(MondayOf(own), *phrase.day->weekday));
  }
}

void CompleteClock(const CivilSecond& own, Phrase& phrase) {
  if (phrase.daypart != Daypart::kNone || phrase.only_end) return;
  if (!phrase.clock) {
    phrase.clock = ClockSpec{.h = own.hour(), .m = own.minute()};
  } else if (phrase.clock->bare && own.hour() >= kEvening && phrase.clock->h >= 6 && phrase.clock->h <= 10) {
    // An event at 19:30 that moves to "8 Uhr" goes to 20:00. The half of the day is settled then,
    // so the hour is no longer bare.
    phrase.clock->h += 12;
    phrase.clock->bare = false;
  }
}

CivilDay LastDay(const core::Event& event, const CivilDay& first) {
  if (!event.all_day || event.end <= event.start) return first;
  // Rounded because a day on which the clocks change has 23 or 25 hours: 47 hours are two days,
  // which makes first + 1 the last.
  const auto days = std::chrono::round<std::chrono::days>(event.end - event.start).count();
  return first + std::max<int64_t>(days, 1) - 1;
}

}  // namespace

Phrase Completed(const Resolver& resolver, Phrase phrase, const core::Event& event) {
  const bool is_from_now = phrase.span != Duration(0) || phrase.special != Special::kNone;
  const bool is_around_event = phrase.event && phrase.event->routine == 0;
  if (is_from_now || is_around_event || phrase.hol_rel || phrase.rec || phrase.day_end || phrase.all_day) return phrase;
  // A whole-day event is read in its own zone, as another zone could put its midnight on a
  // neighbouring day.
  const CivilSecond own = (event.all_day ? event.start : event.start.In(resolver.now.zone())).Reading();
  CompleteDay(resolver, CivilDay(own), phrase);
  if (phrase.event) return phrase;  // "nach dem Mittagessen" has its hour
  if (event.all_day && !phrase.clock && phrase.daypart == Daypart::kNone) {
    phrase.all_day = true;
  } else {
    CompleteClock(own, phrase);
  }
  return phrase;
}

void AddLength(const Resolver& resolver, const core::Event& event, Result& result) {
  if (result.type == type::kAllDay && result.certainty != core::certainty::kAmbiguous) {
    const std::optional<CivilDay> first = ParseDay(result.from);
    const std::optional<CivilDay> last = ParseDay(result.to);
    if (!first || !last) return;
    result.start = resolver.At(*first, 0);
    // The end is the start of the day after the last one: a three-day event moved to 12 March ends
    // as the 15th begins.
    result.end = resolver.At((*last > *first ? *last : LastDay(event, *first)) + 1, 0);
  } else if (!result.start || !result.rrule.empty()) {
    Worsen(result, core::certainty::kAmbiguous);
  } else if (!Contains(result.rules, "L2") && !Contains(result.rules, "L3")) {
    // An event from 15:00 to 15:45 that moves to 17:00 ends at 17:45. A whole-day event, or one
    // that does not end after its start, gets an hour.
    const bool has_length = !event.all_day && event.end > event.start;
    result.end = *result.start + (has_length ? event.end - event.start : Duration(1h));
  }
}

}  // namespace kesp::lang::time
