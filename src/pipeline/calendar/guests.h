// Who is invited to a new event: "Lade Anna und Ben ein".
#pragma once

#include <optional>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Finds those whom the command names, and notes them in its action: their ids as "invite", their names as "invited".
// Gives how the command ends when somebody is not known for sure or has no mail address. Those who were found stay
// invited while one is asked about.
std::optional<Reply> Invite(Command& command, const Road& road);

}  // namespace kesp::pipeline
