// Messages that an agent sends in the user's name.
#include <utility>

#include "base/text.h"
#include "pipeline/agents/agents.h"
#include "pipeline/agents/tasks.h"
#include "pipeline/road/message.h"

namespace kesp::pipeline {
namespace {

// "V" reads a message out while it leaves. What an agent has been told cannot be stopped any more, so it asks first.
core::MessageLevel LeastLevel(const core::Channels& channels) {
  core::MessageLevel least = channels.MinLevel();
  return least == "V" ? "J" : least;
}

core::TaskStatus StatusOf(const Receipt& receipt) {
  return receipt.is_sent ? core::task_status::kDone : core::task_status::kFailed;
}

// A bare "SENT" or "FAILED" leaves the receipt's text empty, so a fixed word takes its place.
void Note(const Receipt& receipt, core::Action& message) {
  if (receipt.is_sent) {
    message.status = core::status::kDone;
    message.reason.clear();
    message.target_id = receipt.text.empty() ? "sent" : receipt.text;
  } else {
    message.status = core::status::kError;
    message.reason = receipt.text.empty() ? "agent reported failure" : receipt.text;
  }
}

}  // namespace

bool Agents::ReadsBack(const Command&) const {
  return parts_.channels != nullptr && LeastLevel(*parts_.channels) != "S";
}

// Callers must have checked that there are channels. A route with something missing is still
// returned: Prepare asks about it, Send refuses it.
std::optional<core::Route> Agents::RouteTo(std::string_view person, std::string_view channel) const {
  std::optional<core::Route> route = parts_.channels->Find(person, channel);
  if (route && (route->channel.empty() || Find(route->agent) == nullptr)) route.reset();
  return route;
}

// Nothing when there are no channels, when the person is not known for sure, or when no route
// leads to them.
std::optional<Reply> Agents::Prepare(Command message) const {
  if (parts_.channels == nullptr) return std::nullopt;
  road_.Fill(message);
  if (!message.person || message.person->id.empty() || message.person->certainty != core::certainty::kSure) {
    return std::nullopt;
  }
  const std::optional<core::Route> route = RouteTo(message.person->id, ChannelOf(message));
  if (!route) return std::nullopt;
  SpeakDirectly(message);
  core::Params& params = message.action.params;
  // Send reads the channel back from here and looks up its route again.
  params.Set("channel", route->channel);
  params.Set("via", route->agent);
  message.person->channels.push_back(route->channel);

  // Only Decide sees the copy; Conclude gets the message itself.
  Command routed = message;  // the intent keeps the channel that was asked for
  routed.intent.spans["channel"] = route->channel;
  core::Decision decision = road_.Decide(routed);
  if (!route->missing.empty()) {
    params.Set("channel_missing", route->missing);
    decision.reason = Format("recipient has no {} channel", route->missing);
    decision.rules.emplace_back("H7");
    if (message.interactive()) AskFirst(decision);
  }
  // With a missing channel the level is "J", whatever the channels demand.
  const core::MessageLevel least = route->missing.empty() ? LeastLevel(*parts_.channels) : "J";
  Restrain(decision, least, "channel_min_", message.interactive());
  return road_.Conclude(message, decision);
}

// Outcomes fall in three: a receipt settles the action now, an answer still to come hands it over,
// and an answer without a receipt hands it over as doubtful. In the last two the task stays in the
// ledger, and FollowUp asks about it when it is due.
Reply Agents::Send(Command message) const {
  core::Action& action = message.action;
  const std::string channel = action.params.Text("channel");
  const std::string text = action.params.Text("text");
  const auto route =
      parts_.channels != nullptr ? RouteTo(action.params.Text("person"), channel) : std::optional<core::Route>();
  // A route that has gone since Prepare ends here, before there is a task or an order.
  if (!route || !route->missing.empty()) {
    return End(message, core::status::kError, Format("channel {} not available", channel));
  }

  core::Task task = NewTask(message, "message", route->agent, Format("{}: {}", route->name, TaskName(text)));
  task.person = action.params.Text("person");
  task.channel = route->channel;
  // Before the agent is called, so that an answer coming in by LateAnswer finds its task.
  ledger_.Begin(task);
  core::AgentOptions options = OptionsFor(message.request(), parts_.patience);
  options.autonomous = true;
  options.voice = false;
  const std::string order = parts_.channels->Instruction(*route, text, task.id);
  const Result<core::AgentReply> said = Find(route->agent)->Send(message.ctx, task.conversation, order, options);
  // A lost answer does not mean a lost message: the agent may have sent it. Calling that a failure
  // could lead the user to send it twice.
  const bool comes_later = said ? said->pending : said.error().Is<core::AnswerLost>();
  if (comes_later) return End(message, core::status::kHandedOver);
  // Any other error counts as a receipt of failure, so below `receipt` is empty only when `said`
  // holds a reply.
  const std::optional<Receipt> receipt = said ? ReceiptIn(said->text) : Receipt{.text = Broken(said.error())};
  if (!receipt) {
    ledger_.Doubt(task.conversation, said->text);
    return End(message, core::status::kHandedOver, "delivery not confirmed yet");
  }
  // No means that the outcome has come by the late way as well and was settled there. Reporting it
  // here would tell it twice.
  if (!ledger_.HearNow(task.conversation, StatusOf(*receipt), said ? said->text : receipt->text)) {
    return End(message, core::status::kHandedOver);
  }
  Note(*receipt, action);
  return {.action = std::move(action)};
}

// LateAnswer calls this while it holds the conversation's turn. `task` was read before Hear
// changed it, which does no harm: MessageOf takes only the person, channel, agent and id, and Hear
// leaves those alone.
void Agents::HearReceipt(const core::Task& task, std::string_view answer) const {
  const std::optional<Receipt> receipt = ReceiptIn(answer);
  // Due at once, so the next FollowUp asks for a proper receipt, or gives up if it has asked
  // before.
  if (!receipt) return ledger_.Doubt(task.conversation, answer);
  if (!ledger_.Hear(task.conversation, StatusOf(*receipt), answer)) return;
  core::Action message = MessageOf(task);
  Note(*receipt, message);
  Settle(task, std::move(message));
}

// The request comes from the task, as the call that began it may be long over.
void Agents::Settle(const core::Task& task, core::Action message, std::string say) const {
  Tell(RequestOf(task), {.action = std::move(message), .say = std::move(say)}, static_cast<int>(task.action));
}

}  // namespace kesp::pipeline
