// From English time phrases to the German that the time grammar reads: "next friday at 5pm" is "nächsten freitag um
// 17:00". Any thread may call this at any time.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/ports/time_resolver.h"

namespace kesp::lang::en {

struct Translation {
  std::string text;
  std::string error;                    // names a clock time or date that cannot be, in English
  std::vector<std::string_view> rules;  // codes of the American readings that were chosen, each once
  std::string alternative;              // the text with the day before the month, when a date such as "3/4" can be both
  bool day_first = false;               // a date such as "14/3" is none with the month first
};

// What rings has no end: "ten to seven" is 6:50 for reminders and alarms, and a span for all else.
Translation Translate(std::string_view phrase, core::TimeKind kind);

}  // namespace kesp::lang::en
