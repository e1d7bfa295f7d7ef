// Work for outside agents, and the messages that they send in the user's name.
//
//   "agent.delegate"  an act that others hear of? that instead → may it be done? → a task, then the agent
//   "message.send"    does a channel reach the recipient? → may it be sent, is it read back? → a task, then the agent
//
// An agent answers at once, later or never:
//
//   in time → the card | later → LateAnswer, LateFailure | never → FollowUp asks it once, then gives the task up
//
// After a question of an agent a core::Question is open whose intent is "agent.reply". CarryOut takes the command of
// that question, with what was said in its span "text".
#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/keyed_mutex.h"
#include "core/ports/agent.h"
#include "core/ports/channels.h"
#include "core/ports/task_register.h"
#include "pipeline/agents/ledger.h"
#include "pipeline/agents/orders.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

struct AgentParts {
  core::TaskRegister& tasks;
  std::vector<core::Agent*> agents = {};
  const core::Channels* channels = nullptr;  // null when agents send no messages
  AgentRules rules = {};
  AgentLimits limits = {};
  Duration patience = std::chrono::milliseconds(1500);  // an answer that takes longer is told when it comes
};

// Belongs on the road where there is an agent, or a bus that may know one: kesp offers what the road serves.
class Agents final : public Domain {
 public:
  // The agents and all other parts outlive this object.
  Agents(const Road& road, AgentParts parts);

  std::vector<std::string_view> Capabilities() const override;
  std::optional<Reply> Handle(Command command) const override;
  std::optional<Reply> CarryOut(Command command) const override;
  bool ReadsBack(const Command& message) const override;

  // What an agent says when nobody waits for it any more. `request` is the one in the options of its call.
  void LateAnswer(const core::Request& request, std::string_view agent, std::string_view conversation,
                  std::string_view text) const;

  // The same for a call that failed after all.
  void LateFailure(const core::Request& request, std::string_view agent, std::string_view conversation,
                   const Error& error) const;

  // One round over the tasks of which nothing was heard in time, for a loop that comes by every 15 seconds.
  void FollowUp(const Context& ctx) const;

 private:
  core::Agent* Find(std::string_view name) const;  // null for one that is not connected

  Reply Delegate(Command command) const;
  Reply HandOut(Command command) const;
  Reply Continue(Command command) const;
  Reply Talk(Command command, core::Agent& agent, std::string_view text) const;
  Reply TellStatus(Command command) const;

  // Messages.
  std::optional<core::Route> RouteTo(std::string_view person, std::string_view channel) const;
  std::optional<Reply> Prepare(Command message) const;
  Reply Send(Command message) const;

  // What the device's next words go to after a question of an agent.
  static core::Question Asking(const Context& ctx, std::string_view agent, std::string_view conversation,
                               std::string_view text);

  // What comes late.
  void HearReceipt(const core::Task& task, std::string_view answer) const;
  void Settle(const core::Task& task, core::Action message, std::string say = "") const;
  bool IsToBeAsked(const Context& ctx, const core::Task& task, bool can_ask) const;
  void GiveUp(const core::Task& task) const;
  std::string SpokenState(const core::Task& task, const core::Request& request) const;
  void Tell(const core::Request& request, const Reply& reply, int place = 0) const;

  const Road& road_;
  const AgentParts parts_;
  const Ledger ledger_;
  std::map<std::string, core::Agent*, std::less<>> agents_;  // by name
  mutable KeyedMutex turns_;  // by conversation: what comes late is told in the order in which its task has heard it
};

}  // namespace kesp::pipeline
