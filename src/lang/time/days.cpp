/*
 * Works out the calendar day that a parsed day phrase means, with its certainty, the rules that
 * led there and other days it may mean. Day picks a helper by the kind of the spec, and the
 * helpers count from the resolver's today. What cannot be settled comes back undecided, and
 * NoneDay turns that into an answer. DayWithin and LastDay can run Day again as if the phrase were
 * said on another date, which lets a period look for its days from its own start.
 */
#include "lang/time/days.h"

#include <algorithm>

#include "lang/time/calendar.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;

constexpr int kJustPast = 30;  // days in which a date without a year may still mean the last one

ResolvedDay Sure(const CivilDay& date, std::string_view rule) {
  return {.date = date, .certainty = kSure, .rules = {rule}};
}

// It has neither rules nor alternatives; NoneDay tells it from Undecided by kNotUnderstood.
ResolvedDay Impossible() { return {.certainty = kNotUnderstood, .undecided = true}; }

ResolvedDay Undecided(std::string_view rule, std::vector<CivilDay> alternatives) {
  return {.certainty = kAmbiguous, .rules = {rule}, .alternatives = std::move(alternatives), .undecided = true};
}

// Before 05:00 a new day has begun that speakers may still call "morgen".
ResolvedDay RelativeDay(const Resolver& resolver, const DaySpec& spec) {
  const CivilDay today = resolver.today + 7 * spec.plus_weeks;
  // Weeks after "heute" are taken literally even at night. "In a week from tomorrow" in the small
  // hours goes on to M2 below, with the weeks already in `today`.
  if (spec.plus_weeks > 0 && (spec.rel == 0 || !resolver.small_hours)) return Sure(today + spec.rel, "R3");
  if (resolver.small_hours && spec.rel > 0) {
    // At 01:30 on 11 March "morgen" is literally the 12th; the answer is the 11th, with the 12th
    // as the alternative.
    const CivilDay literal = today + spec.rel;
    return {.date = literal - 1, .certainty = kRelevant, .rules = {"M2"}, .alternatives = {literal}};
  }
  ResolvedDay day = Sure(today + spec.rel, "R2");
  if (resolver.small_hours) {
    day = {.date = today, .certainty = kRelevant, .rules = {"M3"}, .alternatives = {today - 1}};
  }
  // Must follow the assignment above, which replaces the whole struct and would reset the flag.
  day.is_today = spec.rel == 0;
  return day;
}

// Weeks run from Monday to Sunday, and NextWeekday never gives `from` itself. From Wednesday, 11
// March, Friday is the 13th, kAfterNext makes it the 20th, and kNextWeek with Tuesday gives the
// 17th.
ResolvedDay NamedWeekday(const DaySpec& spec, const CivilDay& from) {
  const CivilDay next = NextWeekday(from, *spec.weekday);
  switch (spec.modifier) {
    case Modifier::kNone: break;
    case Modifier::kComing: return Sure(next, "W3");
    case Modifier::kAfterNext: return Sure(next + 7, "W6");
    case Modifier::kNextWeek: return Sure(OnOrAfterWeekday(MondayOf(from) + 7, *spec.weekday), "W5");
    case Modifier::kNext:
      // A day that lies in the following week anyway has one reading; one still in this week may
      // also mean the week after.
      if (MondayOf(next) != MondayOf(from)) return Sure(next, "W2");
      return {.date = next, .certainty = kRelevant, .rules = {"W2"}, .alternatives = {next + 7}};
    case Modifier::kThis: {
      const CivilDay own = OnOrAfterWeekday(MondayOf(from), *spec.weekday);
      return own < from ? Undecided("W4", {next}) : Sure(own, "W4");
    }
  }
  ResolvedDay day = Sure(next, "W1");
  // A full week's distance means that today is that weekday; WeekdayDay needs this at night.
  day.same_weekday = next == from + 7;
  return day;
}

ResolvedDay WeekdayAndWeeks(const DaySpec& spec, const CivilDay& from) {
  const int days = 7 * spec.plus_weeks;
  if (spec.modifier == Modifier::kNone || spec.modifier == Modifier::kComing) {
    // Today counts here: on Wednesday the 11th, "Mittwoch in einer Woche" is the 18th, while
    // NextWeekday would lead to the 25th.
    return Sure(OnOrAfterWeekday(from, *spec.weekday) + days, "W7");
  }
  ResolvedDay day = NamedWeekday(spec, from);
  // "diesen Montag" has passed, but weeks after it there is a day to take.
  if (day.undecided) {
    // Undecided left no date, so this week's day is computed again. On 11 March "diesen Montag in
    // zwei Wochen" starts from the 9th and gives the 23rd, with 16 + 14 = 30 as the alternative.
    day.date = OnOrAfterWeekday(MondayOf(from), *spec.weekday);
    day.certainty = kRelevant;
    day.undecided = false;
  }
  day.date += days;
  for (CivilDay& alternative : day.alternatives) alternative += days;
  day.rules = {"W7"};
  return day;
}

ResolvedDay WeekdayDay(const Resolver& resolver, const DaySpec& spec) {
  if (spec.plus_weeks > 0) return WeekdayAndWeeks(spec, resolver.today);
  ResolvedDay day = NamedWeekday(spec, resolver.today);
  // Shortly after midnight on a Wednesday, "Mittwoch" may well be the day just begun, so today
  // leads and the day a week ahead is the alternative.
  if (!resolver.small_hours || !day.same_weekday) return day;
  return {.date = resolver.today, .certainty = kRelevant, .rules = {"W1", "M2"}, .alternatives = {day.date}};
}

ResolvedDay DateOfYear(const CivilDay& today, const DaySpec& spec) {
  if (!Exists(spec.year, spec.month, spec.day)) return Impossible();
  const CivilDay date(spec.year, spec.month, spec.day);
  // The year was said, so a past date has no later one to offer.
  return date < today ? Undecided("V1", {}) : Sure(date, "D1");
}

// The date in that year, or in the next that has a 29 February.
CivilDay DateFrom(int64_t year, const DaySpec& spec) {
  while (!Exists(year, spec.month, spec.day)) ++year;
  return CivilDay(year, spec.month, spec.day);
}

ResolvedDay DateOfMonth(const CivilDay& today, const DaySpec& spec) {
  constexpr int kLeapYear = 2000;
  // In a leap year 29 February passes, but 30 February and 31 April do not. DateFrom would search
  // forever for those.
  if (!Exists(kLeapYear, spec.month, spec.day)) return Impossible();
  const CivilDay date = DateFrom(today.year(), spec);
  if (date >= today) return Sure(date, date.year() == today.year() ? "D1" : "D3");
  const CivilDay next = DateFrom(today.year() + 1, spec);
  // On 11 March, 3 March is 8 days gone and is asked about, but 3 January is 67 days gone and
  // moves to next year without a question.
  return today - date <= kJustPast ? Undecided("V1", {next}) : Sure(next, "D3");
}

ResolvedDay DayOfMonth(const CivilDay& today, int day) {
  if (day > today.day() && day <= DaysInMonth(today)) {
    return {.date = today + (day - today.day()), .certainty = kMinor, .rules = {"D2"}};
  }
  // Reached when the day is today's, has passed or is not in this month. "Am 31." said on 31 March
  // skips April and gives 31 May, with today as the alternative.
  CivilDay first(CivilMonth(today) + 1);
  if (DaysInMonth(first) < day) first = CivilDay(CivilMonth(first) + 1);  // no two short months in a row
  const CivilDay date = first + (day - 1);
  if (day != today.day()) return {.date = date, .certainty = kMinor, .rules = {"D2"}};
  return {.date = date, .certainty = kRelevant, .rules = {"D2"}, .alternatives = {today}};
}

ResolvedDay DateDay(const CivilDay& today, const DaySpec& spec) {
  ResolvedDay day = spec.year != 0    ? DateOfYear(today, spec)
                    : spec.month != 0 ? DateOfMonth(today, spec)
                                      : DayOfMonth(today, spec.day);
  if (day.undecided || !spec.weekday) return day;
  const auto fits = [&spec](const CivilDay& date) { return WeekdayOf(date) == *spec.weekday; };
  if (!fits(day.date)) {
    // "Mittwoch, den 11.", said on that day, is no other.
    const auto other = std::ranges::find_if(day.alternatives, fits);
    // Weekday and date contradict each other, so both are offered: "Freitag, den 14." in March
    // 2026 gives the 13th and the 14th.
    if (other == day.alternatives.end()) return Undecided("D4", {NextWeekday(today, *spec.weekday), day.date});
    day.date = *other;
    day.alternatives.clear();
  }
  // A weekday that agrees with the date removes the doubt about the month.
  day.certainty = kSure;
  day.rules.push_back("D4");
  return day;
}

// "Ostern", "zwei Tage vor Ostern" and "Montag nach Ostern", the next from today on.
CivilDay HolidayDate(const Resolver& resolver, const DaySpec& spec) {
  const CivilDay earliest = resolver.today - spec.off_days - 6;  // a weekday may come up to six days later
  for (CivilDay from = earliest;; from += 1) {
    // The resulting day is compared with today, not the holiday. On 4 April 2026 "zwei Tage vor
    // Ostern" was yesterday, so the search steps past Easter and finds next year's.
    from = resolver.language.holidays.Next(spec.holiday, from);
    const CivilDay date = from + spec.off_days;
    const CivilDay day = spec.weekday ? OnOrAfterWeekday(date, *spec.weekday) : date;
    if (day >= resolver.today) return day;
  }
}

// "Am letzten Freitag im März", this year or the next that has such a day.
ResolvedDay NthWeekday(const CivilDay& today, const DaySpec& spec) {
  for (int64_t year = today.year();; ++year) {
    const CivilDay first(year, spec.month, 1);
    // A negative number means the last: seven days before 31 March is the 24th, and the next
    // Friday after it is the 27th. Otherwise the number must be 1 to 5, or no year ever fits.
    const CivilDay date = spec.day < 0 ? NextWeekday(LastOfMonth(first) - 7, *spec.weekday)
                                       : OnOrAfterWeekday(first, *spec.weekday) + 7 * (spec.day - 1);
    // A fifth weekday may spill into the next month; then the next year is tried.
    if (date >= today && date.month() == spec.month) return Sure(date, "D1");
  }
}

// The day as if it were said on `today`.
ResolvedDay DaySaidOn(const Resolver& resolver, const CivilDay& today, const DaySpec& spec) {
  // Noon is outside the small hours, so M2 and M3 do not shift the day.
  return Day(Resolver(resolver.language, resolver.At(today, 12), resolver.kind, resolver.options), spec);
}

}  // namespace

ResolvedDay Day(const Resolver& resolver, const DaySpec& spec) {
  const CivilDay& today = resolver.today;
  switch (spec.kind) {
    case DaySpec::Kind::kRel: break;
    case DaySpec::Kind::kWeekday: return WeekdayDay(resolver, spec);
    case DaySpec::Kind::kNthWeekday: return NthWeekday(today, spec);
    case DaySpec::Kind::kDate: {
      ResolvedDay day = DateDay(today, spec);
      // The offset may merely explain the date: on the 13th, the 20th is already a week off, and
      // adding seven days would count them twice.
      if (day.date == today + spec.off_days) return day;  // "am 20., in einer Woche"
      day.date += spec.off_days;
      for (CivilDay& other : day.alternatives) other += spec.off_days;
      return day;
    }
    case DaySpec::Kind::kHoliday: return Sure(HolidayDate(resolver, spec), "H1");
    case DaySpec::Kind::kOffset: {
      const CivilDay date = AddMonths(today, spec.off_months) + spec.off_days;
      // "In acht Tagen" is a rounded week, which lowers the certainty.
      if (!spec.off_rounded) return Sure(date, "R2");
      return {.date = date, .certainty = kMinor, .rules = {"R4"}};
    }
  }
  return RelativeDay(resolver, spec);
}

ResolvedDay DayWithin(const Resolver& resolver, const DaySpec& spec, const CivilDay& first, const CivilDay& last) {
  const bool from_today = spec.kind == DaySpec::Kind::kRel || spec.kind == DaySpec::Kind::kOffset;
  const CivilDay from = spec.kind == DaySpec::Kind::kWeekday ? first - 1 : first;  // a weekday is never the same day's
  // Starting no earlier than today drops days of the period that have passed: on Wednesday the
  // 18th, "Montag" of the week from the 16th gives the 23rd, which is beyond `last`.
  const ResolvedDay day = DaySaidOn(resolver, from_today ? resolver.today : std::max(resolver.today, from), spec);
  return day.undecided || (day.date >= first && day.date <= last) ? day : Impossible();
}

ResolvedDay LastDay(const Resolver& resolver, const DaySpec& spec, const CivilDay& first) {
  if (spec.kind == DaySpec::Kind::kDate || spec.kind == DaySpec::Kind::kHoliday) {
    return DaySaidOn(resolver, first, spec);
  }
  // Then moved on by whole weeks until it is not before `first`. On Wednesday the 11th, "Mittwoch
  // bis Donnerstag" begins on the 18th, so Thursday the 12th becomes the 19th.
  ResolvedDay last = Day(resolver, spec);
  while (!last.undecided && last.date < first) last.date += 7;
  return last;
}

// Call it for undecided days; any certainty but kNotUnderstood is told as ambiguous.
Result NoneDay(const ResolvedDay& day) {
  const bool impossible = day.certainty == kNotUnderstood;
  Result result = impossible ? NotUnderstood("ungültiges Datum") : AmbiguousOf("Datum nicht eindeutig", "");
  for (const CivilDay& alternative : day.alternatives) result.alternatives.push_back(DateRes(alternative));
  AddRules(result, day.rules);
  return result;
}

}  // namespace kesp::lang::time
