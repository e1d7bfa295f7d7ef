/*
 * Checks what Kept does when its file is damaged or cannot be written. Each test ends by opening a
 * second Kept on the same path, which shows what reached the disk and not just what the first one
 * remembers.
 */
#include "base/kept.h"

#include <gtest/gtest.h>

#include "base/json_fields.h"
#include "base/temp_folder_for_tests.h"

namespace kesp {
namespace {

struct Heard {
  std::string last;
};
JSON_FIELDS(Heard, Field("last", &Heard::last))

const std::function<bool(Heard&)> kHearTwo = [](Heard& heard) {
  heard.last = "two";
  return true;
};

std::string LastOf(const Kept<Heard>& kept) {
  return kept.Look([](const Heard& heard) { return heard.last; });
}

TEST(Kept, ABrokenFileIsMovedAside) {
  const TempFolder folder;
  const std::string path = folder.Path("heard.json");
  ASSERT_TRUE(file::Replace(path, R"({"last":)"));
  // Must stand before `kept`, whose constructor already logs the warning.
  log::Capture log;
  Kept<Heard> kept(path, "what was heard");
  EXPECT_EQ(log.Take().size(), 1U);
  EXPECT_TRUE(kept.Change(kHearTwo));
  EXPECT_EQ(file::Read(path + ".broken-1").value(), R"({"last":)");
  EXPECT_EQ(LastOf(Kept<Heard>(path, "")), "two");
}

TEST(Kept, WhatCannotBeWrittenCountsAndIsWrittenWithTheNextChange) {
  const TempFolder folder;
  const std::string path = folder.Path("data/heard.json");
  Kept<Heard> kept(path, "what was heard");
  {
    // Without the right to write, nothing new can be created in the folder, so the change stays in
    // memory alone.
    const FolderRights rights(folder.path(), 0500);
    EXPECT_FALSE(kept.Change(kHearTwo));
  }
  EXPECT_EQ(LastOf(kept), "two");
  // This change reports nothing new, yet the earlier one is still marked as unwritten and goes to
  // the disk now.
  EXPECT_TRUE(kept.Change([](Heard&) { return false; }));
  EXPECT_EQ(LastOf(Kept<Heard>(path, "")), "two");
}

}  // namespace
}  // namespace kesp
