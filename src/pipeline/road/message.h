// Messages for which no domain has a way.
#pragma once

#include <string>

#include "core/ports/decider.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The way that was asked for: "mail", "signal"; empty for none.
std::string ChannelOf(const Command& message);

// A message that was to go another way than the usual one is kept as a draft.
void KeepToChannel(Command& message, core::Decision& decision);

}  // namespace kesp::pipeline
