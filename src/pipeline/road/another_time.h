// A time that is put right once everything is done.
#pragma once

#include <optional>

#include "base/context.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What "Nein, um neun" means right behind a reminder for eight: the same reminder at nine. An appointment is moved.
// Nothing for any other utterance.
std::optional<core::Understanding> AnotherTime(const Road& road, const Context& ctx);

}  // namespace kesp::pipeline
