/*
 * Runs Sealing with a real store and client against a test homeserver, and judges it by session
 * ids, error texts and the number of keys that reached each device. The fixture logs in as Alex on
 * the device KESP and gives Anna a phone; tests add other people and devices as they need them.
 * Time stands still unless a test moves `time_`. After changing the devices of somebody already
 * looked up, tests call `people_.Changed` before they seal again.
 */
#include "messaging/matrix/e2ee/sealing.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "capability/target.h"
#include "messaging/matrix/e2ee/friend_for_tests.h"
#include "messaging/matrix/e2ee/known_rooms.h"
#include "messaging/matrix/e2ee/signer_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using testing::HasSubstr;

const std::string kAnna = "@anna:home.example";
const std::string kAlex = "@alex:home.example";
const std::string kBen = "@ben:home.example";
const std::string kRoom = "!room:home.example";

class SealingTest : public testing::Test {
 protected:
  // The tables must exist before the first message is sealed, as nothing here makes them later.
  SealingTest() {
    own_->Publish({}, SystemNow()).value();
    store_
        ->Do([](Store::Change& change) {
          Channels::MakeTables(change);
          People::MakeTables(change);
          RoomKeys::MakeTables(change);
          KnownRooms::MakeTables(change);
        })
        .value();
    Require(Trust::kNone);
  }

  Result<json::Value> Seal(const std::vector<std::string>& members, const Lifetime& lifetime = {}) {
    return sealing_->Seal({}, {.room = kRoom, .members = members}, lifetime, "m.room.message", content_);
  }

  // The id of the session that a message is sealed with.
  std::string Session(const std::vector<std::string>& members, const Lifetime& lifetime = {}) {
    // A failure gives the error's text in place of an id, so the same helper serves tests that
    // expect one.
    const Result<json::Value> sealed = Seal(members, lifetime);
    return sealed ? (*sealed)["session_id"].TextOrEmpty() : sealed.error().text();
  }

  // How many keys have been sent to somebody's phone.
  size_t Keys(const std::string& user) { return home_.Messages(user, "PHONE"); }

  // Builds Sealing anew, which also forgets its room sessions; the store and the keys in it stay.
  void Require(Trust least) { sealing_.emplace(*store_, *own_, people_, channels_, room_keys_, least, now_); }

  const json::Value content_ = json::Object{{"body", "Hallo <b>Ü</b>"}};
  Time time_ = SystemNow();
  // Reads `time_` at each call, so a test that moves it moves the clock of the channels, room keys
  // and sealing together.
  const Now now_ = [this] { return time_; };

  TestHomeserver home_;
  const TempFolder folder_;
  const Client client_{home_.url(), home_.LogIn(kAlex, "KESP")};
  // Members are built in the order they stand in, and each of the following takes references to
  // earlier ones, so the order matters.
  const std::unique_ptr<Store> store_ = Store::Open(folder_.Path("store")).value();
  const std::unique_ptr<OwnKeys> own_ = OwnKeys::Load(*store_, "key", client_, kAlex, "KESP").value();
  People people_{*store_, *own_, client_};
  const Channels channels_{*store_, *own_, client_, now_};
  const RoomKeys room_keys_{*own_, people_, time_, now_};
  std::optional<Sealing> sealing_;

  const Friend anna_{home_, kAnna, "PHONE"};
};

// Newcomers get the key of the running session, while those who have it are not sent it again. The
// last check shows that the sending device is left out.
TEST_F(SealingTest, OneKeyServesManyMessagesAndIsSentOnce) {
  const std::string first = Session({kAlex, kAnna});
  EXPECT_EQ(Keys(kAnna), 1);
  EXPECT_EQ(Session({kAlex, kAnna}), first);
  EXPECT_EQ(Keys(kAnna), 1);

  const Friend ben(home_, kBen, "PHONE");
  const Friend phone(home_, kAlex, "PHONE");
  people_.Changed({kAlex});
  EXPECT_EQ(Session({kAlex, kAnna, kBen}), first) << "who comes later reads from there on";
  EXPECT_EQ(Keys(kBen), 1);
  EXPECT_EQ(Keys(kAlex), 1);
  EXPECT_EQ(Keys(kAnna), 1);
  EXPECT_EQ(home_.Messages(kAlex, "KESP"), 0);
}

// Goes through each reason for a new session: the message count, the age, a member who left, a
// device that is gone, and a failed sharing.
TEST_F(SealingTest, ASessionEnds) {
  const Friend ben(home_, kBen, "PHONE");
  const Friend laptop(home_, kAnna, "LAPTOP");
  const Lifetime lifetime = Lifetime::Read(json::Object{{"rotation_period_msgs", 3}, {"rotation_period_ms", 60'000}});
  const std::vector<std::string> members = {kAlex, kAnna, kBen};
  std::string last = Session(members, lifetime);
  const auto is_new = [&](const std::vector<std::string>& now_there) {
    // std::exchange returns the old id as a string of its own, while the right side refers to
    // `last` and is compared after the new id is in it.
    return std::exchange(last, Session(now_there, lifetime)) != last;
  };
  EXPECT_FALSE(is_new(members));
  EXPECT_FALSE(is_new(members));
  EXPECT_TRUE(is_new(members)) << "after three messages";
  // The session that began with the fourth message is 59 seconds old here, below the limit of 60;
  // one second later it is no longer below it.
  time_ = time_ + std::chrono::seconds(59);
  EXPECT_FALSE(is_new(members));
  time_ = time_ + std::chrono::seconds(1);
  EXPECT_TRUE(is_new(members)) << "after a minute";
  EXPECT_TRUE(is_new({kAlex, kAnna})) << "Ben has left";
  home_.LogOut(kAnna, "LAPTOP");
  people_.Changed({kAnna});
  EXPECT_TRUE(is_new({kAlex, kAnna})) << "Anna has sold her laptop";

  // Ben joins a session that is still young, so only his key is sent, and that request fails. The
  // session is dropped with it, although Anna holds its key.
  home_.service().Fail("/sendToDevice", http::Refusal(500));
  EXPECT_THAT(Session(members, lifetime), HasSubstr("e2ee: share room key: "));
  EXPECT_TRUE(is_new({kAlex, kAnna})) << "Ben may have got the key";
  const size_t keys = Keys(kAnna);
  EXPECT_FALSE(is_new({kAlex, kAnna}));
  EXPECT_EQ(Keys(kAnna), keys);
}

// Zero messages leave the default of 100, and the huge time is cut to a year instead of
// overflowing.
TEST_F(SealingTest, OddLifetimesAreNotTaken) {
  const Lifetime odd = Lifetime::Read(json::Object{{"rotation_period_msgs", 0}, {"rotation_period_ms", INT64_MAX}});
  EXPECT_EQ(odd.messages, 100);
  EXPECT_GT(odd.time, std::chrono::days(7));
  EXPECT_EQ(Lifetime::Read(json::Value()).time, std::chrono::days(7));
}

// Opens the sealed event with the copy of the key that TakeSession put into the store. The
// relation must be found both outside and in the decrypted content.
TEST_F(SealingTest, ThisDeviceReadsWhatItWrites) {
  const json::Value relation = json::Object{{"rel_type", "m.replace"}, {"event_id", "$1"}};
  const json::Value edit = json::Object{{"body", "* um 8"}, {"m.relates_to", relation}};
  const Result<json::Value> sealed = sealing_->Seal({}, {.room = kRoom, .members = {kAlex, kAnna}}, {}, "m.odd", edit);
  ASSERT_TRUE(sealed) << sealed.error().text();
  EXPECT_EQ((*sealed)["m.relates_to"], relation) << "where the homeserver finds it";

  Event event = {.type = "m.room.encrypted", .sender = kAlex, .id = "$2", .content = *sealed};
  RoomKeys::Sessions sessions;
  // Open works on the event in place: its type turns from "m.room.encrypted" into the one that was
  // sealed.
  store_->Do([&](Store::Change& change) { room_keys_.Open(change, sessions, kRoom, event); }).value();
  EXPECT_EQ(event.unreadable, "");
  EXPECT_EQ(event.type, "m.odd");
  EXPECT_EQ(event.content, edit);
}

// The error names people in the order of the members, and not Alex, who counts as reached through
// this device. Once Anna's phone is signed, it alone gets the key.
TEST_F(SealingTest, EverybodyNeedsADeviceThatIsTrusted) {
  Require(Trust::kOwner);
  const Friend ben(home_, kBen, "PHONE");
  const Result<json::Value> sealed = Seal({kAlex, kBen, kAnna});
  ASSERT_FALSE(sealed);
  EXPECT_EQ(capability::FailureKind(sealed.error()), "untrusted");
  EXPECT_THAT(sealed.error().text(),
              testing::EndsWith("e2ee: no device the trust policy allows for @ben:home.example, @anna:home.example"));

  const Friend laptop(home_, kAnna, "LAPTOP");
  const CrossSigning keys(kAnna);
  keys.Publish(home_);
  keys.SignDevice(home_, "PHONE");
  people_.Changed({kAnna});
  EXPECT_TRUE(Seal({kAlex, kAnna}));
  EXPECT_EQ(Keys(kAnna), 1);
  EXPECT_EQ(home_.Messages(kAnna, "LAPTOP"), 0) << "which nobody has signed";
}

// The ghost has no devices and is passed over only when the audience names a bridge bot that is a
// member with a device. The last check goes through the fixture's Seal, which names no bot, so
// there the ghost is the one missing.
TEST_F(SealingTest, ABridgeReadsForThoseWithoutDevices) {
  const std::string bot = "@whatsappbot:home.example";
  const std::string ghost = "@whatsapp_49170:home.example";
  const auto seal = [&](const std::vector<std::string>& members) {
    const Audience audience = {.room = kRoom, .members = members, .bridge_bot = bot};
    const Result<json::Value> sealed = sealing_->Seal({}, audience, {}, "m.room.message", content_);
    return sealed ? "" : sealed.error().text();
  };
  EXPECT_THAT(seal({kAlex, ghost, bot}), HasSubstr("allows for " + bot));
  const Friend bridge(home_, bot, "PHONE");
  people_.Changed({bot});
  EXPECT_EQ(seal({kAlex, ghost, bot}), "");
  EXPECT_EQ(Keys(bot), 1);
  EXPECT_THAT(seal({kAlex, ghost}), HasSubstr("allows for " + bot)) << "it is not there";
  EXPECT_THAT(Session({kAlex, ghost, bot}), HasSubstr("allows for " + ghost)) << "no bridge's room";
}

TEST_F(SealingTest, AMessageThatNobodyCanReadIsNotWritten) {
  const Friend ben(home_, kBen, "PHONE");
  // The claim succeeds but holds no keys, so Anna's phone is unreachable without the request
  // failing. The answer is set again before each message that should meet it.
  home_.service().Fail("/keys/claim", http::Refusal(200, R"({"one_time_keys":{}})"));
  EXPECT_THAT(Session({kAlex, kAnna}), HasSubstr("e2ee: share room key: no device of the others can be written to"));
  home_.service().Fail("/keys/claim", http::Refusal(200, R"({"one_time_keys":{}})"));
  const std::string session = Session({kAlex, kAnna});
  EXPECT_THAT(session, HasSubstr("no device of the others"));
  const std::string working = Session({kAlex, kAnna});
  EXPECT_EQ(Keys(kAnna), 1);

  // Anna still holds the key, so Ben being unreachable is no error. He is not recorded as a
  // holder, and the next message in the same session sends him the key.
  home_.service().Fail("/keys/claim", http::Refusal(200, R"({"one_time_keys":{}})"));
  EXPECT_EQ(Session({kAlex, kAnna, kBen}), working) << "one who cannot read does not silence a group";
  EXPECT_EQ(Keys(kBen), 0);
  EXPECT_EQ(Session({kAlex, kAnna, kBen}), working);
  EXPECT_EQ(Keys(kBen), 1) << "he has new ones";
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
