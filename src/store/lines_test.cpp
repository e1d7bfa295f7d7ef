/*
 * Checks Lines against real files in a temporary folder: what loading makes of line ends, blanks
 * and torn lines, and what appends and rewrites leave behind when they fail. The fixture holds one
 * Lines object for a file that does not exist at first. Put and Content go past it to the raw
 * bytes, so that a test can set up damage and see what was really written.
 */
#include "store/lines.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "base/temp_folder_for_tests.h"

namespace kesp::store {
namespace {

using testing::ElementsAre;

class LinesTest : public testing::Test {
 protected:
  void Put(std::string_view content) { ASSERT_TRUE(file::Replace(lines_.path(), content)); }
  std::string Content() const { return file::Read(lines_.path()).value_or("(no file)"); }

  std::vector<std::string> Load() const {
    std::vector<std::string> found;
    EXPECT_TRUE(lines_.Load([&found](std::string_view line) { found.emplace_back(line); }));
    return found;
  }

  const TempFolder temp_;
  const file::FolderLock folder_ = file::FolderLock::Take(temp_.path()).value();
  // The folder "new" is not there yet, so an append to the missing file has to make it. Declared
  // after the folder and its lock, this is destroyed before them.
  const Lines lines_{folder_, "new/lines.jsonl"};
};

TEST_F(LinesTest, LoadHandsOutWhatIsNotBlankAndWritesNothing) {
  const std::string long_line(300'000, 'x');
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"", {}},
      {"1\n2\n", {"1", "2"}},
      {"1\r\n 2 \r\r\n\n \t\n3\n", {"1", " 2 ", "3"}},
      {"1\n{\"cut", {"1", "{\"cut"}},
      {long_line + "\n1\n", {long_line, "1"}},
  };
  for (const auto& [content, lines] : cases) {
    Put(content);
    EXPECT_EQ(Load(), lines);
    // Loading must not mend a torn line; that is left to the next append.
    EXPECT_EQ(Content(), content);
  }
}

TEST_F(LinesTest, AMissingFileIsEmptyToItsOwnerAlone) {
  EXPECT_THAT(Load(), ElementsAre());
  EXPECT_FALSE(std::filesystem::exists(lines_.path()));
  const Result<> read = ReadLines(lines_.path(), [](std::string_view) {});
  ASSERT_FALSE(read);
  EXPECT_TRUE(file::IsMissing(read.error()));
}

TEST(Lines, KeepTheLockOfTheirFolder) {
  const TempFolder temp;
  {
    const Lines lines(file::FolderLock::Take(temp.path()).value(), "lines.jsonl");
    // The temporary lock is gone, so it is the one inside `lines` that still holds the folder.
    EXPECT_FALSE(file::FolderLock::Take(temp.path()));
  }
  EXPECT_TRUE(file::FolderLock::Take(temp.path()));
}

TEST_F(LinesTest, ALineOverTheLimitIsRefused) {
  // Exactly the limit is allowed; the line end that is added does not count.
  ASSERT_TRUE(lines_.Append(std::string(100, '1'), 100));
  const Result<> refused = lines_.Append(std::string(101, '2'), 100);
  ASSERT_FALSE(refused);
  EXPECT_TRUE(refused.error().Is<LineTooLarge>());
  EXPECT_EQ(refused.error().text(), "jsonl: line too large (101 bytes, limit 100)");
  EXPECT_EQ(Content(), std::string(100, '1') + "\n");
}

TEST_F(LinesTest, AnAppendThatFailsHalfwayLeavesNoTrace) {
  ASSERT_TRUE(lines_.Append("first"));
  {
    // "first" and its end take 6 of the 10, so the append can begin but not finish.
    const FileSizeLimit limit(10);
    EXPECT_FALSE(lines_.Append("lost with the full disk"));
  }
  EXPECT_EQ(Content(), "first\n");
  ASSERT_TRUE(lines_.Append("second"));
  EXPECT_THAT(Load(), ElementsAre("first", "second"));
}

TEST_F(LinesTest, AnAppendAfterATornLineStandsOnItsOwn) {
  Put("first\n{\"torn");
  // Has to put a line end first, or both would become one line.
  ASSERT_TRUE(lines_.Append("second"));
  EXPECT_THAT(Load(), ElementsAre("first", "{\"torn", "second"));
}

TEST_F(LinesTest, RewriteReplacesAllOrNothing) {
  ASSERT_TRUE(lines_.Append("old"));
  // Fails after a line was handed over, which must not reach the file.
  EXPECT_FALSE(lines_.Rewrite([](const Lines::Put& put) -> Result<> {
    TRY(put("new"));
    return Error("no more");
  }));
  EXPECT_EQ(Content(), "old\n");
  EXPECT_TRUE(lines_.Rewrite([](const Lines::Put& put) -> Result<> {
    TRY(put("1"));
    return put("2");
  }));
  EXPECT_EQ(Content(), "1\n2\n");
  EXPECT_TRUE(lines_.Rewrite([](const Lines::Put&) { return Result<>(); }));
  EXPECT_EQ(Content(), "");
}

}  // namespace
}  // namespace kesp::store
