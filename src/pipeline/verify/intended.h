// Commands that were spoken of, and not given.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Doubts what reaches other people, the calendar or the house when its clause forbids it, only asks about it, or notes
// it down for later: "Sag Anna nicht, dass …", "Did you tell Anna …?", "Erinnere mich daran, das Licht auszumachen".
// False when the intent is gone.
bool Intended(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
