/*
 * Runs sweeps on real files in a temporary folder with a clock that stands still, so that ages are
 * exact to the nanosecond. The callbacks for cards and tasks are fakes that check the time limit
 * they are given and return set numbers. Record makes a file with a chosen date, and Left lists
 * what a sweep spared. Keep times start at 0, so each test turns on just what it needs.
 */
#include "store/retention.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::store {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

const Time kNoon(1'800'000'000);

class RetentionTest : public testing::Test {
 protected:
  RetentionTest() {
    retention_.recordings = folder_.path();
    retention_.now = [] { return kNoon; };
    retention_.needed = [] { return Retention::Names{"open.item", "card"}; };
    // Expects the limit for a keep time of 48 hours, so tests that let cards expire set just that.
    // The two cards show that `keep` goes by the needed names.
    retention_.prune_cards = [this](const Time& before, const Retention::KeepCard& keep) -> Result<size_t> {
      EXPECT_EQ(before, kNoon - 48h);
      core::Card card;
      card.request_id = "card";
      EXPECT_TRUE(keep(card));
      card.request_id = "other";
      EXPECT_FALSE(keep(card));
      return cards_;
    };
    retention_.prune_tasks = [](const Time& before) -> Result<size_t> {
      EXPECT_EQ(before, kNoon - 48h);
      return 2;
    };
  }

  // What was there is dated, be it a file, a folder or a link.
  void Date(const std::string& name, const Time& time) {
    const timespec stamp{time.seconds(), time.nanos()};
    const timespec times[] = {stamp, stamp};
    // Without the flag the date would go to the target of a link, and "nowhere" does not exist.
    ASSERT_EQ(::utimensat(AT_FDCWD, folder_.Path(name).c_str(), times, AT_SYMLINK_NOFOLLOW), 0);
  }

  void Record(const std::string& name, const Time& time) {
    // Written before it is dated, since writing sets the time anew.
    ASSERT_TRUE(file::Replace(folder_.Path(name), "sound"));
    Date(name, time);
  }

  std::vector<std::string> Left() const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder_.path()))
      names.push_back(entry.path().filename());
    std::ranges::sort(names);
    return names;
  }

  const TempFolder folder_;
  // What pruning cards gives back; the callback reads it during the sweep, so a test can change it
  // before.
  Result<size_t> cards_ = 1;
  Retention retention_;
};

TEST_F(RetentionTest, RemovesOldRecordingsThatNobodyNeeds) {
  retention_.keep_recordings = 24h;
  const Time old = kNoon - 24h - 1ns;
  Record("old.wav", old);
  Record("old", old);
  // A file of exactly the keep time stays, since only what is earlier than the limit goes.
  Record("at the limit.wav", kNoon - 24h);
  Record("open.item.wav", old);
  std::filesystem::create_directory(folder_.Path("folder"));
  std::filesystem::create_symlink("nowhere", folder_.Path("link"));
  Date("folder", old);
  Date("link", old);

  const Swept swept = retention_.Sweep();
  EXPECT_TRUE(swept.outcome);
  EXPECT_EQ(swept.recordings, 2u);
  EXPECT_EQ(swept.cards + swept.tasks, 0u) << "these have a time of their own";
  EXPECT_THAT(Left(), ElementsAre("at the limit.wav", "folder", "link", "open.item.wav"));
}

TEST_F(RetentionTest, KeepsRecordingsWhenOnlyCardsHaveAnEnd) {
  retention_.keep_cards = 48h;
  Record("old.wav", Time());
  const Swept swept = retention_.Sweep();
  EXPECT_EQ(swept.recordings, 0u);
  EXPECT_EQ(swept.cards, 1u);
  EXPECT_EQ(swept.tasks, 2u);
  EXPECT_THAT(Left(), ElementsAre("old.wav"));
}

TEST_F(RetentionTest, AFailureStopsNothingElse) {
  retention_.keep_recordings = 24h;
  retention_.keep_cards = 48h;
  cards_ = Error("cards are stuck");
  Record("1.wav", Time(1));
  Record("2.wav", Time(1));
  // Without the right to write, the folder can still be listed, but nothing in it removed.
  const FolderRights rights(folder_.path(), 0500);
  const Swept swept = retention_.Sweep();
  ASSERT_FALSE(swept.outcome);
  // The names are sorted and recordings come first, so the joined text has a fixed order.
  EXPECT_EQ(swept.outcome.error().text(), "remove " + folder_.Path("1.wav") + ": Permission denied\nremove " +
                                              folder_.Path("2.wav") + ": Permission denied\ncards are stuck");
  EXPECT_EQ(swept.tasks, 2u);
}

TEST_F(RetentionTest, AMissingFolderHoldsNothing) {
  retention_.keep_recordings = 24h;
  retention_.recordings = folder_.Path("none");
  EXPECT_TRUE(retention_.Sweep().outcome);
  // A file in place of the folder is a real failure, unlike a folder that is missing.
  Record("file", kNoon);
  retention_.recordings = folder_.Path("file");
  EXPECT_FALSE(retention_.Sweep().outcome);
}

TEST_F(RetentionTest, RunLogsWhatItDid) {
  using Record = log::Record;
  const Record removed{log::Level::kInfo, "retention sweep", {{"audio", 0}, {"cards", 1}, {"tasks", 0}}};
  // A failed pruning counts as nothing removed, so the error is all that is logged.
  const Record failed{log::Level::kError, "retention sweep", {{"err", "cards are stuck"}}};
  const struct {
    Result<size_t> cards;
    std::vector<Record> records;
  } cases[] = {{0, {}}, {1, {removed}}, {Error("cards are stuck"), {failed}}};

  for (const auto& c : cases) {
    log::Capture log;
    Cancellation stop{Context()};
    retention_.keep_cards = 48h;
    cards_ = c.cards;
    // Tasks are pruned last, so the sweep is complete when this ends the context, and Run returns
    // instead of sleeping for a day.
    retention_.prune_tasks = [&stop](const Time&) -> Result<size_t> {
      stop.Cancel();
      return 0;
    };
    retention_.Run(stop.context());
    EXPECT_EQ(log.Take(), c.records);
  }
  retention_.keep_cards = 0h;
  retention_.Run(Context());  // returns, since there is nothing to do
}

}  // namespace
}  // namespace kesp::store
