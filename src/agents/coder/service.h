// One coding agent: what it is at, work for it, and news of it for those who wait.
//
//   watcher ── Poll ──> bridge          "Was macht Claude?" ── Look ──> bridge
//      └─> news                              rules ── IsProject ──> what was seen last
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "agents/coder/projects.h"
#include "agents/coder/provider.h"
#include "agents/coder/sessions.h"
#include "base/context.h"
#include "base/sleeper.h"
#include "base/zone.h"

namespace kesp::agents::coder {

// A span of the day, in minutes after midnight. It may go over midnight; an empty one holds nothing.
struct QuietHours {
  int from = 0;
  int to = 0;

  // Reads "22:00-07:00"; a blank text is an empty span.
  static Result<QuietHours> Parse(std::string_view text);

  bool Holds(const Time& time) const;
};

using News = std::function<void(const Session&)>;

// Somebody who wants to hear of one event, once and within 12 hours.
struct Watch {
  std::string project;  // empty for any
  Event event;
  Time created;  // by the agent's clock; what was before does not count
  News fire;
};

// What the agent was at. It never changes.
struct View {
  Time at;
  std::vector<Session> sessions;  // with summaries that can be read aloud
  Projects projects;
};

// All operations may run at once from any thread.
class Service final {
 public:
  struct Options {
    std::unique_ptr<Provider> provider;
    std::string name;                                              // as spoken; "Claude" when empty
    Duration timeout = std::chrono::seconds(3);                    // of a look; work may take twice as long
    std::map<std::string, std::vector<std::string>> aliases = {};  // more of them, by the project's lower-case name
    Duration poll = std::chrono::seconds(30);                      // between two looks of the watcher
    News proactive = {};                                           // hears of all sessions that come to …
    std::vector<State> states = {state::kNeedsApproval, state::kNeedsInput};  // … one of these states
    QuietHours quiet = {};                                                    // but not then
    Zone zone = {};
    Now now = SystemNow;
  };

  explicit Service(Options options);

  std::string AgentName() const;
  const Provider& provider() const { return *options_.provider; }

  // Asks the bridge.
  Result<std::shared_ptr<const View>> Look(const Context& ctx);

  // Whether a spoken name means exactly one project. Never waits: it goes by what was seen last, and has the watcher
  // look again when that is old.
  bool IsProject(std::string_view spoken);

  // An error without a kind leaves open whether the work was taken.
  Result<Receipt> Submit(const Context& ctx, const Request& request);

  void Add(Watch watch);

  // One look of the watcher, when somebody wants one.
  void Poll(const Context& ctx);

  // The watcher, until the context ends.
  void Run(const Context& ctx);

 private:
  using Notice = std::function<void()>;

  std::vector<Notice> Due(const View& view);
  void AddChanges(const View& view, std::vector<Notice>& notices);

  const Options options_;
  Sleeper sleeper_;

  std::mutex mutex_;  // guards what stands below
  std::shared_ptr<const View> seen_ = std::make_shared<const View>();
  bool is_old_ = true;  // somebody has missed a newer view
  Monotonic::time_point looked_;
  std::vector<Watch> watches_;
  std::optional<std::set<std::string>> states_;  // each session with its state; none before the first look
};

}  // namespace kesp::agents::coder
