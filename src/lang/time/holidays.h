// The holidays of a country by the names that the grammar knows.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "base/zone.h"

namespace kesp::lang::time {

// One rule gives the date of every year: a number of days after Easter Sunday, a day of a month, or the first weekday
// of a kind on or after that day and in the same month.
struct Holiday {
  std::string_view name;  // one with a blank is no word of the grammar
  bool is_public = false;
  int month = 0;  // 0 for a date that moves with Easter
  int day = 0;    // or the days after Easter Sunday
  std::optional<Weekday> weekday = {};
};

// The first date of this holiday on or after `from`.
CivilDay NextDate(const Holiday& holiday, const CivilDay& from);

// All operations may run at once from any thread.
class Holidays final {
 public:
  // `days` must live as long as the program. With `observed`, a public holiday on a Saturday also takes the Friday
  // before it, one on a Sunday the Monday after it.
  constexpr Holidays(std::span<const Holiday> days, bool observed) : days_(days), observed_(observed) {}

  std::span<const Holiday> days() const { return days_; }

  // The first date on or after `from`. The name must be one of the table.
  CivilDay Next(std::string_view name, const CivilDay& from) const;

  bool IsPublic(const CivilDay& day) const;

  // Monday to Friday without public holidays.
  bool IsWorkday(const CivilDay& day) const;
  CivilDay NextWorkdayAfter(const CivilDay& day) const;
  CivilDay LastWorkdayBefore(const CivilDay& day) const;
  CivilDay FirstWorkdayFrom(const CivilDay& day) const { return NextWorkdayAfter(day - 1); }
  CivilDay LastWorkdayUpTo(const CivilDay& day) const { return LastWorkdayBefore(day + 1); }

 private:
  std::span<const Holiday> days_;
  bool observed_;
};

}  // namespace kesp::lang::time
