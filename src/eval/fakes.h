// Those who answer kesp in a case, and say what the case tells them to.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "agents/coder/service.h"
#include "base/context.h"
#include "base/time.h"
#include "core/ports/agent.h"
#include "core/ports/services.h"
#include "eval/case.h"
#include "models/house.h"
#include "models/web_search.h"

namespace kesp::eval {

// Gives the same answer to everything; when that is empty, it is at work on it.
class FakeAgent final : public core::Agent {
 public:
  FakeAgent(std::string name, std::string answer) : name_(std::move(name)), answer_(std::move(answer)) {}

  std::string Name() const override { return name_; }
  Result<core::AgentReply> Send(const Context& ctx, std::string_view conversation, std::string_view text,
                                const core::AgentOptions& options) override;

 private:
  const std::string name_;
  const std::string answer_;
};

// The coding agent of testdata/coder.json; it cannot be reached when `how` is "unreachable".
Result<std::shared_ptr<agents::coder::Service>> FakeCoder(std::string_view how, Now now);

// Has a briefing on every topic.
Result<models::WebAnswer> FakeWeb(const Context& ctx, const models::WebQuestion& question);

// Plans by a model that knows the answer to `question` alone, or always fails.
core::Services::Model<core::Answer> ScriptedRouter(RouterSetup script, std::string question, models::House house);

}  // namespace kesp::eval
