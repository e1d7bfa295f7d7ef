/*
 * Turns a period into its first and last day and one day that stands for it, and from these makes
 * the answer. Days picks the calculation by the kind of period. Period then shapes the result by
 * what the caller wants: a range that asks back for an appointment, one due day after "bis", a
 * reminder on the day that stands for the period, or else the plain range.
 */
#include "lang/time/periods.h"

#include "lang/time/answers.h"
#include "lang/time/calendar.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;
using Kind = PeriodSpec::Kind;
using Part = PeriodSpec::Part;

ResolvedPeriod Undecided(std::string_view rule, core::Certainty certainty, std::vector<Result> alternatives = {}) {
  return {.certainty = std::move(certainty), .rule = rule, .alternatives = std::move(alternatives), .undecided = true};
}

// By its ISO number; one that has passed is next year's.
ResolvedPeriod NumberedWeek(const Resolver& resolver, int number) {
  // The year is that of the ISO week, not of the date: 2027-01-02 lies in week 53 of 2026. There
  // "KW 53" is the running week, and "KW 1" is smaller and moves on to 2027.
  IsoWeek week = IsoWeekOf(resolver.today);
  if (number < week.number) ++week.year;
  // Checked after the year is settled, because only some years have a week 53.
  if (number < 1 || number > IsoWeeksInYear(week.year)) return Undecided("D7", kNotUnderstood);
  const CivilDay monday = IsoWeekMonday({week.year, number});
  return {monday, monday + 6, monday, kSure, "D7"};
}

// Another week is meant for its start, this one for its end; at the weekend people may already mean the next.
ResolvedPeriod Week(const Resolver& resolver, int rel) {
  const CivilDay monday = MondayOf(resolver.today) + 7 * rel;
  if (rel != 0) return {monday, monday + 6, monday, kMinor, "D6"};
  if (!IsWeekend(resolver.today)) return {monday, monday + 6, monday + 4, kMinor, "D6"};
  // On Saturday 2026-03-14 the choice is between that day and the week from the 16th to the 22nd,
  // with Friday the 20th standing for it.
  return Undecided("D6", kAmbiguous, {DateRes(resolver.today), RangeRes(monday + 7, monday + 13, monday + 11)});
}

Result WeekendRes(const CivilDay& saturday) { return RangeRes(saturday, saturday + 1, saturday); }

ResolvedPeriod Weekend(const Resolver& resolver, const PeriodSpec& spec) {
  // Only these wordings name one weekend without doubt, even when it is already the weekend.
  const bool is_certain = spec.coming || spec.rel == 2;
  if (IsWeekend(resolver.today) && !is_certain) {
    const CivilDay next = NextWeekday(resolver.today, Weekday::saturday);
    return Undecided("W8", kAmbiguous, {DateRes(resolver.today), WeekendRes(next)});
  }
  const CivilDay saturday = OnOrAfterWeekday(resolver.today, Weekday::saturday) + (spec.rel == 2 ? 7 : 0);
  ResolvedPeriod period = {saturday, saturday + 1, saturday, is_certain ? kSure : kMinor, "W8"};
  if (spec.rel == 1 && !is_certain) {
    period.certainty = kRelevant;
    // On Wednesday 2026-03-11 "nächstes Wochenende" is the 14th, with the 21st as the other
    // reading.
    period.alternatives.push_back(WeekendRes(saturday + 7));
  }
  return period;
}

ResolvedPeriod WeekPart(const Resolver& resolver, const PeriodSpec& spec) {
  const CivilDay monday = MondayOf(resolver.today) + 7 * spec.rel;
  if (spec.part == Part::kAnfang) return {monday, monday + 1, monday, kMinor, "D6"};
  if (spec.part == Part::kMitte) return {monday + 2, monday + 2, monday + 2, kMinor, "D6"};
  if (spec.rel != 0 || !IsWeekend(resolver.today)) return {monday + 4, monday + 6, monday + 4, kMinor, "D6"};
  const Result rest = RangeRes(resolver.today, monday + 6, resolver.today);
  // This week's Friday is over by now, so next week's comes first and what is left of this weekend
  // is the alternative. From Monday the 9th, + 11 is Friday the 20th.
  return {monday + 11, monday + 13, monday + 11, kRelevant, "D6", {rest}};
}

// A named month that has passed is next year's.
CivilDay FirstOfMonth(const CivilDay& today, const PeriodSpec& spec) {
  if (spec.month == 0) return CivilDay(CivilMonth(today) + spec.rel);
  // Only earlier months move to the next year. In March, "im März" is still the running month,
  // although its first day may have passed.
  return CivilDay(today.year() + (spec.month < today.month() ? 1 : 0), spec.month, 1);
}

ResolvedPeriod Month(const Resolver& resolver, const PeriodSpec& spec) {
  const Holidays& holidays = resolver.language.holidays;
  const CivilDay first = FirstOfMonth(resolver.today, spec);
  const CivilDay last = LastOfMonth(first);
  switch (spec.part) {
    // The three parts are the 1st to 10th, the 11th to 20th and the rest, but the day that stands
    // for a part is a workday. For "Anfang Mai" 2026 the holiday on Friday the 1st and the weekend
    // are skipped, which gives the 4th.
    case Part::kAnfang: return {first, first + 9, holidays.FirstWorkdayFrom(first), kMinor, "D5"};
    case Part::kMitte: return {first + 10, first + 19, holidays.LastWorkdayUpTo(first + 14), kMinor, "D5"};
    case Part::kEnde: return {first + 20, last, holidays.LastWorkdayUpTo(last), kMinor, "D5"};
    case Part::kNone: break;
  }
  return {first, last, first, kMinor, "D5"};
}

ResolvedPeriod Quarter(const Resolver& resolver, const PeriodSpec& spec) {
  const auto last_in = [&spec](int64_t year) { return LastOfMonth(CivilDay(year, 3 * spec.n, 1)); };
  const int64_t year = resolver.today.year();
  // A quarter counts as this year's up to and including its last day; from 1 April on, the first
  // quarter is next year's.
  const CivilDay last = last_in(last_in(year) < resolver.today ? year + 1 : year);
  const CivilDay first(last.year(), last.month() - 2, 1);
  return {first, last, spec.part == Part::kEnde ? last : first, kMinor, "D8"};
}

ResolvedPeriod Year(const Resolver& resolver, const PeriodSpec& spec) {
  const CivilDay first(resolver.today.year() + spec.rel, 1, 1);
  const CivilDay last(first.year(), 12, 31);
  return {first, last, spec.part == Part::kEnde ? last : first, kMinor, "D8"};
}

Result Due(const CivilDay& day, core::Certainty certainty, std::string_view code, std::string_view rule) {
  return Graded(DeadlineRes(day), std::move(certainty), {code, rule});
}

// "Bis" such a period, which nobody reads as its first day or its last throughout.
Result DueIn(const PeriodSpec& spec, const ResolvedPeriod& period) {
  switch (spec.kind) {
    case Kind::kKw: return Due(period.from + 4, kMinor, "F3", period.rule);
    case Kind::kWeek: {
      if (spec.rel == 0) break;
      // "Bis nächste Woche" may mean before it begins or within it, so Monday comes first and
      // Friday is offered beside it.
      Result result = Due(period.from, kRelevant, "F3", period.rule);
      result.alternatives.push_back(DeadlineRes(period.from + 4));
      return result;
    }
    case Kind::kMonth:
    case Kind::kQuarter:
    case Kind::kYear:
    case Kind::kYearPart: return Due(period.to, kMinor, "F1", period.rule);
    case Kind::kMonthPart:
    case Kind::kQuarterPart: return Due(period.date, spec.part == Part::kEnde ? kSure : kMinor, "F1", period.rule);
    case Kind::kWeekPart:
    case Kind::kWeekend: break;
  }
  Result result = Due(period.date, core::Worst(period.certainty, kMinor), "F1", period.rule);
  // At the weekend "Ende der Woche" still has two readings, and the other one has to stay visible.
  if (spec.kind == Kind::kWeekPart) result.alternatives = period.alternatives;
  return result;
}

}  // namespace

ResolvedPeriod Days(const Resolver& resolver, const PeriodSpec& spec) {
  switch (spec.kind) {
    case Kind::kKw: return NumberedWeek(resolver, spec.n);
    case Kind::kWeek: return Week(resolver, spec.rel);
    case Kind::kWeekend: return Weekend(resolver, spec);
    case Kind::kWeekPart: return WeekPart(resolver, spec);
    case Kind::kMonth:
    case Kind::kMonthPart: return Month(resolver, spec);
    case Kind::kQuarter:
    case Kind::kQuarterPart: return Quarter(resolver, spec);
    case Kind::kYear:
    case Kind::kYearPart: break;
  }
  return Year(resolver, spec);
}

Result NonePeriod(const ResolvedPeriod& period) {
  // Several readings lead to a question that lists them; an impossible number such as "KW 54" has
  // none to offer.
  if (period.certainty == kAmbiguous) {
    return AmbiguousOf("Zeitraum nicht eindeutig", period.rule, period.alternatives);
  }
  return Graded(NotUnderstood("Zeitraum nicht verstanden"), kNotUnderstood, {period.rule});
}

Result Period(const Resolver& resolver, const Phrase& phrase) {
  const PeriodSpec& spec = *phrase.period;
  const ResolvedPeriod period = Days(resolver, spec);
  // Must come first, as the days of an undecided period mean nothing. So "bis diese Woche" asks
  // back on a Saturday instead of giving a deadline.
  if (period.undecided) return NonePeriod(period);
  if (resolver.kind == core::TimeKind::kAppointment) {
    // Appointments in a named week are looked for from Monday to Friday. The answer stays
    // ambiguous, since a range tells no hour.
    const CivilDay to = spec.kind == Kind::kWeek ? period.from + 4 : period.to;
    return Graded(RangeRes(period.from, to, period.from), kAmbiguous, {period.rule, "T4"});
  }
  if (phrase.deadline) return DueIn(spec, period);
  if (resolver.Rings()) {
    // Even a week given by number is an assumption here, because one day was picked from several.
    const core::Certainty certainty = core::Worst(period.certainty, kMinor);
    const ResolvedDay day = {.date = period.date, .certainty = certainty, .rules = {period.rule}};
    return ReminderOn(resolver, phrase, day);
  }
  Result result = Graded(RangeRes(period.from, period.to, period.date), period.certainty, {period.rule});
  result.alternatives = period.alternatives;
  return result;
}

}  // namespace kesp::lang::time
