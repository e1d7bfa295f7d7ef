// A time that is put right once everything is done.
#pragma once

#include <optional>

#include "base/context.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What "Nein, um neun" means right behind a reminder for eight: the same reminder at nine, instead of the first one. An
// appointment is moved, and so is an alarm; a timer takes another length. A time alone makes a reminder of the to-do
// that "Erinnere mich an die Wäsche" became. Nothing for any other utterance.
std::optional<core::Understanding> AnotherTime(const Road& road, const Context& ctx);

}  // namespace kesp::pipeline
