// What plugins serve, they serve in place of whatever did so before.
#include "capability/plugins.h"

#include <memory>
#include <utility>

#include "base/text.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {

// Stops at the first plugin that fails; those bound before it stay bound.
Result<> AddPlugins(Application& app) {
  if (app.options.test || app.options.stage) return {};
  for (const auto& [capability, make] : capability::Plugin::All()) {
    // Checked before the target is made, so nothing is built for a capability that the catalog
    // lacks.
    if (!app.catalog.contains(capability)) {
      return Error("plugin target: unknown capability " + text::Quote(capability));
    }
    std::shared_ptr<capability::Target> target = TRY(Wrap("plugin target " + capability, make()));
    if (target == nullptr) return Error(Format("plugin target {}: nil target", capability));
    // Bound as a copy first, because the next line moves the pointer away.
    app.targets.Bind(capability, target);
    app.plugins.emplace(capability, std::move(target));
  }
  return {};
}

}  // namespace kesp::wire
