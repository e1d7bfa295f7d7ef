// To-dos as issues of a Linear team.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/tasks.h"
#include "base/zone.h"
#include "capability/target.h"
#include "capture/key_log.h"
#include "capture/linear/client.h"

namespace kesp::capture::linear {

// How a language model would word an issue; what is empty stays as it was said.
struct Wording {
  std::string title;
  std::string description;
};
using Polisher = std::function<Result<Wording>(const Context& ctx, const std::string& language,
                                               const std::string& utterance, const std::string& title)>;

// The log of what was carried out, from the folder's file `name`. One that cannot be read is reported, and one in
// memory takes its place: new issues are safe without it, since their ids follow from their keys.
std::unique_ptr<KeyLog> OpenDoneLog(const file::FolderLock& folder, std::string_view name);

// The id of the issue that an action becomes: a UUID, the same for every attempt.
std::string IssueId(std::string_view team, std::string_view key);

// All operations may run at once from any thread, and end before `tasks` does. The polish of an issue goes on there in
// the background and may outlive the target; whatever the polisher uses outlives `tasks`.
class Target final : public capability::Target, public capability::Querier {
 public:
  struct Options {
    std::map<std::string, std::string> users = {};  // of Linear, by the ids of people and names of agents
    Polisher polish = {};                           // none: issues stay as they were said
    std::string polish_mode = {};              // "off", "description" for that alone, anything else for the title, too
    Zone zone = Zone::Local();                 // in which descriptions tell the time
    Duration limit = std::chrono::seconds(5);  // of all that one action asks of the service: somebody waits for it
  };

  Target(std::shared_ptr<Client> client, std::unique_ptr<KeyLog> done, Tasks& tasks, Options options);

  // Completes the open issue of this title for "todo.complete", and makes a new issue of any other action. Gives the
  // issue's identifier.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;
  std::string Name() const override { return "linear"; }
  std::vector<capability::Trait> Traits() const override { return {"assignable", "due", "body", "complete", "query"}; }

  // A line for each open issue: its title, "|" and the date when it is due.
  Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) override;

  // Gives work to an agent that is a user of Linear, as an issue of `requester`. Gives its identifier.
  Result<std::string> Delegate(const Context& ctx, std::string_view agent, std::string_view text,
                               std::string_view requester);

 private:
  struct Note;

  Result<std::string> Complete(const Context& ctx, std::string_view key, const core::Action& action);
  Result<std::string> Create(const Context& ctx, std::string_view key, const core::Action& action);
  Result<std::string> CreateOrFind(const Context& ctx, const Draft& draft);
  void Polish(const Context& ctx, std::string issue, Note note);
  std::string UserOf(std::string_view name) const;

  const std::shared_ptr<Client> client_;
  const std::unique_ptr<KeyLog> done_;
  const Options options_;
  Tasks& tasks_;
};

}  // namespace kesp::capture::linear
