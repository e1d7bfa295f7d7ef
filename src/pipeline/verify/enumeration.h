// One to-do or several.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Makes a to-do of each item behind a colon: "Aufgaben für morgen: Milch kaufen, Auto waschen". The colon of "8:30", of
// another capture or behind one single task parts nothing. Asks only when something was understood.
void Enumeration(Scene& scene);

// Makes two to-dos of one that joins two commands: "Ruf Anna an und kauf Milch".
void Coordination(Scene& scene);

// "Meine Anna" is Anna, where only she is known.
void Possessive(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
