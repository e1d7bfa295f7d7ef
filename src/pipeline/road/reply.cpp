// How a command ends.
#include <utility>

#include "capability/target.h"
#include "core/list.h"
#include "pipeline/road/dialogue.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/times.h"

namespace kesp::pipeline {

// The reply starts from the command's action. An empty reason or failure leaves what the action
// already holds instead of clearing it.
Reply End(const Command& command, core::Status status, std::string_view reason, std::string_view failure) {
  Reply reply{.action = command.action};
  reply.action.status = std::move(status);
  if (!reason.empty()) reply.action.reason = reason;
  if (!failure.empty()) reply.action.params.Set("failure", failure);
  return reply;
}

Reply Fail(const Command& command, const Error& error) {
  return End(command, core::status::kError, error.text(), capability::FailureKind(error));
}

Reply Ask(const Command& command, core::Question question) {
  // Nobody can answer a one-way request, so the command ends with the status that the question
  // names for this case.
  if (!command.interactive()) return End(command, question.unasked);
  if (question.text.empty() && question.slot.empty()) {
    question.text = command.language.speech->Confirm(command.action);
  } else if (question.text.empty()) {
    std::vector<std::string> labels;
    for (const core::Choice& choice : question.choices) labels.push_back(choice.label);
    // A time that has a day but no hour is asked for as "hour", so that the day is not asked
    // again.
    const std::string missing[] = {question.slot == "time" && LacksHour(command.action) ? "hour" : question.slot};
    question.text = command.language.speech->Question(command.intent.capability, missing, labels);
  }
  question.request = command.request();
  question.said = AllSaid(command.ctx);
  question.intent = command.intent;
  question.action = command.action;
  Reply reply = End(command, core::status::kClarify);
  reply.question = std::move(question);
  return reply;
}

Reply ReadOut(const Command& command, size_t items) {
  Reply reply = End(command, core::status::kDone);
  // If ListChunk gives 3 at offset 0 of 7 items, read is 3 and a question stays open. From offset
  // 6, one more item reaches the end and the reply is plainly done.
  const auto offset = static_cast<size_t>(command.action.params.Int("offset"));
  const size_t read = offset + core::ListChunk(offset, items);
  if (read >= items) return reply;
  if (!command.interactive()) {
    reply.action.params.Set("closed", true);
    return reply;
  }
  core::Question& question = reply.question.emplace();
  question.request = command.request();
  question.said = AllSaid(command.ctx);
  question.intent.capability = "system.next";
  question.action = reply.action;
  // The next part starts behind what was just read, while the reply's own action keeps the old
  // offset.
  question.action.params.Set("offset", read);
  return reply;
}

}  // namespace kesp::pipeline
