// The rules of the house, asked about each command: whether it is carried out, asked about, kept or refused.
#pragma once

#include <utility>

#include "base/time.h"
#include "core/ports/decider.h"

namespace kesp::wire {

class Policy final : public core::Decider {
 public:
  // The clock tells how old a message is.
  explicit Policy(Now now = SystemNow) : now_(std::move(now)) {}

  core::Decision Decide(const core::DecideInput& input) const override;

 private:
  const Now now_;
};

}  // namespace kesp::wire
