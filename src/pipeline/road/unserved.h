// What kesp cannot do without the service that it takes.
#pragma once

#include <optional>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The answer to a command whose domain is absent; nothing when it needs none.
std::optional<Reply> Unserved(const Command& command);

}  // namespace kesp::pipeline
