// What the verification of a model's understanding doubts, on its way to the action that comes of it.
#pragma once

#include <string_view>

#include "core/action.h"
#include "core/grades.h"
#include "core/intent.h"

namespace kesp::pipeline::words {

// A doubt is a feature of its intent: this, and the code of the check, as in "unsure:V24".
inline constexpr std::string_view kUnsure = "unsure:";

// How sure the action of a verified intent is that would else be this sure. The first doubt becomes an assumption.
core::Certainty VerifiedCertainty(const core::Intent& intent, core::Action& action, const core::Certainty& certainty);

}  // namespace kesp::pipeline::words
