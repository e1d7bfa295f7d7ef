#include "capture/key_log.h"

#include <gtest/gtest.h>

#include "base/temp_folder_for_tests.h"

namespace kesp::capture {
namespace {

class KeyLogs : public testing::Test {
 protected:
  const TempFolder data_;
  const file::FolderLock lock_ = file::FolderLock::Take(data_.path()).value();
};

TEST_F(KeyLogs, OutliveTheProgram) {
  const std::string name = "routing/notes.keys.jsonl";
  {
    const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, name).value();
    EXPECT_TRUE(log->Put("r1#0", "first"));
    EXPECT_TRUE(log->Put("r1#0", "second"));
    EXPECT_TRUE(log->Put("r2#0", ""));
  }
  EXPECT_EQ(
      file::Read(data_.Path(name)).value(),
      "{\"key\":\"r1#0\",\"id\":\"first\"}\n{\"key\":\"r1#0\",\"id\":\"second\"}\n{\"key\":\"r2#0\",\"id\":\"\"}\n");
  const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, name).value();
  EXPECT_EQ(log->Get("r1#0"), "second");
  EXPECT_EQ(log->Get("r2#0"), "");
  EXPECT_EQ(log->Get("r3#0"), std::nullopt);
}

TEST_F(KeyLogs, LoseNothingToDamagedLines) {
  ASSERT_TRUE(file::Replace(data_.Path("log"),
                            "{\"key\":\"a\",\"id\":\"1\"}\n\nnonsense\n{\"key\":\"\",\"id\":\"2\"}\n"
                            "{\"key\":\"b\",\"id\":\"3\"}\n{\"key\":\"c\",\"i"));
  const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, "log").value();
  EXPECT_EQ(log->Get("a"), "1");
  EXPECT_EQ(log->Get("b"), "3");
  EXPECT_EQ(log->Get(""), std::nullopt);
  ASSERT_TRUE(log->Put("d", "4"));
  EXPECT_EQ(KeyLog::Open(lock_, "log").value()->Get("d"), "4");
}

TEST_F(KeyLogs, KnowAKeyThatCouldNotBeWritten) {
  const std::unique_ptr<KeyLog> log = KeyLog::Open(lock_, "routing/log").value();
  ASSERT_TRUE(file::Replace(data_.Path("routing"), "a file where the folder belongs"));
  EXPECT_FALSE(log->Put("key", "id"));
  EXPECT_EQ(log->Get("key"), "id");
}

}  // namespace
}  // namespace kesp::capture
