// What becomes of an answer out of the mailbox.
#pragma once

#include <optional>

#include "core/action.h"
#include "core/session.h"
#include "mail/ask.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Tells the answer and offers what may follow: the whole mail, or a search for which the command's intent is ready.
Reply Tell(const Road& road, const Command& command, const mail::Question& question, const mail::Answer& answer);

// The answer with its source, as it goes to the user's phone; nothing for an action that has none.
std::optional<core::ShareItem> ToShare(const Parts& parts, const core::Request& request, const core::Action& action);

}  // namespace kesp::pipeline
