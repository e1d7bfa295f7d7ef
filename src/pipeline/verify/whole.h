// What the utterance as a whole says about its intents: that there are none, that they are taken back, or put right.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Nothing was said.
void Empty(Scene& scene);

// Drops what models add to a command: a question for the time that nobody asked, an answer to the command's own words.
void Noise(Scene& scene);

// "Erinner mich nicht an den Müll" and "…, ach, vergiss es" take a command back. A negation reaches as far as its
// clause, the closing words as far as the utterance.
void Cancelled(Scene& scene);

// To-dos are completed, never deleted.
void DeletesTodos(Scene& scene);

// Whether these words correct what stands before them. "Nein" and "actually" are said in other sentences too.
bool Corrects(Scene& scene, const Span& place);

// Notes where the speaker corrects himself: "um 8, nein, um 9". Words such as "nein" also stand in what is dictated, so
// a correction needs a mark beside it, or something behind it that can be right.
void FindCorrections(Scene& scene);

}  // namespace kesp::pipeline::verify
