/*
 * Checks that a held key blocks only its own callers, that waiting ends with the deadline or the
 * cancellation of the context, and that a release lets the next one in.
 */
#include "base/keyed_mutex.h"

#include <gtest/gtest.h>

#include "base/tasks.h"

namespace kesp {
namespace {

using namespace std::chrono_literals;

TEST(KeyedMutex, IsHeldOnceForEachKey) {
  KeyedMutex mutex;
  Result<KeyedMutex::Hold> hold = mutex.Lock(Context(), "a");
  ASSERT_TRUE(hold);
  // The hold is a temporary and is released at the end of the statement.
  EXPECT_TRUE(mutex.Lock(Context().Within(10s), "b"));
  EXPECT_TRUE(mutex.Lock(Context().Within(10ms), "a").error().Is<DeadlinePassed>());

  Cancellation caller{Context()};
  Tasks tasks;
  tasks.Go("caller", [&](const Context&) { EXPECT_TRUE(mutex.Lock(caller.context(), "a").error().Is<Cancelled>()); });
  caller.Cancel();
  tasks.Join();

  // Succeeds whether the task begins to wait before or after the reset below.
  tasks.Go("next", [&](const Context&) { EXPECT_TRUE(mutex.Lock(Context().Within(10s), "a")); });
  hold->reset();
  tasks.Join();
}

TEST(KeyedMutex, KeepsTheWorkOfAKeyApart) {
  constexpr int kRounds = 1000;
  KeyedMutex mutex;
  // Plain integers, guarded by the keys alone: two holders of one key at once could lose an
  // increment and miss the total of 3000.
  int counts[] = {0, 0};
  Tasks tasks;
  for (int task = 0; task < 6; ++task) {
    tasks.Go("worker", [&, task](const Context& ctx) {
      for (int i = 0; i < kRounds; ++i) {
        const Result<KeyedMutex::Hold> hold = mutex.Lock(ctx, task % 2 == 0 ? "even" : "odd");
        ++counts[task % 2];
      }
    });
  }
  tasks.Join();
  EXPECT_EQ(counts[0], 3 * kRounds);
  EXPECT_EQ(counts[1], 3 * kRounds);
}

}  // namespace
}  // namespace kesp
