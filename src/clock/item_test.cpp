/*
 * Checks the reader of repeat rules and the time left of an item against tables of cases; neither
 * needs a clock.
 */
#include "clock/item.h"

#include <gtest/gtest.h>

namespace kesp::clock {
namespace {

using enum Weekday;

TEST(ClockItem, TheDaysOnWhichAnAlarmRepeats) {
  using Days = std::set<Weekday>;
  // An empty set and no set are different results: a weekly rule without days, and a rule that is
  // refused. If a part such as INTERVAL=2 were dropped instead, the alarm would ring every week.
  const std::vector<std::pair<std::string_view, std::optional<Days>>> cases = {
      {"FREQ=DAILY", Days{monday, tuesday, wednesday, thursday, friday, saturday, sunday}},
      {"FREQ=WEEKLY", Days()},
      {"freq=weekly;byday=mo,SU", Days{monday, sunday}},
      {"BYDAY=TU;FREQ=WEEKLY", Days{tuesday}},
      {"FREQ=WEEKLY;BYDAY=1MO", std::nullopt},
      {"FREQ=WEEKLY;INTERVAL=2", std::nullopt},
      {"FREQ=DAILY;COUNT=3", std::nullopt},
      {"BYDAY=MO", std::nullopt},
      {"FREQ=MONTHLY", std::nullopt},
      {"", std::nullopt},
  };
  for (const auto& [rule, days] : cases) EXPECT_EQ(Weekdays(rule), days) << rule;
}

TEST(ClockItem, WhatIsLeftOfATimer) {
  const Time now(1'800'000'000);
  const Duration minute = std::chrono::minutes(1);
  // The cancelled item has its end still ahead and gives 0 all the same: the state decides first.
  const std::vector<std::pair<Item, Duration>> cases = {
      {{.end = now + minute, .state = state::kRunning}, minute},
      {{.end = now - minute, .state = state::kRunning}, Duration(0)},
      {{.remaining = minute, .state = state::kPaused}, minute},
      {{.end = now + minute, .state = state::kCancelled}, Duration(0)},
  };
  for (const auto& [item, left] : cases) EXPECT_EQ(Left(item, now), left) << item.state;
}

}  // namespace
}  // namespace kesp::clock
