// Several commands in one sentence: "Mach das Licht aus und stell einen Timer auf zehn Minuten".
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "core/intent.h"
#include "fastpath/vocabulary.h"

namespace kesp::wire {

// The intents of one command; none when it is not understood for certain.
using Understand = std::function<std::vector<core::Intent>(std::string_view command)>;

// The commands of the text in their order, as long as each of them is understood by itself and cannot belong to the one
// before it. What an order behind an alarm or a timer means goes to the inbox. Nothing when another one is in doubt,
// and for a single command.
std::vector<core::Intent> Several(std::string_view text, const fastpath::Vocabulary& words,
                                  const Understand& understand);

}  // namespace kesp::wire
