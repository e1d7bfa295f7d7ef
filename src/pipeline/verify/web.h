// News and searches.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Drops one that was not asked for, and tells the news from the user's own messages.
bool WebChecks(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
