// The clocks by which a calendar's text tells its times.
#pragma once

#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/recurrence.h"
#include "base/time.h"
#include "calendar/ics/lines.h"

namespace kesp::calendar::ics {

// A time as the text has it.
struct Moment {
  CivilSecond reading;
  const Clock* clock;  // lives as long as the clocks that gave it
  bool all_day;

  Time ToTime() const { return (*clock)(reading); }
};

// Clocks go by the zone that a time names. Where the zone database does not know it, the text describes it itself;
// times of no zone are local ones.
class Clocks final {
 public:
  // The unfolded text has to outlive them. Once the context has ended, what they tell of its own zones may be wrong.
  Clocks(const Context& ctx, std::string_view unfolded, const Zone& local);

  Clocks(const Clocks&) = delete;
  Clocks& operator=(const Clocks&) = delete;

  // Reads `value`, which is all or a part of what the property says. None for what is no time.
  std::optional<Moment> Read(const Property& property, std::string_view value);
  std::optional<Moment> Read(const Property& property) { return Read(property, property.value); }

 private:
  // From when on clocks show another time, and how often that comes again.
  struct Change {
    Property start;
    Property rule;
    Property offset_before;
    Property offset;
    std::vector<Property> further;
  };

  const Clock& Named(std::string_view zone);
  Clock Described(const std::vector<Change>& changes);

  const Context& ctx_;
  const Clock utc_;
  const Clock local_;
  std::map<std::string_view, std::vector<Change>> described_;  // by the names of their zones
  std::map<std::string_view, Clock> named_;                    // those that were asked for
};

}  // namespace kesp::calendar::ics
