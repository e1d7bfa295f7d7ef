// The threads that play cases. One of them may hang, and the others go on.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "base/context.h"
#include "base/duration.h"
#include "base/queue.h"
#include "base/tasks.h"
#include "eval/play.h"
#include "eval/stage.h"
#include "models/usage.h"

namespace kesp::eval {

// How one case went.
struct Performance {
  std::optional<Result<Played>> played;  // nothing when its time was not enough
  Duration latency{};                    // of the last request, also of one that goes on; zero when none began
  models::Usage usage;
};

// Any number of cases may be played at once.
class Players final {
 public:
  // A case ends with `timeout`, or by itself within `grace` after that. One that does not goes on in `tasks`: the
  // cases have to live longer than these.
  Players(Tasks& tasks, Runner runner, Duration timeout, Duration grace)
      : tasks_(tasks), runner_(std::make_shared<const Runner>(std::move(runner))), timeout_(timeout), grace_(grace) {}

  Performance Play(const Case& test, const std::string& language);

 private:
  using Part = std::function<void()>;

  void Give(Part part);

  Tasks& tasks_;
  const std::shared_ptr<const Runner> runner_;
  const Duration timeout_;
  const Duration grace_;

  Queue<Part> parts_{SIZE_MAX};                                                           // to be played
  const std::shared_ptr<std::atomic<int>> free_ = std::make_shared<std::atomic<int>>(0);  // threads without a part
  const Cancellation engaged_{tasks_.context()};  // until then they wait for one
};

}  // namespace kesp::eval
