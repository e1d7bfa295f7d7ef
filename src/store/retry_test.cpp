/*
 * Tests the retry queue with a real file in a temporary folder and a clock that stands still until
 * a test moves it, so that waits of hours cost nothing. A test adds jobs, moves the clock to their
 * due time, calls Tick and looks at Pending. A second queue opened on the same folder reads the
 * file back and shows what a restart would find. Other tests stop a Tick midway, take rights from
 * the folder, or put a pipe where the queue writes.
 */
#include "store/retry.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <stdexcept>
#include <thread>

#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::store {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// Leaves `first` and `attempts` at their defaults, for which Add puts in the current time and one
// attempt. A test that needs an older job sets `first` itself.
RetryJob Job(std::string id, RetryKind kind = retry_kind::kTarget) {
  RetryJob job;
  job.id = std::move(id);
  job.kind = std::move(kind);
  return job;
}

// The ids of jobs, a letter each.
std::string Ids(const std::vector<RetryJob>& jobs) {
  std::string ids;
  for (const RetryJob& job : jobs) ids += job.id;
  return ids;
}

// Each Open makes a new queue over the same folder and lock. The queues reach `now_` and
// `handler_` through `this` at every call, so a test can change both after opening, but no queue
// may outlive the fixture. `folder_` is declared first because the two members after it are built
// from it.
class RetryQueueTest : public testing::Test {
 protected:
  std::unique_ptr<RetryQueue> Open() {
    auto queue = RetryQueue::Open(lock_, [this] { return now_; }).value();
    queue->Handle(retry_kind::kTarget, [this](const Context& ctx, const RetryJob& job) { return handler_(ctx, job); });
    return queue;
  }

  const TempFolder folder_;
  const file::FolderLock lock_ = file::FolderLock::Take(folder_.path()).value();
  const std::string path_ = folder_.Path("retry.jsonl");
  Time now_{1'800'000'000};
  RetryQueue::Handler handler_ = [](const Context&, const RetryJob&) -> Result<> { return Error("out of reach"); };
};

TEST_F(RetryQueueTest, WaitsLongerAfterEachFailure) {
  const auto queue = Open();
  ASSERT_TRUE(queue->Add(Job("a")));
  int64_t attempts = 1;
  // Attempt n is followed by 2^(n-1) minutes: the sixth by 32, while the seventh would get 64 and
  // is cut to kLongestWait. The waits add up to about three hours, well short of kGiveUpAfter.
  for (const Duration wait : {1min, 2min, 4min, 8min, 16min, 32min, 60min, 60min}) {
    EXPECT_EQ(queue->Pending().at(0).attempts, attempts++);
    now_ = now_ + (wait - 1ns);
    EXPECT_EQ(queue->Tick(Context()), 0u);
    now_ = now_ + 1ns;
    EXPECT_EQ(queue->Tick(Context()), 1u);
  }
  EXPECT_EQ(queue->Pending().at(0).error, "out of reach");

  RetryJob known = Job("b");
  known.attempts = 3;
  ASSERT_TRUE(queue->Add(known));
  EXPECT_EQ(queue->Pending().at(1).next, now_ + 4min);
  // Five attempts would give 16 minutes. Even the first minute is cut when `longest` is shorter.
  EXPECT_EQ(Backoff(5, 10min), 10min);
  EXPECT_EQ(Backoff(1, 10s), 10s);
}

TEST_F(RetryQueueTest, RunsOldestFirstAndForgetsWhatIsDone) {
  const auto queue = Open();
  for (const auto& [id, age] : {std::pair{"c", 1h}, std::pair{"a", 2h}, std::pair{"b", 3h}}) {
    RetryJob job = Job(id);
    job.first = now_ - age;
    ASSERT_TRUE(queue->Add(job));
  }
  EXPECT_EQ(Ids(queue->Pending()), "bac");
  std::string order;
  handler_ = [&](const Context&, const RetryJob& job) -> Result<> {
    order += job.id;
    EXPECT_TRUE(queue->Add(job)) << "the lock is free, and the job still there";
    // An exception counts as a failure of this job alone: "c" still has its turn, and "a" stays
    // with the exception's text in its error.
    if (job.id == "a") throw std::runtime_error("broken");
    return {};
  };
  now_ = now_ + 1min;
  log::Capture log;
  EXPECT_EQ(queue->Tick(Context()), 3u);
  EXPECT_EQ(order, "bac");
  ASSERT_EQ(Ids(queue->Pending()), "a");
  EXPECT_EQ(queue->Pending()[0].error, "retry target: panic: broken");
  EXPECT_EQ(Ids(Open()->Pending()), "a");
}

TEST_F(RetryQueueTest, GivesUpAfterADay) {
  const auto fail = [](const Context&, const RetryJob& job) -> Result<> { return Error("no for " + job.error); };
  const auto take = [](const Context&, const RetryJob&) -> Result<> { return {}; };
  // A nanosecond short of a day, the second failure brings the usual two minutes. From a full day
  // on the job goes to `give_up`; when that fails or is missing, the job stays for another
  // kLongestWait, and a failure is appended to its error.
  const struct {
    Duration age;
    RetryQueue::Handler give_up;
    std::string left;  // the job's error, when it stays
    Duration wait;
  } cases[] = {
      {24h - 1ns, take, "out of reach", 2min},
      {24h, take, "", {}},
      {24h, fail, "out of reach; give up failed: no for out of reach", 1h},
      {24h, nullptr, "out of reach", 1h},
  };
  for (const auto& c : cases) {
    std::filesystem::remove(path_);
    const auto queue = Open();
    queue->GiveUp(c.give_up);
    RetryJob job = Job("a");
    // After the minute's wait below, the job is exactly `age` old when Tick runs.
    job.first = now_ + 1min - c.age;
    ASSERT_TRUE(queue->Add(job));
    now_ = now_ + 1min;
    EXPECT_EQ(queue->Tick(Context()), 1u);
    for (const std::vector<RetryJob>& pending : {queue->Pending(), Open()->Pending()}) {
      ASSERT_EQ(pending.size(), c.left.empty() ? 0u : 1u);
      if (pending.empty()) continue;
      EXPECT_EQ(pending[0].error, c.left);
      EXPECT_EQ(pending[0].next, now_ + c.wait);
    }
  }
}

TEST_F(RetryQueueTest, AClockThatWasAheadHoldsNothingUp) {
  const Time right = now_;
  now_ = right + 30 * 24h;
  ASSERT_TRUE(Open()->Add(Job("a")));
  now_ = right + 30min;
  ASSERT_TRUE(Open()->Add(Job("b")));
  // By the right time "b" is due in 31 minutes, which is within kLongestWait, yet it must run at
  // once like "a": both were queued in what is now the future.
  now_ = right;
  const auto queue = Open();
  EXPECT_EQ(queue->Tick(Context()), 2u);
  EXPECT_EQ(queue->Tick(Context()), 0u) << "both wait as usual from now on";
  // Both are given up here only if their `first` was set back as well: left 30 minutes ahead, "b"
  // would be just 23.5 hours old.
  now_ = right + 24h;
  queue->GiveUp([](const Context&, const RetryJob&) -> Result<> { return {}; });
  EXPECT_EQ(queue->Tick(Context()), 2u);
  EXPECT_EQ(Ids(queue->Pending()), "") << "given up after a day";
}

TEST_F(RetryQueueTest, AJobThatNobodyHandlesFails) {
  const auto queue = Open();
  ASSERT_TRUE(queue->Add(Job("a", "odd \"kind\"")));
  now_ = now_ + 1min;
  EXPECT_EQ(queue->Tick(Context()), 1u);
  EXPECT_EQ(queue->Pending().at(0).error, "retry: no handler for \"odd \\\"kind\\\"\"");
}

TEST_F(RetryQueueTest, StoppingTheProgramIsNoFailure) {
  const auto queue = Open();
  for (const char* id : {"a", "b"}) {
    RetryJob job = Job(id);
    job.first = now_ - 48h;
    ASSERT_TRUE(queue->Add(job));
  }
  queue->GiveUp([](const Context&, const RetryJob&) -> Result<> {
    ADD_FAILURE() << "given up untried";
    return {};
  });
  now_ = now_ + 1min;

  // The handler cancels the context it runs under, so "a" ends with the context's error and "b" is
  // not begun. Neither may count an attempt or change its due time; being two days old, a job that
  // had failed would be given up.
  Cancellation stop{Context()};
  const RetryQueue::Handler usual = std::exchange(handler_, [&](const Context& ctx, const RetryJob&) {
    stop.Cancel();
    return ctx.Alive();
  });
  EXPECT_EQ(queue->Tick(stop.context()), 1u);
  for (const RetryJob& job : queue->Pending()) {
    EXPECT_EQ(job.attempts, 1);
    EXPECT_EQ(job.error, "");
    EXPECT_EQ(job.next, now_);
  }
  // From here the jobs fail for real, and at their age they would go to the handler that reports a
  // test failure.
  queue->GiveUp(nullptr);
  handler_ = usual;
  EXPECT_EQ(queue->Tick(Context()), 2u) << "both are free again";
}

TEST_F(RetryQueueTest, AddKeepsTheFirstJobOfAnId) {
  const auto queue = Open();
  ASSERT_TRUE(queue->Add(Job("b")));
  ASSERT_TRUE(queue->Add(Job("a")));
  ASSERT_TRUE(queue->Add(Job("b", retry_kind::kSpeech)));
  EXPECT_EQ(queue->Pending().at(1).kind, retry_kind::kTarget);
  const Result<> nameless = queue->Add(Job(""));
  ASSERT_FALSE(nameless);
  EXPECT_EQ(nameless.error().text(), "retry: job without id");
}

TEST_F(RetryQueueTest, AJobThatCannotBeWrittenIsNotQueued) {
  const auto queue = Open();
  ASSERT_TRUE(queue->Add(Job("a")));
  log::Capture log;
  {
    // The new list is in place when this is noticed, and must not come back after a restart.
    const FolderRights rights(folder_.path(), 0300);
    // Without the read right the folder cannot be opened, which happens after the new list has
    // replaced the old one. The queue then has to put the list without "b" back into the file.
    EXPECT_FALSE(queue->Add(Job("b")));
  }
  EXPECT_THAT(log.Take(),
              ElementsAre(log::Record{log::Level::kError,
                                      "retry: saving the queue failed",
                                      {{"path", path_}, {"err", "open " + folder_.path() + ": Permission denied"}}}));
  EXPECT_EQ(Ids(queue->Pending()), "a");
  EXPECT_EQ(Ids(Open()->Pending()), "a");
  {
    const FolderRights rights(folder_.path(), 0500);
    EXPECT_FALSE(queue->Add(Job("b")));
  }
  EXPECT_EQ(Ids(queue->Pending()), "a");
  EXPECT_EQ(Ids(Open()->Pending()), "a");
}

// The disk is a pipe here, which takes the queue only once somebody reads.
TEST_F(RetryQueueTest, WhoOnlyLooksDoesNotWaitForTheDisk) {
  const auto queue = Open();
  const std::string pipe = path_ + ".tmp";
  ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
  const std::jthread writer([&queue] { (void)queue->Add(Job("a")); });
  Queue<std::string> seen(1);
  const std::jthread reader([&queue, seen](const std::stop_token& end) mutable {
    while (!end.stop_requested() && !queue->Has([](const RetryJob& job) { return job.id == "a"; })) {
      std::this_thread::yield();
    }
    seen.TryPush(Ids(queue->Pending()));
  });
  // Must not be an ASSERT: the read below lets the writer go on, and if it were skipped, the
  // writer's destructor would wait forever.
  EXPECT_EQ(seen.Pop(Context().Within(10s)).value_or("nothing"), "a");
  EXPECT_TRUE(file::Read(pipe));
}

TEST_F(RetryQueueTest, KeepsLinesThatAreNoJobs) {
  const std::string job =
      R"({"id":"b","kind":"route","request":{"id":"r-1","text":"call Ada","device":"hub","mode":"one-way",)"
      R"("recorded_at":"2026-10-02T09:00:00Z","origin":{"connector":"nats"}},"action":{"capability":"call.start",)"
      R"("params":{},"status":"error"},"index":-1,"target":"mirror","file":"r-1.wav","attempts":3,)"
      R"("first":"2026-10-02T09:00:01Z","next":"2026-10-02T09:04:01Z","error":"out of reach"})";
  ASSERT_TRUE(file::Replace(path_, "no job\n{\"id\":\"\"}\n" + json::Write(Job("b")) + '\n' + job + '\n'));
  const auto queue = Open();
  ASSERT_TRUE(queue->Add(Job("a")));
  std::vector<std::string> stored;
  ASSERT_TRUE(ReadLines(path_, [&stored](std::string_view line) { stored.emplace_back(line); }));
  // The file lists the jobs by id and then the lines that are no jobs. Pending goes by age, so the
  // older "b" is first there and "a" second.
  EXPECT_THAT(stored, ElementsAre(json::Write(queue->Pending().at(1)), job, "no job", R"({"id":""})"))
      << "the later line of an id counts";
}

}  // namespace
}  // namespace kesp::store
