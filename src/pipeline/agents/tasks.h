// The tasks of outside agents as people speak of them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/action.h"
#include "core/ports/task_register.h"
#include "core/task.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The first words that say something: "die Rechnung an die Firma schicken".
std::string TaskName(std::string_view work);

// The new task of a command, whose action names it from now on.
core::Task NewTask(Command& command, std::string kind, std::string agent, std::string name);

// The speaker's tasks that a question is about, the one that fits best first: those with words of the topic; without
// one all that are open, or else the last. Somebody unknown finds only what nobody in particular has asked for.
std::vector<core::Task> FindTasks(const core::TaskRegister& tasks, std::string_view speaker, std::string_view topic);

// The request that led to a task, or what is known of it.
core::Request RequestOf(const core::Task& task);

// The message that a task is to send, without its text.
core::Action MessageOf(const core::Task& task);

// The answer to a question for a task, which the speech words.
core::Action StatusOf(const core::Task& task, const Time& now);

}  // namespace kesp::pipeline
