// What was done a moment ago, and an utterance that is about it.
#pragma once

#include <string>
#include <string_view>

#include "base/context.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// The card of the session's last request, with an action for each intent that was understood; null when there is none,
// or somebody else or too long ago has said it. `ctx` holds the request and its session.
store::Cards::CardPtr JustDone(const Parts& parts, const Context& ctx);

// What is meant in place of what was done: "um elf" of "Nein, doch lieber um elf". Empty where nothing is put right.
std::string Instead(std::string_view utterance, const words::Lexicon& lexicon);

}  // namespace kesp::pipeline
