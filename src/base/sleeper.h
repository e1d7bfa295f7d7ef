// Waits for a time of day.
#pragma once

#include <condition_variable>
#include <mutex>

#include "base/context.h"
#include "base/time.h"

namespace kesp {

// How far the system's clock is ahead of the time since the machine was started. It changes only when somebody sets the
// clock.
Duration ClockLead();

// One thread waits, any others wake it. Unlike a wait for a length of time this ends with the time of day also when the
// machine has slept, and says within seconds that the clock was set.
class Sleeper final {
 public:
  // Waits until the system's clock shows `time` or is set, or somebody wakes the waiting thread; an unset time waits
  // for that alone. Says no once the context has been cancelled.
  bool Until(const Context& ctx, const Time& time);

  // Ends the wait, or the next one when nobody waits.
  void Wake();

 private:
  std::mutex mutex_;  // guards `woken_`
  std::condition_variable_any changed_;
  bool woken_ = false;
};

}  // namespace kesp
