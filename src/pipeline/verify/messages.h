// Messages: whom they go to, and where their own text begins and ends.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Makes a message of an utterance that plainly is one, when the model saw something else in it or nothing. It takes the
// place of one intent at most: "Sag Anna morgen ab und mach das Licht aus" stays as it is, and so does "Let Anna in".
// Where no mark or "dass" leads to the text, it is doubted: "Tell Max a story".
void MessageFromVerb(Scene& scene);

// Takes recipient, channel and text from the words behind the message's own verb, where the model left them out or took
// too much: the text ends before the next command. Of several messages each has the verb that names its recipient. One
// without recipient or text is doubted.
void MessageChecks(Scene& scene, Intent& intent);

// Drops what was only dictated: a capture or command whose words stand in a message and nowhere else. Questions stay,
// and so does what another command speaks of: "Schreib Anna, dass wir Milch brauchen, und setz sie auf die Liste".
void InsideMessage(Scene& scene);

// Drops what a correction replaced: of "Milch kaufen, nein, Butter kaufen" the milk. What was said before that stays.
void Superseded(Scene& scene);

}  // namespace kesp::pipeline::verify
