// Whether a word was said that a command cannot do without.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Doubts a message without a message verb, a list entry without a list, work for an agent that nobody named, and what a
// device is to do when no word is one of a device. Takes back a room that was not said. Calls have a check of their
// own.
bool Licensed(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
