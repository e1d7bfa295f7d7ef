/*
 * Takes work for agents through two stages: Handle looks at what was asked and may turn it into
 * another act, and CarryOut does what the road has let through. Work for a connected agent is
 * noted in the ledger first and then goes to Talk, which makes one call and turns its outcome into
 * a card. The ledger also decides whether that outcome is still news, since an answer may have
 * come by another way during the call. Work for an agent that is not connected goes to the bus
 * instead, without a task in the ledger.
 */
#include "pipeline/agents/agents.h"

#include <utility>

#include "base/log.h"
#include "pipeline/agents/tasks.h"
#include "pipeline/road/dialogue.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/outward.h"
#include "pipeline/road/unserved.h"

namespace kesp::pipeline {

// The ledger is built from parts_, because `parts` has been moved from by then; this rests on the
// order in which the header declares the members. Of two agents with the same name the first
// stays, as emplace replaces nothing.
Agents::Agents(const Road& road, AgentParts parts)
    : road_(road), parts_(std::move(parts)), ledger_(parts_.tasks, parts_.limits, road.parts().now) {
  for (core::Agent* const agent : parts_.agents) agents_.emplace(agent->Name(), agent);
}

std::vector<std::string_view> Agents::Capabilities() const {
  return {"agent.delegate", "agent.reply", "agent.status", "message.send"};
}

core::Agent* Agents::Find(std::string_view name) const {
  const auto found = agents_.find(name);
  return found == agents_.end() ? nullptr : found->second;
}

std::optional<Reply> Agents::Handle(Command command) const {
  if (command.intent.capability == "message.send") return Prepare(std::move(command));
  if (command.intent.capability != "agent.delegate") return std::nullopt;
  // Work that is itself an act others hear of starts anew as that act, at the same place: "Sag
  // Zededa: schreib Carla: bin da" is read back as a message.send.
  std::optional<core::Intent> act = OutwardAct(road_, command.ctx, command.intent);
  if (!act) return std::nullopt;
  return road_.Handle(road_.Begin(command.ctx, *std::move(act), command.place));
}

std::optional<Reply> Agents::CarryOut(Command command) const {
  const std::string_view capability = command.action.capability;
  if (capability == "agent.delegate") return Delegate(std::move(command));
  if (capability == "agent.reply") return Continue(std::move(command));
  if (capability == "agent.status") return TellStatus(std::move(command));
  if (command.action.params.Text("via").empty()) return std::nullopt;
  return Send(std::move(command));
}

Reply Agents::Delegate(Command command) const {
  const std::string name = AgentOf(command.intent);
  // Set before the lookup, so that the name also travels with work that HandOut passes on.
  command.action.params.Set("agent", name);
  core::Agent* const agent = Find(name);
  if (agent == nullptr) return HandOut(std::move(command));
  const std::string work = command.Said("text");
  // The task has to be there before the call, because an answer may come in through LateAnswer
  // while the agent is still being called.
  ledger_.Begin(NewTask(command, "delegate", name, TaskName(work)));
  const std::string told = WithRule(name, work, command.request(), parts_.rules);
  return Talk(std::move(command), *agent, told);
}

// Somebody on the bus may know the agent.
Reply Agents::HandOut(Command command) const {
  const Parts& parts = road_.parts();
  if (parts.test) {
    command.action.params.Set("dry_run", true);
    return End(command, core::status::kDraft, "test mode: not sent to the agent");
  }
  core::Action work = command.action;
  // The rules go into the copy for the bus; the command's own action, from which the card is made,
  // stays without them.
  work.params.Set("rules", RuleFor(command.request(), parts_.rules));
  if (!parts.services.hand_out) return Unserved(command).value();
  const Result<> taken =
      parts.services.hand_out(command.ctx, "kesp.command.agent.delegate", command.Key(), json::ToValue(work));
  if (taken) return End(command, core::status::kHandedOver);
  log::Warn("work was not handed out", {{"key", command.Key()}, {"err", taken.error()}});
  return Unserved(command).value();
}

Reply Agents::Continue(Command command) const {
  core::Params& params = command.action.params;
  const std::string conversation = params.Text("conversation");
  if (params.Flag("ended")) {
    ledger_.Leave(conversation);
    return {.action = End(command, core::status::kDone).action, .say = "Okay."};
  }
  core::Agent* const agent = Find(params.Text("agent"));
  if (agent == nullptr) return End(command, core::status::kInbox, "no agent connected");
  const std::string text = command.Said("text");
  params.Set("text", text);
  ledger_.Resume(conversation);
  return Talk(std::move(command), *agent, text);
}

Reply Agents::Talk(Command command, core::Agent& agent, std::string_view text) const {
  core::Params& params = command.action.params;
  const std::string conversation = params.Text("conversation");
  const bool is_interactive = command.interactive();
  const core::AgentOptions options = OptionsFor(command.request(), is_interactive ? parts_.patience : Duration());
  const Result<core::AgentReply> said = agent.Send(command.ctx, conversation, text, options);
  // A failed call gets the same status as an agent that reports failure, so `said` is looked at
  // first below: without it the work goes to the inbox, with it the agent's own reason is spoken.
  const Answer answer =
      said ? ReadAnswer(said->text, said->question) : Answer{core::task_status::kFailed, said.error().text()};
  const bool comes_later =
      said ? said->pending || answer.status == core::task_status::kRunning : said.error().Is<core::AnswerLost>();
  // HearNow is not asked while work is still going on. It is false when the task has already heard
  // its answer during the call; the card then says handed over, and nothing is told twice.
  if (comes_later || !ledger_.HearNow(conversation, answer.status, answer.text)) {
    if (is_interactive) params.Set("interim", true);
    return End(command, core::status::kHandedOver);
  }
  if (!said) return End(command, core::status::kInbox, said.error().text(), "unreachable");
  if (answer.status == core::task_status::kFailed) {
    Reply failed = End(command, core::status::kError, "agent failed");
    failed.say = WithReason(Spoken(road_.parts(), command.request(), failed), answer.text);
    return failed;
  }

  params.Set("reply", answer.text);
  Reply reply = End(command, core::status::kDone);
  if (answer.status == core::task_status::kWaiting && is_interactive) {
    reply.question = Asking(command.ctx, params.Text("agent"), conversation, answer.text);
  }
  return reply;
}

Reply Agents::TellStatus(Command command) const {
  const std::string topic = command.Said("topic");
  const std::vector<core::Task> tasks = FindTasks(parts_.tasks, command.request().speaker, topic);
  core::Params& params = command.action.params;
  if (tasks.empty()) {
    params.Set("task_status", "none");
    return End(command, core::status::kDone);
  }
  const core::Task& task = tasks.front();
  const core::Action status = StatusOf(task, road_.parts().now());
  for (const auto& [name, value] : status.params.values()) params.Set(name, value);
  if (topic.empty() && tasks.size() > 1) params.Set("open_count", tasks.size());
  Reply reply = End(command, core::status::kDone);
  // Whoever hears what an agent waits for answers it.
  const bool can_answer = command.interactive() && !command.request().room_public;
  if (task.status == core::task_status::kWaiting && can_answer) {
    reply.say = AsksBack(task.agent, command.request());
    reply.question = Asking(command.ctx, task.agent, task.conversation, task.last_message);
  }
  return reply;
}

core::Question Agents::Asking(const Context& ctx, std::string_view agent, std::string_view conversation,
                              std::string_view text) {
  // The action still lacks its text: the next words fill the slot, and Continue sends them to this
  // conversation. The context has to hold a Request, which is dereferenced below.
  core::Action action{.capability = "agent.reply",
                      .params = {{"agent", agent}, {"conversation", conversation}},
                      .certainty = core::certainty::kSure};
  return {.slot = "text",
          .text = std::string(text),
          .unasked = core::status::kDone,
          .request = *ctx.Get<core::Request>(),
          .said = AllSaid(ctx),
          .intent = {.capability = "agent.reply"},
          .action = std::move(action)};
}

}  // namespace kesp::pipeline
