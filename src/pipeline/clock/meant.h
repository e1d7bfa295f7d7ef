// Which timers and alarms somebody speaks of.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clock/item.h"
#include "core/window.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// A time that is no new one, but tells alarms apart: "morgen", "um sieben", "Freitag um 7", "werktags um 7".
struct WhenSet {
  std::optional<core::Window> days;  // that were named
  std::optional<Time> clock;         // shows the time of day that was named
  bool either_half = false;          // of the day: nobody said whether seven is in the morning
  std::string rrule;                 // of the series that was named

  bool Fits(const clock::Item& item) const;
};

// Whether the words that were resolved to it name a day.
bool NamesDay(const core::TimeValue& time);

// None for words that name no time.
std::optional<WhenSet> ReadWhenSet(const Command& command, std::string_view phrase);

// What is empty fits all.
struct Meant {
  std::string id;
  std::string kind;
  std::string name;
  std::string state;
  std::optional<Duration> length = {};  // that a timer was set to
  std::optional<WhenSet> when = {};

  bool Fits(const clock::Item& item) const;
};

std::vector<clock::Item> OnDevice(const std::vector<clock::Item>& items, std::string_view device);

// Those that fit: the device's own, or everybody's when it has none of these.
std::vector<clock::Item> Find(std::vector<clock::Item> items, const Meant& meant, std::string_view device);

}  // namespace kesp::pipeline
