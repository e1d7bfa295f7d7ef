// The agent "zededa", which may need minutes where somebody who speaks can wait for seconds.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "agents/turn.h"
#include "base/tasks.h"
#include "core/ports/agent.h"

namespace kesp::agents {

// Every call is a turn with a thread of its own, which goes on when its caller has left.
class Gateway final : public core::Agent {
 public:
  // Hears what comes too late for its call, once, with the request from the call's options. Those who work on, or whose
  // turn the stop has ended, are heard of as errors with the payloads of contexts.
  using Late =
      std::function<void(const core::Request& request, std::string_view conversation, const Result<std::string>& said)>;

  // The turns run in `tasks`, which end before this object.
  Gateway(std::unique_ptr<Transport> transport, Late late, Tasks& tasks)
      : transport_(std::move(transport)), late_(std::move(late)), tasks_(tasks) {}

  std::string Name() const override { return "zededa"; }
  Result<core::AgentReply> Send(const Context& ctx, std::string_view conversation, std::string_view text,
                                const core::AgentOptions& options) override;

 private:
  const std::unique_ptr<Transport> transport_;
  const Late late_;
  Tasks& tasks_;
};

}  // namespace kesp::agents
