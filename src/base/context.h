// A Context travels with each call: whether the call is still wanted, until when, and values for those further down.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <typeinfo>
#include <utility>

#include "base/duration.h"
#include "base/error.h"

namespace kesp {

class Tasks;

// Why a context ended. A call that we ended ourselves is nobody's failure, so the two are never one.
struct Cancelled : Error::Detail {};
struct DeadlinePassed : Error::Detail {};

// Copies are cheap and stand for the same call. All operations may run at once from any thread.
class Context final {
 public:
  // Never ends and holds no values.
  Context() = default;

  // This context with a value in it, found again by its type; it hides a value of the same type from further up.
  template <class T>
  Context With(T value) const {
    Context child = *this;
    child.values_ = std::make_shared<const Value>(&typeid(T), std::make_shared<const T>(std::move(value)), values_);
    return child;
  }

  // The value of type T, alive as long as any context that holds it; null when there is none.
  template <class T>
  const T* Get() const {
    return static_cast<const T*>(Find(typeid(T)));
  }

  // This context, ending at the latest at `deadline` or `limit` from now.
  Context Until(Monotonic::time_point deadline) const;
  Context Within(Duration limit) const;

  // This context's values with the life of `tasks`: for work that goes on after the call that began it.
  Context Detached(const Tasks& tasks) const;

  // The error Cancelled or DeadlinePassed, whichever came first, once this context has ended.
  Result<> Alive() const;

  // For waits that end with the context: the token stops when somebody cancels, not when the deadline passes.
  std::stop_token token() const;
  Monotonic::time_point deadline() const { return deadline_; }  // time_point::max() when there is none

 private:
  friend class Cancellation;

  struct Value {
    const std::type_info* type;
    std::shared_ptr<const void> value;
    std::shared_ptr<const Value> next;
  };
  struct Stop;

  const void* Find(const std::type_info& type) const;

  std::shared_ptr<Stop> stop_;
  Monotonic::time_point deadline_ = Monotonic::time_point::max();
  std::shared_ptr<const Value> values_;
};

// A child context that its owner can end. It ends with its parent, and with this object at the latest.
class Cancellation final {
 public:
  explicit Cancellation(const Context& parent);
  ~Cancellation();

  Cancellation(const Cancellation&) = delete;
  Cancellation& operator=(const Cancellation&) = delete;

  void Cancel();

  const Context& context() const { return context_; }

 private:
  struct Relay {
    std::shared_ptr<Context::Stop> stop;
    void operator()() const;
  };

  Context context_;
  std::optional<std::stop_callback<Relay>> relay_;
};

// Waits until `ready` answers yes, which it is asked with `lock` held, or fails when the context ends first.
template <class Ready>
Result<> Wait(const Context& ctx, std::unique_lock<std::mutex>& lock, std::condition_variable_any& changed,
              Ready ready) {
  if (changed.wait_until(lock, ctx.token(), ctx.deadline(), std::move(ready))) return {};
  return ctx.Alive();
}

// Fails when the context ends before `span` has passed.
Result<> Sleep(const Context& ctx, Duration span);

}  // namespace kesp
