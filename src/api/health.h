// How the server is.
#pragma once

#include <string>
#include <string_view>

#include "api/components.h"
#include "api/devices.h"
#include "base/json.h"

namespace kesp::api {

// Details are for devices that may read everything. `device` is null when nobody in particular asks.
json::Value HealthReport(const Components& components, const Device* device);

// A description of a service without what may be secret in it: of addresses only the server stays.
std::string WithoutSecrets(std::string_view description);

}  // namespace kesp::api
