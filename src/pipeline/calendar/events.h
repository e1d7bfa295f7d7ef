// Events of the calendar, as people look for them, create, move and cancel them, and whether they are free. What is on
// is answered by the general road.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

struct EventRules {
  int search_days = 30;             // how far ahead an event is searched for which no day was said
  bool confirms_all_moves = false;  // also of events without attendees
};

class Events final : public Domain {
 public:
  // `road` outlives this object.
  explicit Events(const Road& road, EventRules rules = {}) : road_(road), rules_(rules) {}

  std::vector<std::string_view> Capabilities() const override;
  std::optional<Reply> Handle(Command command) const override;

 private:
  const Road& road_;
  const EventRules rules_;
};

}  // namespace kesp::pipeline
