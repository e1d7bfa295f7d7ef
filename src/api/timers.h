// Timers and alarms.
#pragma once

#include "api/call.h"

namespace kesp::api {

Answer Timers(const Call& call);       // GET /v1/timers
Answer ChangeTimer(const Call& call);  // POST /v1/timers/{id}/{action}

}  // namespace kesp::api
