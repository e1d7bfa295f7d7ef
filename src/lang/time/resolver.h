// From a parsed phrase to a time.
#pragma once

#include "base/time.h"
#include "core/ports/time_resolver.h"
#include "lang/time/language.h"
#include "lang/time/options.h"
#include "lang/time/phrase.h"
#include "lang/time/result.h"

namespace kesp::lang::time {

// When, where and for what a phrase is said. Any number of phrases may be resolved with it, from any thread; the
// language and the options must outlive it.
struct Resolver {
  Resolver(const Language& language, const Time& now, core::TimeKind kind, const Options& options);

  // What the phrase means. A reminder lies in the future, and what has neither value nor alternatives is not
  // understood. Reasons are German.
  Result Resolve(const Phrase& phrase) const;

  // Whether it is for something that rings, a reminder or an alarm, and so needs one instant to come.
  bool Rings() const { return kind == core::TimeKind::kReminder || kind == core::TimeKind::kAlarm; }

  // When clocks show this time; the first of two.
  Time At(const CivilDay& day, int hour, int minute = 0) const;

  const Language& language;
  const Options& options;
  const core::TimeKind kind;
  const Time now;  // in the zone in which the phrase is meant
  const CivilDay today;
  const bool small_hours;  // before 05:00, when "morgen" may be the day that has just begun
};

}  // namespace kesp::lang::time
