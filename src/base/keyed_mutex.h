// A mutex for each key: work on one thing takes turns, and nobody waits for work on another.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "base/context.h"

namespace kesp {

// May be held while the network or the disk is waited for. All operations may run at once from any thread.
class KeyedMutex final {
  struct Release {
    KeyedMutex* mutex;
    void operator()(const std::string* key) const {
      const std::unique_lock lock(mutex->mutex_);
      mutex->held_.erase(mutex->held_.find(*key));
      mutex->changed_.notify_all();
    }
  };

 public:
  // A key that is held until this goes, which is before the mutex does.
  using Hold = std::unique_ptr<const std::string, Release>;

  // Waits until nobody holds the key, or fails when the context ends first.
  Result<Hold> Lock(const Context& ctx, std::string key) {
    std::unique_lock lock(mutex_);
    TRY(Wait(ctx, lock, changed_, [&] { return !held_.contains(key); }));
    return Hold(&*held_.insert(std::move(key)).first, Release{this});
  }

 private:
  std::mutex mutex_;  // guards `held_`
  std::condition_variable_any changed_;
  std::set<std::string> held_;
};

}  // namespace kesp
