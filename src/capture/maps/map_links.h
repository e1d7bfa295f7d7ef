// Makes a route link of a spoken destination, and sends it to the user's phone when there is a push topic.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "capability/target.h"
#include "capture/push/push.h"

namespace kesp::capture {

// All operations may run at once from any thread.
class MapLinks final : public capability::Target {
 public:
  struct Options {
    std::string provider;           // "google" in any letter case; every other word stands for Apple Maps
    std::string origin = {};        // where routes start; the phone's own position when empty
    std::optional<Push> push = {};  // sends the link to the phone
  };

  explicit MapLinks(Options options) : options_(std::move(options)) {}

  // Gives the link of the action's "destination" and "mode", with "push:" in front when it is on the phone. A failed
  // push is no error.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;

  std::string Name() const override { return "maps"; }
  std::vector<capability::Trait> Traits() const override { return {}; }

  // The way by "transit", "walk" or "bike"; by car for any other mode.
  std::string Link(std::string_view destination, std::string_view mode) const;

 private:
  const Options options_;
};

}  // namespace kesp::capture
