// Times, as they were said. What they leave in a title, TitleTime takes out.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Gives a reminder the utterance's time when it has none, and is the only intent. The morning of a greeting is none.
void UtteranceTime(Scene& scene, Intent& intent);

// Takes the whole time phrase where the model took a part of it, or one that means no time. A unit stays with its
// number: "um zwei Stunden" is no time of the day.
void TimeRepair(Scene& scene, Intent& intent);

// An event that only has a deadline is a to-do: "Steuer bis Freitag". A range has none: "von Montag bis Freitag in
// Wien".
void Deadline(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
