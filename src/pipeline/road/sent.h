// What has left the house cannot be taken back, and people are told so.
#pragma once

#include <optional>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// For "Vergiss es" and "Nimm das zurück" right behind a message or a mail that was sent, or was not to be sent after
// all. Nothing behind anything else.
std::optional<Reply> TooLate(const Parts& parts, const Command& undo);

}  // namespace kesp::pipeline
