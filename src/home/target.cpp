/*
 * Passes orders on to Act and questions to Answer, and lets a dry run stop at Plan. Execute goes
 * through ExecuteDevice, so both share the outcomes kept by key, and an order that one has carried
 * out is not repeated by the other while its key is remembered.
 */
#include "home/target.h"

#include "base/text.h"
#include "home/answer.h"
#include "home/plan.h"

namespace kesp::home {
namespace {

constexpr std::chrono::seconds kPatience(4);  // of whoever asks about the home

}  // namespace

Result<std::string> Target::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  TRY(ExecuteDevice(ctx, key, action));
  return std::string(key);
}

Result<capability::DeviceOutcome> Target::ExecuteDevice(const Context& ctx, std::string_view key,
                                                        const core::Action& action) {
  return outcomes_.Do(ctx, key, [&] { return Act(ctx, device_, action, checking_); });
}

Result<json::Object> Target::Read(const Context& ctx, const core::Action& action) {
  std::vector<Entity> entities;
  for (Result<Entity>& state : device_.States(ctx.Within(kPatience), action.params.Texts("entities"))) {
    // The first state that fails ends the reading, so no answer rests on only a part of the
    // devices.
    Entity entity = TRY(std::move(state));
    entities.push_back(std::move(entity));
  }
  return Answer(entities, action);
}

Result<std::string> DryRun::Execute(const Context&, std::string_view key, const core::Action& action) {
  const std::vector<Call> calls = TRY(Plan(action, action.params.Texts("entities")));
  return Format("dry-run:{}:{}", key, calls.size());
}

}  // namespace kesp::home
