/*
 * Runs EachOf with work that sleeps, fails and throws, to check order, limit and cancellation.
 */
#include "base/each_of.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "base/text.h"

namespace kesp {
namespace {

using namespace std::chrono_literals;

TEST(EachOf, KeepsTheOrderAndTheLimit) {
  std::atomic<int> running = 0;
  std::atomic<int> most = 0;
  const auto work = [&](const Context& ctx, size_t place) -> Result<std::string> {
    const int now = ++running;
    // A failed exchange loads the current maximum into `seen`, so the loop ends once `most` is at
    // least `now`.
    for (int seen = most; seen < now && !most.compare_exchange_weak(seen, now);) {
    }
    // Place 0 sleeps 35ms and place 6 only 5ms, so results gathered in order of completion would
    // come out wrong.
    TRY(Sleep(ctx, (7 - place) * 5ms));  // the first one ends last
    // Counted down before the error and the throw below, so failed calls do not stay counted as
    // running.
    --running;
    if (place == 2) return Error("no such calendar");
    if (place == 4) throw std::runtime_error("broken");
    return Format("{}", place);
  };
  std::string came;
  for (const Result<std::string>& result : EachOf<std::string>({}, 7, 3, work)) {
    came += (result ? *result : result.error().text()) + ", ";
  }
  EXPECT_EQ(came, "0, 1, no such calendar, 3, one of several: panic: broken, 5, 6, ");
  EXPECT_EQ(most, 3);
  EXPECT_TRUE(EachOf<std::string>({}, 0, 3, work).empty());
}

TEST(EachOf, EndsWithItsCaller) {
  const auto wait = [](const Context& ctx, size_t) { return Sleep(ctx, 1h); };
  for (const Result<>& result : EachOf<void>(Context().Within(20ms), 5, 2, wait)) {
    EXPECT_TRUE(!result && result.error().Is<DeadlinePassed>());
  }
}

}  // namespace
}  // namespace kesp
