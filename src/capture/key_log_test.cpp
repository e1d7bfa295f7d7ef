/*
 * Checks that a key's work is not repeated: after a reopening, with damaged lines in the file,
 * when the file cannot be written, and when several callers come at once. Most tests use Ask,
 * whose work would give "new", so any other answer shows that the id was remembered. The fixture
 * supplies a temporary folder and its lock, while the last test uses a log in memory alone.
 */
#include "capture/key_log.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "base/queue.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::capture {
namespace {

using namespace std::chrono_literals;

// What the log gives for a key that would get the id "new".
std::string Ask(KeyLog& log, std::string_view key) {
  return log.Once(Context(), key, [] { return "new"; }).value();
}

class KeyLogs : public testing::Test {
 protected:
  // Stands before the lock, which is taken on its path; members are destroyed in reverse, so the
  // lock goes before the folder does.
  const TempFolder data_;
  const file::FolderLock lock_ = file::FolderLock::Take(data_.path()).value();
};

TEST_F(KeyLogs, OutliveTheProgram) {
  const std::string name = "routing/notes.keys.jsonl";
  {
    const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, name).value();
    EXPECT_EQ(log->Once(Context(), "r1#0", [] { return "first"; }).value(), "first");
    // An empty id counts as done too, so the next call must give "" and not "new".
    EXPECT_EQ(log->Once(Context(), "r2#0", [] { return ""; }).value(), "");
    EXPECT_EQ(Ask(*log, "r2#0"), "");
  }
  EXPECT_EQ(file::Read(data_.Path(name)).value(),
            "{\"key\":\"r1#0\",\"id\":\"first\"}\n{\"key\":\"r2#0\",\"id\":\"\"}\n");
  const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, name).value();
  EXPECT_EQ(Ask(*log, "r1#0"), "first");
  EXPECT_EQ(Ask(*log, "r2#0"), "");
  EXPECT_EQ(Ask(*log, "r3#0"), "new");
}

TEST_F(KeyLogs, LoseNothingToDamagedLines) {
  // Two lines for "a", then a blank one, one that is no JSON, one with an empty key, one for "b",
  // and a last one that breaks off without a line end.
  ASSERT_TRUE(file::Replace(data_.Path("log"),
                            "{\"key\":\"a\",\"id\":\"0\"}\n{\"key\":\"a\",\"id\":\"1\"}\n\nnonsense\n"
                            "{\"key\":\"\",\"id\":\"2\"}\n{\"key\":\"b\",\"id\":\"3\"}\n{\"key\":\"c\",\"i"));
  const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, "log").value();
  EXPECT_EQ(Ask(*log, "a"), "1") << "the later line counts";
  EXPECT_EQ(Ask(*log, "b"), "3");
  EXPECT_EQ(Ask(*log, ""), "new");
  EXPECT_EQ(Ask(*log, "c"), "new");
  // The "c" recorded just above went in behind the broken last line; a fresh load finds it, so the
  // two did not run together.
  EXPECT_EQ(KeyLog::Open(lock_, "log").value()->Once(Context(), "c", [] { return "again"; }).value(), "new");
}

TEST_F(KeyLogs, KnowAKeyThatCouldNotBeWritten) {
  const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, "routing/log").value();
  // Done after opening, so that it is the append that fails: a plain file now has the name of the
  // folder.
  ASSERT_TRUE(file::Replace(data_.Path("routing"), "a file where the folder belongs"));
  log::Capture records;
  EXPECT_EQ(log->Once(Context(), "key", [] { return "id"; }).value(), "id");
  EXPECT_EQ(records.Take().at(0).message, "capture: recording a done key failed; a retry after restart may duplicate");
  EXPECT_EQ(Ask(*log, "key"), "id");
}

TEST_F(KeyLogs, LetOthersWithTheKeyWait) {
  KeyLog log;
  Queue<int> started(10);
  Queue<bool> ends(10);  // an item ends the work, well or not
  const Context patience = Context().Within(20s);
  const auto work = [&]() -> Result<std::string> {
    started.TryPush(1);
    if (!ends.Pop(patience).value()) return Error("no");
    return "id";
  };
  Tasks tasks;
  std::atomic<int> successes = 0;
  for (int i = 0; i < 4; ++i) {
    tasks.Go("caller", [&](const Context&) { successes += log.Once(patience, "a", work).has_value(); });
  }
  // Once this item arrives, one caller is inside the work and holds the key, so the caller with
  // 10ms can only wait and run out of time.
  ASSERT_TRUE(started.Pop(patience));
  EXPECT_TRUE(log.Once(Context().Within(10ms), "a", work).error().Is<DeadlinePassed>());
  EXPECT_EQ(Ask(log, "b"), "new") << "nobody waits for another key";
  ends.TryPush(false);
  ASSERT_TRUE(started.Pop(patience)) << "the next one tries";
  ends.TryPush(true);
  tasks.Join();
  // Of the four callers the first fails, the second does the work anew, and the other two get its
  // id: 4 - 1 = 3.
  EXPECT_EQ(successes, 3);
}

}  // namespace
}  // namespace kesp::capture
