// Slots that the speaker corrected.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Person, time and title that were only said before a correction become what was said behind it: "um 8, nein, um 9". An
// intent for which nothing certain was said there is doubted.
bool Corrected(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
