// Targets that only remember: everyday capabilities work against them until something real is configured.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "capability/registry.h"
#include "capability/target.h"

namespace kesp::capability {

// Keeps every action in memory, for as long as it lives, and answers queries about them. A "todo.complete" completes
// the to-do that it means, and fails when there is none. It offers all traits but "device" and "location". All
// operations may run at once from any thread.
class Mock final : public Target, public Querier, public EventQuerier {
 public:
  struct Item {
    std::string id;
    std::string key;
    core::Action action;
    bool done = false;  // a to-do that was completed
  };

  // Ids are the name, a hyphen and a number counted from 1. `stores_only` lets messages be drafts.
  explicit Mock(std::string name, bool stores_only = false) : name_(std::move(name)), stores_only_(stores_only) {}

  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;
  std::string Name() const override { return name_; }
  std::vector<Trait> Traits() const override;
  bool StoresOnly() const override { return stores_only_; }

  Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) override;
  Result<std::vector<core::Event>> QueryEvents(const Context& ctx, const core::Action& action) override;

  // What it was given, in the order of arrival.
  std::vector<Item> Items() const;

 private:
  Result<std::string> Complete(const core::Action& action);  // `mutex_` is held

  const std::string name_;
  const bool stores_only_;
  mutable std::mutex mutex_;  // guards what follows
  std::vector<Item> items_;
  std::map<std::string, std::string, std::less<>> ids_;  // by key
};

using Mocks = std::map<std::string, std::shared_ptr<Mock>, std::less<>>;

// Binds the everyday capabilities to new mocks, one for each group such as "todo" or "calendar", and gives the mocks by
// name. Real targets are bound over them.
Mocks DefaultMocks(Registry& registry);

}  // namespace kesp::capability
