// What a model understood, held against the words that were said.
#pragma once

#include <vector>

#include "base/context.h"
#include "core/action.h"
#include "core/card.h"
#include "core/intent.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// Mends the understanding, and notes in the trace what it found. The actions join the card: what is filed or dropped
// instead of being carried out. `ctx` holds the request and its session.
std::vector<core::Action> Verify(const Parts& parts, const Context& ctx, core::Understanding& understanding,
                                 core::Trace& trace);

}  // namespace kesp::pipeline
