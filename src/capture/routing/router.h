// Carries one capability's actions along the legs of its route.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "capability/target.h"
#include "capture/routing/config.h"

namespace kesp::capture::routing {

struct Leg {
  std::string name;  // of the target, as the route has it
  std::shared_ptr<capability::Target> target;
  bool mirror = false;
  std::optional<When> when;  // every request when absent
};

// Takes a delivery that failed and that the caller of Execute is not told of, to try it again later. Called from
// several threads at once.
using Later = std::function<void(const Context& ctx, const std::string& target, std::string_view key,
                                 const core::Action& action, const Error& error)>;

// A target made of others: each action goes to one primary target, the first whose leg is for the request, and then to
// all mirrors for it side by side. All operations may run at once from any thread.
class Router final : public capability::Target, public capability::Querier, public capability::Undoer {
 public:
  struct Options {
    std::vector<Leg> legs = {};        // in the order of the route
    std::optional<Leg> fallback = {};  // the primary when no leg is for the request
    Later later = {};
    bool defer_primary = false;  // a failed or missing primary is no error: the action is kept for later, too
  };

  explicit Router(Options options) : options_(std::move(options)) {}

  // The leg whose target would be the primary one; null for none.
  const Leg* Pick(const Context& ctx) const;

  // Returns when the mirrors have ended; they change nothing about the result. When the primary fails, there are none.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;

  Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) override;

  // The primary target takes it back, and then the mirrors that can. These change nothing about the result.
  Result<> Undo(const Context& ctx, const core::Action& done) override;

  // "a|b+m": those that can become primary, and the mirrors.
  std::string Name() const override;

  // What holds whichever leg becomes primary.
  std::vector<capability::Trait> Traits() const override;
  bool StoresOnly() const override;
  bool Delivers(std::string_view capability) const override;

 private:
  std::vector<const Leg*> Candidates() const;
  std::vector<const Leg*> MirrorsOf(const Context& ctx, std::string_view primary) const;
  void Mirror(const Context& ctx, std::string_view primary, std::string_view key, const core::Action& action) const;
  void HandOn(const Context& ctx, const Leg& leg, std::string_view key, const core::Action& action,
              const Error& error) const;

  const Options options_;
};

}  // namespace kesp::capture::routing
