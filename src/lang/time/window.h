// What a question about a time looks at: "Was hab ich heute Abend vor?"
#pragma once

#include <optional>

#include "core/window.h"
#include "lang/time/resolver.h"

namespace kesp::lang::time {

// All that the phrase covers, with a start and an end: a day, a week, an evening; of a clock time alone the hour that
// follows. What has begun counts from today on. Nothing when the phrase names no such time.
std::optional<core::Window> WindowOf(const Resolver& resolver, const Phrase& phrase);

}  // namespace kesp::lang::time
