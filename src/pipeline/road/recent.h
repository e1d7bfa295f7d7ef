// What was done lately for the speaker of a request, or on its device when nobody is known.
#pragma once

#include <string>
#include <vector>

#include "core/request.h"
#include "core/session.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// The ids of the people who were spoken of, the last one first, also where nothing came of it: "Hab ich neue
// Nachrichten von Mira?" They may stand there more than once, and by their names when nobody knows them. Among them is
// whose message was heard: without an id when that is nobody in the directory, or nobody alone.
std::vector<std::string> RecentPeople(const Parts& parts, const core::Request& request,
                                      const core::Session& session = {});

// At most five actions, the last one first: "todo.create Milch kaufen".
std::vector<std::string> RecentActions(const Parts& parts, const core::Request& request);

// The cards of requests since then, the last one first.
std::vector<store::Cards::CardPtr> RecentCards(const Parts& parts, const core::Request& request, const Time& since);

}  // namespace kesp::pipeline
