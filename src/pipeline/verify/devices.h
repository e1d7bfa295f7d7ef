// Orders to the home that cannot be carried out as they were said.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Keeps an order that was given for later, or under a condition such as "außer in der Küche": devices are switched at
// once, and all that were named.
bool DeviceChecks(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
