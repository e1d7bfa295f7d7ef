// Which target carries out which capability.
#pragma once

#include <map>
#include <memory>
#include <shared_mutex>
#include <string>
#include <string_view>

#include "capability/target.h"

namespace kesp::capability {

// All operations may run at once from any thread.
class Registry final {
 public:
  // Replaces an earlier binding. One target may serve several capabilities.
  void Bind(std::string capability, std::shared_ptr<Target> target);

  // The target of exactly this capability; null when there is none.
  std::shared_ptr<Target> For(std::string_view capability) const;

 private:
  mutable std::shared_mutex mutex_;  // guards `targets_`
  std::map<std::string, std::shared_ptr<Target>, std::less<>> targets_;
};

}  // namespace kesp::capability
