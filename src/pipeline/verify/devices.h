// Orders to the home that are not for now.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Keeps an order that was given for later or under a condition: devices are switched at once or never.
bool ForNow(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
