// The home as it was a short while ago.
#pragma once

#include <memory>
#include <mutex>

#include "base/keyed_mutex.h"
#include "base/tasks.h"
#include "home/device.h"
#include "home/index.h"

namespace kesp::home {

// Loads the home anew from time to time, and keeps what it had when that fails. All operations may run at once from any
// thread.
class Cache final {
 public:
  // The device, the settings and the vocabulary must outlive the cache. `pause` waits between the loads of Run.
  Cache(Device& device, const Settings& settings, const Vocabulary& vocabulary, Duration every,
        Tasks::Pause pause = Sleep);

  // The newest index; null until the home could be loaded for the first time.
  std::shared_ptr<const Index> Get() const;

  // Loads the home now. A failure is logged.
  Result<> Refresh(const Context& ctx);

  // Loads the home now and then again and again, until the context ends: after a failure within a minute.
  void Run(const Context& ctx);

 private:
  Device& device_;
  const Settings& settings_;
  const Vocabulary& vocabulary_;
  const Duration every_;
  const Tasks::Pause pause_;

  KeyedMutex loading_;  // by one at a time, so that an older home never replaces a newer one
  int failures_ = 0;    // in a row; whoever loads holds it

  mutable std::mutex mutex_;  // guards `index_`
  std::shared_ptr<const Index> index_;
};

}  // namespace kesp::home
