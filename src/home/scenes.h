// Which scene, script or preset a spoken mode such as "Filmabend" means.
#pragma once

#include <string_view>

#include "home/request.h"

namespace kesp::home {

// `mode` is as said: "den Abendmodus".
Step<Found> SceneOf(const Request& request, std::string_view mode);

// What the settings call by exactly this name; null for nothing.
const Mode* ModeNamed(const Request& request, std::string_view phrase);

}  // namespace kesp::home
