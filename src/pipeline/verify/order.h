// What is checked, one thing after the other.
#pragma once

#include <span>
#include <variant>

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// A check takes nothing but the scene. It looks at all intents together, or at each of them by itself, and then leaves
// the list of the others alone. Where it answers, a no drops the intent.
using Check = std::variant<void (*)(Scene&), void (*)(Scene&, Intent&), bool (*)(Scene&, Intent&)>;

extern const std::span<const Check> kContentOrder;
extern const std::span<const Check> kCaptureOrder;

}  // namespace kesp::pipeline::verify
