/*
 * Checks the guard, which turns exceptions into errors with a stack and a log record, and the
 * groups of threads that run their work under it. The tests of the groups start tasks that sleep,
 * hang, throw or get no thread, and look at what End, Join and the destructor wait for.
 */
#include "base/tasks.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>
#include <stdexcept>
#include <system_error>
#include <thread>

#include "base/guard.h"
#include "base/log.h"
#include "base/queue.h"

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
  // A returned error keeps its text and leaves no record. The same type thrown counts as a panic:
  // it gets the name in front and makes the one record counted below.
  const Result<> outcome = Do("work", []() -> Result<> { return Error("ordinary"); });
  EXPECT_EQ(outcome.error().text(), "ordinary");
  EXPECT_EQ(Do("work", []() -> Result<> { throw Error("an error"); }).error().text(), "work: panic: an error");
  EXPECT_EQ(log.Take().size(), 1u);
}

[[gnu::noinline]] void ThrowsFromHere() { throw std::runtime_error("hidden"); }

TEST(Guard, NamesOnlyTheStackOfTheThrow) {
  const log::Capture quiet;
  const Result<> hidden = Do("work", ThrowsFromHere);
  // ThrowsFromHere stands in the unnamed namespace, so its entry is expected to show an offset in
  // place of a name.
  EXPECT_THAT(hidden.error().As<Panic>()->stack, testing::HasSubstr("+0x")) << "a function without a name";

  std::exception_ptr passed_on;
  Tasks tasks;
  // The exception is caught on another thread and thrown again on this one, whose own last throw
  // was the one of `hidden`. That stack must not be passed off as the stack of the exception
  // thrown again.
  tasks.Go("elsewhere", [&](const Context&) {
    passed_on = Do("elsewhere", ThrowsFromTheStandardLibrary).error().As<Panic>()->thrown;
  });
  // Only after this may `passed_on` be read, since the task writes it without a lock.
  tasks.Join();
  const Result<> rethrown = Do("work", [&] { std::rethrow_exception(passed_on); });
  EXPECT_EQ(rethrown.error().As<Panic>()->stack, "") << "not that of the last exception of this thread";
}

TEST(Tasks, EndNamesWhatDoesNotEnd) {
  // Stands before the group so that it outlives the thread that waits on it.
  std::atomic<bool> may_end = false;
  Tasks tasks;
  tasks.Go("willing", [](const Context& ctx) { (void)Sleep(ctx, 1h); });
  tasks.Go("stuck", [&](const Context&) { may_end.wait(false); });
  // End cancels the context, which wakes "willing" from its hour. "stuck" does not look at its
  // context and is still there after 20 ms.
  EXPECT_THAT(tasks.End(20ms), testing::ElementsAre("stuck"));
  may_end = true;
  may_end.notify_all();
  EXPECT_THAT(tasks.End(10s), testing::IsEmpty());
}

TEST(Tasks, EveryJoinWaits) {
  // Holds the work back until both threads had time to call Join. The second call must wait as
  // well, and not return because the first one already waits for the same thread.
  Queue<int> finish(1);
  std::atomic<bool> finished = false;
  Tasks tasks;
  tasks.Go("work", [&](const Context& ctx) {
    (void)finish.Pop(ctx);
    std::this_thread::sleep_for(20ms);
    finished = true;
  });
  const std::jthread other([&] { tasks.Join(); });
  std::this_thread::sleep_for(20ms);  // so that the other one most likely waits first
  finish.TryPush(1);
  tasks.Join();
  EXPECT_TRUE(finished);
}

TEST(Tasks, GroupOutlivesATaskThatGotNoThread) {
  pthread_attr_t usual;
  pthread_attr_t impossible;
  pthread_getattr_default_np(&usual);
  pthread_getattr_default_np(&impossible);
  // A stack of 2^50 bytes is more than the system grants, so starting a thread fails.
  pthread_attr_setstacksize(&impossible, size_t{1} << 50);
  std::atomic<int> runs = 0;
  Tasks tasks;
  pthread_setattr_default_np(&impossible);
  EXPECT_THROW(tasks.Go("none", [&](const Context&) { ++runs; }), std::system_error);
  // The default holds for the whole process and goes back before the next task needs a thread.
  // Join below would never return if the failed task had stayed in the list.
  pthread_setattr_default_np(&usual);
  tasks.Go("one", [&](const Context&) { ++runs; });
  tasks.Join();
  EXPECT_EQ(runs, 1);
}

TEST(Tasks, LoopStartsAgainAfterEachExceptionWithGrowingPauses) {
  log::Capture log;
  // The loop's thread alone touches this and `runs` until Join returns, so neither needs a lock.
  std::vector<Duration> pauses;
  int runs = 0;
  Tasks tasks;
  tasks.Loop(
      "clock",
      [&](const Context&) {
        // Runs 1 to 8 throw and the ninth returns, which makes eight pauses and eight records.
        // After 32 s the doubled pause would be 64 s and is cut to 60.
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
  // Outlives the group, and is read only after the destructor has joined the threads.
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
          // Cancelling may meet the loop in its pause, which then fails and ends it, or before a
          // run, which then returns normally. Either way the destructor does not wait an hour.
          if (ctx.Alive()) throw std::runtime_error("waits an hour");
        },
        [](const Context& ctx, Duration) { return Sleep(ctx, 1h); });
  }
  EXPECT_EQ(ended, 20);
}

}  // namespace
}  // namespace kesp
