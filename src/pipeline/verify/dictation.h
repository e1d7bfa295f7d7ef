// Keeps what was dictated.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Gives a capture that holds nothing but command words its text back from the utterance, and makes the one that the
// utterance opens with where the model saw none. Sentences that no intent covers become the body of the only capture,
// or go to the inbox.
void GuardDictation(Scene& scene);

}  // namespace kesp::pipeline::verify
