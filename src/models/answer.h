// Answers to questions that no command covers.
#pragma once

#include "core/ports/services.h"
#include "models/house.h"
#include "models/role.h"

namespace kesp::models {

// What a model knows: an "answer"; "live" when that takes current data, "agent" when it takes work or the model has
// nothing to say.
Result<core::Answer> Answer(const Context& ctx, const Role& role, const House& house, const core::Inquiry& inquiry);

// What a model that searches the web finds: always an "answer", or an error.
Result<core::Answer> AnswerLive(const Context& ctx, const Role& role, const House& house, const core::Inquiry& inquiry);

}  // namespace kesp::models
