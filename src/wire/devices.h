// An application as its devices see it.
#pragma once

#include "api/components.h"
#include "wire/application.h"

namespace kesp::wire {

// What the API works with. The application outlives it.
api::Components ComponentsOf(Application& app);

}  // namespace kesp::wire
