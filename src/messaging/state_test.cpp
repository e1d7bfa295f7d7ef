/*
 * Tests State through its public methods, partly with a file in a temporary folder and partly in
 * memory alone. The tests with a file open a second State on the same path to see what really
 * reached the disk. The others pass small made-up times, so that order and age are decided by the
 * numbers and not by a clock.
 */
#include "messaging/state.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::messaging {
namespace {

// The first State lives in its own block, so it is gone before the second one reads the file. Both
// endpoints are marked as distinct from anna and only the first is then linked, which shows that a
// link clears the mark of its own endpoint alone.
TEST(State, WhatWasSettledSurvivesARestart) {
  const TempFolder folder;
  const std::string path = folder.Path("messaging/state.json");
  {
    State state(path);
    ASSERT_TRUE(state.SetDistinct("private|1", "anna"));
    ASSERT_TRUE(state.SetDistinct("private|2", "anna"));
    ASSERT_TRUE(state.Link("private|1", {.person = "anna", .name = "Anna Berg", .at = Time(10)}));
    ASSERT_TRUE(state.SetDefault("anna", {.identity = "private", .network = "signal"}));
    ASSERT_TRUE(state.SetReadOut({{"home/1", {.message = "m2", .at = Time(20)}}}));
    ASSERT_TRUE(state.SetSent("request#0", "event", Time(30)));
    EXPECT_TRUE(state.FirstHint("ben", Time(50)));
  }
  State state(path);
  EXPECT_EQ(state.Links().at("private|1").name, "Anna Berg");
  EXPECT_FALSE(state.IsDistinct("private|1", "anna")) << "a link says who it is";
  EXPECT_TRUE(state.IsDistinct("private|2", "anna"));
  EXPECT_EQ(state.DefaultOf("anna")->network, "signal");
  EXPECT_EQ(state.ReadOut("home/1")->message, "m2");
  EXPECT_EQ(state.Sent("request#0"), "event");
  EXPECT_FALSE(state.FirstHint("ben", Time(60)));
}

TEST(State, ABrokenFileIsKeptBesideTheNewOne) {
  const TempFolder folder;
  const std::string path = folder.Path("state.json");
  // Ends in the middle of a string, as a file that was only partly written would.
  const std::string broken = R"({"links": {"private|1": {"person": "an)";
  ASSERT_TRUE(file::Replace(path, broken));
  // Must exist before the State, whose constructor gives the warning.
  log::Capture log;
  State state(path);
  EXPECT_EQ(log.Take().size(), 1);
  EXPECT_TRUE(state.Links().empty());
  ASSERT_TRUE(state.SetDefault("anna", {.network = "signal"}));
  EXPECT_EQ(file::Read(path + ".broken-1").value(), broken);
  EXPECT_EQ(State(path).DefaultOf("anna")->network, "signal");
}

TEST(State, WhatCannotBeWrittenCountsAndIsWrittenWithTheNextChange) {
  const TempFolder folder;
  const std::string path = folder.Path("state.json");
  State state(path);
  {
    // Takes away the right to write in the folder until the block ends, so the new file cannot be
    // put there.
    const FolderRights none(folder.path(), 0500);
    EXPECT_FALSE(state.SetSent("request#0", "event", Time(1)));
  }
  EXPECT_EQ(state.Sent("request#0"), "event");
  // Removes nothing, yet the call still writes the key that was left over from the failed change.
  ASSERT_TRUE(state.Unlink("nothing to forget"));
  EXPECT_EQ(State(path).Sent("request#0"), "event");
}

TEST(State, CursorsNeverGoBackAndOldKeysGo) {
  State state;
  // The call with the older time succeeds as well: a cursor that stays where it is counts as no
  // error.
  for (const int second : {20, 10, 20}) {
    ASSERT_TRUE(state.SetReadOut({{"chat", {.message = std::to_string(second), .at = Time(second)}}}));
  }
  // The third round above had the same text as the first, so only a different message at time 20
  // can show that an equal time does not replace the cursor.
  ASSERT_TRUE(state.SetReadOut({{"chat", {.message = "of the same time", .at = Time(20)}}}));
  EXPECT_EQ(state.ReadOut("chat")->message, "20");

  // Stored first but with the newest time. The 2,000 keys that follow make 2,001, so exactly one
  // has to go: "0" with time 0, and not "late", which was stored earliest.
  ASSERT_TRUE(state.SetSent("late", "", Time(5000)));
  for (int i = 0; i < 2000; ++i) ASSERT_TRUE(state.SetSent(std::to_string(i), "", Time(i)));
  EXPECT_FALSE(state.Sent("0"));
  EXPECT_TRUE(state.Sent("1"));
  EXPECT_TRUE(state.Sent("late"));
}

TEST(State, FindsTheLastLinkByPersonOrByNameAlone) {
  State state;
  ASSERT_TRUE(state.Link("a", {.person = "anna", .name = "Anna", .at = Time(1)}));
  ASSERT_TRUE(state.Link("b", {.person = "anna", .name = "Anna", .at = Time(3)}));
  ASSERT_TRUE(state.Link("c", {.person = "", .name = "Gerda", .at = Time(2)}));
  const auto last = [&state](std::string_view person, std::string_view name) {
    const auto link = state.LastLink(person, name);
    return link ? link->first : "none";
  };
  EXPECT_EQ(last("anna", ""), "b");
  // No link has this person, so the link without a person is found by its name, whatever the case
  // of the letters.
  EXPECT_EQ(last("contact:gerda", "gerda"), "c");
  EXPECT_EQ(last("", "Gerda"), "c");
  // With neither person nor name all three links qualify, and "b" has the latest time, 3.
  EXPECT_EQ(last("", ""), "b");
  EXPECT_EQ(last("ben", "Ben"), "none");
}

}  // namespace
}  // namespace kesp::messaging
