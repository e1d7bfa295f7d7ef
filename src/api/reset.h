// The test instance begins anew.
#pragma once

#include "api/call.h"

namespace kesp::api {

Answer Reset(const Call& call);  // POST /v1/reset

}  // namespace kesp::api
