// Questions about the time, days and holidays, and sums.
#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "facts/holidays.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Facts final : public Domain {
 public:
  // Null when nobody says whose holidays count.
  explicit Facts(std::unique_ptr<facts::OpenHolidays> holidays = nullptr) : holidays_(std::move(holidays)) {}

  std::vector<std::string_view> Capabilities() const override { return {"calc", "query.time"}; }
  std::optional<Reply> Handle(Command command) const override;

 private:
  Reply TellTime(Command command) const;
  Reply TellHolidays(Command command) const;
  Result<std::vector<facts::Period>> Upcoming(const Command& command, bool of_schools) const;

  const std::unique_ptr<facts::OpenHolidays> holidays_;
};

}  // namespace kesp::pipeline
