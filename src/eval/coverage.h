// What the cases exercise, and what they leave out.
#pragma once

#include <span>
#include <string>

#include "base/error.h"
#include "base/tasks.h"
#include "eval/sets.h"
#include "wire/options.h"

namespace kesp::eval {

// Plays the cases in `tasks`, with the rules alone whatever the options say. Tells how many there are of each
// capability and language, and which templates and guards of the rules none of them meets.
Result<std::string> Coverage(Tasks& tasks, std::span<const Set> sets, const std::string& home_path,
                             const wire::Options& options);

}  // namespace kesp::eval
