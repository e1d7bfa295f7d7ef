// A command that is given once more, for something else.
#pragma once

#include <optional>

#include "base/context.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What "Und Butter" and "Im Bad auch" mean right behind a command: the same for these, too. "Nein, Butter" and "Nein,
// im Bad" take the first one back. Nothing for any other utterance, and for one that the rules understand by itself.
std::optional<core::Understanding> AnotherThing(const Road& road, const Context& ctx);

}  // namespace kesp::pipeline
