// How the lights of a request shall be.
#pragma once

#include "home/request.h"

namespace kesp::home {

// Writes the brightness, the step or the colour that was asked for into `data`, and keeps the lights that can do it.
Step<Found> WithLightChange(const Request& request, Found found);

}  // namespace kesp::home
