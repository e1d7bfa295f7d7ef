// What the caller of the time parser knows beside the phrase.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/time.h"

namespace kesp::lang::time {

// An event that phrases such as "nach dem Meeting mit Anna" may count from.
struct Event {
  std::string title;
  Time start;
  Time end;
};

struct Options {
  std::optional<Zone> location;            // in which the phrase is meant; the language's own zone when absent
  bool bare_hour_reminder_silent = false;  // "um 7" of a reminder is no reason to ask back
  std::vector<Event> events;
};

}  // namespace kesp::lang::time
