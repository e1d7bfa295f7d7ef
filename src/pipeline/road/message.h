// What all ways of a message have in common, and messages for which no domain has one.
#pragma once

#include <string>
#include <string_view>

#include "core/ports/decider.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The way that was asked for: "mail", "signal"; empty for none.
std::string ChannelOf(const Command& message);

// A message that asks for less care than this level is only prepared, by a rule of this name and the level.
void Restrain(core::Decision& decision, const core::MessageLevel& least, std::string_view rule, bool interactive);

// A message that was to go another way than the usual one is kept as a draft.
void KeepToChannel(Command& message, core::Decision& decision);

}  // namespace kesp::pipeline
