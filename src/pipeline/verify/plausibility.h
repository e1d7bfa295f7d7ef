// Captures that may not be meant as they were understood.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Doubts a capture from a recording that lost its beginning.
void Truncated(Scene& scene, Intent& intent);

// Doubts a to-do that says nothing: "das erledigen".
void Vague(Scene& scene, Intent& intent);

// Doubts what was said with "vielleicht", or as a question. What is dictated may have both, and a polite question is a
// request: "Kannst du mich morgen an den Müll erinnern?"
void Hedged(Scene& scene, Intent& intent);

// Drops notes and ideas that are questions.
void AnswerRequest(Scene& scene);

}  // namespace kesp::pipeline::verify
