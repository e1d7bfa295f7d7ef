// Questions that need no service: the time, how long it is until a day, and sums.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Facts final : public Domain {
 public:
  std::vector<std::string_view> Capabilities() const override { return {"calc", "query.time"}; }
  std::optional<Reply> Handle(Command command) const override;
};

}  // namespace kesp::pipeline
