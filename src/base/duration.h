// Spans of time, and the clock for waits and timings. What is stored uses the wall clock of base/time.h.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/error.h"

namespace kesp {

using Duration = std::chrono::nanoseconds;
using Monotonic = std::chrono::steady_clock;

// Sums, differences and products that end at the smallest or largest duration where they would not fit.
Duration Plus(Duration a, Duration b);
Duration Minus(Duration a, Duration b);
Duration Times(Duration span, int64_t factor);

// Reads a duration as configuration files write it: a sign, then numbers with fractions, each with its unit
// (ns, us, µs, ms, s, m, h), as in "1h30m" or "-1.5s"; "0" may stand alone.
Result<Duration> ParseDuration(std::string_view text);

// The shortest text of this form: "1h30m0s", "1.5s", "20ms", "0s".
std::string ToText(Duration span);

// Whole ones, as programs tell each other of them.
constexpr int64_t Milliseconds(Duration span) {
  return std::chrono::duration_cast<std::chrono::milliseconds>(span).count();
}

}  // namespace kesp
