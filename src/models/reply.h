// What a model says to people, judged before it is spoken.
#pragma once

#include <string_view>

#include "core/ports/services.h"

namespace kesp::models {

// Of the kind "answer" with the reply as its text, fit to be spoken; or without one "live" or "agent" when the model
// gives the question on, and "cannot" for a filler that answers nothing.
core::Answer Judged(std::string_view reply, std::string_view question);

}  // namespace kesp::models
