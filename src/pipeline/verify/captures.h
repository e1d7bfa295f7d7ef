// The captures of one utterance, as a whole.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Files a recording that begins in the middle of a sentence, when nobody can be asked.
void LostBeginning(Scene& scene);

// Files an utterance that goes on from something that was never heard: "Und Milch".
void GoesOn(Scene& scene);

// Drops a second capture of the same words. Those for different people, times or lists are two.
void CapturedTwice(Scene& scene);

// Cuts "Ich muss noch" from titles.
void NeedPhrase(Scene& scene);

}  // namespace kesp::pipeline::verify
