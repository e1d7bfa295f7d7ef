// A span of time in which something must lie.
#pragma once

#include "base/time.h"

namespace kesp::core {

// From `from` on and before `to`. An unset time is no limit.
struct Window {
  Time from;
  Time to;
  bool clock = false;  // the hour that follows a single clock time: "um 15 Uhr"

  bool operator==(const Window&) const = default;
};

}  // namespace kesp::core
