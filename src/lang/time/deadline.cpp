/*
 * Turns a phrase about when something is due into a Result. Deadline resolves the day first and
 * stops if it stays undecided; then the most exact detail picks the path: a clock time, else a
 * daypart, else the bare day. Where a time or daypart comes without a day, the resolver's today
 * stands in.
 */
#include <utility>

#include "lang/time/answers.h"
#include "lang/time/clock.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;

// The hour by which something is due in a daypart; in the order of Daypart.
constexpr int kDueHours[] = {
    0,   // none
    9,   // früh
    9,   // morgens
    12,  // vormittags
    12,  // mittags
    17,  // nachmittags
    18,  // abends
    22,  // nachts
};

Result DueAt(const Resolver& resolver, const CivilDay& date, const ClockTime& time) {
  return DeadlineRes(date, resolver.At(date, time.h, time.m));
}

Result AtClock(const Resolver& resolver, const ClockSpec& clock, Daypart daypart,
               const std::optional<ResolvedDay>& named) {
  const ResolvedDay day = named.value_or(ResolvedDay{.date = resolver.today});
  const ApptHour said = ReadApptHour(daypart, clock);
  const ClockTime time = OfNight(resolver, named, {.h = said.hour, .m = clock.m});
  // Both readings are offered twelve hours apart, so 6:30 gives 6:30 and 18:30. This returns
  // before the comparison with now, so neither is dropped for being past.
  if (said.six_seven) {
    const ClockTime evening = {.h = time.h + 12, .m = time.m};
    Result result = AmbiguousOf("6 und 7 Uhr: morgens oder abends", "",
                                {DueAt(resolver, day.date, time), DueAt(resolver, day.date, evening)});
    AddRules(result, said.rules);
    return result;
  }
  Result result = DueAt(resolver, day.date, time);
  // A time equal to now already counts as past. At 10:00, a due time of 9:00 today leads to 9:00
  // on the next day, marked as ambiguous.
  if (*result.start <= resolver.now) {
    return AmbiguousOf("Uhrzeit heute schon vorbei", "V2", {DueAt(resolver, day.date + 1, time)});
  }
  // The result is no surer than the weaker of its two sources, day and hour.
  result.certainty = core::Worst(day.certainty, said.certainty);
  AddRules(result, day.rules);
  AddRules(result, said.rules);
  AddRules(result, {"F2"});
  for (const CivilDay& other : day.alternatives) result.alternatives.push_back(DueAt(resolver, other, time));
  AddModifiers(clock, {}, result);
  return result;
}

Result InDaypart(const Resolver& resolver, Daypart daypart, const std::optional<ResolvedDay>& named) {
  const ResolvedDay day = named.value_or(ResolvedDay{.date = resolver.today});
  // The enum value is used as an unchecked index, so a new Daypart needs its own row in kDueHours.
  Result result = DueAt(resolver, day.date, {.h = kDueHours[std::to_underlying(daypart)]});
  // At 19:00, "abends" today has passed its hour of 18; the day without an hour becomes the
  // deadline, and the next day stays as an alternative.
  if (*result.start <= resolver.now) {
    result = Graded(DeadlineRes(day.date), kRelevant, {"F4"});
    result.alternatives.push_back(DeadlineRes(day.date + 1));
    return result;
  }
  result.certainty = core::Worst(day.certainty, kMinor);
  AddRules(result, day.rules);
  AddRules(result, {"F2", "T2"});
  return result;
}

Result OnDay(const ResolvedDay& day, bool is_due) {
  const auto on = [is_due](const CivilDay& date) { return is_due ? DeadlineRes(date) : DateRes(date); };
  Result result = on(day.date);
  result.certainty = day.certainty;
  if (is_due) AddRules(result, {"F1"});
  AddRules(result, day.rules);
  for (const CivilDay& other : day.alternatives) result.alternatives.push_back(on(other));
  return result;
}

}  // namespace

Result Deadline(const Resolver& resolver, const Phrase& phrase) {
  std::optional<ResolvedDay> day;
  if (phrase.day) day = Day(resolver, *phrase.day);
  if (day && day->undecided) return NoneDay(*day);
  const auto& clock = phrase.clock ? phrase.clock : phrase.only_end;
  if (clock) return AtClock(resolver, *clock, phrase.daypart, day);
  if (phrase.daypart != Daypart::kNone) return InDaypart(resolver, phrase.daypart, day);
  // Without clock and daypart the phrase must name a day, since the optional is dereferenced
  // unchecked.
  return OnDay(*day, phrase.deadline);
}

}  // namespace kesp::lang::time
