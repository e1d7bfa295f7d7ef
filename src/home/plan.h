// From an order to the calls that carry it out.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "core/action.h"
#include "home/device.h"

namespace kesp::home {

// One call for each domain of these entities. `action` is a "device.on", "device.off", "light.set" or "scene.activate";
// its parameter "data" says how lights shall be. An order that some of the entities cannot follow gives no calls but an
// error, which is a capability::Failure when they move or lock something: that goes neither on nor off.
Result<std::vector<Call>> Plan(const core::Action& action, std::span<const std::string> entities);

// The action's parameter "data"; empty without one.
const json::Object& LightData(const core::Action& action);

}  // namespace kesp::home
