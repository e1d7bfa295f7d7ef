// Ctrl-C for commands that would leave something half done.
#pragma once

#include <csignal>
#include <thread>

#include "base/context.h"

namespace kesp::app {

// While it lives, the signals that end a process end its context instead. Made before other threads, since each takes
// over which signals are kept from it.
class Interrupt final {
 public:
  Interrupt() {
    sigemptyset(&signals_);
    for (const int signal : {SIGINT, SIGTERM}) sigaddset(&signals_, signal);
    pthread_sigmask(SIG_BLOCK, &signals_, &before_);
    waiting_ = std::jthread([this] {
      int signal = 0;
      while (sigwait(&signals_, &signal) != 0) continue;
      call_.Cancel();
    });
  }
  ~Interrupt() {
    pthread_kill(waiting_.native_handle(), SIGTERM);
    waiting_.join();
    constexpr timespec kNoTime = {};
    while (sigtimedwait(&signals_, nullptr, &kNoTime) > 0) continue;  // who presses twice is told how it ended, too
    pthread_sigmask(SIG_SETMASK, &before_, nullptr);
  }

  Interrupt(const Interrupt&) = delete;
  Interrupt& operator=(const Interrupt&) = delete;

  const Context& context() const { return call_.context(); }

 private:
  sigset_t signals_;
  sigset_t before_;
  Cancellation call_{Context()};
  std::jthread waiting_;
};

}  // namespace kesp::app
