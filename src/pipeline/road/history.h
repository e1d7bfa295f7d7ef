// What the next utterance of a device may refer to: what was asked and answered, the devices switched last, and what
// was heard last.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "core/card.h"
#include "core/intent.h"
#include "core/request.h"
#include "core/session.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// The session of the request's device, without the question and the turns that are too old to be referred to.
core::Session Recall(const Parts& parts, const core::Request& request);

// In a context: the devices that an earlier command of the same request has switched, for "… und stell es auf 30 %".
struct Switched {
  std::shared_ptr<const core::DeviceRef> devices;
};

// The devices that the action has switched at this time; null for none.
std::shared_ptr<const core::DeviceRef> SwitchedBy(const core::Action& action, const Time& at);

// Notes what the card told and switched. Each domain adds what only it knows.
void NoteHeard(const Road& road, const Context& ctx, const core::Card& card, core::Session& session);

// The last words again, for "Wie bitte?". What others wrote to the user is repeated to nobody else.
Reply SayAgain(const Command& command);

// Whether the action answers a question, now or later.
bool IsAnswer(const core::Action& action);

// Adds the card's question and answer to those that a follow-up can refer to; anything else said ends the conversation.
void AddTurn(const core::Request& request, const core::Card& card, const Time& now, core::Session& session);

// Whether the utterance says something only behind another question: "Und morgen?"
bool IsElliptic(std::string_view utterance);

// Whether the utterance can belong to the conversation so far.
bool MayContinue(const Parts& parts, const core::Request& request, const core::Session& session);

// The question for the time that "Und in Tokio?" is behind another one.
std::optional<core::Understanding> TimeFollowUp(std::string_view utterance, std::span<const core::Turn> history);

// Gives every question for the time its city and zone. With a place that is no known city, the whole utterance is out
// of scope.
void PlaceTimes(const core::Request& request, core::Understanding& understanding);

}  // namespace kesp::pipeline
