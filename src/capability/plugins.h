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
#include <map>
#include <memory>
#include <string>

#include "capability/target.h"

namespace kesp::capability {

// Called once for each application.
using TargetFactory = std::function<Result<std::shared_ptr<Target>>()>;

// Takes part for as long as it lives. Of several for one capability the latest counts.
class Plugin final {
 public:
  Plugin(std::string capability, TargetFactory factory);
  ~Plugin();

  Plugin(const Plugin&) = delete;
  Plugin& operator=(const Plugin&) = delete;

 private:
  friend std::map<std::string, TargetFactory> Plugins();

  const std::string capability_;
  const TargetFactory factory_;
};

// Those there are, by capability. May be called from any thread.
std::map<std::string, TargetFactory> Plugins();

}  // namespace kesp::capability
