// An event of a calendar, whichever source it came from.
#pragma once

#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"

namespace kesp::core {

struct Event {
  std::string title;
  Time start;
  Time end;  // unset when the event has none
  bool all_day = false;
  std::string location;
  std::vector<std::string> attendees;
  std::string source;
  std::string kind;
  std::string customer;
  std::string id;        // in its source
  std::string calendar;  // its calendar's id in the source
  bool read_only = false;
  std::string organizer;
};
const json::Table& JsonTable(const Event*);

}  // namespace kesp::core
