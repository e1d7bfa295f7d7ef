// The calendar file: where appointments come from, and where they are written.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/duration_text.h"
#include "google/account.h"

namespace kesp::calendar {

// A calendar of the provider that people can name.
struct Named {
  std::string id;
  std::string name;
  std::vector<std::string> aliases;
  bool usual = false;  // takes new events where none is named
};
const json::Table& JsonTable(const Named*);

struct Config {
  // Reads and checks the file.
  static Result<Config> Load(const std::string& path);

  std::string provider;  // "google", "agent", or "ics" when feeds are all there is
  std::optional<google::Account> google;
  std::vector<std::string> ics;                  // feeds: addresses, or paths of files
  std::string agent;                             // its name
  std::vector<Named> calendars;                  // exactly one is the usual one; "primary" where the file has none
  DurationText timeout;                          // for each answer of the provider; its own when zero
  DurationText cache = std::chrono::seconds(5);  // how long a listing counts
  int64_t search_days = 0;                       // how far ahead a named event is searched; the usual span when zero
  std::string confirm_move;                      // "always", or "attendees" as when empty
  std::string classify;                          // "llm" when a model tells who is a customer
  std::vector<std::string> customer_keywords;
};
const json::Table& JsonTable(const Config*);

// The calendar as the channels file names it, which counts where there is no calendar file.
struct Section {
  std::string agent;
  bool create = false;   // the agent takes new events
  bool query = false;    // the agent tells what there is
  DurationText timeout;  // for each of its answers; the usual one when zero
  DurationText cache;    // how long what it tells counts; likewise
  std::vector<std::string> ics;
  std::string classify;
  std::vector<std::string> customer_keywords;
};
const json::Table& JsonTable(const Section*);

}  // namespace kesp::calendar
