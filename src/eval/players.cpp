#include "eval/players.h"

#include <condition_variable>
#include <mutex>
#include <utility>

#include "base/guard.h"

namespace kesp::eval {
namespace {

// What a thread that plays a case shares with the one that waits for it, which may give up.
class Show final {
 public:
  // Around each request.
  void Begin() {
    const std::unique_lock lock(mutex_);
    began_ = Monotonic::now();
    took_.reset();
  }
  void Pause() {
    const std::unique_lock lock(mutex_);
    took_ = Monotonic::now() - *began_;
  }

  void End(Result<Played> played) {
    const std::unique_lock lock(mutex_);
    played_ = std::move(played);
    changed_.notify_all();
  }

  // Waits for the end, at most `grace` longer than the context lives.
  Performance Watch(const Context& ctx, Duration grace) {
    std::unique_lock lock(mutex_);
    const auto has_ended = [this] { return played_.has_value(); };
    if (!Wait(ctx, lock, changed_, has_ended)) changed_.wait_for(lock, grace, has_ended);
    if (played_ && !*played_ && !ctx.Alive()) played_.reset();
    return {.played = std::move(played_),
            .latency = began_ ? took_.value_or(Monotonic::now() - *began_) : Duration(),
            .usage = meter->Get()};
  }

  const std::shared_ptr<models::UsageMeter> meter = std::make_shared<models::UsageMeter>();

 private:
  std::mutex mutex_;  // guards what follows
  std::condition_variable_any changed_;
  std::optional<Monotonic::time_point> began_;
  std::optional<Duration> took_;
  std::optional<Result<Played>> played_;
};

void Perform(const Context& ctx, const Runner& runner, const Case& test, std::string_view language, Show& show) {
  Result<Stage> stage = Wrap("setup", runner(test, language));
  if (!stage) return show.End(stage.error());
  stage->handle = [&show, handle = std::move(stage->handle)](const Context& call, core::Request request) {
    show.Begin();
    core::Card card = handle(call, std::move(request));
    show.Pause();
    return card;
  };
  show.End(eval::Play(ctx, *stage, test, language));
}

}  // namespace

Performance Players::Play(const Case& test, const std::string& language) {
  const auto show = std::make_shared<Show>();
  const Context ctx = tasks_.context().Within(timeout_).With(show->meter);
  Give([=, &test, runner = runner_] {
    const Result<> done = Do("case " + test.id, [&] { Perform(ctx, *runner, test, language, *show); });
    if (!done) show->End(done.error());
  });
  return show->Watch(ctx, grace_);
}

// Threads are kept, since new ones cost more than most cases do.
void Players::Give(Part part) {
  if (free_->fetch_sub(1) <= 0) {
    tasks_.Go("golden cases", [life = engaged_.context(), parts = parts_, free = free_](const Context&) mutable {
      while (Result<Part> next = parts.Pop(life)) {
        (*next)();
        next = Part();  // with all that it holds
        ++*free;
      }
    });
    ++*free_;
  }
  parts_.TryPush(std::move(part));
}

}  // namespace kesp::eval
