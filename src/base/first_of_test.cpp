#include "base/first_of.h"

#include <gtest/gtest.h>

#include <string>

#include "base/text.h"

namespace kesp {
namespace {

using namespace std::chrono_literals;

// What one attempt does: waits, then succeeds or fails.
struct Attempt {
  Duration takes;
  bool succeeds;
};

struct Case {
  const char* what;
  std::vector<Attempt> attempts;
  Pace pace;
  std::string outcome;  // who won, or the errors
  Duration at_least{};
  Duration below = 5s;
};

TEST(FirstOf, TakesTheFirstSuccess) {
  const Case cases[] = {
      {"nobody is there", {}, {}, ""},
      {"the first one answers", {{0ms, true}, {0ms, true}}, {.hedge = 1s}, "0"},
      {"the next one follows a failure at once", {{0ms, false}, {0ms, true}}, {.hedge = 20s}, "1"},
      {"a slow one gets company", {{1h, true}, {0ms, true}}, {.hedge = 30ms}, "1", 30ms},
      {"the hedge counts from the latest start", {{1h, true}, {1h, true}, {0ms, true}}, {.hedge = 30ms}, "2", 60ms},
      {"without a hedge its limit ends it", {{1h, true}, {0ms, true}}, {.limit = 30ms}, "1", 30ms},
      {"the earlier one may still win", {{60ms, true}, {1h, true}}, {.hedge = 10ms}, "0", 60ms},
      {"errors stand in the attempts' order", {{40ms, false}, {0ms, false}}, {.hedge = 10ms}, "failed 0,failed 1"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const Monotonic::time_point start = Monotonic::now();
    const auto won = FirstOf<std::string>({}, c.attempts.size(), c.pace,
                                          [&c](const Context& ctx, size_t place) -> Result<std::string> {
                                            TRY(Sleep(ctx, c.attempts[place].takes));
                                            if (!c.attempts[place].succeeds) return Error(Format("failed {}", place));
                                            return Format("{}", place);
                                          });
    const Duration took = Monotonic::now() - start;
    std::string outcome = won ? *won : "";
    if (!won) {
      for (const Error& error : won.error()) outcome += (outcome.empty() ? "" : ",") + error.text();
    }
    EXPECT_EQ(outcome, c.outcome);
    EXPECT_GE(took, c.at_least);
    EXPECT_LT(took, c.below);
  }
}

TEST(FirstOf, StartsNothingMoreOnceItsCallerHasLeft) {
  Cancellation caller({});
  std::atomic<int> calls = 0;
  const auto won = FirstOf<int>(caller.context(), 3, {.hedge = 10ms}, [&](const Context& ctx, size_t) -> Result<int> {
    ++calls;
    caller.Cancel();
    TRY(Sleep(ctx, 1h));
    return 1;
  });
  ASSERT_FALSE(won);
  EXPECT_EQ(calls, 1);
  ASSERT_EQ(won.error().size(), 1u);
  EXPECT_TRUE(won.error()[0].Is<Cancelled>());
}

TEST(FirstOf, TakesAnExceptionForAFailure) {
  const auto won = FirstOf<int>({}, 2, {}, [](const Context&, size_t place) -> Result<int> {
    if (place == 0) throw std::runtime_error("broken");
    return 7;
  });
  EXPECT_EQ(won, 7);
}

}  // namespace
}  // namespace kesp
