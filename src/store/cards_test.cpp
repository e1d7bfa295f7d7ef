/*
 * Checks the store first in memory alone, then with its file. The tests of the file use a fixture
 * that holds the folder lock, so a test can open a second store on the same folder to see what a
 * restart would find, and read the lines past the store. Failures of the disk are provoked with
 * real means: a folder or a pipe in the place of a file, a limit on file sizes, or missing rights.
 * The last tests let several threads save at once and compare memory and file.
 */
#include "store/cards.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <thread>

#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::store {
namespace {

using std::chrono::seconds;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Optional;

// The defaults give requests the same device and time, so a case differs only in what it names.
core::Request MakeRequest(std::string id, std::string text, int64_t at = 1000, std::string device = "kitchen") {
  core::Request request;
  request.id = std::move(id);
  request.text = std::move(text);
  request.device = std::move(device);
  request.recorded_at = Time(at);
  return request;
}

core::Card MakeCard(std::string id, int64_t at = 1000, std::string spoken = "") {
  core::Card card;
  card.request_id = std::move(id);
  card.at = Time(at);
  card.spoken = std::move(spoken);
  return card;
}

std::vector<std::string> Ids(const std::vector<Cards::CardPtr>& cards) {
  std::vector<std::string> ids;
  for (const Cards::CardPtr& card : cards) ids.push_back(card->request_id);
  return ids;
}

std::string SpokenOf(const Cards& cards, std::string_view id) {
  const Cards::CardPtr card = cards.Card(id);
  // The text for a missing card differs from the empty `spoken` of a card made without one.
  return card != nullptr ? card->spoken : "(no card)";
}

TEST(Cards, ARepeatedRequestIsTheEarlierOne) {
  const struct {
    core::Request request;
    Duration window;
    std::optional<std::string> repeats;
  } cases[] = {
      {MakeRequest("a", "something else"), seconds(-1), "a"},
      {MakeRequest("b", "  buy\tMILK ", 1030), seconds(600), "a"},
      {MakeRequest("b", "buy milk", 970), seconds(30), "a"},
      {MakeRequest("b", "buy milk", 1030), seconds(10), std::nullopt},
      {MakeRequest("b", "buy milk", 1030, "hall"), seconds(600), std::nullopt},
      {MakeRequest("b", "buy milk"), seconds(0), "a"},
      {MakeRequest("b", "buy milk"), seconds(-1), std::nullopt},
      {MakeRequest("b", "buymilk"), seconds(600), std::nullopt},
  };
  for (const auto& c : cases) {
    // A new store for each case, which knows just "a" with "Buy milk" at 1000. The request at 970
    // is exactly 30 seconds away and still a repeat with a window of 30, while the one at 1030 is
    // too far for a window of 10.
    Cards cards(0);
    EXPECT_EQ(cards.Admit(MakeRequest("a", "Buy milk"), seconds(600)), std::nullopt);
    EXPECT_EQ(cards.Admit(c.request, c.window), c.repeats)
        << c.request.text << " at " << c.request.recorded_at.seconds();
  }
}

TEST(Cards, TheOldestRequestsAreForgottenBeyondTheCap) {
  Cards cards(3);
  for (const std::string id : {"a", "b", "c", "d"}) {
    EXPECT_EQ(cards.Admit(MakeRequest(id, "text of " + id), seconds(600)), std::nullopt);
    cards.SaveCard(MakeCard(id));
    // The second save of an id must not use up another place under the cap of 3.
    cards.SaveCard(MakeCard(id, 1000, "again"));
  }
  EXPECT_EQ(cards.Card("a"), nullptr);
  EXPECT_THAT(Ids(cards.RecentCards(-1)), ElementsAre("b", "c", "d"));
  // The content of "a" was forgotten along with it, so the same text is new again. Admitting "e"
  // pushes out "b", and "c" is still there to be repeated by "f".
  EXPECT_EQ(cards.Admit(MakeRequest("e", "text of a"), seconds(600)), std::nullopt);
  EXPECT_THAT(cards.Admit(MakeRequest("f", "text of c"), seconds(600)), Optional(std::string("c")));
}

TEST(Cards, RecentCardsAreOrderedByTheirTime) {
  Cards cards(-1);
  for (const auto& [id, at] : std::map<std::string, int64_t>{{"a", 5}, {"b", 9}, {"c", 7}, {"d", 7}}) {
    cards.SaveCard(MakeCard(id, at));
  }
  EXPECT_EQ(cards.Admit(MakeRequest("without a card", "hello"), seconds(0)), std::nullopt);
  // "c" and "d" have the same time. The later one comes first here, and last of the two when all
  // cards are given oldest first.
  EXPECT_THAT(Ids(cards.RecentCards(3)), ElementsAre("b", "d", "c"));
  EXPECT_THAT(Ids(cards.RecentCards(100)), ElementsAre("b", "d", "c", "a"));
  EXPECT_THAT(Ids(cards.RecentCards(-1)), ElementsAre("a", "c", "d", "b"));
  EXPECT_THAT(cards.RecentCards(0), IsEmpty());

  // The negative window lets all 50 requests with the same text pass as new. None of them has a
  // card, so they stand between the end of the order and the four cards without counting as found.
  for (int i = 0; i < 50; ++i) (void)cards.Admit(MakeRequest("new " + std::to_string(i), "hello"), seconds(-1));
  EXPECT_THAT(Ids(cards.RecentCards(1)), ElementsAre("b")) << "however many requests wait for their cards";
}

TEST(Cards, TheLogIsAskedBySpeakerOrElseByDevice) {
  // The log may grow to twice the cap, 4 entries, before it is cut back to 2.
  Cards cards(2);
  const auto found = [&cards](std::string_view speaker, std::string_view device, int64_t since) {
    std::string ids;
    for (const LogPtr& entry : cards.Recent(speaker, device, Time(since))) ids += entry->request_id;
    return ids;
  };
  cards.Append({"a", "ann", "kitchen", Time(1), {}});
  cards.Append({"c", "ann", "hall", Time(3), {}});
  cards.Append({"d", "bob", "kitchen", Time(4), {}});
  cards.Append({"b", "", "kitchen", Time(2), {}});  // was recorded earlier, and heard later
  // The device does not matter once a speaker is given: "c" was logged in the hall.
  EXPECT_EQ(found("ann", "kitchen", 0), "ca");
  EXPECT_EQ(found("ann", "kitchen", 2), "c");
  EXPECT_EQ(found("", "kitchen", 2), "db");
  EXPECT_EQ(found("", "", 0), "");
  cards.Append({"e", "bob", "kitchen", Time(5), {}});  // more than twice the cap
  // The times are 1 to 5 now, and the cut leaves those at 4 and 5.
  EXPECT_EQ(found("", "kitchen", 0), "ed");
}

class CardFileTest : public testing::Test {
 protected:
  std::unique_ptr<Cards> Open(int64_t max_cards = 0) const { return Cards::Open(folder_, max_cards).value(); }

  std::vector<std::string> Lines() const {
    std::vector<std::string> lines;
    EXPECT_TRUE(ReadLines(path_, [&lines](std::string_view line) { lines.emplace_back(line); }));
    return lines;
  }

  // The order of these members matters: the lock needs the folder, and the path comes from the
  // lock. They are destroyed the other way round, so the lock goes before the folder does.
  const TempFolder temp_;
  const file::FolderLock folder_ = file::FolderLock::Take(temp_.path()).value();
  const std::string path_ = folder_.Path("cards.jsonl");
};

TEST_F(CardFileTest, TheLatestStateOfACardOutlivesTheProgram) {
  {
    const auto cards = Open();
    cards->SaveCard(MakeCard("a", 1000, "first"));
    cards->SaveCard(MakeCard("b"));
    cards->SaveCard(MakeCard("a", 1000, "second"));
    EXPECT_EQ(SpokenOf(*cards, "a"), "second");
    // Each save adds a line and returns after the attempt to write it, so the earlier state of "a"
    // is still there. Opening the file again removes it, which leaves 2 lines.
    EXPECT_EQ(Lines().size(), 3);
  }
  const auto cards = Open();
  EXPECT_EQ(Lines().size(), 2);
  EXPECT_EQ(SpokenOf(*cards, "a"), "second");
  EXPECT_THAT(cards->Admit(MakeRequest("a", "new text"), seconds(-1)), Optional(std::string("a")));
}

TEST_F(CardFileTest, OnlyTheNewestCardsAreLoaded) {
  {
    const auto cards = Open();
    for (const std::string id : {"a", "b", "c", "d"}) cards->SaveCard(MakeCard(id));
  }
  EXPECT_THAT(Ids(Open(2)->RecentCards(-1)), ElementsAre("c", "d"));
  // The cap limits what is kept in memory. Older cards are still current in the file, so opening
  // with a smaller cap deletes none of them.
  EXPECT_EQ(Lines().size(), 4);
}

// A line that is damaged behind its id once removed the good state of its card.
TEST_F(CardFileTest, OnlyAWholeCardSupersedesAnEarlierOne) {
  const std::string good = json::Write(MakeCard("a", 1000, "good"));
  const std::string damaged = R"({"request_id":"a","at":"2026-01-01T00:00:00Z","actions":7})";
  const std::string nameless = json::Write(MakeCard(""));
  const std::string old = json::Write(MakeCard("b", 1000, "old"));
  const std::string current = json::Write(MakeCard("b", 1000, "current"));
  // Survey sees "old" as superseded, "good" and "current" as current, and the three between them
  // as foreign. Foreign lines do not count towards the cap of 2, so both cards are loaded, and the
  // rewrite drops "old" alone.
  ASSERT_TRUE(file::Replace(path_, old + "\n" + good + "\n" + damaged + "\r\nnot json\n" + nameless + "\n" + current));
  const auto cards = Open(2);
  EXPECT_EQ(SpokenOf(*cards, "a"), "good");
  EXPECT_EQ(SpokenOf(*cards, "b"), "current");
  EXPECT_EQ(cards->Card(""), nullptr);
  EXPECT_THAT(Lines(), ElementsAre(good, damaged, "not json", nameless, current));
}

TEST_F(CardFileTest, OpensOnAFullDisk) {
  {
    const auto cards = Open();
    for (const char* spoken : {"old", "current"}) cards->SaveCard(MakeCard("a", 1000, spoken));
  }
  log::Capture log;
  std::unique_ptr<Cards> cards;
  {
    // Lets no file grow while the store opens, so the rewrite without the old state fails. Reading
    // still works, and the failure is merely logged.
    const FileSizeLimit limit(0);
    cards = Open();
  }
  EXPECT_EQ(SpokenOf(*cards, "a"), "current");
  EXPECT_EQ(log.Take().at(0).message, "store: earlier states of cards stay in the file");
  EXPECT_EQ(Lines().size(), 2);
  cards->SaveCard(MakeCard("b"));
  // The limit is gone by now, so "b" reaches the file, and this opening can catch up on the
  // removal.
  EXPECT_THAT(Ids(Open()->RecentCards(-1)), ElementsAre("a", "b"));
}

TEST_F(CardFileTest, PruneRemovesWhatIsOldAndNotNeeded) {
  const auto cards = Open();
  for (const auto& [id, at] : std::map<std::string, int64_t>{{"a", 5}, {"b", 5}, {"c", 6}, {"d", 4}}) {
    cards->SaveCard(MakeCard(id, at));
  }
  EXPECT_EQ(cards->Prune(Time(), nullptr).value(), 0);
  const auto keep = [](const core::Card& card) { return card.request_id == "b"; };
  // "a", "b" and "d" are older than 6, and "b" is spared, which makes 2. "c" was made exactly at 6
  // and stays.
  EXPECT_EQ(cards->Prune(Time(6), keep).value(), 2);
  EXPECT_THAT(Ids(cards->RecentCards(-1)), ElementsAre("b", "c"));
  EXPECT_THAT(Ids(Open()->RecentCards(-1)), ElementsAre("b", "c"));
}

TEST_F(CardFileTest, PruneAlsoForgetsWhatTheFileNoLongerHolds) {
  const auto cards = Open();
  cards->SaveCard(MakeCard("a"));
  // Empties the file behind the back of the store. The survey then finds nothing to remove, which
  // counts as success, and the rule is still applied to the memory.
  ASSERT_TRUE(file::Replace(path_, ""));
  ASSERT_TRUE(cards->Prune(Time(2000), nullptr));
  EXPECT_EQ(cards->Card("a"), nullptr);
}

// The cards are gone from the file by then, so a later prune would not find them there.
TEST_F(CardFileTest, PruneForgetsAlsoWhenTheFolderCannotBeMadeDurable) {
  const auto cards = Open();
  cards->SaveCard(MakeCard("a"));
  ASSERT_EQ(::chmod(path_.c_str(), 0644), 0);  // to be read without the rights of root
  {
    // With 0300 the folder can be written and searched but not read. The new file can take its
    // place, but the folder cannot be opened for the sync, so Prune reports an error although the
    // lines are gone.
    const FolderRights rights(temp_.path(), 0300);
    EXPECT_FALSE(cards->Prune(Time(2000), nullptr));
  }
  EXPECT_EQ(cards->Card("a"), nullptr);
  EXPECT_THAT(Lines(), IsEmpty());
}

TEST_F(CardFileTest, AFailedPruneChangesNothing) {
  const auto cards = Open();
  cards->SaveCard(MakeCard("a"));
  // The rewrite fails before the card file is replaced. This is not the error for a lack of
  // durability, so the memory has to keep its card as well.
  ASSERT_TRUE(file::MakeFolder(path_ + ".tmp"));  // where the new file would be written
  EXPECT_FALSE(cards->Prune(Time(2000), nullptr));
  EXPECT_NE(cards->Card("a"), nullptr);
  EXPECT_EQ(Lines().size(), 1);
}

TEST_F(CardFileTest, ACardThatCannotBeWrittenIsServedAndFollowsLater) {
  auto cards = Open();
  // A folder in the place of the file makes each attempt to open it for writing fail, until it is
  // removed.
  ASSERT_TRUE(file::MakeFolder(path_));
  log::Capture capture;
  cards->SaveCard(MakeCard("a"));
  EXPECT_NE(cards->Card("a"), nullptr);
  cards->SaveCard(MakeCard("b", 1000, "first"));
  std::filesystem::remove(path_);
  cards->SaveCard(MakeCard("b", 1000, "second"));
  // The save of the second state succeeds and adds one line. Then WriteMissing adds "a" and "b" as
  // they are now, which makes 3.
  EXPECT_EQ(Lines().size(), 3);  // "b" had been missing, too
  const std::vector<log::Record> records = capture.Take();
  ASSERT_EQ(records.size(), 2U) << "the beginning and the end";
  EXPECT_EQ(records[0].fields.at(0).value, "open " + path_ + ": Is a directory");
  EXPECT_EQ(records[1].level, log::Level::kInfo);
  std::filesystem::remove(path_);
  ASSERT_TRUE(file::MakeFolder(path_));
  cards->SaveCard(MakeCard("c"));
  std::filesystem::remove(path_);
  // No other save follows that of "c", so it is left to the destructor to write it. The file with
  // "a" and "b" was removed before, hence "c" is alone after opening.
  cards.reset();
  cards = Open();
  EXPECT_THAT(Ids(cards->RecentCards(-1)), ElementsAre("c"));
}

// The disk is a pipe here, which takes the card only once somebody reads.
TEST_F(CardFileTest, NobodyElseWaitsForTheDisk) {
  const auto cards = Open();
  ASSERT_EQ(::mkfifo(path_.c_str(), 0600), 0);
  const log::Capture capture;  // of the complaint that a pipe cannot be synced
  Queue<bool> answers(1);
  // The saver is stuck in the pipe until the read below. The card is far larger than a pipe
  // usually holds, so it cannot disappear into the buffer.
  const std::jthread saver([&cards] { cards->SaveCard(MakeCard("a", 1000, std::string(200'000, 'x'))); });
  const std::jthread asker([&cards, answers]() mutable {
    while (cards->Card("a") == nullptr) std::this_thread::yield();
    answers.TryPush(cards->Admit(MakeRequest("a", "hello"), seconds(0)).has_value());
  });
  EXPECT_TRUE(answers.Pop(Context().Within(seconds(10))));
  EXPECT_TRUE(file::Read(path_));
  std::filesystem::remove(path_);  // the card follows at the end
}

// Saves of one card must reach memory and file in one order, or an older state is back after a restart.
TEST_F(CardFileTest, TheFileEndsWithTheStateInMemory) {
  const auto cards = Open();
  for (int round = 0; round < 50; ++round) {
    std::vector<std::jthread> savers;
    for (int i = 0; i < 8; ++i) {
      savers.emplace_back([&cards, i] { cards->SaveCard(MakeCard("a", 1000, "state " + std::to_string(i))); });
    }
    // Destroying the threads joins them, so all eight saves are finished before the comparison.
    // Which state wins is left open: the last line just has to be the one in memory.
    savers.clear();
    ASSERT_THAT(Lines().back(), HasSubstr(SpokenOf(*cards, "a")));
  }
}

TEST_F(CardFileTest, NoUpdateIsLost) {
  const auto cards = Open();
  cards->SaveCard(MakeCard("a"));
  {
    std::vector<std::jthread> updaters;
    for (int i = 0; i < 8; ++i) {
      updaters.emplace_back([&cards] {
        for (int n = 0; n < 10; ++n) {
          cards->Update("a", [&](core::Card& card) {
            // Reads through the store from within `change`, which works because only `saving_` is
            // held then. It also shows that the change is made to a copy that nobody sees before
            // it is saved.
            EXPECT_EQ(SpokenOf(*cards, "a"), card.spoken);  // others can read meanwhile
            card.spoken += '.';
            return true;
          });
        }
      });
    }
  }
  // 8 threads with 10 updates each add one dot at a time, so a lost update would leave fewer than
  // 80.
  EXPECT_EQ(SpokenOf(*cards, "a"), std::string(80, '.'));
  EXPECT_EQ(SpokenOf(*Open(), "a"), std::string(80, '.'));

  const auto refuse = [](core::Card& card) {
    card.spoken = "never saved";
    return false;
  };
  // The refused change has already altered its copy, and that copy must be thrown away. For an
  // unknown id `change` is not even called.
  EXPECT_EQ(cards->Update("a", refuse), nullptr);
  EXPECT_EQ(cards->Update("nobody", refuse), nullptr);
  EXPECT_THAT(SpokenOf(*cards, "a"), Not(HasSubstr("never")));
}

}  // namespace
}  // namespace kesp::store
