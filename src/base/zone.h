// Time zones. Their rules come from the IANA database, which is built into the program.
#pragma once

#include <cctz/civil_time.h>
#include <cctz/time_zone.h>

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/error.h"

namespace kesp {

// Dates and clock readings without a zone; arithmetic on them is calendar arithmetic.
using CivilSecond = cctz::civil_second;
using CivilMinute = cctz::civil_minute;
using CivilDay = cctz::civil_day;
using CivilMonth = cctz::civil_month;
using Weekday = cctz::weekday;

// Copies are cheap; equal zones have the same rules. Instants are seconds since the start of 1970 in UTC. All
// operations may run at once from any thread.
class Zone final {
 public:
  Zone() = default;  // UTC

  // A zone by its name in the IANA database, such as "Europe/Berlin". The name may come from outside.
  static Result<Zone> Load(std::string_view name);

  // The zone of this machine as the first call found it: the variable TZ, else /etc/localtime, else UTC.
  static Zone Local();

  // A zone that is always `ahead` of UTC.
  static Zone Fixed(std::chrono::seconds ahead) { return Zone({}, ahead); }

  // Its name in the IANA database, for services that want one; empty for a zone that is not known to come from there.
  std::string Name() const;

  // How far clocks of the zone are ahead of UTC at `instant`.
  std::chrono::seconds OffsetAt(int64_t instant) const;

  // When clocks of the zone show `reading`: the first time where they show it twice; where they skip it, as long after
  // the jump as the reading lies behind its start.
  int64_t InstantOf(const CivilSecond& reading) const;

  bool operator==(const Zone& other) const = default;

 private:
  Zone(cctz::time_zone rules, std::chrono::seconds ahead) : rules_(rules), ahead_(ahead) {}

  cctz::time_zone rules_;
  std::chrono::duration<int32_t> ahead_{0};  // of what the rules say
};

}  // namespace kesp
