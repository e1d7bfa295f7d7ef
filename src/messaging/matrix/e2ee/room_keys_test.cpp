/*
 * Checks which events RoomKeys opens, for whom and in which room, and what reason it gives for the
 * others. The fixture works on a real store with a clock that tests can move and without a
 * homeserver, so devices become known only when a test writes them into the table. A sender
 * session makes both the keys and the sealed events; each key starts where the session stands at
 * that moment, so the order of Seal and Receive decides what can be read.
 */
#include "messaging/matrix/e2ee/room_keys.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/temp_folder_for_tests.h"
#include "messaging/matrix/e2ee/friend_for_tests.h"
#include "messaging/matrix/e2ee/known_rooms.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr char kRoom[] = "!room:home.example";
constexpr char kAnna[] = "@anna:home.example";
constexpr char kBen[] = "@ben:home.example";
constexpr char kBot[] = "@signalbot:home.example";
constexpr int64_t kStart = 1'800'000'000;  // when the device was made

class RoomKeysTest : public testing::Test {
 protected:
  RoomKeysTest() {
    EXPECT_TRUE(store_->Do([](Store::Change& change) {
      // Opening an event also looks into the tables of devices and of known rooms, so all three
      // sets are needed.
      People::MakeTables(change);
      KnownRooms::MakeTables(change);
      RoomKeys::MakeTables(change);
    }));
  }

  // Gives the session when its key opens something new.
  std::optional<std::string> Receive(const olm::RoomSender& session, const std::string& user = kAnna,
                                     const std::string& device = "PHONE", const std::string& room = kRoom) {
    // The curve25519 key is made up from user and device, so the same pair stands for the same
    // device in every letter.
    const Letter letter = {
        .content = Friend::Key(room, session), .user = user, .curve25519 = user + device, .ed25519 = "signs"};
    return store_->Do([&](Store::Change& change) { return keys_.Receive(change, letter); }).value();
  }

  void Read(Event& event, const std::string& room = kRoom) {
    EXPECT_TRUE(store_->Do([&](Store::Change& change) {
      // Starts empty for each event, so the session is loaded from the store again and a changed
      // key or device list takes effect at once.
      RoomKeys::Sessions sessions;
      keys_.Open(change, sessions, room, event);
    }));
  }

  // The text of an event, or why it stays closed.
  std::string Open(Event event, const std::string& room = kRoom) {
    Read(event, room);
    EXPECT_EQ(event.opened, event.unreadable.empty());
    return event.opened ? event.content["body"].TextOrEmpty() : event.unreadable;
  }

  static Event Wrote(const std::string& user, json::Object content, const std::string& id = "$1") {
    // Dated at the very moment the device was made, which is late enough not to count as
    // "before_device".
    return {.type = "m.room.encrypted", .sender = user, .id = id, .at = kStart * 1000, .content = std::move(content)};
  }

  const TempFolder folder_;
  const Client nobody_{"http://127.0.0.1:1"};
  const std::unique_ptr<Store> store_ = Store::Open(folder_.Path("store")).value();
  const std::unique_ptr<OwnKeys> own_ = OwnKeys::Load(*store_, "key", nobody_, "@alex:home.example", "KESP").value();
  People people_{*store_, *own_, nobody_};
  int64_t seconds_ = kStart;
  // The clock reads `seconds_` at each call, so a test lets time pass by adding to it.
  const RoomKeys keys_{*own_, people_, Time(kStart), [this] { return Time(seconds_); }};
  olm::RoomSender session_;
};

TEST_F(RoomKeysTest, ASessionSpeaksForItsOwnerInItsRoom) {
  const json::Object first = Friend::Seal(kRoom, session_, "Hallo");
  EXPECT_EQ(Open(Wrote(kAnna, first)), "no_key");
  const olm::RoomSender unrelated;
  Receive(unrelated);
  ASSERT_EQ(Receive(session_), session_.Id());
  EXPECT_EQ(Open(Wrote(kAnna, first)), "no_key");  // it was written before the key

  json::Object second = Friend::Seal(kRoom, session_, "Komm um acht");
  // What the event says of its sender's device plays no part: the session is found by its id and
  // by who sent the event. Ben has none of that id, while Anna's exists but belongs to another
  // room.
  second.Set("sender_key", "somebody else's");
  second.Set("device_id", "OTHER");
  EXPECT_EQ(Open(Wrote(kBen, second)), "no_key");
  EXPECT_EQ(Open(Wrote(kAnna, second), "!other:home.example"), "invalid");
  EXPECT_EQ(Open(Wrote(kAnna, second)), "Komm um acht");

  // Again under its own id, but no second time.
  EXPECT_EQ(Open(Wrote(kAnna, second)), "Komm um acht");
  EXPECT_EQ(Open(Wrote(kAnna, second, "$2")), "invalid");

  // The room is checked twice. In kRoom the session fits but the sealed text names the other room;
  // in the other room the session itself does not fit.
  const json::Object elsewhere = Friend::Seal("!other:home.example", session_, "for another room");
  EXPECT_EQ(Open(Wrote(kAnna, elsewhere)), "invalid");
  EXPECT_EQ(Open(Wrote(kAnna, elsewhere), "!other:home.example"), "invalid");
  // A ciphertext that is not text is turned away before any session is looked for.
  EXPECT_EQ(Open(Wrote(kAnna, {{"algorithm", "m.megolm.v1.aes-sha2"}, {"ciphertext", 5}})), "invalid");
}

// Somebody could say that the key that others write to Anna's phone with is theirs.
TEST_F(RoomKeysTest, ASessionIsOfADeviceWithBothItsKeys) {
  ASSERT_TRUE(Receive(session_));
  const json::Object sealed = Friend::Seal(kRoom, session_, "Hallo");
  for (const std::string ed25519 : {"another one", "signs"}) {
    const Person anna = {.user = kAnna,
                         .devices = {{.id = "PHONE", .curve25519 = std::string(kAnna) + "PHONE", .ed25519 = ed25519}}};
    ASSERT_TRUE(store_->Do([&](Store::Change& change) {
      // Stands in for a fetched list. In the first round the phone's curve25519 key comes with an
      // ed25519 key other than the letter's "signs", so the session is not genuine; in the second
      // both agree.
      change.Run("INSERT OR REPLACE INTO people VALUES (?, ?)", kAnna, json::Write(anna));
    }));
    EXPECT_EQ(Open(Wrote(kAnna, sealed)), ed25519 == "signs" ? "Hallo" : "invalid");
  }
}

// Ben has the key of Anna's session as well, and may send it before she does.
TEST_F(RoomKeysTest, NobodyCanKeepAnothersMessagesClosed) {
  ASSERT_TRUE(Receive(session_, kBen));
  const json::Object sealed = Friend::Seal(kRoom, session_, "Hallo");
  EXPECT_EQ(Open(Wrote(kAnna, sealed)), "no_key");
  // Ben's row does not block this one, as rows are told apart by user. Anna's key is taken after
  // "Hallo" was sealed, so a new message has to show that it works.
  EXPECT_EQ(Receive(session_), session_.Id());
  EXPECT_EQ(Open(Wrote(kAnna, Friend::Seal(kRoom, session_, "Da bin ich"), "$2")), "Da bin ich");
}

TEST_F(RoomKeysTest, TheBotOfABridgeWritesForEverybodyInItsRooms) {
  Receive(session_, kBot);
  Receive(session_, "");  // as a homeserver could deliver it
  const json::Object sealed = Friend::Seal(kRoom, session_, "Hallo");
  // The room has no known bot yet, so its name is empty, and the session stored under the empty
  // user must not be taken for the bot's.
  EXPECT_EQ(Open(Wrote(kAnna, sealed)), "no_key");
  const Event bridge = {.type = "m.bridge", .state_key = "signal", .content = json::Object{{"bridgebot", kBot}}};
  ASSERT_TRUE(store_->Do([&](Store::Change& change) { KnownRooms::Learn(change, kRoom, bridge); }));
  EXPECT_EQ(Open(Wrote(kAnna, sealed)), "Hallo");
}

TEST_F(RoomKeysTest, AKeyGivesWayToOneOfItsDeviceThatReachesFurtherBackAlone) {
  // Taken before anything is sealed, so it also opens "früh"; the key that Receive sends below
  // starts one message later.
  const json::Object first_key = Friend::Key(kRoom, session_);
  const json::Object early = Friend::Seal(kRoom, session_, "früh");
  ASSERT_TRUE(Receive(session_));
  const json::Object late = Friend::Seal(kRoom, session_, "spät");
  const auto receive = [&](const std::string& user, const std::string& device, const std::string& room) {
    json::Object content = first_key;
    content.Set("room_id", room);
    const Letter letter = {.content = content, .user = user, .curve25519 = user + device, .ed25519 = "signs"};
    return store_->Do([&](Store::Change& change) { return keys_.Receive(change, letter); }).value();
  };
  // Both letters carry the better key, but one comes from another device and one names another
  // room, so the stored key stays as it was.
  EXPECT_EQ(receive(kAnna, "OTHER", kRoom), std::nullopt);
  EXPECT_EQ(receive(kAnna, "PHONE", "!other:home.example"), std::nullopt);
  EXPECT_EQ(Open(Wrote(kAnna, early)), "no_key");
  EXPECT_EQ(receive(kAnna, "PHONE", kRoom), session_.Id());
  EXPECT_EQ(Open(Wrote(kAnna, early)), "früh");

  // By now the session stands behind both messages.
  EXPECT_EQ(Receive(session_), std::nullopt);  // which would take both back
  EXPECT_EQ(Open(Wrote(kAnna, early)), "früh");
  EXPECT_EQ(Open(Wrote(kAnna, late, "$2")), "spät");
}

TEST_F(RoomKeysTest, SaysWhatKeptAKeyBack) {
  Event event = Wrote(kAnna, Friend::Seal(kRoom, session_, "Hallo"));
  EXPECT_EQ(Open(event), "no_key");
  // Two minutes of difference are allowed: 119 seconds before the device was made still gives
  // "no_key", and the 2 more below make 121 and "before_device".
  event.at -= 119'000;  // clocks differ
  EXPECT_EQ(Open(event), "no_key");
  event.at -= 2'000;
  EXPECT_EQ(Open(event), "before_device");
  for (const auto& [code, reason] :
       {std::pair("m.blacklisted", "withheld"), {"m.unauthorised", "withheld"}, {"m.unverified", "unverified"}}) {
    const json::Object notice = {{"room_id", kRoom}, {"session_id", session_.Id()}, {"code", code}};
    ASSERT_TRUE(store_->Do([&](Store::Change& change) {
      // Each notice replaces the last one for this room and session. A notice also outweighs the
      // age of the event, which is still 121 seconds too early.
      keys_.Withhold(change, json::Object{{"type", "m.room_key.withheld"}, {"content", notice}});
    }));
    EXPECT_EQ(Open(event), reason);
  }
}

TEST_F(RoomKeysTest, KnowsWhatAMessageAnswers) {
  Receive(session_);
  Event event = Wrote(kAnna, Friend::Seal(kRoom, session_, "Um 8"));
  json::Object content = *event.content.Object();
  const json::Object relation = {{"rel_type", "m.replace"}, {"event_id", "$0"}};
  // Set beside the ciphertext and not sealed with it, so it has to be carried over to the opened
  // content.
  content.Set("m.relates_to", relation);
  event.content = content;
  Read(event);
  EXPECT_EQ(event.type, "m.room.message");
  EXPECT_EQ(event.content["m.relates_to"], relation);
}

TEST_F(RoomKeysTest, ReadsWhatItWritesItself) {
  // The key is filed under the device's own user, so the event has to come from Alex.
  ASSERT_TRUE(store_->Do([&](Store::Change& change) { keys_.Keep(change, kRoom, session_); }));
  EXPECT_EQ(Open(Wrote("@alex:home.example", Friend::Seal(kRoom, session_, "Bin da"))), "Bin da");
}

TEST_F(RoomKeysTest, ForgetsKeysOnlyOnceTheirRoomHadTimeToBecomeKnown) {
  const auto rooms = [this] {
    return store_->Do([this](Store::Change& change) { return keys_.Rooms(change); }).value();
  };
  Receive(session_);
  // The limit is 600 seconds: one short of it the first key is not listed, and one second later it
  // is. The key that comes in between is one second old when Forget runs, so it stays although it
  // is for the same room.
  seconds_ += 599;
  EXPECT_THAT(rooms(), IsEmpty());
  const olm::RoomSender later;
  Receive(later);
  seconds_ += 1;
  EXPECT_THAT(rooms(), ElementsAre(kRoom));
  const json::Object sealed = Friend::Seal(kRoom, session_, "Hallo");
  EXPECT_EQ(Open(Wrote(kAnna, sealed)), "Hallo");
  ASSERT_TRUE(store_->Do([this](Store::Change& change) { keys_.Forget(change, kRoom); }));
  EXPECT_EQ(Open(Wrote(kAnna, sealed)), "no_key");
  // Nothing new is opened by a key that is already stored, so an empty answer proves that the row
  // survived.
  EXPECT_EQ(Receive(later), std::nullopt);  // is still there
}

TEST_F(RoomKeysTest, NobodyCanFillTheDiskWithKeys) {
  const olm::RoomSender unused;
  // Comes first and so has the lowest number of the unused keys, which makes it the one to go.
  Receive(unused);
  Receive(session_);
  const json::Object sealed = Friend::Seal(kRoom, session_, "Hallo");
  ASSERT_EQ(Open(Wrote(kAnna, sealed)), "Hallo");
  ASSERT_TRUE(store_->Do([this](Store::Change& change) {
    // Writes 20,000 unused keys straight into the table; with `unused` that is one more than may
    // stay. The key of `session_` is older than all of these but has opened an event, so it is
    // spared.
    change.Run(
        "WITH RECURSIVE flood(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM flood WHERE id < 20000) "
        "INSERT INTO room_sessions (id, room, user, curve25519, ed25519, first, came, pickle) "
        "SELECT id, '!1', '@mallory:evil.example', '', '', 0, 0, '' FROM flood");
    keys_.Shorten(change);
  }));
  EXPECT_EQ(Open(Wrote(kAnna, sealed)), "Hallo");
  EXPECT_EQ(Receive(unused), unused.Id());  // had gone
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
