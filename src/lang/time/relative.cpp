#include <algorithm>

#include "base/text.h"
#include "lang/time/answers.h"
#include "lang/time/calendar.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;

// An instant or a day, in the shape that the phrase is for.

Result InstantRes(const Resolver& resolver, const Time& time) {
  switch (resolver.kind) {
    case core::TimeKind::kDeadline: return DeadlineRes(DayOf(time), time);
    case core::TimeKind::kAppointment: return ApptRes(time, std::chrono::hours(1));
    case core::TimeKind::kReminder:
    case core::TimeKind::kAlarm: break;
  }
  return PointRes(time);
}

Result DayRes(const Resolver& resolver, const CivilDay& day, bool is_due) {
  if (resolver.Rings()) return PointRes(resolver.At(day, 9));
  return is_due ? DeadlineRes(day) : DateRes(day);
}

// A routine is no event of the calendar: it lasts about an hour, and "vor" and a distance mean nothing.
Result Routine(const Resolver& resolver, int hour) {
  Time time = resolver.At(resolver.today, hour);
  if (time <= resolver.now) time = resolver.At(resolver.today + 1, hour);
  Result result = Graded(InstantRes(resolver, time), kRelevant, {"E4"});
  result.alternatives.push_back(InstantRes(resolver, time + std::chrono::hours(1)));
  return result;
}

// The events to come that have the name in their title, the next one first.
std::vector<const Event*> FindEvents(const Resolver& resolver, std::string_view name) {
  const std::string wanted = text::Lower(text::Trim(name));
  std::vector<const Event*> found;
  for (const Event& event : resolver.options.events) {
    if (event.start > resolver.now && text::Lower(event.title).contains(wanted)) found.push_back(&event);
  }
  std::ranges::stable_sort(found, {}, [](const Event* event) { return event->start; });
  return found;
}

Result AroundEvent(const Resolver& resolver, const EventSpec& spec, const Event& event) {
  Time time = event.start - spec.offset.value_or(std::chrono::minutes(15));
  if (!spec.before) {
    const Time end = event.end.IsSet() ? event.end : event.start + std::chrono::hours(1);
    time = end + spec.offset.value_or(Duration(0));
  }
  return InstantRes(resolver, time.In(resolver.now.zone()));
}

// "Vor", "nach" or "über" this holiday; one without an entry counts from its own date.
HolidayRelation FindRelation(const Language& language, const HolRelSpec& spec) {
  for (const HolidayRelation& entry : language.relations) {
    if (entry.holiday == spec.holiday && entry.relation == spec.rel) return entry;
  }
  return {.holiday = spec.holiday, .relation = spec.rel, .counted_from = spec.holiday};
}

// On the last workday, or on the last Friday: people mean either.
Result BeforeHoliday(const Resolver& resolver, const CivilDay& holiday) {
  const bool is_due = resolver.kind == core::TimeKind::kDeadline;
  const CivilDay workday = resolver.language.holidays.LastWorkdayBefore(holiday);
  const CivilDay friday = NextWeekday(holiday - 8, Weekday::friday);
  Result result = Graded(DayRes(resolver, workday, is_due), kMinor, {"H2"});
  if (friday != workday) {
    result.alternatives.push_back(DayRes(resolver, friday, is_due));
    result.certainty = kRelevant;
  }
  return result;
}

Result AfterHoliday(const Resolver& resolver, const CivilDay& holiday, HolidayRelation::Second second) {
  const Holidays& holidays = resolver.language.holidays;
  Result result = Graded(DayRes(resolver, holidays.NextWorkdayAfter(holiday), false), kMinor, {"H2"});
  if (second == HolidayRelation::Second::kNone) return result;
  const CivilDay other = second == HolidayRelation::Second::kWeekLater
                             ? MondayOf(holiday) + 7
                             : holidays.NextWorkdayAfter(CivilDay(holiday.year() + 1, 1, 1));
  result.alternatives.push_back(DayRes(resolver, other, false));
  result.certainty = kRelevant;
  return result;
}

// The workdays between Christmas and New Year.
Result BetweenYears(const Resolver& resolver) {
  const CivilDay last(resolver.today.year(), 12, 30);
  const int64_t year = last.year() + (resolver.today > last ? 1 : 0);
  const CivilDay from = resolver.language.holidays.FirstWorkdayFrom(CivilDay(year, 12, 27));
  const CivilDay to = resolver.language.holidays.LastWorkdayUpTo(CivilDay(year, 12, 30));
  return Graded(RangeRes(from, to, from), kMinor, {"H3"});
}

}  // namespace

Result RelSpan(const Resolver& resolver, const Phrase& phrase) {
  return Graded(InstantRes(resolver, resolver.now + phrase.span), kSure, {"R1"});
}

Result EventRel(const Resolver& resolver, const Phrase& phrase) {
  const EventSpec& spec = *phrase.event;
  if (spec.routine != 0) return Routine(resolver, spec.routine);
  const std::vector<const Event*> events = FindEvents(resolver, spec.name);
  if (events.empty()) return Graded(NotUnderstood("kein passender Termin im Kalender"), kNotUnderstood, {"E3"});
  if (events.size() == 1) {
    const bool is_guess = spec.before && !spec.offset;
    return Graded(AroundEvent(resolver, spec, *events.front()), is_guess ? kMinor : kSure, {spec.before ? "E2" : "E1"});
  }
  Result result = AmbiguousOf("mehrere passende Termine", "E3");
  for (const Event* event : events) result.alternatives.push_back(AroundEvent(resolver, spec, *event));
  return result;
}

Result HolidayRel(const Resolver& resolver, const Phrase& phrase) {
  const HolRelSpec& spec = *phrase.hol_rel;
  if (spec.rel == Relation::kBetweenYears) return BetweenYears(resolver);
  const HolidayRelation relation = FindRelation(resolver.language, spec);
  const CivilDay counted_from = resolver.language.holidays.Next(relation.counted_from, resolver.today);
  const CivilDay first = counted_from + relation.first;
  if (spec.rel == Relation::kOver) {
    return Graded(RangeRes(first, counted_from + relation.last, first), kMinor, {"H3"});
  }
  Result result =
      spec.rel == Relation::kBefore ? BeforeHoliday(resolver, first) : AfterHoliday(resolver, first, relation.second);
  if (resolver.kind == core::TimeKind::kAppointment) result.certainty = kAmbiguous;
  if (!resolver.Rings() || (!phrase.clock && phrase.daypart == Daypart::kNone)) return result;
  return ReminderOn(resolver, phrase,
                    ResolvedDay{.date = DayOf(*result.start), .certainty = result.certainty, .rules = {"H2"}});
}

}  // namespace kesp::lang::time
