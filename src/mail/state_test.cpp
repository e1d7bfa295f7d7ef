/*
 * Checks that the state survives in its file and that its limits drop the oldest entries first.
 * The first test writes with one State and reads with a second; the other works in memory alone.
 */
#include "mail/state.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::mail {
namespace {

const Time kNow = *ParseRfc3339("2026-12-31T10:00:00+01:00");

TEST(MailState, RemembersAfterARestart) {
  const TempFolder folder;
  const std::string path = folder.Path("data/mail-state.json");
  {
    // The scope ends the first State before its file is read.
    State state(path);
    EXPECT_TRUE(state.SetHeard("a", {}, kNow));
    // An empty list succeeds without creating the file.
    EXPECT_TRUE(file::IsMissing(file::Read(path).error()));
    EXPECT_TRUE(state.SetHeard("a", {"1", "2"}, kNow));
    EXPECT_TRUE(state.SetDelivered("r1#mail", {.id = "x", .thread = "t", .draft = true}, kNow));
  }
  // The offset of the time is kept, and the empty `leaving` does not appear.
  EXPECT_EQ(file::Read(path).value(),
            R"({"read_out":{"a":{"1":"2026-12-31T10:00:00+01:00","2":"2026-12-31T10:00:00+01:00"}},)"
            R"("sent":{"r1#mail":{"id":"x","thread_id":"t","draft":true,"at":"2026-12-31T10:00:00+01:00"}}})");
  const State state(path);
  EXPECT_TRUE(state.WasHeard("a", "2"));
  EXPECT_FALSE(state.WasHeard("b", "2"));
  EXPECT_EQ(json::Write(state.Delivered("r1#mail").value()), R"({"id":"x","thread_id":"t","draft":true})");
  EXPECT_FALSE(state.Delivered("r2#mail"));
}

TEST(MailState, ForgetsTheOldest) {
  State state;
  std::vector<std::string> many;
  // With "old" and "older" that makes 5,001 for account "a", one too many. "older" has to go, as
  // "old" was heard again; account "b" has its own limit.
  for (int i = 0; i < 4'999; ++i) many.push_back(std::to_string(i));
  EXPECT_TRUE(state.SetHeard("a", {"old", "older"}, kNow - std::chrono::hours(1)));
  EXPECT_TRUE(state.SetHeard("a", {"old"}, kNow));  // again
  EXPECT_TRUE(state.SetHeard("b", {"older"}, kNow - std::chrono::hours(2)));
  EXPECT_TRUE(state.SetHeard("a", many, kNow));
  EXPECT_TRUE(state.WasHeard("a", "old"));
  EXPECT_FALSE(state.WasHeard("a", "older"));
  EXPECT_TRUE(state.WasHeard("b", "older"));

  // Runs to 2,000 inclusive, which is 2,001 deliveries a second apart, so just the first is
  // dropped.
  for (int i = 0; i <= 2'000; ++i) {
    EXPECT_TRUE(state.SetDelivered(std::to_string(i), {}, kNow + std::chrono::seconds(i)));
  }
  EXPECT_FALSE(state.Delivered("0"));
  EXPECT_TRUE(state.Delivered("1"));
}

}  // namespace
}  // namespace kesp::mail
