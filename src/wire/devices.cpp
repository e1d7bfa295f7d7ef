/*
 * Hands the parts of an application to the API, mostly as pointers that are null where a part is
 * absent. Target names and provider descriptions are copied once, so the components must all be
 * added before. Hints, roles and connections are functions that read the application anew at each
 * call.
 */
#include "wire/devices.h"

#include <functional>
#include <map>
#include <string>
#include <utility>

#include "wire/components.h"

namespace kesp::wire {
namespace {

// The names of those that serve.
std::map<std::string, std::string> Targets(const Application& app) {
  // Capabilities that nothing serves are left out. Inbox and calls are set after the catalogue and
  // replace what it gave for them; agents get a prefix, so one called "x" is found under
  // "agent:x".
  std::map<std::string, std::string> names;
  for (const auto& [id, capability] : app.catalog) {
    if (const auto target = app.targets.For(id)) names[id] = target->Name();
  }
  names["inbox"] = app.inbox->Name();
  names["call.start"] = app.calls->dialer().Name();
  for (const auto& agent : app.agents) names["agent:" + agent->Name()] = agent->Name();
  return names;
}

json::Object Roles(const models::Health& health) {
  json::Object roles;
  for (const auto& [role, state] : health.Roles()) roles.Set(role, json::ToValue(state));
  return roles;
}

}  // namespace

api::Components ComponentsOf(Application& app) {
  const Stores& stores = app.stores;
  std::function<json::Object()> connections;
  // Without a bus the function stays empty, so it has to be tested before it is called.
  if (app.events != nullptr) connections = [&app] { return json::Object{{"nats", app.events->Health()}}; };
  return {
      .pipeline = app.pipeline,
      .cards = *stores.cards,
      .tasks = app.tasks,
      .late = &app.late,
      .journal = stores.journal.get(),
      .feedback = stores.feedback.get(),
      .agent_tasks = app.agents.empty() ? nullptr : stores.tasks.get(),
      .linear = app.linear.get(),
      .clock = app.clock.get(),
      .recognizer = app.providers.recognizer.get(),
      .hints = [&app] { return app.hints; },
      .synthesizer = app.providers.synthesizer.get(),
      .phrases = app.phrases.get(),
      .recordings = RecordingsOf(app),
      .retry = stores.retry.get(),
      .phone = app.phone.get(),
      .ring = [&app](const Context& ctx, std::string_view key, std::string_view text,
                     std::string_view language) -> Result<bool> {
        TRY(app.calls->Announce(ctx, {std::string(key), std::string(text), std::string(language)}));
        // Reached only when the announcement succeeded; true means that the dialer merely
        // pretended to call.
        return app.calls->dialer().IsDryRun();
      },
      .targets = Targets(app),
      .providers = app.providers.described,
      .roles = [&app] { return Roles(*app.health); },
      .connections = std::move(connections),
      .test = app.options.test,
      .now = app.options.now,
  };
}

}  // namespace kesp::wire
