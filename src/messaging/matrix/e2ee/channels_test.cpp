/*
 * Tests Channels against a homeserver for tests and a store in a temporary folder. One side is
 * Alex's device with its own keys; the other is mostly a bare Olm account, whose messages Seal
 * puts together by hand so that a test can alter them inside or outside the encryption. Where a
 * recipient must receive or read something, a Friend takes that side. The clock stands still
 * unless a test moves it, and so the limits can be checked to the second.
 */
#include "messaging/matrix/e2ee/channels.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/hash.h"
#include "base/temp_folder_for_tests.h"
#include "messaging/matrix/e2ee/friend_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr char kAlex[] = "@alex:home.example";
constexpr char kAnna[] = "@anna:home.example";

class ChannelsTest : public testing::Test {
 protected:
  ChannelsTest() { EXPECT_TRUE(store_->Do(Channels::MakeTables)); }

  // A message of Anna's phone with this inside, over a new session.
  json::Value Seal(const json::Object& inside) {
    // Each message gets a fresh one-time key of Alex's. The account goes back into the store in
    // the same change, as Open needs the private half of the key to begin its side of the session.
    const auto add_key = [this](Store::Change& change) {
      olm::Account account = own_->Account(change).value();
      const std::string key = account.AddOneTimeKeys(1).begin()->second;
      own_->Save(change, account);
      return key;
    };
    const std::string& own = own_->identity().curve25519;
    olm::Session session = olm::Session::To(anna_, own, store_->Do(add_key).value()).value();
    const olm::Message message = session.Encrypt(json::Write(inside));
    // Type 0 is Olm's pre-key message, which carries the keys that the receiver needs to begin the
    // session. The first message of an outbound session is of this type.
    const json::Object sealed = {{"type", 0}, {"body", message.body}};
    return json::Object{{"type", "m.room.encrypted"},
                        {"sender", kAnna},
                        {"content", json::Object{{"algorithm", "m.olm.v1.curve25519-aes-sha2"},
                                                 {"sender_key", anna_.curve25519()},
                                                 {"ciphertext", json::Object{{own, sealed}}}}}};
  }

  std::optional<Letter> Open(const json::Value& message) {
    return store_->Do([&](Store::Change& change) { return channels_.Open(change, message); }).value();
  }

  std::vector<std::string> Broken() {
    std::vector<std::string> users;
    for (const Channels::Broken& one :
         store_->Do([&](Store::Change& change) { return channels_.FindBroken(change); }).value()) {
      users.push_back(one.user);
    }
    return users;
  }

  // The order counts: members are built from top to bottom and destroyed in reverse. So the folder
  // outlives the store inside it, and the store and the keys outlive channels_, which holds
  // references to both.
  const TempFolder folder_;
  TestHomeserver home_;
  const Client client_{home_.url(), home_.LogIn(kAlex, "KESP")};
  const std::unique_ptr<Store> store_ = Store::Open(folder_.Path("store")).value();
  const std::unique_ptr<OwnKeys> own_ = OwnKeys::Load(*store_, "key", client_, kAlex, "KESP").value();
  // The lambda below reads this at each call, so a test moves the clock of channels_ by changing
  // the number.
  int64_t seconds_ = 1'800'000'000;
  const Channels channels_{*store_, *own_, client_, [this] { return Time(seconds_); }};
  const olm::Account anna_ = olm::Account::New();
};

TEST_F(ChannelsTest, BelievesAMessageThatNamesBothItsDevices) {
  const json::Object honest = {
      {"type", "m.room_key"}, {"content", json::Object{{"room_id", "!1"}}},
      {"sender", kAnna},      {"keys", json::Object{{"ed25519", anna_.ed25519()}}},
      {"recipient", kAlex},   {"recipient_keys", json::Object{{"ed25519", own_->identity().ed25519}}}};
  const std::optional<Letter> letter = Open(Seal(honest));
  ASSERT_TRUE(letter);
  EXPECT_EQ(letter->type, "m.room_key");
  EXPECT_EQ(letter->content["room_id"], "!1");
  EXPECT_EQ(letter->user, kAnna);
  EXPECT_EQ(letter->curve25519, anna_.curve25519());
  EXPECT_EQ(letter->ed25519, anna_.ed25519());

  // Each turn spoils one member: another sender than outside, another recipient, a key that is not
  // Alex's, and no key of the sender. Seal makes a new session each time, so a refusal comes from
  // that member and not from a key that was used before.
  for (const auto& [member, value] :
       std::map<std::string, json::Value>{{"sender", "@ben:home.example"},
                                          {"recipient", "@ben:home.example"},
                                          {"recipient_keys", json::Object{{"ed25519", anna_.ed25519()}}},
                                          {"keys", json::Object()}}) {
    json::Object other = honest;
    other.Set(member, value);
    EXPECT_FALSE(Open(Seal(other))) << member;
  }
  // These messages could be decrypted and were refused for what they say. That must not count as a
  // broken session, or anybody could make this device begin new ones.
  EXPECT_THAT(Broken(), IsEmpty());
}

// One such message would stop kesp, and again after each start.
TEST_F(ChannelsTest, OutlivesAMessageThatLacksItsSendersKey) {
  json::Value message = Seal({});
  const json::Object content = *message["content"].Object();
  const std::string& own = own_->identity().curve25519;
  std::string body = FromBase64(content["ciphertext"][own]["body"].TextOrEmpty()).value();
  constexpr size_t kField = 2 + 32;  // a tag, the length and a key
  // After the first byte come fields of 34 bytes, so the third begins at 1 + 2 * 34 = 69. Its tag
  // 0x1a means field 3 with a length, and 0x20 is that length, 32. The check makes sure that the
  // next line cuts out one whole field and leaves the rest readable.
  ASSERT_EQ(body.substr(1 + 2 * kField, 2), "\x1a\x20");
  body.erase(1 + 2 * kField, kField);
  json::Object other = content;
  // Olm writes base64 without padding, so the text is cut to the characters that carry data: 4
  // bytes need (4 * 4 + 2) / 3 = 6 of them, not 8.
  const json::Object sealed = {{"type", 0}, {"body", Base64(body).substr(0, (body.size() * 4 + 2) / 3)}};
  other.Set("ciphertext", json::Object{{own, sealed}});
  EXPECT_FALSE(Open(json::Object{{"sender", kAnna}, {"content", other}}));
}

TEST_F(ChannelsTest, ABrokenSessionIsReplacedOnceAnHour) {
  const json::Value message = Seal({});
  // The empty inside names nobody, so no letter comes of it, but decrypting it still uses up the
  // message's key. That makes the second attempt fail, which marks the device as broken.
  Open(message);
  Open(message);  // whose key is used up
  ASSERT_THAT(Broken(), ElementsAre(kAnna));
  const auto answer = [&](Store::Change& change) { channels_.Answered(change, {kAnna, anna_.curve25519()}); };
  ASSERT_TRUE(store_->Do(answer));
  EXPECT_THAT(Broken(), IsEmpty());
  // This failure falls into the hour after the answer. It is kept but not reported until 3600
  // seconds have passed; at 3599 the list is still empty.
  Open(message);
  seconds_ += 3599;
  EXPECT_THAT(Broken(), IsEmpty());
  seconds_ += 1;
  EXPECT_THAT(Broken(), ElementsAre(kAnna));

  ASSERT_TRUE(store_->Do(answer));
  Open(message);
  // The answer now lies a year in the future. A plain "less than an hour ago" would hold for that
  // whole year and keep the device from getting a new session.
  seconds_ -= 365 * 24 * 3600;  // the clock was wrong until now
  EXPECT_THAT(Broken(), ElementsAre(kAnna));
}

TEST_F(ChannelsTest, KnowsMessagesThatComeAgain) {
  const auto is_new = [this](const json::Value& message) {
    return store_->Do([&](Store::Change& change) { return channels_.IsNew(change, message); }).value();
  };
  const auto dropped = [this](Store::Change& change) { channels_.Dropped(change); };
  EXPECT_TRUE(is_new("a"));
  EXPECT_FALSE(is_new("a"));
  // Age alone does not make a message new again; only Dropped can lead to that.
  seconds_ += 24 * 60 * 60;  // without a word from the homeserver
  EXPECT_FALSE(is_new("a"));
  // The ten minutes count from the first Dropped after the message, not from its arrival a day
  // earlier. At 599 seconds another Dropped still keeps it, at 600 it is forgotten.
  ASSERT_TRUE(store_->Do(dropped));
  seconds_ += 599;
  ASSERT_TRUE(store_->Do(dropped));
  EXPECT_FALSE(is_new("a"));  // out of a cache
  seconds_ += 1;
  ASSERT_TRUE(store_->Do(dropped));
  EXPECT_TRUE(is_new("a"));
}

TEST_F(ChannelsTest, WritesToDevicesThatHaveSignedTheirOneTimeKeys) {
  Friend anna(home_, kAnna, "PHONE");
  const Identity ben = {"@ben:home.example", "PHONE", anna_.curve25519(), anna_.ed25519()};
  // Ben's own key made the signature, but over an empty object instead of this one-time key, so it
  // does not fit and no session may be begun with it.
  const json::Object key = {
      {"key", olm::Account::New().curve25519()},
      {"signatures", json::Object{{ben.user, json::Object{{"ed25519:PHONE", anna_.Sign("{}")}}}}}};
  const json::Object keys = {{"one_time_keys", json::Object{{"signed_curve25519:1", key}}}};
  ASSERT_TRUE(
      Client(home_.url(), home_.LogIn(ben.user, ben.device)).Call({}, "POST", "/_matrix/client/v3/keys/upload", keys));

  const auto unreachable = channels_.Send({}, {anna.identity(), ben}, "m.room_key", json::Object{{"room_id", "!1"}});
  ASSERT_TRUE(unreachable);
  EXPECT_THAT(*unreachable, ElementsAre(ben));
  EXPECT_EQ(home_.Messages(ben.user, ben.device), 0);
  EXPECT_EQ(home_.Messages(kAnna, "PHONE"), 1);
}

// Mallory says that the key of Anna's phone is that of his. Over a session with one of his one-time keys she could read
// nothing any more.
TEST_F(ChannelsTest, NobodyCanComeBetweenTwoDevices) {
  Friend anna(home_, kAnna, "PHONE");
  // Mallory's identity joins the curve25519 key of Anna's phone with an ed25519 key of his own,
  // for which anna_ serves here.
  const Identity mallory = {"@mallory:home.example", "PHONE", anna.identity().curve25519, anna_.ed25519()};
  json::Object key = {{"key", olm::Account::New().curve25519()}};
  // Signed before the signatures are added, as they are not part of what is signed. This one fits
  // the ed25519 key that Mallory names, so Renew has no reason to turn him away.
  const std::string signature = anna_.Sign(json::Write(key));
  key.Set("signatures", json::Object{{mallory.user, json::Object{{"ed25519:PHONE", signature}}}});
  const json::Object keys = {{"one_time_keys", json::Object{{"signed_curve25519:1", key}}}};
  ASSERT_TRUE(Client(home_.url(), home_.LogIn(mallory.user, mallory.device))
                  .Call({}, "POST", "/_matrix/client/v3/keys/upload", keys));

  // The first Send begins a session with Anna, and Renew a newer one under the same curve25519
  // key. If sessions were found by that key alone, the second Send would take Mallory's as the
  // newest, and Anna could not open the message.
  ASSERT_TRUE(channels_.Send({}, {anna.identity()}, "m.dummy", {}));
  ASSERT_TRUE(channels_.Renew({}, {mallory}));
  EXPECT_EQ(home_.Messages(mallory.user, mallory.device), 1);
  ASSERT_TRUE(channels_.Send({}, {anna.identity()}, "m.dummy", {}));
  const Answer answer = Client(home_.url(), home_.LogIn(kAnna, "PHONE")).Sync({}, {.filter = "{}"}).value();
  ASSERT_EQ(answer.to_device.size(), 2);
  for (const json::Value& message : answer.to_device) {
    EXPECT_TRUE(anna.store().Do([&](Store::Change& change) { return anna.channels().Open(change, message); }).value());
  }
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
