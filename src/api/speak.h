// Texts spoken for devices.
#pragma once

#include "api/call.h"

namespace kesp::api {

// POST /v1/speak: the sound of a text, sent while it is made.
Answer Speak(const Call& call);

}  // namespace kesp::api
