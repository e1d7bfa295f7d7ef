// The issue tracker Linear, as far as to-dos need it: the issues of one team.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/http/client.h"
#include "base/json.h"
#include "base/keyed_mutex.h"
#include "base/time.h"

namespace kesp::capture::linear {

// A new issue. What is empty is left to the service.
struct Draft {
  std::string id;  // a UUID; a second issue of the same id is refused
  std::string title;
  std::string description;
  std::string assignee;  // users by their ids
  std::string delegate;
  std::string due;  // a date
};

struct OpenIssue {
  std::string id;
  std::string identifier;  // what people call it, such as "HOME-12"
  std::string title;
  std::string due;  // a date; may be empty
};

// All operations may run at once from any thread. Errors never repeat the key, even where the service does.
class Client final {
 public:
  struct Options {
    std::string key;                            // of the API
    std::string team;                           // the team's key, as its issues' identifiers begin
    std::string url = {};                       // the public service when empty
    Duration limit = std::chrono::seconds(30);  // of each request
  };

  explicit Client(Options options, Now now = SystemNow);

  const std::string& team() const { return options_.team; }

  // Gives the identifier of the new issue.
  Result<std::string> Create(const Context& ctx, const Draft& draft);

  // Issues are named by id or identifier.
  Result<> Update(const Context& ctx, std::string_view issue, std::string_view title, std::string_view description);
  Result<> Complete(const Context& ctx, std::string_view issue);

  // The 50 open issues that changed last, of one user or, for an empty id, of the whole team.
  Result<std::vector<OpenIssue>> Open(const Context& ctx, std::string_view assignee);

  // The identifier of the issue with this id, if there is one and the service says so.
  std::optional<std::string> Find(const Context& ctx, std::string_view id) const;

 private:
  struct Team {
    std::string id;
    std::string todo_state;  // of new issues; the service's choice when empty
  };

  Result<json::Value> Ask(const Context& ctx, std::string_view document, json::Object variables,
                          bool once = false) const;
  Result<> Change(const Context& ctx, std::string_view document, json::Object variables) const;
  Result<Team> FindTeam(const Context& ctx);
  Result<Team> AskTeam(const Context& ctx) const;

  const Options options_;
  const Now now_;
  const http::Client http_;

  KeyedMutex asking_;  // for the team; guards what stands below
  std::optional<Team> team_;
  Time found_;  // when `team_` was
};

}  // namespace kesp::capture::linear
