// The coding agent as a user of Linear: what it is given to do becomes a ticket.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "capture/linear/target.h"
#include "core/ports/agent.h"

namespace kesp::wire {

class Coder final : public core::Agent {
 public:
  explicit Coder(std::shared_ptr<capture::linear::Target> linear) : linear_(std::move(linear)) {}

  std::string Name() const override { return "coder"; }

  // Every text is a ticket of its own, and all that is ever answered is its name.
  Result<core::AgentReply> Send(const Context& ctx, std::string_view conversation, std::string_view text,
                                const core::AgentOptions& options) override;

 private:
  const std::shared_ptr<capture::linear::Target> linear_;
};

}  // namespace kesp::wire
