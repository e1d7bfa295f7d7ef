// Work for outside agents, and what becomes of it.
#include "pipeline/agents/agents.h"

#include <chrono>
#include <memory>
#include <utility>

#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {

Result<> AddAgents(Application& app) {
  if (app.agents.empty()) return {};
  pipeline::AgentParts parts = {.tasks = *app.stores.tasks};
  for (const std::unique_ptr<core::Agent>& agent : app.agents) parts.agents.push_back(agent.get());

  std::vector<std::string>& names = app.pipeline.parts().agents;
  for (const auto* const own : {&app.options.agent_names, &app.options.coder_names}) {
    names.insert(names.end(), own->begin(), own->end());
  }

  pipeline::Road& road = app.pipeline.road();
  auto domain = std::make_unique<pipeline::Agents>(road, std::move(parts));
  app.loops.push_back({"agent follow-up", [&agents = *domain](const Context& ctx) {
                         while (Sleep(ctx, std::chrono::seconds(15))) agents.FollowUp(ctx);
                       }});
  road.Add(std::move(domain));
  return {};
}

}  // namespace kesp::wire
