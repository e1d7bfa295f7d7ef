// The resolvers of phrases that need more than a day and a time of day. Each reads its own part of the phrase, which
// must be there.
#pragma once

#include <string_view>
#include <vector>

#include "lang/time/resolver.h"

namespace kesp::lang::time {

// The days that a period covers.
struct ResolvedPeriod {
  CivilDay from;  // the days are without meaning when undecided
  CivilDay to;
  CivilDay date;  // stands for the period: the day of its reminder
  core::Certainty certainty;
  std::string_view rule;
  std::vector<Result> alternatives = {};
  bool undecided = false;  // impossible, or several without a likeliest one
};
ResolvedPeriod Days(const Resolver& resolver, const PeriodSpec& spec);

// The answer for a period that is undecided.
Result NonePeriod(const ResolvedPeriod& period);

Result SpecialWord(const Resolver& resolver, const Phrase& phrase);
Result EventRel(const Resolver& resolver, const Phrase& phrase);
Result HolidayRel(const Resolver& resolver, const Phrase& phrase);
Result Recurrence(const Resolver& resolver, const Phrase& phrase);
Result RelSpan(const Resolver& resolver, const Phrase& phrase);
Result Period(const Resolver& resolver, const Phrase& phrase);

}  // namespace kesp::lang::time
