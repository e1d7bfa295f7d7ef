/*
 * Lets a thread wait on a condition variable for a time of day, a wake-up or the end of its
 * context. `woken_` keeps a wake-up that comes before the wait.
 */
#include "base/sleeper.h"

#include <algorithm>
#include <chrono>

namespace kesp {

bool Sleeper::Until(const Context& ctx, const Time& time) {
  std::unique_lock lock(mutex_);
  const auto is_woken = [this] { return woken_; };
  if (time.IsSet()) {
    // The system counts nanoseconds, which last until 2262.
    constexpr std::chrono::sys_seconds kLast{std::chrono::seconds(INT64_MAX / std::nano::den - 1)};
    const std::chrono::sys_seconds second{std::chrono::seconds(time.seconds())};
    // Times before 1970 count as 1970 and are over at once. kLast leaves a second of room, so
    // adding the nanoseconds cannot overflow.
    const std::chrono::system_clock::time_point end =
        std::clamp(second, {}, kLast) + std::chrono::nanoseconds(time.nanos());
    changed_.wait_until(lock, ctx.token(), end, is_woken);
  } else {
    changed_.wait(lock, ctx.token(), is_woken);
  }
  // Uses the wake-up up, whatever ended the wait.
  woken_ = false;
  return !ctx.token().stop_requested();
}

void Sleeper::Wake() {
  const std::unique_lock lock(mutex_);
  woken_ = true;
  changed_.notify_all();
}

}  // namespace kesp
