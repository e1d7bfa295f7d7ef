// A bounded queue between threads. Copies share one queue, so a task that nobody waits for any more can still put its
// result down and leave. All operations may run at once from any thread.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>

#include "base/context.h"

namespace kesp {

template <class T>
class Queue final {
 public:
  explicit Queue(size_t capacity) : shared_(std::make_shared<Shared>(capacity)) {}

  // Gives the value up and says no when the queue is full.
  bool TryPush(T value) {
    const std::unique_lock lock(shared_->mutex);
    if (shared_->values.size() >= shared_->capacity) return false;
    shared_->values.push_back(std::move(value));
    shared_->changed.notify_all();
    return true;
  }

  // Waits for room, until the context ends.
  Result<> Push(const Context& ctx, T value) {
    std::unique_lock lock(shared_->mutex);
    TRY(Wait(ctx, lock, shared_->changed, [this] { return shared_->values.size() < shared_->capacity; }));
    shared_->values.push_back(std::move(value));
    shared_->changed.notify_all();
    return {};
  }

  // Waits for the next value, until the context ends. A value already there comes first.
  Result<T> Pop(const Context& ctx) {
    std::unique_lock lock(shared_->mutex);
    TRY(Wait(ctx, lock, shared_->changed, [this] { return !shared_->values.empty(); }));
    T value = std::move(shared_->values.front());
    shared_->values.pop_front();
    shared_->changed.notify_all();
    return value;
  }

 private:
  struct Shared {
    explicit Shared(size_t limit) : capacity(limit) {}

    const size_t capacity;
    std::mutex mutex;  // guards `values`
    std::condition_variable_any changed;
    std::deque<T> values;
  };

  std::shared_ptr<Shared> shared_;
};

}  // namespace kesp
