// Plans for questions that no rule recognised.
#pragma once

#include "core/ports/services.h"
#include "models/house.h"
#include "models/role.h"

namespace kesp::models {

// How the question is to be answered: at once ("answer"), from the web ("live"), by "steps" over the inquiry's routes,
// or not at all ("cannot"). A step whose words were not said is left out, and a check tells so.
//
// With results in the inquiry, one answer made of them.
Result<core::Answer> MakePlan(const Context& ctx, const Role& role, const House& house, const core::Inquiry& inquiry);

}  // namespace kesp::models
