// Finds which things of the home a request means, and what shall become of them.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "core/ports/device_resolver.h"
#include "home/index.h"
#include "home/settings.h"
#include "people/directory.h"

namespace kesp::home {

// Prefers to ask: what may open the house, run a script or unlock a heater only acts when it is called by its whole
// name or an alias.
class Resolver final : public core::DeviceResolver {
 public:
  using Home = std::function<std::shared_ptr<const Index>()>;

  // `home` gives the home as last loaded, null while there is none, and may be called from many threads at once.
  // Settings and people must outlive the resolver.
  Resolver(const Settings& settings, const people::Directory& people, Home home);

  core::DeviceValue Resolve(const core::DeviceQuery& query) const override;

 private:
  const Settings& settings_;
  const people::Directory& people_;
  const Home home_;
  const std::map<std::string, std::string, std::less<>> aliases_;  // as written in the settings, by Joined
};

}  // namespace kesp::home
