// When a mail must have come, by the days of the user's calendar. Any thread may call these at any time.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "base/time.h"
#include "lang/time/durations.h"

namespace kesp::lang::requests {

// From `from` on and before `to`. An unset time is no limit.
struct MailWindow {
  Time from;
  Time to;
};

// All that came since the window's start, and all that came before it.
inline MailWindow Since(const MailWindow& window) { return {.from = window.from}; }
inline MailWindow Before(const MailWindow& window) { return {.to = window.from}; }

// The days, weeks, months and years around a moment. All run from midnight to midnight in its zone.
class MailCalendar final {
 public:
  explicit MailCalendar(const Time& now);

  // The one that lies so many back; 0 is the current one. Weeks begin on Monday.
  MailWindow Day(int64_t back) const;
  MailWindow Week(int64_t back) const;
  MailWindow Month(int64_t back) const;
  MailWindow Year(int64_t back) const;

  // The latest such day, which may be today.
  MailWindow LastWeekday(Weekday weekday) const;

  // Without a year, the latest such month or day that has begun. Of 31 April it makes 1 May.
  MailWindow MonthOfYear(int month, std::optional<int> year) const;
  MailWindow DayOfYear(int month, int day, std::optional<int> year) const;

 private:
  MailWindow Between(const CivilDay& from, const CivilDay& to) const;

  const CivilDay today_;
  const Zone zone_;
};

// Without the words at the phrase's front that change nothing: "aus der", "in the".
std::string_view WithoutLeads(std::string_view phrase, std::span<const std::string_view> leads);

// How many days "7 days" or "zwei wochen" are: more than none, and nothing for any other text.
std::optional<int64_t> CountDays(std::string_view text, std::span<const time::ValueWord> numbers,
                                 std::span<const time::ValueWord> units);

// The month that "march" or "märz 2024" names; nothing for any other text.
std::optional<MailWindow> NamedMonth(std::string_view text, std::span<const time::ValueWord> months,
                                     const MailCalendar& calendar);

}  // namespace kesp::lang::requests
