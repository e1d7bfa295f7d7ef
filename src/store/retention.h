// Removes what is older than its keep time: recordings, cards and finished tasks. What is still needed is spared.
#pragma once

#include <functional>
#include <set>
#include <string>

#include "base/context.h"
#include "base/time.h"
#include "core/card.h"

namespace kesp::store {

// What one sweep removed. Failures stop neither the sweep nor one another; `outcome` joins them.
struct Swept {
  size_t recordings = 0;
  size_t cards = 0;
  size_t tasks = 0;
  Result<> outcome;
};

struct Retention {
  using Names = std::set<std::string, std::less<>>;
  using KeepCard = std::function<bool(const core::Card&)>;

  Duration keep_recordings = {};  // 0 keeps them for ever
  Duration keep_cards = {};       // of cards and finished tasks; 0 keeps them for ever
  std::string recordings;         // their folder

  // Recordings (by their names without the extension) and cards (by their request ids) that must stay, however old.
  // Asked once a sweep.
  std::function<Names()> needed;

  // Remove what is older than `before` and give back how many that were.
  std::function<Result<size_t>(const Time& before, const KeepCard& keep)> prune_cards;
  std::function<Result<size_t>(const Time& before)> prune_tasks;

  Now now = SystemNow;

  bool Enabled() const { return keep_recordings > Duration() || keep_cards > Duration(); }

  Swept Sweep() const;

  // Sweeps now and then once a day, until the context ends; returns at once when nothing is ever to be removed.
  void Run(const Context& ctx) const;
};

}  // namespace kesp::store
