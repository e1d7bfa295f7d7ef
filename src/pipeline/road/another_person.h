// A question that is asked once more, about somebody else.
#pragma once

#include <optional>

#include "base/context.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What "Und von Anna?" means right behind "Hat Mira geschrieben?", and "Und die von Anna" behind a list of mails.
// Nothing for any other utterance.
std::optional<core::Understanding> AnotherPerson(const Road& road, const Context& ctx);

}  // namespace kesp::pipeline
