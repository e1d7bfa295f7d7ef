// Which day a phrase means.
#pragma once

#include <string_view>
#include <vector>

#include "lang/time/resolver.h"

namespace kesp::lang::time {

struct ResolvedDay {
  CivilDay date;  // without meaning when undecided
  core::Certainty certainty;
  std::vector<std::string_view> rules;
  std::vector<CivilDay> alternatives;
  bool undecided = false;     // impossible, or several days without a likeliest one
  bool same_weekday = false;  // a plain weekday that is today's, so the date is a week ahead
  bool is_today = false;      // "heute"
};
ResolvedDay Day(const Resolver& resolver, const DaySpec& spec);

// The day of a period that runs from `first` to `last`; undecided when it has none such or it has passed.
ResolvedDay DayWithin(const Resolver& resolver, const DaySpec& spec, const CivilDay& first, const CivilDay& last);

// The last day of what begins on `first`. A date is the next one as seen from there, a weekday or "morgen" is counted
// from today.
ResolvedDay LastDay(const Resolver& resolver, const DaySpec& spec, const CivilDay& first);

// The answer for a day that is undecided.
Result NoneDay(const ResolvedDay& day);

}  // namespace kesp::lang::time
