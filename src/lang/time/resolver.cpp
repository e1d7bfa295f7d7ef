#include "lang/time/resolver.h"

#include <utility>

#include "lang/time/answers.h"
#include "lang/time/calendar.h"
#include "lang/time/periods.h"

namespace kesp::lang::time {
namespace {

Result Dispatch(const Resolver& resolver, const Phrase& phrase);

// "Am 3. März nächstes Jahr" is that day.
Result OnDayOfPeriod(const Resolver& resolver, Phrase phrase) {
  const ResolvedPeriod period = Days(resolver, *phrase.period);
  if (period.undecided) return NonePeriod(period);
  const ResolvedDay day = DayWithin(resolver, *phrase.day, period.from, period.to);
  if (day.undecided) return NoneDay(day);
  phrase.period.reset();
  phrase.day = DaySpec{.kind = DaySpec::Kind::kDate,
                       .day = day.date.day(),
                       .month = day.date.month(),
                       .year = static_cast<int>(day.date.year())};
  return Dispatch(resolver, phrase);
}

// "Freitag nach dem Mittagessen" and "jeden Tag nach dem Mittagessen" are about that hour, unless another was said.
Phrase AtRoutine(Phrase phrase) {
  if (!phrase.clock) phrase.clock = ClockSpec{.h = phrase.event->routine, .approx = true, .rule = "E4"};
  phrase.event.reset();
  return phrase;
}

// What rings has no length: "Montag bis Freitag um 9" is every workday, "3. bis 5. Mai" each of the days.
Phrase OnEachDay(Phrase phrase) {
  RecSpec& series = phrase.rec.emplace();
  if (!phrase.day->IsPlainWeekday() || !phrase.day_end->IsPlainWeekday()) return phrase;
  series.freq = RecSpec::Freq::kWeekly;
  const int first = static_cast<int>(*phrase.day->weekday);
  const int days = (static_cast<int>(*phrase.day_end->weekday) - first + 7) % 7;
  for (int day = first; day <= first + days; ++day) series.by_day.push_back(static_cast<Weekday>(day % 7));
  phrase.day.reset();
  phrase.day_end.reset();
  return phrase;
}

// Which day it is only the speaker can tell: the likeliest is offered.
Result Offered(const Resolver& resolver, Phrase phrase) {
  phrase.undecided = false;
  Result likeliest = Dispatch(resolver, phrase);
  if (!likeliest.HasValue()) return likeliest;
  likeliest.alternatives.clear();
  return AmbiguousOf("Datum nicht eindeutig", "", {std::move(likeliest)});
}

// The first part of the phrase that is there decides.
Result Dispatch(const Resolver& resolver, const Phrase& phrase) {
  if (phrase.unsupported) {
    return Graded(NotUnderstood("orts- oder zustandsbezogener Auslöser wird nicht unterstützt"), kUnsupported, {"Z1"});
  }
  if (phrase.undecided) return Offered(resolver, phrase);
  if (phrase.special != Special::kNone) return SpecialWord(resolver, phrase);
  if (phrase.event) {
    const bool names_day = phrase.day || phrase.period || phrase.rec;
    const bool is_routine = phrase.event->routine != 0;
    if (is_routine && (names_day || phrase.clock)) return Dispatch(resolver, AtRoutine(phrase));
    return names_day ? NotUnderstood("Termin an einem anderen Tag") : EventRel(resolver, phrase);
  }
  if (phrase.hol_rel) return HolidayRel(resolver, phrase);
  if (phrase.rec) return Recurrence(resolver, phrase);
  if (phrase.day && phrase.day_end && resolver.Rings()) return Recurrence(resolver, OnEachDay(phrase));
  if (phrase.span != Duration(0)) return RelSpan(resolver, phrase);
  if (phrase.period && phrase.day && !phrase.to_period) return OnDayOfPeriod(resolver, phrase);
  if (phrase.period) return Period(resolver, phrase);
  if (!phrase.day && !phrase.clock && !phrase.only_end && phrase.daypart == Daypart::kNone) {
    return NotUnderstood("keine Zeitangabe gefunden");
  }
  switch (resolver.kind) {
    case core::TimeKind::kDeadline: return Deadline(resolver, phrase);
    case core::TimeKind::kAppointment: return Appointment(resolver, phrase);
    case core::TimeKind::kReminder:
    case core::TimeKind::kAlarm: break;
  }
  return Reminder(resolver, phrase);
}

// What a reminder becomes whose time has come already: in a few minutes, or else tomorrow.
Result Overdue(const Resolver& resolver) {
  const Time soon = CeilMinutes(resolver.now + std::chrono::minutes(10), 5);
  Result result = Graded(PointRes(soon), core::certainty::kAmbiguous, {"T3"});
  result.alternatives.push_back(PointRes(resolver.At(resolver.today + 1, 9)));
  return result;
}

bool IsUsable(const core::Certainty& certainty) {
  return core::Rank(certainty) < core::Rank(core::certainty::kAmbiguous);
}

}  // namespace

Resolver::Resolver(const Language& language, const Time& now, core::TimeKind kind, const Options& options)
    : language(language),
      options(options),
      kind(kind),
      now(now.In(options.location.value_or(language.zone))),
      today(DayOf(this->now)),
      small_hours(this->now.Reading().hour() < 5) {}

Result Resolver::Resolve(const Phrase& phrase) const {
  Result result = Dispatch(*this, phrase);
  if (Rings()) {
    if (result.type == type::kPoint && *result.start <= now) return Overdue(*this);
    // "Heute", said after midnight, may mean yesterday, but nobody can be reminded then.
    std::erase_if(result.alternatives, [this](const Result& other) { return other.start && *other.start <= now; });
  }
  if (!result.HasValue() && result.alternatives.empty() && IsUsable(result.certainty)) {
    result.certainty = core::certainty::kNotUnderstood;
  }
  return result;
}

Time Resolver::At(const CivilDay& day, int hour, int minute) const {
  return Time::At(CivilSecond(day) + 3600 * hour + 60 * minute, now.zone());
}

}  // namespace kesp::lang::time
