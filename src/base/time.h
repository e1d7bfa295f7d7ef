// Points in time, each with the zone in which to show it.
#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/duration.h"
#include "base/error.h"
#include "base/zone.h"

namespace kesp {

// An instant to the nanosecond and the zone in which to show it. Comparisons look at the instant alone. Times lie in
// the years 1 to 9999 in UTC; what lies beyond stops at the limit, and so do differences beyond 292 years.
class Time final {
 public:
  Time() = default;  // the unset time, 0001-01-01T00:00:00Z, which is also the smallest

  // `seconds` since the start of 1970 in UTC and `nanos` (0 to 999,999,999) after it.
  explicit Time(int64_t seconds, int32_t nanos = 0, Zone zone = {});

  // When clocks of `zone` show `reading` (Zone::InstantOf).
  static Time At(const CivilSecond& reading, const Zone& zone) { return Time(zone.InstantOf(reading), 0, zone); }

  bool IsSet() const { return *this != Time(); }

  int64_t seconds() const { return seconds_; }
  int32_t nanos() const { return nanos_; }
  const Zone& zone() const { return zone_; }

  // The same instant shown in another zone; and without its fraction of a second.
  Time In(const Zone& zone) const { return Time(seconds_, nanos_, zone); }
  Time WholeSeconds() const { return Time(seconds_, 0, zone_); }

  // What clocks of the zone show, and how far they are ahead of UTC.
  CivilSecond Reading() const;
  std::chrono::seconds Offset() const { return zone_.OffsetAt(seconds_); }

  std::strong_ordering operator<=>(const Time& other) const;
  bool operator==(const Time& other) const { return (*this <=> other) == 0; }

  friend Duration operator-(const Time& a, const Time& b);
  friend Time operator+(const Time& time, Duration span);
  friend Time operator-(const Time& time, Duration span) { return time + Minus(Duration(0), span); }

 private:
  static constexpr int64_t kFirst = -62'135'596'800;  // the start of year 1
  static constexpr int64_t kLast = 253'402'300'799;   // the last second of 9999

  int64_t seconds_ = kFirst;
  int32_t nanos_ = 0;
  Zone zone_;
};

// "2026-12-31T12:42:10.5+01:00": up to nine digits of fraction without trailing zeros, "Z" for no offset. Reading keeps
// the offset as a fixed zone; what is written reads back as the same instant.
std::string Rfc3339(const Time& time);
Result<Time> ParseRfc3339(std::string_view text);

// "2026-12-31" and "2026-12-31 14:05".
std::string ToText(const CivilDay& day);
std::string ToText(const CivilMinute& minute);
std::optional<CivilDay> ParseDay(std::string_view text);

// A wall clock. Whoever decides by the time of day or stores it is given one, so that tests can set it.
using Now = std::function<Time()>;

// The system's clock, in this machine's zone.
Time SystemNow();

}  // namespace kesp
