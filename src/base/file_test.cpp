#include "base/file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "base/temp_folder_for_tests.h"

namespace kesp::file {
namespace {

mode_t ModeOf(const std::string& path) {
  struct stat info;
  return ::stat(path.c_str(), &info) == 0 ? info.st_mode & 0777 : 0;
}

TEST(File, ReadSaysWhyItFailed) {
  const TempFolder folder;
  const Result<std::string> missing = Read(folder.Path("none"));
  ASSERT_FALSE(missing);
  EXPECT_TRUE(IsMissing(missing.error()));
  EXPECT_EQ(missing.error().text(), "open " + folder.Path("none") + ": No such file or directory");

  const Result<std::string> not_a_file = Read(folder.path());
  ASSERT_FALSE(not_a_file);
  EXPECT_FALSE(IsMissing(not_a_file.error()));
}

TEST(File, OnlyTheOwnerMayReadWhatIsMade) {
  const TempFolder folder;
  ASSERT_TRUE(Replace(folder.Path("a/b/c"), "text"));
  EXPECT_EQ(ModeOf(folder.Path("a")), 0700);
  EXPECT_EQ(ModeOf(folder.Path("a/b")), 0700);
  EXPECT_EQ(ModeOf(folder.Path("a/b/c")), 0600);
  EXPECT_TRUE(MakeFolder(folder.Path("a/b/")));
  EXPECT_FALSE(MakeFolder(folder.Path("a/b/c")));
  EXPECT_FALSE(MakeFolder(folder.Path("a/b/c/d")));
}

TEST(File, AFailedReplaceLeavesTheOldFileAndNothingElse) {
  const TempFolder folder;
  const std::string path = folder.Path("settings");
  const std::string long_text(300'000, 'x');
  ASSERT_TRUE(Replace(path, long_text));
  const Result<> failed = Replace(path, [&](const Write& write) -> Result<> {
    TRY(write(long_text + long_text));
    return Error("no more");
  });
  ASSERT_FALSE(failed);
  EXPECT_EQ(failed.error().text(), "no more");
  EXPECT_EQ(Read(path).value(), long_text);
  EXPECT_FALSE(std::filesystem::exists(path + ".tmp"));
}

TEST(File, WhatIsSetAsideIsNeverLost) {
  const TempFolder folder;
  const std::string path = folder.Path("state.json");
  for (const std::string text : {"first", "second"}) {
    ASSERT_TRUE(Replace(path, text));
    const Result<std::string> aside = SetAside(path);
    ASSERT_TRUE(aside);
    EXPECT_EQ(*aside, path + (text == "first" ? ".broken-1" : ".broken-2"));
    EXPECT_EQ(Read(*aside).value(), text);
    EXPECT_FALSE(std::filesystem::exists(path));
  }
  EXPECT_FALSE(SetAside(path));
}

TEST(File, AFolderIsHeldOnce) {
  const TempFolder parent;
  const std::string folder = parent.Path("data");
  {
    const Result<FolderLock> first = FolderLock::Take(folder);
    ASSERT_TRUE(first);
    const Result<FolderLock> second = FolderLock::Take(folder);
    ASSERT_FALSE(second);
    EXPECT_TRUE(second.error().Is<InUse>());
    EXPECT_THAT(second.error().text(), testing::HasSubstr(folder));
  }
  EXPECT_TRUE(FolderLock::Take(folder));
}

}  // namespace
}  // namespace kesp::file
