#include "base/sleeper.h"

#include <time.h>

#include <algorithm>
#include <chrono>

namespace kesp {

Duration ClockLead() {
  timespec running = {};
  ::clock_gettime(CLOCK_BOOTTIME, &running);  // also while the machine sleeps
  return SystemNow() - Time(running.tv_sec, static_cast<int32_t>(running.tv_nsec));
}

bool Sleeper::Until(const Context& ctx, const Time& time) {
  using std::chrono::seconds;
  std::unique_lock lock(mutex_);
  const auto is_woken = [this] { return woken_; };
  const Duration lead = ClockLead();
  if (!time.IsSet()) changed_.wait(lock, ctx.token(), is_woken);
  while (!woken_ && !ctx.token().stop_requested()) {
    const Duration left = time - SystemNow();
    if (left <= Duration() || std::chrono::abs(ClockLead() - lead) > seconds(1)) break;
    changed_.wait_for(lock, ctx.token(), std::min<Duration>(left, seconds(5)), is_woken);
  }
  woken_ = false;
  return !ctx.token().stop_requested();
}

void Sleeper::Wake() {
  const std::unique_lock lock(mutex_);
  woken_ = true;
  changed_.notify_all();
}

}  // namespace kesp
