// The signals by which the process is told to stop.
#pragma once

#include <signal.h>

namespace kesp::app {

// Made before the first thread, since each thread takes over which signals are kept from it. They are kept for good:
// once kesp is stopping, a further one changes nothing.
class StopSignals final {
 public:
  StopSignals() {
    sigemptyset(&signals_);
    for (const int signal : {SIGINT, SIGTERM}) sigaddset(&signals_, signal);
    pthread_sigmask(SIG_BLOCK, &signals_, nullptr);
  }

  void Wait() const {
    int signal = 0;
    while (sigwait(&signals_, &signal) != 0) continue;
  }

 private:
  sigset_t signals_;
};

}  // namespace kesp::app
