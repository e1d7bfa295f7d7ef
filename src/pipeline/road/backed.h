// Whether what a model makes of a question is what was asked.
#pragma once

#include "core/card.h"
#include "core/intent.h"
#include "core/request.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// No for a sum without numbers, the time when nobody asked for it, and devices that the home does not have: such a
// question is another one.
bool IsBacked(const Parts& parts, const core::Request& request, const core::Intent& intent);

// Drops from an understanding what is no command in a question, and notes it in the trace. `is_question` tells whether
// the utterance is a clear one, and `can_answer` whether a model may know better.
void DropUnbacked(const Parts& parts, const core::Request& request, bool is_question, bool can_answer,
                  core::Understanding& understanding, core::Trace& trace);

}  // namespace kesp::pipeline
