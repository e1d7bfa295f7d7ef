// What a message is about.
#pragma once

#include <string_view>

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Marks a message by what stands in its text, such as "price" or "confidential": the more delicate it is, the sooner it
// is read back. `verb` is the one with which it was asked for, or empty.
void Features(Scene& scene, Intent& message, std::string_view verb);

}  // namespace kesp::pipeline::verify
