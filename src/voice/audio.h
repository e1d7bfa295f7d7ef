// Sound that is still arriving. Service, resampler, WAV header and device stand behind one another, piece by piece.
#pragma once

#include <functional>
#include <string>

#include "base/context.h"
#include "base/error.h"

namespace kesp::voice {

// The next piece of a sound; an empty one is its end. Letting go of it ends the call that brings it. One thread at a
// time. The context holds for this piece alone.
using Pieces = std::move_only_function<Result<std::string>(const Context&)>;

struct Audio {
  std::string type;   // such as "audio/wav"
  std::string voice;  // all that makes two syntheses of a text sound alike: the key of the phrase cache
  Pieces next = {};
};

}  // namespace kesp::voice
