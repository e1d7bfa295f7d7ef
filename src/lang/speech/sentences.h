// What is said about actions, a source file for each domain. For speech.cpp alone.
//
// A sayer gives nothing for an action that is none of its own, and an empty text for one about which nothing is said.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "clock/item.h"
#include "core/action.h"
#include "core/event.h"
#include "lang/speech/grammar.h"

namespace kesp::lang::speech {

using Sentence = std::optional<std::string>;

// Answers to an action, whatever its status.
Sentence SayWeb(const Grammar& grammar, const core::Action& action);
Sentence SayCoder(const Grammar& grammar, const core::Action& action);
Sentence SayMessages(const Grammar& grammar, const core::Action& action);
Sentence SayMail(const Grammar& grammar, const core::Action& action);
Sentence SayCall(const Grammar& grammar, const core::Action& action);
Sentence SayClock(const Grammar& grammar, const core::Action& action);
Sentence SayDevice(const Grammar& grammar, const core::Action& action);
Sentence SayEvent(const Grammar& grammar, const core::Action& action);

// The answer to an action that the domains above leave: by its capability when it is done, else by its status.
std::string SayOutcome(const Grammar& grammar, const core::Action& action);

// Answers to questions, for SayOutcome once they are done.
std::string TellTime(const Grammar& grammar, const core::Action& action);      // "query.time", holidays too
std::string TellTodos(const Grammar& grammar, const core::Action& action);     // "query.todos"
std::string TellCalendar(const Grammar& grammar, const core::Action& action);  // "query.calendar", "query.list"
std::string TellTasks(const Grammar& grammar, const core::Action& action);     // "agent.status"

// Received messages, read out ("query.messages"). `sender` is whose the user asked for; empty for everybody's.
std::string TellMessages(const Grammar& grammar, const core::Action& action, const std::string& sender);

// Which doors, windows and gates are open ("query.device_state").
std::string TellOpenings(const Grammar& grammar, const core::Action& action);

// What the mailbox holds: "query.mail", "mail.search" and "mail.ask".
std::string TellMail(const Grammar& grammar, const core::Action& action);

// The question before an action is carried out.
Sentence ConfirmCall(const Grammar& grammar, const core::Action& action);
Sentence ConfirmClock(const Grammar& grammar, const core::Action& action);
Sentence ConfirmDevice(const Grammar& grammar, const core::Action& action);
Sentence ConfirmEvent(const Grammar& grammar, const core::Action& action);
Sentence ConfirmMessage(const Grammar& grammar, const core::Action& action);
Sentence ConfirmMail(const Grammar& grammar, const core::Action& action);
Sentence ConfirmSending(const Grammar& grammar, const core::Action& action);  // of a message that no chat takes

// The operations of core::Phrases and its facets that belong to one domain.
std::string Question(const Grammar& grammar, std::string_view capability, std::span<const std::string> missing,
                     std::span<const std::string> candidates);
std::string CallQuestion(const Grammar& grammar, const core::Action& action, std::span<const std::string> options);
std::string PhoneLabel(const Grammar& grammar, std::string_view kind);
std::string ClockLabel(const Grammar& grammar, const clock::Item& item);
std::string RingText(const Grammar& grammar, const clock::Item& item);
std::string EventLabel(const Grammar& grammar, const core::Event& event);

}  // namespace kesp::lang::speech
