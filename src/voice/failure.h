// How several services of speech fail together.
#pragma once

#include <string_view>
#include <vector>

#include "base/error.h"

namespace kesp::voice {

// One error for all that were asked. `service` is "stt" or "tts".
Error AllFailed(std::string_view service, std::vector<Error> errors);

}  // namespace kesp::voice
