#include "capability/plugins.h"

#include <mutex>
#include <utility>
#include <vector>

namespace kesp::capability {
namespace {

struct Shelf {
  std::mutex mutex;  // guards `plugins`
  std::vector<const Plugin*> plugins;
};

// Made by whoever comes first, as plugins of several files are made in any order.
Shelf& TheShelf() {
  static Shelf shelf;
  return shelf;
}

}  // namespace

Plugin::Plugin(std::string capability, TargetFactory factory)
    : capability_(std::move(capability)), factory_(std::move(factory)) {
  const std::unique_lock lock(TheShelf().mutex);
  TheShelf().plugins.push_back(this);
}

Plugin::~Plugin() {
  const std::unique_lock lock(TheShelf().mutex);
  std::erase(TheShelf().plugins, this);
}

std::map<std::string, TargetFactory> Plugins() {
  const std::unique_lock lock(TheShelf().mutex);
  std::map<std::string, TargetFactory> factories;
  for (const Plugin* const plugin : TheShelf().plugins) factories[plugin->capability_] = plugin->factory_;
  return factories;
}

}  // namespace kesp::capability
