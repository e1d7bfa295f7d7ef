// Work for outside agents, and what becomes of it.
#include "pipeline/agents/agents.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

#include "agents/channels.h"
#include "agents/gateway.h"
#include "base/log.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

// The transport and the reports of late answers both use this name, so that they speak of the same
// agent.
constexpr char kZededa[] = "zededa";

Result<std::unique_ptr<agents::Transport>> WayToZededa(const Application& app) {
  const std::string& url = app.options.zededa_url;
  // app.nats is null without a bus; Build then ends with an error that names the missing setting.
  // The transport borrows the connection, which stands above the agents in Application and so
  // outlives them.
  if (agents::IsOnBus(url)) return agents::OverBus(kZededa, url, app.nats.get());
  return agents::OverHttp(
      {.name = kZededa, .url = url, .key = app.options.zededa_key, .conversation_header = "X-Zededa-Session-Key"});
}

// What the file says for the agents that there are.
agents::ChannelsFile Served(const Application& app, agents::ChannelsFile file) {
  if (app.options.test) {  // where agents are left out on purpose
    file.channels.clear();
    if (file.calendar) file.calendar->agent.clear();
    return file;
  }
  std::erase_if(file.channels, [&app](const auto& entry) {
    const auto& [name, channel] = entry;
    // Looks at the agents added so far, so the gateway must be in app.agents before the file is
    // filtered.
    if (FindAgent(app, channel.agent) != nullptr) return false;
    log::Warn("channel without agent: messages stay drafts", {{"channel", name}, {"agent", channel.agent}});
    return true;
  });
  return file;
}

// A duration of zero means that the file says nothing, and the default stays.
void Set(Duration& limit, Duration configured) {
  if (configured > Duration()) limit = configured;
}

void SetChannels(const agents::Channels& channels, pipeline::AgentParts& parts) {
  const agents::ChannelsFile& file = channels.file();
  // The parts keep a pointer into app.channels. It stays null when no channel is left, while rules
  // and deadlines count even then.
  if (!file.channels.empty()) parts.channels = &channels;
  parts.rules = {.one_way = file.rules.one_way, .interactive = file.rules.interactive};
  Set(parts.limits.message, file.deadlines.message);
  Set(parts.limits.work, file.deadlines.delegate);
  Set(parts.limits.grace, file.deadlines.status_grace);
  Set(parts.patience, file.deadlines.interim);
}

}  // namespace

// Null when nobody has that name. The pointer is borrowed from app.agents, and the first match
// wins.
core::Agent* FindAgent(const Application& app, std::string_view name) {
  const auto found = std::ranges::find(app.agents, name, [](const auto& agent) { return agent->Name(); });
  return found == app.agents.end() ? nullptr : found->get();
}

Result<> AddGateway(Application& app) {
  if (!app.options.zededa_url.empty()) {
    // Reads app.delegation when an answer arrives, not now: it is still null here and is set by
    // AddAgents.
    const auto tell = [&app](const core::Request& request, std::string_view conversation,
                             const Result<std::string>& said) {
      if (said) return app.delegation->LateAnswer(request, kZededa, conversation, *said);
      app.delegation->LateFailure(request, kZededa, conversation, said.error());
    };
    std::unique_ptr<agents::Transport> way = TRY(WayToZededa(app));
    app.agents.push_back(std::make_unique<agents::Gateway>(std::move(way), tell, app.tasks));
  }
  const std::string& path = app.options.channels_path;
  if (path.empty()) return {};
  agents::ChannelsFile file = TRY(Wrap("channels " + path, agents::ChannelsFile::Load(path)));
  app.channels = std::make_unique<agents::Channels>(Served(app, std::move(file)), app.directory);
  return {};
}

Result<> AddAgents(Application& app) {
  // Others on the bus may take work, too; without them the domain says that there is nobody.
  if (app.agents.empty() && app.events == nullptr && app.coder == nullptr) return {};
  pipeline::AgentParts parts = {.tasks = *app.stores.tasks};
  for (const std::shared_ptr<core::Agent>& agent : app.agents) parts.agents.push_back(agent.get());
  if (app.channels != nullptr) SetChannels(*app.channels, parts);

  std::vector<std::string>& names = app.pipeline.parts().agents;
  // These names are added to those that the pipeline already has, and replace none.
  for (const auto* const own : {&app.options.agent_names, &app.options.coder_names}) {
    names.insert(names.end(), own->begin(), own->end());
  }

  pipeline::Road& road = app.pipeline.road();
  auto domain = std::make_unique<pipeline::Agents>(road, std::move(parts));
  // Taken before the domain moves into the road. Moving the unique_ptr leaves the object where it
  // is, so this pointer stays good as long as the pipeline owns it.
  app.delegation = domain.get();
  // Captures the object and not the unique_ptr, which is empty after the move below. Sleep returns
  // false once the context ends, which ends the loop; app.tasks goes before the pipeline, so no
  // thread is left to use the domain.
  app.loops.push_back({"agent follow-up", [&agents = *domain](const Context& ctx) {
                         while (Sleep(ctx, std::chrono::seconds(15))) agents.FollowUp(ctx);
                       }});
  road.Add(std::move(domain));
  return {};
}

}  // namespace kesp::wire
