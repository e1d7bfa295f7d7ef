/*
 * Answers phrases whose meaning hangs on one special word, such as an end of work or an unnamed
 * later time. SpecialWord picks a helper by that word; the helper reads the clock, the day and the
 * language's working hours from the resolver and returns a graded Result with its rule label.
 */
#include "lang/time/answers.h"
#include "lang/time/calendar.h"
#include "lang/time/days.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;

// Once work has ended, whichever day was named, it ends next on the next workday.
Result EndOfWork(const Resolver& resolver, const Phrase& phrase) {
  const ResolvedDay day =
      phrase.day ? Day(resolver, *phrase.day) : ResolvedDay{.date = resolver.today, .certainty = kSure};
  if (day.undecided) return NoneDay(day);
  const int hour = resolver.language.end_of_work;
  const Time due = resolver.At(day.date, hour);
  // The comparison is strict: if work ends at 17, a phrase read at exactly 17:00 already moves on
  // to the next workday.
  if (due > resolver.now) return Graded(DeadlineRes(day.date, due), day.certainty, {"X1"});

  // Counted from today and not from the named day, so that a day long gone still leads to an end
  // of work ahead.
  const CivilDay next = resolver.language.holidays.NextWorkdayAfter(resolver.today);
  Result result = Graded(DeadlineRes(next, resolver.At(next, hour)), kRelevant, {"X1"});
  result.alternatives.push_back(DeadlineRes(next));
  return result;
}

Result AsSoonAsPossible(const Resolver& resolver) {
  // Whole hours are compared: with an end of work at 17, 16:59 still means today and 17:00 the
  // next workday.
  const bool at_work = resolver.now.Reading().hour() < resolver.language.end_of_work;
  Result result = at_work
                      ? Graded(DateRes(resolver.today), kSure, {"X2"})
                      : Graded(DateRes(resolver.language.holidays.NextWorkdayAfter(resolver.today)), kMinor, {"X2"});
  result.priority = "high";
  return result;
}

// In three hours, but at night in the morning.
Result Later(const Resolver& resolver) {
  const int hour = resolver.now.Reading().hour();
  if (hour >= 6 && hour <= 20) {
    return Graded(PointRes(CeilMinutes(resolver.now + std::chrono::hours(3), 5)), kAmbiguous, {"V3"});
  }
  // From 21 on the morning is tomorrow's, but from 0 to 5 the day has already changed: 23:00 gives
  // 9:00 tomorrow, 2:00 gives 9:00 today.
  const CivilDay day = resolver.today + (hour > 20 ? 1 : 0);
  Result result = Graded(PointRes(resolver.At(day, 9)), kAmbiguous, {"V3"});
  result.alternatives.push_back(PointRes(resolver.At(day, 12)));
  return result;
}

Result NoDue(core::Certainty certainty) {
  Result result;
  result.type = type::kNoDue;
  return Graded(std::move(result), std::move(certainty), {"X4"});
}

Result Timely() {
  Result result = NoDue(kMinor);
  result.priority = "high";
  return result;
}

// "Irgendwann nächste Woche" is at least a period.
Result Someday(const Resolver& resolver, const Phrase& phrase) {
  if (!phrase.period) return NoDue(kSure);
  Result result = Period(resolver, phrase);
  // An appointment keeps the certainty that Period gave it.
  if (resolver.kind != core::TimeKind::kAppointment) Worsen(result, kMinor);
  return result;
}

}  // namespace

Result SpecialWord(const Resolver& resolver, const Phrase& phrase) {
  switch (phrase.special) {
    case Special::kEod: return EndOfWork(resolver, phrase);
    case Special::kAsap: return AsSoonAsPossible(resolver);
    case Special::kSoon: return AmbiguousOf("unbestimmt", "V3");
    case Special::kPast: return AmbiguousOf("liegt in der Vergangenheit", "V1");
    case Special::kLater: return Later(resolver);
    case Special::kTimely: return Timely();
    case Special::kSomeday: return Someday(resolver, phrase);
    case Special::kSoonish:
    case Special::kNone: break;
  }
  // The two words that leave the switch end here, with Timely's certainty but without its high
  // priority.
  return NoDue(kMinor);
}

}  // namespace kesp::lang::time
