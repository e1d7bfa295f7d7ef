/*
 * Runs a store of chats and messages, loaded from a JSON fixture, through reading, sending,
 * marking as read, receiving and a broken file. The base class gives each test its own folder,
 * file and store, so what one test sends or marks cannot reach the next. The expected values rest
 * on the order, times and flags in the fixture, so a change there shifts numbers in several tests.
 */
#include "messaging/memory.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "capability/target.h"

namespace kesp::messaging {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// The messages stand out of order, so that sorting by time shows. The first chat claims four
// unread messages but holds three, one of them own; the second has a count and no messages.
constexpr std::string_view kChats = R"({"chats": [
  {"id": "home/!anna", "network": "whatsapp", "peer": {"handle": "@anna:x", "name": "Anna"}, "unread": 4, "messages": [
    {"id": "$2", "at": "2026-01-02T10:00:00Z", "text": "zwei", "unread": true},
    {"id": "$1", "at": "2026-01-02T09:00:00Z", "kind": "voice", "seconds": 7, "duration": 1000, "media": "m1",
     "unread": true},
    {"id": "$3", "at": "2026-01-02T11:00:00Z", "text": "drei", "own": true, "unread": true}]},
  {"id": "home/!secret", "encrypted": true, "unread": 4, "send_fail": "unavailable"},
  {"id": "home/!down", "send_fail": "unavailable"}]})";

class MemoryTest : public testing::Test {
 protected:
  std::vector<std::string> Ids(size_t limit) {
    std::vector<std::string> ids;
    for (const Message& message : memory_->Messages({}, "home/!anna", limit).value()) ids.push_back(message.id);
    return ids;
  }

  int64_t Unread() { return memory_->Chats({})->at(0).unread; }

  const TempFolder folder_;
  const std::string path_ = folder_.path() + "/messages.json";
  // Members are built in the order of declaration: the folder, the path in it, then the store,
  // which needs the file written first.
  const std::shared_ptr<Memory> memory_ = [this] {
    EXPECT_TRUE(file::Replace(path_, kChats));
    return Memory::Load(path_).value();
  }();
};

TEST_F(MemoryTest, PlaysAFile) {
  EXPECT_THAT(Ids(100), ElementsAre("$1", "$2", "$3"));
  EXPECT_THAT(Ids(2), ElementsAre("$2", "$3"));
  const Message voice = memory_->Messages({}, "home/!anna", 3)->at(0);
  EXPECT_EQ(voice.duration, 7s);
  EXPECT_EQ(voice.chat, "home/!anna");
  EXPECT_EQ(*memory_->Media({}, voice), "media:m1");
  EXPECT_FALSE(memory_->Media({}, Message()));

  const std::vector<Chat> chats = memory_->Chats({}).value();
  EXPECT_EQ(Rfc3339(chats.at(0).last_at), "2026-01-02T11:00:00Z");
  // $1 and $2 count. $3 is flagged as unread too, but it is own, so the stated 4 becomes 2. The
  // chat without messages keeps its stated 4.
  EXPECT_EQ(chats.at(0).unread, 2);
  EXPECT_EQ(chats.at(1).unread, 4);
  EXPECT_TRUE(memory_->Messages({}, "nowhere", 5)->empty());
}

TEST_F(MemoryTest, KeepsWhatIsSent) {
  EXPECT_EQ(*memory_->Send({}, {.chat = "home/!anna", .text = "Hallo", .key = "a"}), "$sent1");
  // The same key gives the first id again and stores nothing, hence three entries in Sent() after
  // four calls.
  EXPECT_EQ(*memory_->Send({}, {.chat = "home/!anna", .text = "Hallo", .key = "a"}), "$sent1");
  // Reactions share the counter with texts, so $sent3 comes next, but they do not appear among the
  // messages.
  EXPECT_EQ(*memory_->Send({}, {.chat = "home/!anna", .emoji = "👍", .reply_to = "$1", .key = "b"}), "$react2");
  EXPECT_EQ(*memory_->Send({}, {.chat = "home/!anna", .text = "Bis dann", .key = "c"}), "$sent3");
  EXPECT_EQ(memory_->Sent().size(), 3u);
  EXPECT_THAT(Ids(3), ElementsAre("$3", "$sent1", "$sent3"));
  EXPECT_TRUE(memory_->Messages({}, "home/!anna", 1)->at(0).own);

  const std::pair<std::string, std::string> failures[] = {
      {"home/!nobody", "messaging: not_found: no chat home/!nobody"},
      {"home/!secret", "messaging: encrypted: encrypted chat"},
      {"home/!down", "messaging: unavailable: fixture failure"},
  };
  // These failures use up neither the key "d" nor a number: the send after the loop gets $sent4
  // with that key. The secret chat is also set to be unavailable, yet its encryption is what is
  // reported.
  for (const auto& [chat, text] : failures) {
    const Error error = memory_->Send({}, {.chat = chat, .text = "Hallo", .key = "d"}).error();
    EXPECT_EQ(error.text(), text);
    EXPECT_TRUE(capability::IsFinal(error));
  }
  EXPECT_EQ(*memory_->Send({}, {.chat = "home/!anna", .text = "Hallo", .key = "d"}), "$sent4");
}

TEST_F(MemoryTest, MarksUpToAMessage) {
  ASSERT_TRUE(memory_->MarkRead({}, "home/!anna", "$1"));
  EXPECT_EQ(Unread(), 1);
  // An id that the chat does not have marks everything as read.
  ASSERT_TRUE(memory_->MarkRead({}, "home/!anna", "unknown"));
  EXPECT_EQ(Unread(), 0);
}

TEST_F(MemoryTest, TellsOfWhatComesIn) {
  int64_t seen = 0;
  // The callback reads the store again, so the new message must already be counted when it runs: 2
  // + 1 = 3.
  memory_->Watch([&] { seen = Unread(); });
  memory_->Receive({.message = {.id = "$4", .chat = "home/!anna", .text = "vier", .unread = true}});
  EXPECT_EQ(seen, 3);
  EXPECT_THAT(Ids(9), ElementsAre("$4", "$1", "$2", "$3"));  // without a time, it is the oldest
  memory_->Watch({});
  memory_->Receive({.message = {.id = "$5", .chat = "home/!anna", .unread = true}});
  EXPECT_EQ(seen, 3);
}

TEST_F(MemoryTest, SaysWhichFileIsBroken) {
  ASSERT_TRUE(file::Replace(path_, R"({"chats": 1})"));
  EXPECT_THAT(Memory::Load(path_).error().text(), testing::StartsWith("messaging fixture " + path_ + ": chats: "));
}

}  // namespace
}  // namespace kesp::messaging
