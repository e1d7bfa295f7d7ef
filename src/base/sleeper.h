// Waits for a time of day.
#pragma once

#include <condition_variable>
#include <mutex>

#include "base/context.h"
#include "base/time.h"

namespace kesp {

// One thread waits, any others wake it. Unlike a wait for a length of time this ends on time also when the clock is set
// meanwhile or the machine has slept.
class Sleeper final {
 public:
  // Waits until the system's clock shows `time` or somebody wakes the waiting thread; an unset time waits for that
  // alone. Says no once the context has been cancelled.
  bool Until(const Context& ctx, const Time& time);

  // Ends the wait, or the next one when nobody waits.
  void Wake();

 private:
  std::mutex mutex_;  // guards `woken_`
  std::condition_variable_any changed_;
  bool woken_ = false;
};

}  // namespace kesp
