/*
 * Keeps the last target bound to each capability; Bind locks alone, lookups share the lock, and
 * callers get shared ownership, so a replaced target lives on while somebody still holds it.
 */
#include "capability/registry.h"

#include <mutex>
#include <utility>

namespace kesp::capability {

void Registry::Bind(std::string capability, std::shared_ptr<Target> target) {
  const std::unique_lock lock(mutex_);
  targets_.insert_or_assign(std::move(capability), std::move(target));
}

std::shared_ptr<Target> Registry::For(std::string_view capability) const {
  const std::shared_lock lock(mutex_);
  const auto found = targets_.find(capability);
  return found != targets_.end() ? found->second : nullptr;
}

}  // namespace kesp::capability
