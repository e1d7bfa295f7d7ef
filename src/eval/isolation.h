// A case touches nothing real: no message leaves, nobody is called, nothing is kept.
#pragma once

#include <memory>

#include "base/error.h"
#include "calendar/memory.h"
#include "wire/application.h"

namespace kesp::eval {

// Puts `calendar` and other things in memory in the places of what is real, as far as they can take them. The error
// names the first thing that is left.
Result<> Isolate(wire::Application& app, std::shared_ptr<calendar::Memory> calendar);

}  // namespace kesp::eval
