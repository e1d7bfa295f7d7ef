/*
 * Checks who gets a waiting answer, how long it waits and that it survives a restart. Without Open
 * the answers live in memory only, which is enough for the first two tests.
 */
#include "api/late_answers.h"

#include <gmock/gmock.h>

#include <chrono>

#include "base/temp_folder_for_tests.h"

namespace kesp::api {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const Time kNoon = *ParseRfc3339("2026-03-11T12:00:00+01:00");

std::vector<std::string> Take(LateAnswers& late, std::string_view device) {
  std::vector<std::string> texts;
  for (const LateAnswer& answer : late.Take(device)) texts.push_back(answer.text);
  return texts;
}

TEST(LateAnswers, GoToTheirDeviceOnce) {
  LateAnswers late;
  for (const std::string device : {"kitchen", "kitchenette", "kitchen:shelf", ""}) {
    late.Add({.at = kNoon, .device = device, .text = "for " + device});
  }
  // One answer waits under the empty name, yet asking with that name takes nothing.
  EXPECT_THAT(Take(late, ""), IsEmpty());
  EXPECT_THAT(Take(late, "kitchen"), ElementsAre("for kitchen", "for kitchen:shelf"));
  EXPECT_THAT(Take(late, "kitchen"), IsEmpty());
  EXPECT_THAT(Take(late, "kitchenette"), ElementsAre("for kitchenette"));
}

TEST(LateAnswers, AreKeptForADay) {
  LateAnswers late;
  late.Add({.at = kNoon, .device = "hall", .text = "old"});
  late.Add({.at = kNoon + std::chrono::minutes(1), .device = "hall", .text = "newer"});
  // Exactly a day after "old", which is enough to drop it, while "newer" is a minute short of
  // that.
  late.Add({.at = kNoon + std::chrono::hours(24), .device = "hall", .text = "new"});
  EXPECT_THAT(Take(late, "hall"), ElementsAre("newer", "new"));
}

// A device may be off when its reminder comes, and kesp be started anew before it asks.
TEST(LateAnswers, OutliveTheProgram) {
  const TempFolder folder;
  const file::FolderLock lock = file::FolderLock::Take(folder.path()).value();
  {
    LateAnswers late;
    ASSERT_TRUE(late.Open(lock));
    late.Add({.at = kNoon, .device = "hall", .text = "heard"});
    // Taken before the restart, so "heard" must be gone from the file as well. The inner block
    // ends the first object before the second opens the same file.
    EXPECT_THAT(Take(late, "hall"), ElementsAre("heard"));
    late.Add({.at = kNoon, .device = "hall", .text = "unheard"});
  }
  LateAnswers late;
  ASSERT_TRUE(late.Open(lock));
  EXPECT_THAT(Take(late, "hall"), ElementsAre("unheard"));
}

}  // namespace
}  // namespace kesp::api
