/*
 * Answers commands whose service is not connected. A constant table gives each group of
 * capabilities a status, a reason and one parameter, and the lookup turns the row that lists the
 * command's capability into a finished reply. A capability that no row lists gets no reply, so the
 * caller must go on with it.
 */
#include "pipeline/road/unserved.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>

#include "base/contains.h"

namespace kesp::pipeline {
namespace {

using core::status::kDone;
using core::status::kInbox;
using core::status::kRejected;

// The rows are written without field names, so the order of the fields counts. The rule stands
// last because its default lets most rows leave it out.
struct Row {
  std::initializer_list<std::string_view> capabilities;
  const char* status;
  std::string_view reason;
  const char* param;
  const char* value;
  const char* rule = "";
};

// The speech knows them by reason, parameter or both.
constexpr Row kRows[] = {
    {{"agent.delegate"}, kInbox, "no agent connected", "failure", "not_configured"},
    {{"agent.status"}, kDone, "", "task_status", "none"},
    {{"call.start"}, kRejected, "calls not configured", "failure", "not_configured"},
    {{"clock.alarm", "clock.cancel", "clock.change", "clock.pause", "clock.query", "clock.resume", "clock.snooze",
      "clock.stop", "clock.timer"},
     kRejected,
     "timers not configured",
     "failure",
     "not_configured"},
    {{"coder.notify", "coder.request", "coder.status"},
     kRejected,
     "V63: no coding agent connected",
     "failure",
     "not_configured",
     "V63"},
    {{"device.off", "device.on", "light.set", "query.device_state", "scene.activate"},
     kRejected,
     "no home automation configured",
     "error",
     "no_home"},
    {{"mail.ask", "mail.compose", "mail.forward", "mail.reply", "mail.search", "query.mail"},
     kRejected,
     "mail is not configured",
     "failure",
     "not_configured"},
    {{"message.default", "message.link", "message.mark_read", "message.react", "message.summarize", "message.unlink",
      "query.messages"},
     kRejected,
     "messaging is not configured",
     "failure",
     "not_configured"},
    {{"query.news", "query.web"}, kRejected, "web answers are not configured", "failure", "not_configured"},
};

}  // namespace

// "coder.status" is rejected with failure = not_configured and the rule V63. "agent.delegate" gets
// the same parameter but goes to the inbox, and "agent.status" counts as done, with no reason.
std::optional<Reply> Unserved(const Command& command) {
  const auto* const row = std::ranges::find_if(
      kRows, [&](const Row& each) { return Contains(each.capabilities, command.intent.capability); });
  if (row == std::end(kRows)) return std::nullopt;
  Reply reply = End(command, row->status, row->reason);
  reply.action.params.Set(row->param, row->value);
  // An empty rule is only its end mark, so its first character tells whether there is one.
  if (*row->rule != '\0') reply.action.rules.emplace_back(row->rule);
  return reply;
}

}  // namespace kesp::pipeline
