/*
 * Decides when a Context has ended, and why. Copies share one Stop, while a Cancellation makes its
 * own and hooks it to the parent's token, so a cancel travels down to children but not up.
 * Deadlines are plain values that a child can only shorten.
 */
#include "base/context.h"

#include <atomic>

#include "base/tasks.h"

namespace kesp {

struct Context::Stop {
  std::stop_source source;
  std::atomic<Monotonic::time_point> at = Monotonic::time_point::max();

  void Request() {
    Monotonic::time_point never = Monotonic::time_point::max();
    // Only the first request sets the time. It is stored before the token stops, so whoever the
    // token wakes finds it in Alive.
    at.compare_exchange_strong(never, Monotonic::now());
    source.request_stop();
  }
};

Context Context::Until(Monotonic::time_point deadline) const {
  Context child = *this;
  child.deadline_ = std::min(deadline_, deadline);
  return child;
}

Context Context::Within(Duration limit) const {
  const Duration now = Monotonic::now().time_since_epoch();
  // Plus stops at the largest duration, so a huge limit means no deadline instead of one in the
  // past.
  return Until(Monotonic::time_point(Plus(now, limit)));
}

Context Context::Detached(const Tasks& tasks) const {
  // Stop and deadline come from `tasks`; just the values are this context's own.
  Context child = tasks.context();
  child.values_ = values_;
  return child;
}

Result<> Context::Alive() const {
  const Monotonic::time_point stopped = stop_ ? stop_->at.load() : Monotonic::time_point::max();
  // Cancelled at 3 s with a deadline at 5 s and asked at 9 s: 5 <= min(3, 9) is false, so it
  // counts as cancelled. On a tie the deadline wins.
  if (deadline_ <= std::min(stopped, Monotonic::now())) return Error("deadline passed", DeadlinePassed());
  if (stopped != Monotonic::time_point::max()) return Error("cancelled", Cancelled());
  return {};
}

std::stop_token Context::token() const { return stop_ ? stop_->source.get_token() : std::stop_token(); }

const void* Context::Find(const std::type_info& type) const {
  for (const Value* entry = values_.get(); entry != nullptr; entry = entry->next.get()) {
    if (*entry->type == type) return entry->value.get();
  }
  return nullptr;
}

Cancellation::Cancellation(const Context& parent) : context_(parent) {
  context_.stop_ = std::make_shared<Context::Stop>();
  // Needs stop_ in place: if the parent has already stopped, the callback runs right here.
  relay_.emplace(parent.token(), Relay{context_.stop_});
}

Cancellation::~Cancellation() { Cancel(); }

void Cancellation::Cancel() { context_.stop_->Request(); }

void Cancellation::Relay::operator()() const { stop->Request(); }

Result<> Sleep(const Context& ctx, Duration span) {
  std::mutex mutex;
  std::unique_lock lock(mutex);
  std::condition_variable_any never;
  // Ends at the span, the deadline or a cancel. Alive then asks `ctx` itself, for which the span
  // running out is no failure.
  never.wait_until(lock, ctx.token(), ctx.Within(span).deadline(), [] { return false; });
  return ctx.Alive();
}

}  // namespace kesp
