// Remembers what came of orders, so that one that comes again is not carried out twice.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "base/keyed_mutex.h"
#include "capability/target.h"

namespace kesp::home {

// The outcomes of the latest orders, by key. All operations may run at once from any thread.
class Outcomes final {
 public:
  using Work = std::function<Result<capability::DeviceOutcome>()>;

  // Gives what came of the order with this key, or else carries it out by `work`. Whoever comes with the same key
  // meanwhile waits for that, and tries it anew when it failed.
  Result<capability::DeviceOutcome> Once(const Context& ctx, std::string_view key, const Work& work);

 private:
  std::optional<capability::DeviceOutcome> Find(std::string_view key) const;
  void Add(std::string_view key, const capability::DeviceOutcome& outcome);

  KeyedMutex turns_;  // held from the look for a key until it is added

  mutable std::mutex mutex_;  // guards what follows
  std::map<std::string, capability::DeviceOutcome, std::less<>> outcomes_;
  std::deque<std::string> keys_;  // of the same, the oldest first
};

}  // namespace kesp::home
