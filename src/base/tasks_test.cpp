#include "base/tasks.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>

#include "base/guard.h"
#include "base/log.h"

namespace kesp {

// Has a name of its own in the stack.
[[gnu::noinline]] void ThrowsFromTheStandardLibrary() { (void)std::string("abc").at(7); }

namespace {

using namespace std::chrono_literals;

TEST(Guard, TurnsAnExceptionIntoAnErrorAndOneRecord) {
  log::Capture log;
  const Result<int> outcome = Do("translator", []() -> Result<int> {
    ThrowsFromTheStandardLibrary();
    return 1;
  });
  ASSERT_FALSE(outcome);
  const Panic* panic = outcome.error().As<Panic>();
  ASSERT_NE(panic, nullptr);
  EXPECT_EQ(outcome.error().text(), "translator: panic: " + panic->value);
  EXPECT_THAT(panic->stack, testing::HasSubstr("ThrowsFromTheStandardLibrary")) << "where it was thrown";

  const std::vector<log::Record> records = log.Take();
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0], (log::Record{log::Level::kError,
                                     "recovered panic",
                                     {{"in", "translator"}, {"panic", panic->value}, {"stack", panic->stack}}}));
}

TEST(Guard, PassesErrorsOnInSilence) {
  log::Capture log;
  const Result<> outcome = Do("work", []() -> Result<> { return Error("ordinary"); });
  EXPECT_EQ(outcome.error().text(), "ordinary");
  EXPECT_EQ(Do("work", []() -> Result<> { throw Error("an error"); }).error().text(), "work: panic: an error");
  EXPECT_EQ(log.Take().size(), 1u);
}

TEST(Tasks, LoopStartsAgainAfterEachExceptionWithGrowingPauses) {
  log::Capture log;
  std::vector<Duration> pauses;
  int runs = 0;
  Tasks tasks;
  tasks.Loop(
      "clock",
      [&](const Context&) {
        if (++runs <= 8) throw std::runtime_error("again");
      },
      [&](const Context&, Duration pause) -> Result<> {
        pauses.push_back(pause);
        return {};
      });
  tasks.Join();
  EXPECT_THAT(pauses, testing::ElementsAre(1s, 2s, 4s, 8s, 16s, 32s, 60s, 60s));
  EXPECT_EQ(runs, 9) << "a normal return ends it";
  EXPECT_EQ(log.Take().size(), 8u);
}

TEST(Tasks, EndOfTheGroupCancelsAndJoins) {
  std::atomic<int> ended = 0;
  {
    Tasks tasks;
    for (int i = 0; i < 20; ++i) {
      tasks.Go("sleeper", [&](const Context& ctx) {
        EXPECT_TRUE(Sleep(ctx, 1h).error().Is<Cancelled>());
        ++ended;
      });
    }
    tasks.Loop(
        "failing loop",
        [](const Context& ctx) {
          if (ctx.Alive()) throw std::runtime_error("waits an hour");
        },
        [](const Context& ctx, Duration) { return Sleep(ctx, 1h); });
  }
  EXPECT_EQ(ended, 20);
}

}  // namespace
}  // namespace kesp
