// What agents say late, or not at all.
#include <utility>

#include "base/text.h"
#include "pipeline/agents/agents.h"
#include "pipeline/agents/tasks.h"
#include "pipeline/road/finish.h"

namespace kesp::pipeline {

namespace task_status = core::task_status;

namespace {

// A task that has failed, and of which no more is known.
core::Task Lost(const core::Request& request, std::string_view agent) {
  // No id, kind or creation time: just enough for SpokenState to name the work and its agent.
  return {.name = TaskName(request.text), .agent = std::string(agent), .status = task_status::kFailed};
}

}  // namespace

// The text goes to HearReceipt for a message, else through ReadAnswer into the ledger, and what
// Hear accepts as news is told. An answer whose task is unknown is still told, on the strength of
// the request alone.
void Agents::LateAnswer(const core::Request& request, std::string_view agent, std::string_view conversation,
                        std::string_view text) const {
  const auto turn = turns_.Lock({}, std::string(conversation));
  const std::optional<core::Task> task = ledger_.Find(conversation);
  if (task && task->kind == "message") return HearReceipt(*task, text);
  const Answer answer = ReadAnswer(text);
  const std::optional<core::Task> heard = ledger_.Hear(conversation, answer.status, answer.text);
  // A known task for which Hear gives nothing has heard this already, as with a second result
  // after the first. WORKING has renewed the deadline in Hear, and that is all it is for.
  if ((task && !heard) || answer.status == task_status::kRunning) return;

  Reply reply{.say = answer.text};
  if (answer.status == task_status::kFailed) {
    // Here `heard` is empty only when there was no task, so Lost stands in for it.
    reply.say = WithReason(SpokenState(heard.value_or(Lost(request, agent)), request), answer.text);
  } else if (answer.status == task_status::kWaiting) {
    // Only the lead-in is said here; the agent's own words go into the question, with the
    // conversation to which the user's answer belongs.
    reply.say = AsksBack(agent, request);
    reply.question = Asking(Context().With(request), agent, conversation, answer.text);
  }
  Tell(request, reply);
}

void Agents::LateFailure(const core::Request& request, std::string_view agent, std::string_view conversation,
                         const Error& error) const {
  // We have ended the call ourselves, or lost its answer. The agent may still be at it, and is asked when the task is
  // overdue.
  if (error.Is<DeadlinePassed>() || error.Is<Cancelled>() || error.Is<core::AnswerLost>()) return;
  const auto turn = turns_.Lock({}, std::string(conversation));
  const std::optional<core::Task> task = ledger_.Find(conversation);
  if (!task) return Tell(request, {.say = SpokenState(Lost(request, agent), request)});
  // A task that was asked keeps its grace time. When that has passed too, Miss makes it silent and
  // GiveUp tells the user.
  if (!core::IsOpen(*task) || task->asked) return;  // a question that does not arrive says nothing of the work
  const std::optional<core::Task> failed = ledger_.Hear(conversation, task_status::kFailed, error.text());
  if (!failed) return;
  if (failed->kind != "message") {
    // `work` is copied for the speech and moved only afterwards, as Settle still needs it.
    core::Action work = {.capability = "agent.delegate", .status = core::status::kInbox, .reason = error.text()};
    std::string say = Format("{} {}", SpokenState(*failed, request), Spoken(road_.parts(), request, {.action = work}));
    return Settle(*failed, std::move(work), std::move(say));
  }
  core::Action message = MessageOf(*failed);
  message.status = core::status::kError;
  message.reason = Broken(error);
  Settle(*failed, std::move(message));
}

void Agents::FollowUp(const Context& ctx) const {
  for (const core::Task& task : ledger_.Open()) {
    core::Agent* const agent = Find(task.agent);
    // Without an agent Miss can only make the task silent, for which the answer is no; so `agent`
    // is not null below. The turn ends with this call, and LateAnswer takes it again.
    if (!IsToBeAsked(ctx, task, agent != nullptr)) continue;
    const core::Request request = RequestOf(task);
    core::AgentOptions options = OptionsFor(request, {});
    options.autonomous = true;
    options.voice = false;
    const Result<core::AgentReply> said = agent->Send(ctx, task.conversation, StatusQuestion(task), options);
    // The task stays asked, with its grace time running. Empty text must stop here, as ReadAnswer
    // would make a failure of it.
    if (!said || said->pending || text::Trim(said->text).empty()) continue;
    LateAnswer(request, task.agent, task.conversation, said->text);
  }
}

// Yes once for each run of a task. With the default limits, work begun at 12:00 is asked about
// from 12:10, and given up at the first check a minute or more after that.
bool Agents::IsToBeAsked(const Context& ctx, const core::Task& task, bool can_ask) const {
  const auto turn = turns_.Lock(ctx, task.conversation);
  if (!turn) return false;
  const std::optional<core::Task> overdue = ledger_.Miss(task.conversation, can_ask);
  if (!overdue) return false;
  if (overdue->status != task_status::kSilent) return true;
  GiveUp(*overdue);
  return false;
}

// A message is settled as an error in its own place; of other work only the state is told.
void Agents::GiveUp(const core::Task& task) const {
  if (task.kind != "message") return Tell(RequestOf(task), {.say = SpokenState(task, RequestOf(task))});
  core::Action message = MessageOf(task);
  message.status = core::status::kError;
  message.reason = "no confirmation from agent";
  Settle(task, std::move(message), SpokenState(task, RequestOf(task)));
}

std::string Agents::SpokenState(const core::Task& task, const core::Request& request) const {
  return Spoken(road_.parts(), request, {.action = StatusOf(task, road_.parts().now())});
}

// `place` is the command's place within its request, which Settle takes from the task.
void Agents::Tell(const core::Request& request, const Reply& reply, int place) const {
  const Context ctx = Context().With(request).With(core::Session());
  road_.Settle(road_.Begin(ctx, {}, place), reply);
}

}  // namespace kesp::pipeline
