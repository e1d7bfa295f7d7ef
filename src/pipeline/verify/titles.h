// Titles, without the words that only command, and with all that belongs to them.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Drops a body that only says the title again, and makes a title of a body without one.
void BodyCopy(Scene& scene, Intent& intent);

// Cuts the phrase that names a capture from the start of its title, with whom it is for: "Aufgabe für Max: Rasen
// mähen". Another capability's phrase is no command here: "Ideen für Anna sammeln" stays.
void CommandTitle(Scene& scene, Intent& intent);

// Cuts "Dringend:" from a title or content. Without a mark behind it the word belongs to the sentence.
void PriorityTitle(Scene& scene, Intent& intent);

// Gives an event its title back from the utterance, and the people that belong to it: "Essen mit Anna".
void Companions(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
