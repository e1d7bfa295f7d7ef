// Requests for the coding agent.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Drops one that neither speaks of coding nor names an agent. A question about the work gives none.
bool CoderChecks(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
