/*
 * Connects to-dos with Linear when a key is configured. The target is built from a client, a log
 * of what was done and a polisher for tickets, and then bound to the capabilities for to-dos. The
 * same target serves the coder agent, so it has to exist before that agent is made.
 */
#include <memory>
#include <utility>

#include "base/text.h"
#include "wire/application.h"
#include "wire/coder.h"
#include "wire/components.h"

namespace kesp::wire {

std::shared_ptr<capture::linear::Target> MakeLinear(Application& app, capture::linear::Client::Options client,
                                                    std::map<std::string, std::string> users, std::string_view log) {
  namespace linear = capture::linear;
  // Without a folder there is nowhere to open the named log, so a plain KeyLog takes its place and
  // the name goes unused.
  const std::optional<file::FolderLock>& folder = app.stores.folder;
  return std::make_shared<linear::Target>(
      std::make_shared<linear::Client>(std::move(client), app.options.now),
      folder ? linear::OpenDoneLog(*folder, log) : std::make_unique<capture::KeyLog>(), app.tasks,
      linear::Target::Options{.users = std::move(users),
                              .polish = TicketPolisher(app),
                              .polish_mode = text::Lower(app.options.linear_polish),
                              .zone = app.zone});
}

Result<> AddLinear(Application& app) {
  const Options& options = app.options;
  // No key is not an error: nothing is bound, and app.linear is left alone.
  if (options.linear_key.empty()) return {};
  app.linear = MakeLinear(app, {.key = options.linear_key, .team = options.linear_team, .url = options.linear_url},
                          options.linear_users, "linear-done.jsonl");
  for (const char* const capability : {"query.todos", "todo.complete", "todo.create"}) {
    app.targets.Bind(capability, app.linear);
  }
  // The coder joins the agents only if the users have an entry "coder" that is not empty; a
  // missing and an empty one count the same.
  const auto coder = options.linear_users.find("coder");
  if (coder != options.linear_users.end() && !coder->second.empty()) {
    app.agents.push_back(std::make_unique<Coder>(app.linear));
  }
  return {};
}

}  // namespace kesp::wire
