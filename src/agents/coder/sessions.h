// What is told of the agent's sessions, and in which order.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "agents/coder/provider.h"

namespace kesp::agents::coder {

// What somebody may wait for.
using Event = std::string;
namespace event {
inline constexpr char kDone[] = "done";
inline constexpr char kNeeds[] = "needs";  // the session waits for the user
}  // namespace event

// The event that a session in this state has come to; empty while it works, and once it has ended.
Event EventOf(std::string_view state);

// One sentence that can be read aloud: without code, addresses, paths and secrets. Empty where none is left.
std::string Sanitize(std::string_view summary);

// The sessions that have not ended, the most urgent first, and of those the oldest.
std::vector<Session> Sorted(std::vector<Session> sessions);

// The first of them in each project.
std::vector<Session> ByProject(std::vector<Session> sessions);

}  // namespace kesp::agents::coder
