// Which of the open to-dos is meant. Targets tell them by lines, some with the day by which they are due: "Brot
// kaufen|2026-03-12".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "capability/registry.h"
#include "pipeline/road/domain.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline {

// "Was steht auf meiner To-do-Liste?" asks for the to-dos, and for none of the lists. Whoever says "die Liste" names
// none either.
void NameList(core::Intent& intent, const words::Lexicon& words);

// Those that have all words of the topic that say something.
std::vector<std::string> Mentioning(std::vector<std::string> todos, std::string_view topic);

// Gives a "todo.complete" the title of the only to-do that fits what was said. Asks when there are several.
std::optional<Reply> FindTodo(Command& command, const capability::Registry& targets);

}  // namespace kesp::pipeline
