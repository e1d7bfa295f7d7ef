// What somebody compiles into the program beside its own parts: a factory under a name. A global of a source file takes
// part from the start; the rooms that take plugins show how one is declared.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace kesp {

// Takes part for as long as it lives. Of several with one name the latest counts. All operations may run at once from
// any thread.
template <class Factory>
class Plugin final {
 public:
  Plugin(std::string name, Factory factory) : name_(std::move(name)), factory_(std::move(factory)) {
    const std::unique_lock lock(TheShelf().mutex);
    TheShelf().plugins.push_back(this);
  }

  ~Plugin() {
    const std::unique_lock lock(TheShelf().mutex);
    std::erase(TheShelf().plugins, this);
  }

  Plugin(const Plugin&) = delete;
  Plugin& operator=(const Plugin&) = delete;

  // Those there are, by name.
  static std::map<std::string, Factory> All() {
    const std::unique_lock lock(TheShelf().mutex);
    std::map<std::string, Factory> factories;
    for (const Plugin* const plugin : TheShelf().plugins) factories[plugin->name_] = plugin->factory_;
    return factories;
  }

  static std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const auto& [name, factory] : All()) names.push_back(name);
    return names;
  }

 private:
  struct Shelf {
    std::mutex mutex;  // guards `plugins`
    std::vector<const Plugin*> plugins;
  };

  // Made by whoever comes first, as plugins of several files are made in any order.
  static Shelf& TheShelf() {
    static Shelf shelf;
    return shelf;
  }

  const std::string name_;
  const Factory factory_;
};

}  // namespace kesp
