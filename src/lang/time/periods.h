// Which days a period covers.
#pragma once

#include <string_view>
#include <vector>

#include "lang/time/resolver.h"

namespace kesp::lang::time {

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

}  // namespace kesp::lang::time
