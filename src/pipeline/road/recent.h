// What was done lately for the speaker of a request, or on its device when nobody is known.
#pragma once

#include <string>
#include <vector>

#include "core/request.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// The ids of the people who were spoken of, the last one first. They may stand there more than once.
std::vector<std::string> RecentPeople(const Parts& parts, const core::Request& request);

// At most five actions, the last one first: "todo.create Milch kaufen".
std::vector<std::string> RecentActions(const Parts& parts, const core::Request& request);

}  // namespace kesp::pipeline
