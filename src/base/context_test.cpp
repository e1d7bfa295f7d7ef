/*
 * Checks how contexts end and what they hand down, and that a Queue respects its bound and the
 * caller's context. Limits of zero give a passed deadline without waiting; one case really sleeps,
 * because it needs a deadline that passes after a cancel.
 */
#include "base/context.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/queue.h"
#include "base/tasks.h"

namespace kesp {
namespace {

using namespace std::chrono_literals;

TEST(Context, EndsWithItsParentButNotTheParentWithIt) {
  // With parentheses instead of the outer braces this would declare a function.
  Cancellation parent{Context()};
  Cancellation child(parent.context());
  const Context grandchild = child.context().Within(1h);
  Cancellation sibling(parent.context());

  child.Cancel();
  EXPECT_TRUE(parent.context().Alive());
  EXPECT_TRUE(sibling.context().Alive());
  ASSERT_FALSE(grandchild.Alive());
  EXPECT_TRUE(grandchild.Alive().error().Is<Cancelled>());

  parent.Cancel();
  EXPECT_FALSE(sibling.context().Alive());
  // The parent's token has already stopped, so the relay fires while the child is being
  // constructed.
  EXPECT_FALSE(Cancellation(parent.context()).context().Alive()) << "born after its parent's end";
}

TEST(Context, TellsWhichEndCameFirst) {
  // The deadline is the moment of creation, so the cancel on the next line can't come before it.
  Cancellation late{Context().Within(0s)};
  late.Cancel();
  EXPECT_TRUE(late.context().Alive().error().Is<DeadlinePassed>());

  Cancellation early{Context().Within(500ms)};
  early.Cancel();
  // Lets the 500 ms deadline pass as well, so that both ends have happened and their order alone
  // decides.
  std::this_thread::sleep_for(505ms);
  EXPECT_TRUE(early.context().Alive().error().Is<Cancelled>());

  EXPECT_TRUE(Context().Within(Duration::max()).Alive()) << "a limit beyond the clock is none";
}

TEST(Context, KeepsValuesByType) {
  const Context named = Context().With(std::string("outer")).With(1);
  EXPECT_EQ(*named.Get<std::string>(), "outer");
  EXPECT_EQ(*named.With(std::string("inner")).Get<std::string>(), "inner");
  EXPECT_EQ(named.Get<double>(), nullptr);

  Cancellation request(named);
  Tasks background;
  // Made from a context whose deadline has passed and whose owner cancels next: neither may reach
  // the detached one, which keeps just the values.
  const Context detached = request.context().Within(0s).Detached(background);
  request.Cancel();
  EXPECT_TRUE(detached.Alive()) << "lives with the group now";
  EXPECT_EQ(*detached.Get<std::string>(), "outer");
}

TEST(Queue, HandsValuesOverInOrderUpToItsBound) {
  Queue<std::unique_ptr<int>> queue(2);
  EXPECT_TRUE(queue.TryPush(std::make_unique<int>(1)));
  EXPECT_TRUE(queue.TryPush(std::make_unique<int>(2)));
  EXPECT_FALSE(queue.TryPush(std::make_unique<int>(3)));
  // The queue still holds its two values, so this push has to wait, and its time is already up.
  EXPECT_TRUE(queue.Push(Context().Within(0s), std::make_unique<int>(3)).error().Is<DeadlinePassed>());

  Tasks tasks;
  // The copy of the queue works on the same values, as the pops below show. The push waits while
  // the queue is full, so 3 arrives after 1 and 2.
  tasks.Go("producer", [queue](const Context& ctx) mutable { (void)queue.Push(ctx, std::make_unique<int>(3)); });
  for (const int expected : {1, 2, 3}) EXPECT_EQ(**queue.Pop(Context()), expected);
  EXPECT_FALSE(queue.Pop(Context().Within(0s)));
}

TEST(Queue, WaitEndsAtOnceWhenTheCallerGivesUp) {
  Cancellation caller{Context()};
  Queue<int> queue(1);
  Tasks tasks;
  // The cancel may come before the wait or during it, and the result is the same. If it did not
  // wake the wait, the test would hang for an hour.
  tasks.Go("caller", [&](const Context&) { caller.Cancel(); });
  const Result<int> value = queue.Pop(caller.context().Within(1h));
  EXPECT_TRUE(value.error().Is<Cancelled>());
}

}  // namespace
}  // namespace kesp
