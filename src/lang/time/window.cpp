/*
 * Turns a parsed phrase into the window of time that a question about it covers. WindowOf sends
 * special words, events and holidays to helpers of their own, some of which rewrite a copy of the
 * phrase and call WindowOf again. Other phrases become a span from now, a clock time or whole
 * days, for which the Resolver supplies the dates. Windows of days are half-open: they end at the
 * midnight after their last day. At the end WindowOf adjusts the borders of what came from days,
 * periods and dayparts to today, to a deadline or to an open end.
 */
#include "lang/time/window.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "lang/time/calendar.h"
#include "lang/time/clock.h"
#include "lang/time/periods.h"

namespace kesp::lang::time {
namespace {

using core::Window;
using namespace std::chrono_literals;

constexpr int kDaysAhead = 14;  // how far a question looks that has no end: "ab Montag", "demnächst"

// The hours of a part of the day, in the order of Daypart; 24 and more belong to the next day.
struct Hours {
  int from;
  int to;
};
// Indexed by the value of Daypart, so a new part of the day needs its row at the same place.
constexpr Hours kDayparts[] = {
    {0, 24},   // none
    {5, 12},   // früh
    {5, 12},   // morgens
    {8, 12},   // vormittags
    {11, 14},  // mittags
    {12, 18},  // nachmittags
    {18, 24},  // abends
    {20, 29},  // nachts, which may be "Friday night"
};

// Takes the last day inclusively and ends at the next midnight; the same day twice gives that one
// day.
Window Whole(const Resolver& resolver, const CivilDay& first, const CivilDay& last) {
  return {.from = resolver.At(first, 0), .to = resolver.At(last + 1, 0)};
}

// The first day of the month behind the range, less one day, is the last day, whatever the length
// of the months.
Window Months(const Resolver& resolver, const CivilMonth& first, int count) {
  return Whole(resolver, CivilDay(first), CivilDay(first + count) - 1);
}

std::optional<Window> InPeriod(const Resolver& resolver, const PeriodSpec& spec) {
  using enum PeriodSpec::Kind;
  const ResolvedPeriod period = Days(resolver, spec);
  if (period.undecided) {
    // At the weekend the grammar asks back, but questions are about the week or weekend that runs.
    const CivilDay monday = MondayOf(resolver.today) + 7 * spec.rel;
    if (spec.kind == kWeek) return Whole(resolver, monday, monday + 6);
    if (spec.kind == kWeekend) return Whole(resolver, monday + 5, monday + 6);
    return std::nullopt;
  }
  if (spec.kind != kQuarterPart && spec.kind != kYearPart) return Whole(resolver, period.from, period.to);
  const int third = spec.kind == kQuarterPart ? 1 : 4;  // in months
  // Counts from kAnfang, so the parts must follow it without gaps. At offset 2 in a year that
  // starts in January, 4 * 2 months lead to September, and the window runs through December.
  const int part = std::to_underlying(spec.part) - std::to_underlying(PeriodSpec::Part::kAnfang);
  return Months(resolver, CivilMonth(period.from) + third * part, third);
}

// The days of the grammar's own answer: of a series its first.
std::optional<Window> AsResolved(const Resolver& resolver, const Phrase& phrase) {
  const Result result = resolver.Resolve(phrase);
  if (result.dtstart) return Whole(resolver, DayOf(*result.dtstart), DayOf(*result.dtstart));
  // A single date serves as both ends; when either end yields no day, there is no window.
  const auto first = ParseDay(result.from.empty() ? result.date : result.from);
  const auto last = ParseDay(result.to.empty() ? result.date : result.to);
  return first && last ? std::optional(Whole(resolver, *first, *last)) : std::nullopt;
}

// The day of a question, which may have just passed.
std::optional<ResolvedDay> FindDay(const Resolver& resolver, const DaySpec& spec) {
  ResolvedDay day = Day(resolver, spec);
  if (!day.undecided) return day;
  // The day is rebuilt from the numbers of the phrase, with the current year where none was named,
  // so it may lie behind today.
  if (!day.rules.empty() && day.rules.front() == "V1") {
    day.date = CivilDay(spec.year != 0 ? spec.year : resolver.today.year(), spec.month, spec.day);
  } else if (day.alternatives.size() == 1) {
    // A lone alternative is taken; with several of them, or none, there is no telling which day is
    // meant.
    day.date = day.alternatives.front();
  } else {
    return std::nullopt;
  }
  return day;
}

// Needs phrase.day to be set; WindowOf calls this only after it has found that day.
std::optional<Window> OnDays(const Resolver& resolver, const Phrase& phrase, const CivilDay& first) {
  if (phrase.day_end) {
    const ResolvedDay last = LastDay(resolver, *phrase.day_end, first);
    return last.undecided ? std::nullopt : std::optional(Whole(resolver, first, last.date));
  }
  // "In zwei Wochen" is any day of that week, "bis in zwei Wochen" ends on the very day.
  if (phrase.day->kind == DaySpec::Kind::kOffset && !phrase.deadline) {
    // Fourteen days on from a Wednesday is a Wednesday again; the window then covers its week from
    // Monday to Sunday.
    if (phrase.in_weeks) return Whole(resolver, MondayOf(first), MondayOf(first) + 6);
    if (phrase.day->off_months != 0) return Months(resolver, CivilMonth(first), 1);
  }
  return Whole(resolver, first, first);
}

Window InDaypart(const Resolver& resolver, Daypart daypart, const std::optional<ResolvedDay>& day) {
  const Hours hours = kDayparts[std::to_underlying(daypart)];
  const auto on = [&resolver, &hours](const CivilDay& date) {
    return Window{.from = resolver.At(date, hours.from), .to = resolver.At(date, hours.to)};
  };
  const CivilDay date = day ? day->date : resolver.today;
  const bool is_tonight = !day || day->is_today;
  // Only the night, which ends at hour 29, can reach from yesterday into today: at 03:00
  // yesterday's still runs until 05:00. The other parts end by midnight and fail this test.
  if (is_tonight && on(date - 1).to > resolver.now) return on(date - 1);  // of the night that began yesterday
  // Without a day, a part that is over moves to tomorrow: "mittags" asked at 15:00 means the next
  // 11 to 14. A day that was named stays, even when that part has passed.
  return !day && on(date).to <= resolver.now ? on(date + 1) : on(date);
}

// When the clock time may be: on the day, or else when it comes next. The likeliest stands first.
std::vector<Time> Readings(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day) {
  // One of the two must be set, as WindowOf checks before it calls AtClock.
  const ClockSpec& clock = phrase.clock ? *phrase.clock : *phrase.only_end;
  const CivilDay date = day ? day->date : resolver.today;
  // Hours above 12 already say which half of the day they mean and are read without the daypart.
  const bool in_daypart = phrase.daypart != Daypart::kNone && clock.h <= 12;
  const int hour = in_daypart ? ApplyDaypart(phrase.daypart, clock.h) : ReadApptHour(Daypart::kNone, clock).hour;
  const ClockTime time = OfNight(resolver, day, {.h = hour, .m = clock.m});
  std::vector<Time> readings = {resolver.At(date, time.h, time.m)};
  // A bare hour that still reads as morning may also mean the evening: 8 gives 8:00 and then
  // 20:00.
  if (clock.bare && !in_daypart && hour < 12) readings.push_back(resolver.At(date, time.h + 12, time.m));
  // Tomorrow comes last, so it is chosen only when today's readings are over. An open start stays
  // on today.
  if (!day && !phrase.ab) readings.push_back(resolver.At(date + 1, time.h, time.m));
  return readings;
}

// The hour that follows a clock time, the time until another, or what comes before or after it on its day.
Window AtClock(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day) {
  const bool is_open = phrase.ab && !phrase.clock_end;
  // The order of the cases matters: a deadline counts from now whatever else is set, and a phrase
  // with only an end has no clock to start from.
  const auto around = [&](const Time& time) -> Window {
    const CivilDay date = DayOf(time);
    if (phrase.deadline) return {.from = resolver.now, .to = time};
    // For an end today the window starts now, for a later day at its midnight.
    if (!phrase.clock) return {.from = std::max(resolver.now, resolver.At(date, 0)), .to = time};
    if (is_open) return {.from = time, .to = resolver.At(date + 1, 0)};
    const bool has_end = phrase.clock_end || phrase.dur != Duration(0);
    return {.from = time, .to = EndOf(resolver, phrase, time), .clock = !has_end};
  };
  // An open window runs to midnight and would count as ahead long after its start, so its start is
  // compared instead. "Ab 8" asked at 10:00 thus skips 8:00 and takes 20:00.
  const auto lies_ahead = [&](const Time& time) { return (is_open ? time : around(time).to) > resolver.now; };
  const std::vector<Time> readings = Readings(resolver, phrase, day);
  const auto next = std::ranges::find_if(readings, lies_ahead);
  if (next != readings.end()) return around(*next);
  // Nothing lies ahead, so the answer is in the past: the latest reading for an open start,
  // otherwise the likeliest.
  return around(is_open ? readings.back() : readings.front());
}

// The first day counts as one of the fourteen, hence the -1.
Window Ahead(const Resolver& resolver, const CivilDay& first) { return Whole(resolver, first, first + kDaysAhead - 1); }

std::optional<Window> AroundHoliday(const Resolver& resolver, const Phrase& phrase) {
  const auto days = AsResolved(resolver, phrase);
  if (!days || phrase.hol_rel->rel == Relation::kOver || phrase.hol_rel->rel == Relation::kBetweenYears) return days;
  if (phrase.hol_rel->rel == Relation::kAfter) return Ahead(resolver, DayOf(days->from));
  // The end is the midnight after the last day. If that day is the 24th, 14 days before the 25th
  // is the 11th, so 14 days are covered, but nothing before now.
  return Window{.from = std::max(resolver.now, Ahead(resolver, DayOf(days->to) - kDaysAhead).from), .to = days->to};
}

std::optional<Window> OfSpecial(const Resolver& resolver, Phrase phrase) {
  // Clearing the special word in the copy keeps the nested WindowOf from coming back here without
  // end.
  switch (std::exchange(phrase.special, Special::kNone)) {
    case Special::kSomeday: return WindowOf(resolver, phrase);  // "irgendwann nächste Woche"
    case Special::kSoon:
    case Special::kSoonish:
    case Special::kTimely: return Window{.from = resolver.now, .to = Ahead(resolver, resolver.today).to};
    case Special::kEod:
      // The end of work becomes a mere end: today this reaches from now until that hour.
      phrase.only_end = ClockSpec{.h = resolver.language.end_of_work};
      return WindowOf(resolver, phrase);
    case Special::kLater: break;
    default: return std::nullopt;
  }
  // "Später", "später diese Woche"
  if (!phrase.day && !phrase.period) phrase.day = DaySpec();
  auto window = WindowOf(resolver, phrase);
  // "Diese Woche" asked on a Wednesday starts on that day at midnight or earlier; "später" cuts
  // off what has passed.
  if (window) window->from = std::max(window->from, resolver.now);
  return window;
}

// "Nach dem Mittagessen"; events have no time here.
std::optional<Window> OfEvent(const Resolver& resolver, Phrase phrase) {
  // Taken out of the copy for the same reason as the special word: WindowOf would otherwise return
  // here.
  const EventSpec event = *std::exchange(phrase.event, std::nullopt);
  if (event.routine == 0) return std::nullopt;
  (event.before ? phrase.only_end : phrase.clock) = ClockSpec{.h = event.routine};
  // Before an event its hour is an end; after it, an open start. With a routine hour of 13, "nach"
  // covers 13:00 to midnight.
  phrase.ab = !event.before;
  return WindowOf(resolver, phrase);
}

}  // namespace

std::optional<Window> WindowOf(const Resolver& resolver, const Phrase& phrase) {
  const Time& now = resolver.now;
  if (phrase.unsupported) return std::nullopt;
  if (phrase.special != Special::kNone) return OfSpecial(resolver, phrase);
  if (phrase.event) return OfEvent(resolver, phrase);
  if (phrase.hol_rel) return AroundHoliday(resolver, phrase);
  // A span of two hours at 10:00 gives 12:00 to 13:00, or 10:00 to 12:00 with a deadline.
  if (phrase.span != Duration(0)) {
    return phrase.deadline ? Window{.from = now, .to = now + phrase.span}
                           : Window{.from = now + phrase.span, .to = now + phrase.span + 1h};
  }
  std::optional<ResolvedDay> day;
  if (phrase.day && !(day = FindDay(resolver, *phrase.day))) return std::nullopt;
  // With a last day or a period, the clock time is ignored and the phrase is treated as days.
  if (!phrase.day_end && !phrase.period && (phrase.clock || phrase.only_end)) return AtClock(resolver, phrase, day);

  std::optional<Window> window;
  // A day within a period is left to the grammar, which resolves both together. With a deadline
  // the period sets the end, and the day is used further down as the start.
  const bool is_day_of_period = day && phrase.period && !phrase.deadline;
  if (phrase.period && !is_day_of_period) {
    window = InPeriod(resolver, *phrase.period);
  } else if (phrase.period || phrase.rec) {
    window = AsResolved(resolver, phrase);
  } else if (phrase.daypart != Daypart::kNone) {
    window = InDaypart(resolver, phrase.daypart, day);
  } else if (day) {
    window = OnDays(resolver, phrase, day->date);
  }
  if (!window) return std::nullopt;

  const Time today = resolver.At(resolver.today, 0);
  // Yesterday's night, 20:00 to 05:00, becomes 0:00 to 05:00. Windows that lie wholly before or
  // after today's midnight are left alone.
  if (window->from < today && today < window->to) window->from = today;
  if (phrase.deadline) {
    window->from = phrase.period && day ? resolver.At(day->date, 0) : now;
  } else if (phrase.ab && !phrase.day_end) {
    // An open start looks at least fourteen days ahead, counted from the start as just adjusted; a
    // period that ends later keeps its end.
    window->to = std::max(window->to, Ahead(resolver, DayOf(window->from)).to);
  }
  return window;
}

}  // namespace kesp::lang::time
