// What may happen once, though it is asked for again.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/keyed_mutex.h"

namespace kesp {

// Knows what came of the latest keys. All operations may run at once from any thread.
template <class Outcome>
class Once final {
 public:
  explicit Once(size_t most = SIZE_MAX) : most_(most) {}

  // Gives what came of this key, or else of `work`. Whoever comes with the same key meanwhile waits for that, and tries
  // it anew when it failed.
  Result<Outcome> Do(const Context& ctx, std::string_view key, const std::function<Result<Outcome>()>& work) {
    const KeyedMutex::Hold turn = TRY(turns_.Lock(ctx, std::string(key)));
    if (std::optional<Outcome> known = Find(key)) return *std::move(known);
    Outcome outcome = TRY(work());
    Add(key, outcome);
    return outcome;
  }

  // Of what happened earlier.
  void Add(std::string_view key, Outcome outcome) {
    const std::unique_lock lock(mutex_);
    if (outcomes_.insert_or_assign(std::string(key), std::move(outcome)).second) keys_.emplace_back(key);
    if (keys_.size() <= most_) return;
    outcomes_.erase(keys_.front());
    keys_.pop_front();
  }

 private:
  std::optional<Outcome> Find(std::string_view key) const {
    const std::unique_lock lock(mutex_);
    const auto found = outcomes_.find(key);
    return found != outcomes_.end() ? std::optional(found->second) : std::nullopt;
  }

  const size_t most_;
  KeyedMutex turns_;  // held from the look for a key until it is added

  mutable std::mutex mutex_;  // guards what follows
  std::map<std::string, Outcome, std::less<>> outcomes_;
  std::deque<std::string> keys_;  // of the same, the oldest first
};

}  // namespace kesp
