// What the bridge of a coding agent tells and takes. The agent (Claude, Codex …) works on projects, each time in a
// session of its own; the bridge runs where it does.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/time.h"

namespace kesp::agents::coder {

using State = std::string;
namespace state {
inline constexpr char kWorking[] = "working";
inline constexpr char kNeedsInput[] = "needs_input";
inline constexpr char kNeedsApproval[] = "needs_approval";
inline constexpr char kFinished[] = "finished";
inline constexpr char kFailed[] = "failed";
inline constexpr char kEnded[] = "ended";  // the user has left the session
}  // namespace state

bool IsKnown(std::string_view state);

struct Project {
  std::string name;
  std::vector<std::string> aliases;
  std::string request;  // how it takes work: "issue", "run" …; empty when it takes none
};
const json::Table& JsonTable(const Project*);

// As files list it, which hold no other keys.
struct ListedProject {
  Project project;
};
const json::Table& JsonTable(const ListedProject*);

struct Session {
  std::string project;
  std::string id;
  State state;
  Time since;  // it is in this state
  Time last_activity;
  std::string summary;  // of what it does
};
const json::Table& JsonTable(const Session*);

struct Snapshot {
  Time at;
  std::vector<Project> projects;
  std::vector<Session> sessions;
};
const json::Table& JsonTable(const Snapshot*);

// Work for the agent.
struct Request {
  std::string id;  // the same for a repeat, which is taken once
  std::string project;
  std::string text;
  std::string speaker;
  std::string language;
};
const json::Table& JsonTable(const Request*);

struct Receipt {
  std::string kind;  // how the work was taken, in the words of Project::request
  std::string project;
  std::string ref;  // such as the key of an issue
};
const json::Table& JsonTable(const Receipt*);

// The kinds of capability::Failure when the work has surely not been taken. Without one nobody knows.
namespace failure {
inline constexpr char kUnreachable[] = "unreachable";
inline constexpr char kUnknownProject[] = "unknown_project";
inline constexpr char kNoRequests[] = "no_requests";
}  // namespace failure

// All operations may be called from many requests at once, and end with their context.
class Provider {
 public:
  virtual ~Provider() = default;
  virtual Result<Snapshot> Look(const Context& ctx) = 0;
  virtual Result<Receipt> Submit(const Context& ctx, const Request& request) = 0;
};

}  // namespace kesp::agents::coder
