// What an outside agent is asked for and kesp does itself, since others hear of it or something is lost.
#pragma once

#include <optional>
#include <string>

#include "base/context.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The agent that work is for: "zededa" unless another one was named.
std::string AgentOf(const core::Intent& work);

// The message in "Sag Zededa, er soll Anna schreiben, dass ich komme", or any other such act. It takes the place of the
// work, and is done after a yes at the earliest. Nothing when there is none. `ctx` holds the request; what the rules do
// not know, a model is asked about.
std::optional<core::Intent> OutwardAct(const Road& road, const Context& ctx, const core::Intent& work);

}  // namespace kesp::pipeline
