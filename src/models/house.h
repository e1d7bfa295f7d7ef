// What models are told beside each question: of the home, and of the conversation so far.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/time.h"
#include "capability/capability.h"
#include "core/request.h"
#include "core/session.h"
#include "models/model.h"
#include "models/prompts.h"

namespace kesp::models {

struct House {
  const capability::Catalog& catalog;
  std::vector<std::string> people = {};  // their names
  std::vector<std::string> lists = {};   // likewise
  std::string place = {};                // may be empty
  Zone zone = {};                        // in which its clocks run
};

// The slots that a model may fill.
std::vector<capability::Slot> OfferedSlots(const capability::Capability& capability);

// Their names, with the choices of those that have some: "kind: "timer" | "alarm", name".
std::string SlotsLine(const capability::Capability& capability);

// When the request was made: the weekday by the name that `days` has for it, `between`, and "2026-12-25 09:05".
std::string Moment(const core::Request& request, const Zone& zone, const Prompts& days, std::string_view between);

// The messages that go on with a conversation. Turns that were never answered are left out.
std::vector<Message> Conversation(std::string system, std::span<const core::Turn> history, std::string question);

}  // namespace kesp::models
