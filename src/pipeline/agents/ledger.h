// What becomes of the tasks of outside agents, and for how long an agent may be silent.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/time.h"
#include "core/ports/task_register.h"
#include "core/task.h"

namespace kesp::pipeline {

struct AgentLimits {
  Duration work = std::chrono::minutes(10);    // after which an agent is asked how far it is
  Duration message = std::chrono::minutes(2);  // the same for a message
  Duration grace = std::chrono::minutes(1);    // for the answer to that
};

// Finds tasks by their conversations. All operations are atomic and may run at once.
class Ledger final {
 public:
  Ledger(core::TaskRegister& tasks, const AgentLimits& limits, Now now)
      : tasks_(tasks), limits_(limits), now_(std::move(now)) {}

  std::optional<core::Task> Find(std::string_view conversation) const { return tasks_.ByConversation(conversation); }

  // From now on the agent works on it.
  void Begin(core::Task task) const;

  // The user goes on with the conversation, so an answer is due again, whatever has become of the task.
  void Resume(std::string_view conversation) const;

  // The user has left the conversation: what the agent has asked needs no answer.
  void Leave(std::string_view conversation) const;

  // The agent has said what gives the task this status. Nothing when that is no news: an agent that was asked twice may
  // answer twice. What is done stays done, and what has failed can only turn out well.
  std::optional<core::Task> Hear(std::string_view conversation, const core::TaskStatus& status,
                                 std::string_view message) const;

  // The same for what it says to a call. No when the task has heard it already, as it has come late, too.
  bool HearNow(std::string_view conversation, const core::TaskStatus& status, std::string_view message) const {
    return Hear(conversation, status, message) || !Find(conversation);
  }

  // The agent has answered, but not what it was asked: that is overdue now.
  void Doubt(std::string_view conversation, std::string_view message) const;

  // The tasks of which something is still to be heard.
  std::vector<core::Task> Open() const { return tasks_.Open(""); }

  // The task when it is overdue, which it is once. It is "silent" from now on when its agent has been asked before, or
  // cannot be; else the agent is to be asked.
  std::optional<core::Task> Miss(std::string_view conversation, bool can_ask) const;

 private:
  void Run(core::Task& task) const;
  std::optional<core::Task> Change(std::string_view conversation, const std::function<bool(core::Task&)>& change) const;

  core::TaskRegister& tasks_;
  const AgentLimits limits_;
  const Now now_;
};

}  // namespace kesp::pipeline
