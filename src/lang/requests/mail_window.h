// When a mail must have come, by the days of the user's calendar. Any thread may call these at any time.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "base/time.h"
#include "core/window.h"
#include "lang/time/durations.h"

namespace kesp::lang::requests {

// All that came since the window's start, and all that came before it.
inline core::Window Since(const core::Window& window) { return {.from = window.from}; }
inline core::Window Before(const core::Window& window) { return {.to = window.from}; }

// The days, weeks, months and years around a moment. All run from midnight to midnight in its zone.
class MailCalendar final {
 public:
  explicit MailCalendar(const Time& now);

  // The one that lies so many back; 0 is the current one. Weeks begin on Monday.
  core::Window Day(int64_t back) const;
  core::Window Week(int64_t back) const;
  core::Window Month(int64_t back) const;
  core::Window Year(int64_t back) const;

  // The latest such day, which may be today.
  core::Window LastWeekday(Weekday weekday) const;

  // The latest one that is over: "last Monday".
  core::Window WeekdayBefore(Weekday weekday) const;

  // Without a year, the latest such month or day that has begun. Of 31 April it makes 1 May.
  core::Window MonthOfYear(int month, std::optional<int> year) const;
  core::Window DayOfYear(int month, int day, std::optional<int> year) const;

 private:
  core::Window Between(const CivilDay& from, const CivilDay& to) const;

  const CivilDay today_;
  const Zone zone_;
};

// Without the words at the phrase's front that change nothing: "aus der", "in the".
std::string_view WithoutLeads(std::string_view phrase, std::span<const std::string_view> leads);

// How many days "7 days" or "zwei wochen" are: more than none, and nothing for any other text.
std::optional<int64_t> CountDays(std::string_view text, std::span<const time::ValueWord> numbers,
                                 std::span<const time::ValueWord> units);

// The month that "march" or "märz 2024" names; nothing for any other text.
std::optional<core::Window> NamedMonth(std::string_view text, std::span<const time::ValueWord> months,
                                       const MailCalendar& calendar);

}  // namespace kesp::lang::requests
