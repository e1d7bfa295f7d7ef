#include "lang/time/resolver.h"

#include "lang/time/answers.h"
#include "lang/time/calendar.h"

namespace kesp::lang::time {
namespace {

// The first part of the phrase that is there decides.
Result Dispatch(const Resolver& resolver, const Phrase& phrase) {
  if (phrase.unsupported) {
    return Graded(NotUnderstood("orts- oder zustandsbezogener Auslöser wird nicht unterstützt"), kUnsupported, {"Z1"});
  }
  if (phrase.special != Special::kNone) return SpecialWord(resolver, phrase);
  if (phrase.event) return EventRel(resolver, phrase);
  if (phrase.hol_rel) return HolidayRel(resolver, phrase);
  if (phrase.rec) return Recurrence(resolver, phrase);
  if (phrase.span != Duration(0)) return RelSpan(resolver, phrase);
  if (phrase.period) return Period(resolver, phrase);
  if (!phrase.day && !phrase.clock && !phrase.only_end && phrase.daypart == Daypart::kNone) {
    return NotUnderstood("keine Zeitangabe gefunden");
  }
  switch (resolver.kind) {
    case core::TimeKind::kDeadline: return Deadline(resolver, phrase);
    case core::TimeKind::kAppointment: return Appointment(resolver, phrase);
    case core::TimeKind::kReminder: break;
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
  if (kind == core::TimeKind::kReminder) {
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
