/*
 * Takes one Sleeper through the ways a wait can end: the time comes or is long past, somebody
 * wakes it, or the context is cancelled.
 */
#include "base/sleeper.h"

#include <gtest/gtest.h>

#include "base/tasks.h"

namespace kesp {
namespace {

using namespace std::chrono_literals;

TEST(Sleeper, WaitsForATimeOrSomebody) {
  Sleeper sleeper;
  const Time start = SystemNow();
  EXPECT_TRUE(sleeper.Until({}, start + 20ms));
  EXPECT_GE(SystemNow(), start + 20ms);
  EXPECT_TRUE(sleeper.Until({}, Time(1)));

  sleeper.Wake();
  EXPECT_TRUE(sleeper.Until({}, Time())) << "woken before";

  // Far beyond what 64 bits of nanoseconds reach, so only the waker and the canceller can end the
  // waits below.
  const Time last = ParseRfc3339("9999-12-31T23:59:59.9Z").value();
  Tasks tasks;
  tasks.Go("waker", [&sleeper](const Context&) { sleeper.Wake(); });
  EXPECT_TRUE(sleeper.Until({}, last));
  Cancellation cancellation({});
  tasks.Go("canceller", [&cancellation](const Context&) { cancellation.Cancel(); });
  EXPECT_FALSE(sleeper.Until(cancellation.context(), last));
}

}  // namespace
}  // namespace kesp
