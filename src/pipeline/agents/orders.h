// What outside agents are told beside their work, and the answers of one line that they are asked for.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/ports/agent.h"
#include "core/request.h"
#include "core/task.h"

namespace kesp::pipeline {

// What an agent may not do on its own, as the user words it. Where a text is empty, kesp's own holds, in the language
// of the request.
struct AgentRules {
  std::string one_way;      // nobody can be asked, or nobody wants to be
  std::string interactive;  // the agent may ask back
};

// Of a call that belongs to a request, and waits so long for an answer.
core::AgentOptions OptionsFor(const core::Request& request, Duration wait);

// Whether the agent is to work without asking back: "Zededa, erledige das selbstständig".
bool WantsNoQuestions(std::string_view utterance);

std::string RuleFor(const core::Request& request, const AgentRules& rules);

// The work with the rule behind it. The coding agent follows its own.
std::string WithRule(std::string_view agent, std::string_view work, const core::Request& request,
                     const AgentRules& rules);

// Asks an agent how far it is with an overdue task.
std::string StatusQuestion(const core::Task& task);

// "Zededa fragt:"
std::string AsksBack(std::string_view agent, const core::Request& request);

// An answer: what it makes of its task, and what it says behind the word for that, as in "FAILED: no access", fit to be
// read aloud.
struct Answer {
  core::TaskStatus status;
  std::string text;
};

// `asks` is what the agent says of it itself.
Answer ReadAnswer(std::string_view answer, bool asks = false);

// "Das hat nicht geklappt. Kein Zugriff"
std::string WithReason(std::string_view failure, std::string_view reason);

// Why a message was not sent when its agent could not say so. The speech keeps that to itself.
std::string Broken(const Error& error);

// What an agent says of a message: "SENT 42", "FAILED no such number".
struct Receipt {
  bool is_sent = false;
  std::string text;  // the message's id, or why it was not sent
};

// The last one in an answer; nothing when it has none.
std::optional<Receipt> ReceiptIn(std::string_view answer);

}  // namespace kesp::pipeline
