// Targets that somebody compiles into the program beside its own ones. A source file of the last room declares one:
//
//   const capability::Plugin kTodos("todo.create", []() -> Result<std::shared_ptr<capability::Target>> {
//     return std::make_shared<MyTodos>();
//   });
//
// Applications then ask it for the capability in place of whatever served that before, and the routing file knows the
// target by its name. Applications for tests leave plugins out.
#pragma once

#include <functional>
#include <memory>

#include "base/plugin.h"
#include "capability/target.h"

namespace kesp::capability {

// Called once for each application.
using TargetFactory = std::function<Result<std::shared_ptr<Target>>()>;

using Plugin = kesp::Plugin<TargetFactory>;  // by capability

}  // namespace kesp::capability
