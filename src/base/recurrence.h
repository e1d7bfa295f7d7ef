// Series of times, by the recurrence rules of calendars (RFC 5545).
#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "base/time.h"

namespace kesp {

// The first time after `after` of the series that begins with `first` and follows `rule`, such as
// "FREQ=WEEKLY;BYDAY=MO,FR". It takes place by the clocks of the zone in which `first` is shown. None once the series
// has ended, and for a rule that cannot be read.
std::optional<Time> NextOccurrence(std::string_view rule, const Time& first, const Time& after);

// When a clock shows a reading.
using Clock = std::function<Time(const CivilSecond&)>;

// Hands out the times of the series that begins when `clock` shows `first`, in their order, until `take` says no. Those
// before `from` may be left out. False for a rule that cannot be followed.
bool EachOccurrence(std::string_view rule, const CivilSecond& first, const Clock& clock, const Time& from,
                    const std::function<bool(const Time&)>& take);

}  // namespace kesp
