/*
 * Runs a Device against a test homeserver and checks what it opens, refuses, stores and gives out.
 * The fixture keeps one store folder, one login and one clock for a whole test, and Start replaces
 * the device by a new one on the same store, so what the next one knows must come from disk or
 * from the homeserver. Sync fetches an answer, lets Take open its events in place and then has
 * Reply send what is due. Friend plays the other side: it shares a room key first and then posts
 * events sealed with it.
 */
#include "messaging/matrix/e2ee/device.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "capability/target.h"
#include "messaging/matrix/e2ee/friend_for_tests.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

constexpr char kAlex[] = "@alex:home.example";
constexpr char kAnna[] = "@anna:home.example";
// The thirty messages of TakesAnAnswerWholeOrNotAtAll have to fit into one answer, so the limit
// must stay above that.
constexpr char kFilter[] = R"({"room": {"timeline": {"limit": 50}}})";

// Tests change the clock, the scope and the homeserver's failures while a device is open. The
// device reads the clock and the scope through callbacks into this object, so a change counts from
// the next call on.
class DeviceTest : public testing::Test {
 protected:
  // The key file must be there before the first Start. Its bytes stay the same for the whole test,
  // so that a later device can read what an earlier one has written.
  DeviceTest() { EXPECT_TRUE(file::Replace(folder_.Path("key"), std::string(32, 'k'))); }

  // Options are built anew for each Open, so a test may change its own set without touching the
  // next. Of all users only Anna is known, which decides who gets an answer in
  // AnswersWhomItCannotReadWhenItKnowsThem.
  Device::Options Options(const std::string& token) {
    messaging::Account account = {.name = "home", .user_id = kAlex};
    account.e2ee = {.pickle_key_file = folder_.Path("key"), .send_trust = "all"};
    return {.account = account,
            .store = folder_.Path("store"),
            .client = Client(home_.url(), token),
            .in_scope = [this](const std::string& room) { return scope_(room); },
            .knows = [](const std::string& user) { return user == kAnna; },
            .now = [this] { return Time(seconds_); }};
  }

  // The device in this place of the last one, as after a start.
  void Start() {
    // The old device has to go before the new one opens, because a store that is still held is
    // refused, as OnlyOneHasTheStore shows.
    device_.reset();
    // With an empty position the next Sync asks from the beginning, so keys and messages that an
    // earlier device has seen come again.
    since_.clear();
    home_.ForgetAnswers();
    Result<std::shared_ptr<Device>> device = Device::Open({}, Options(token_));
    // A failed ASSERT leaves only Start, not the test that called it, and device_ is then still
    // null.
    ASSERT_TRUE(device) << device.error().text();
    device_ = *std::move(device);
  }

  // Takes in what is new.
  Answer Sync() {
    Answer answer = Client(home_.url(), token_).Sync({}, {.filter = kFilter, .since = since_}).value();
    since_ = answer.next;
    // Take writes into the answer: afterwards an event is either opened or carries the reason why
    // not, and Texts reads just that. Reply must follow, since new one-time keys and messages to
    // other devices go out there.
    sessions_ = device_->Take(answer).value();
    EXPECT_TRUE(device_->Reply({}));
    return answer;
  }

  // What stands in the room, opened or the reason why not.
  static std::vector<std::string> Texts(const Answer& answer, const std::string& room) {
    std::vector<std::string> texts;
    for (const RoomNews& news : answer.rooms) {
      for (const Event& event : news.timeline) {
        if (news.room != room || event.state_key) continue;
        // Reasons are short words such as "no_key" or "reset", so one list can show opened and
        // unopened events side by side, in the order of the timeline.
        texts.push_back(event.opened ? event.content["body"].TextOrEmpty() : event.unreadable);
      }
    }
    return texts;
  }

  // As others do who write to it for the first time.
  void TakeOneTimeKeys(int count) {
    const json::Object device = {{kAlex, json::Object{{"KESP", "signed_curve25519"}}}};
    // Each request claims one key of the device. After a first Start, which gives out 50, a count
    // of 20 leaves 30 on the homeserver.
    for (int number = 0; number < count; ++number) {
      ASSERT_TRUE(Client(home_.url(), token_)
                      .Call({}, "POST", "/_matrix/client/v3/keys/claim", json::Object{{"one_time_keys", device}}));
    }
  }

  const TempFolder folder_;
  // The homeserver and the device share this clock, so moving it moves both.
  std::atomic<int64_t> seconds_ = 1'800'000'000;
  // Members are made in the order in which they stand here: the homeserver after the clock that it
  // reads, the token after the homeserver that issues it. They go in reverse, so the device is
  // closed before its homeserver and its folder disappear.
  TestHomeserver home_{[this] { return Time(seconds_); }};
  std::string token_ = home_.LogIn(kAlex, "KESP");
  // No value means that it is not known yet whether the room is inside. This is not the same as
  // false, after which keys may be dropped.
  std::function<std::optional<bool>(const std::string&)> scope_ = [](const std::string&) { return true; };

  std::shared_ptr<Device> device_;
  std::string since_;
  std::vector<std::string> sessions_;  // whose keys came with the last answer
};

TEST_F(DeviceTest, ReadsWhatOthersWriteAlsoAfterAStart) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  Friend anna(home_, kAnna, "PHONE");
  olm::RoomSender session;
  anna.Share(anna.Find(kAlex, "KESP"), room, session);
  anna.Say(room, session, "Hallo");
  EXPECT_THAT(Texts(Sync(), room), ElementsAre("Hallo"));
  EXPECT_THAT(sessions_, ElementsAre(session.Id()));
  EXPECT_TRUE(device_->IsEncrypted(room));

  anna.Say(room, session, "Bist du da?");
  // Every round syncs from the beginning, so the same room key and the same first message come
  // again an hour later. Reading a message twice must not pass for a fault, and neither must a key
  // that the store already has.
  for (int start = 0; start < 3; ++start) {
    seconds_ += 3600;
    Start();
    // Asked before this round's Sync, so the new device cannot have learnt it from a sync answer.
    EXPECT_TRUE(device_->IsEncrypted(room));
    EXPECT_THAT(Texts(Sync(), room), ElementsAre("Hallo", "Bist du da?"));
    EXPECT_THAT(device_->GetStatus({}).undecryptable, IsEmpty());
  }
  EXPECT_EQ(home_.Messages(kAnna, "PHONE"), 0);  // the key came again each time, which is no broken session
}

TEST_F(DeviceTest, ReadsAMessageAsSoonAsItsKeyComes) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  Friend anna(home_, kAnna, "PHONE");
  olm::RoomSender session;
  // The key is taken before Say, because a room session exports its key at its present index.
  // Taken afterwards it would start at index 1 and could not open "Hallo", which has index 0.
  const json::Object key = Friend::Key(room, session);
  anna.Say(room, session, "Hallo");
  Answer answer = Sync();
  EXPECT_THAT(Texts(answer, room), ElementsAre("no_key"));
  // A copy of the event is kept sealed, since the second Sync goes on from since_ and does not
  // bring the message again.
  Event event = answer.rooms.at(0).timeline.back();
  EXPECT_FALSE(device_->Unseal(room, event));
  // The failed attempt still notes the session, so a caller can tell from sessions_ which waiting
  // events to try again.
  EXPECT_EQ(event.session, session.Id());

  ASSERT_TRUE(anna.channels().Send({}, {anna.Find(kAlex, "KESP")}, "m.room_key", key));
  Sync();
  EXPECT_THAT(sessions_, ElementsAre(event.session));
  EXPECT_TRUE(device_->Unseal(room, event));
  EXPECT_EQ(event.content["body"], "Hallo");
  // The same event failed twice and was opened in the end, yet it counts once and stays counted.
  EXPECT_THAT(device_->GetStatus({}).undecryptable, ElementsAre(Pair("no_key", 1)));
}

// The clock was ten years ahead when the device was made.
TEST_F(DeviceTest, KnowsThatItWasThereWhenAKeyIsMissing) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  constexpr int64_t kAhead = 10LL * 365 * 24 * 3600;
  // The store is made at 1,800,000,000 + 315,360,000 seconds and opened again at 1,800,000,000.
  // Anna's message therefore comes ten years before the time at which the store was made, and must
  // still be told as a missing key.
  seconds_ += kAhead;
  Start();
  seconds_ -= kAhead;
  Start();
  olm::RoomSender session;
  Friend(home_, kAnna, "PHONE").Say(room, session, "Hallo");
  EXPECT_THAT(Texts(Sync(), room), ElementsAre("no_key"));
}

TEST_F(DeviceTest, SaysWhyItCannotBeOpened) {
  Start();
  // The store now belongs to KESP and nobody holds it. Otherwise the cases below would fail
  // because the store is in use, and not for their own reason.
  device_.reset();
  const std::string path = folder_.Path("store");
  const std::string identity = "e2ee: crypto store does not match this device: ";
  // Each case spoils one thing in otherwise good options. Most need a new login; the two in which
  // the homeserver itself fails are "unavailable", as trying again later can help. The order
  // matters, since what a case does to the homeserver stays for those after it.
  const struct {
    std::string text;
    std::function<void(Device::Options&)> prepare;
    std::string kind = "relogin";
  } cases[] = {
      {"e2ee: not configured for this account", [](Device::Options& options) { options.account.e2ee.reset(); }},
      {"e2ee: unknown trust policy \"some\" (cross_signed, verified, all)",
       [](Device::Options& options) { options.account.e2ee->send_trust = "some"; }},
      {"pickle key file: open /none: No such file or directory",
       [](Device::Options& options) { options.account.e2ee->pickle_key_file = "/none"; }},
      {"e2ee: the access token was rejected (the device was signed out): ",
       [this](Device::Options& options) { options.client = Client(home_.url(), "old"); }},
      {"matrix 500 ", [this](Device::Options&) { home_.service().Fail("/whoami", http::Refusal(500)); }, "unavailable"},
      {identity + "the token belongs to @anna:home.example, not @alex:home.example",
       [this](Device::Options& options) { options.client = Client(home_.url(), home_.LogIn(kAnna, "KESP")); }},
      {identity + "the token is for device KESP, the config names OTHER",
       [](Device::Options& options) { options.account.device_id = "OTHER"; }},
      {identity + "store is for device KESP, configured device is NEW",
       [this](Device::Options& options) { options.client = Client(home_.url(), home_.LogIn(kAlex, "NEW")); }},
      {"e2ee: load olm account (wrong pickle key?): BAD_ACCOUNT_KEY",
       [this](Device::Options& options) {
         // The other key has the right length of 32 bytes, so the refusal comes from unpickling
         // the account and not from reading the key file.
         options.account.e2ee->pickle_key_file = folder_.Path("other key");
         EXPECT_TRUE(file::Replace(folder_.Path("other key"), std::string(32, 'o')));
       }},
      {"crypto store: file is not a database",
       [this](Device::Options& options) {
         options.store = folder_.Path("garbage");
         EXPECT_TRUE(file::Replace(options.store, std::string(10'000, 'x')));
       }},
      {"e2ee: query own keys: ", [this](Device::Options&) { home_.service().Fail("/keys/query", http::Refusal(502)); },
       "unavailable"},
      {identity + "the server has keys for KESP but this store never uploaded any",
       [this](Device::Options& options) { options.store = folder_.Path("new store"); }},
      {"e2ee: this device's keys are gone from the server; log in again as a new device",
       [this](Device::Options& options) {
         // Signing out takes the device's keys from the homeserver, and the new login has the same
         // name but no keys, while the store remembers that it has uploaded them.
         home_.LogOut(kAlex, "KESP");
         options.client = Client(home_.url(), home_.LogIn(kAlex, "KESP"));
       }},
      {identity + "server ed25519 key differs from the store's",
       [this](Device::Options& options) {
         // The constructor of Friend logs in as KESP too and publishes keys from a store of its
         // own. The homeserver then names an ed25519 key that this store does not have.
         const Friend other(home_, kAlex, "KESP");
         options.client = Client(home_.url(), home_.LogIn(kAlex, "KESP"));
       }},
  };
  for (const auto& [text, prepare, kind] : cases) {
    Device::Options options = Options(token_);
    prepare(options);
    const Result<std::shared_ptr<Device>> device = Device::Open({}, options);
    ASSERT_FALSE(device) << text;
    EXPECT_THAT(device.error().text(), HasSubstr(text));
    EXPECT_EQ(capability::FailureKind(device.error()), kind) << text;
  }
}

TEST_F(DeviceTest, OnlyOneHasTheStore) {
  Start();
  const Result<std::shared_ptr<Device>> second = Device::Open({}, Options(token_));
  ASSERT_FALSE(second);
  EXPECT_EQ(second.error().text(), "messaging: unavailable: e2ee: the crypto store is in use by another kesp process");
  // Starting again shows that the refused attempt has left no lock behind.
  Start();
}

// The homeserver takes all keys, but its answer is lost.
TEST_F(DeviceTest, OpensWhenItsKeysArrivedWithoutAnAnswer) {
  home_.service().Fail("/keys/upload", http::kMute);
  home_.service().Fail("/keys/upload", http::kMute);  // asked again at once
  EXPECT_FALSE(Device::Open({}, Options(token_)));
  Start();
  // The two lost uploads brought the same fifty keys, and the start after them added one: 50 + 1 =
  // 51. Had the second upload carried fresh keys, there would be about a hundred.
  EXPECT_EQ(home_.OneTimeKeys(kAlex, "KESP"), 51);  // a new one, and none twice
}

TEST_F(DeviceTest, RefusesAStoreThatWasPutBackFromACopy) {
  Start();
  // Closed before the copy is made, since SQLite can hold recent changes in the -wal file beside
  // the store while the database is open.
  device_.reset();
  std::filesystem::copy(folder_.Path("store"), folder_.Path("copy"));
  // This start moves the store on after the copy was made. Without it the copy would be no older
  // than the store, and there would be nothing to notice.
  Start();
  device_.reset();
  std::filesystem::copy(folder_.Path("copy"), folder_.Path("store"), std::filesystem::copy_options::overwrite_existing);

  const std::string refusal = "e2ee: crypto store was rolled back (restored from an older copy); refusing to use it";
  EXPECT_EQ(Device::Open({}, Options(token_)).error().text(), refusal);
  EXPECT_EQ(file::Read(folder_.Path("store.rolled-back")),
            "the crypto store was restored from an older copy; run `kesp matrix reset`, then log in again\n");
  // The first refusal has left a note beside the store. The second must come without a single
  // request to the homeserver.
  const size_t asked = home_.service().Requests().size();
  EXPECT_EQ(Device::Open({}, Options(token_)).error().text(), refusal);
  EXPECT_EQ(home_.service().Requests().size(), asked);
}

TEST_F(DeviceTest, TakesKeysFromNothingButTheirOwnLetters) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  Friend anna(home_, kAnna, "PHONE");
  const olm::RoomSender session;
  const json::Object key = Friend::Key(room, session);
  // Two wrong ways for the same good key: here it comes encrypted from Anna's device but under
  // another type, and below under the right type but unencrypted. Neither may add a session.
  ASSERT_TRUE(anna.channels().Send({}, {anna.Find(kAlex, "KESP")}, "m.forwarded_room_key", key));
  home_.SendToDevice(kAnna, kAlex, "KESP", "m.room_key", key);
  Sync();
  EXPECT_THAT(sessions_, IsEmpty());
}

// A disk that is full or a process that is killed in the middle: the same answer comes again.
TEST_F(DeviceTest, TakesAnAnswerWholeOrNotAtAll) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  Friend anna(home_, kAnna, "PHONE");
  std::vector<olm::RoomSender> sessions(30);
  for (olm::RoomSender& session : sessions) {
    anna.Share(anna.Find(kAlex, "KESP"), room, session);
    anna.Say(room, session, "Hallo");
  }
  {
    // Fetched without Sync, which would move since_ on. As it stays empty, the Sync at the end
    // gets the same answer again.
    Answer answer = Client(home_.url(), token_).Sync({}, {.filter = kFilter}).value();
    // The write-ahead log may grow by 20 << 10 = 20,480 bytes, so that Take can begin to write but
    // not finish thirty sessions. The limit ends with this block, before the next try.
    const FileSizeLimit full(std::filesystem::file_size(folder_.Path("store-wal")) + (20 << 10));
    const Result<std::vector<std::string>> taken = device_->Take(answer);
    ASSERT_FALSE(taken);
    EXPECT_THAT(taken.error().text(), HasSubstr("crypto store: "));
    EXPECT_EQ(capability::FailureKind(taken.error()), "storage") << "and not that the homeserver is silent";
  }
  // There is no Start in between: the same device must be able to take the answer after the
  // failure, so neither its memory nor its store may keep half of it.
  EXPECT_THAT(Texts(Sync(), room), ElementsAreArray(std::vector<std::string>(30, "Hallo")));
}

TEST_F(DeviceTest, AnswersWhomItCannotReadWhenItKnowsThem) {
  Start();
  Friend anna(home_, kAnna, "PHONE");
  Friend eve(home_, "@eve:home.example", "PHONE");
  for (Friend* const one : {&anna, &eve}) {
    const Identity& own = one->identity();
    // Type 1 is a message of an Olm session that has already begun, and the device has none with
    // either of them. The body could not be read in any case.
    const json::Object sealed = {{"type", 1}, {"body", "broken"}};
    home_.SendToDevice(own.user, kAlex, "KESP", "m.room.encrypted",
                       json::Object{{"algorithm", "m.olm.v1.curve25519-aes-sha2"},
                                    {"sender_key", own.curve25519},
                                    {"ciphertext", json::Object{{one->Find(kAlex, "KESP").curve25519, sealed}}}});
  }
  Sync();
  // Both sent the same kind of broken message. Anna gets one message back because `knows` is true
  // for her, and Eve, a stranger, gets none and so learns nothing from it.
  EXPECT_EQ(home_.Messages(kAnna, "PHONE"), 1);
  EXPECT_EQ(home_.Messages("@eve:home.example", "PHONE"), 0);
}

TEST_F(DeviceTest, GivesOutNewOneTimeKeysWhenTheOldOnesAreUsedUp) {
  Start();
  TakeOneTimeKeys(50);
  ASSERT_EQ(home_.OneTimeKeys(kAlex, "KESP"), 0);
  Sync();
  EXPECT_EQ(home_.OneTimeKeys(kAlex, "KESP"), 50);
}

// The homeserver can still give the old ones to somebody, and libolm forgets them for new ones.
TEST_F(DeviceTest, ReadsWhoeverWritesAfterNewOneTimeKeysCouldNotBeGivenOut) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  TakeOneTimeKeys(20);
  // Thirty of the fifty keys are still on the homeserver. If each failed round made twenty more,
  // ten rounds would make 200, and libolm, which keeps a hundred, would have dropped those thirty.
  // Anna would then write with a key that the device no longer has.
  for (int time = 0; time < 10; ++time) {
    home_.service().Fail("signed_curve25519:", http::Refusal(500));
    Answer answer;
    ASSERT_TRUE(device_->Take(answer));
    EXPECT_FALSE(device_->Reply({}));
  }
  Friend anna(home_, kAnna, "PHONE");
  olm::RoomSender session;
  anna.Share(anna.Find(kAlex, "KESP"), room, session);
  anna.Say(room, session, "Hallo");
  EXPECT_THAT(Texts(Sync(), room), ElementsAre("Hallo"));
  // The first Sync had to open Anna's message with an old key; by the end of this one the
  // homeserver has fifty again.
  Sync();
  EXPECT_EQ(home_.OneTimeKeys(kAlex, "KESP"), 50);
}

TEST_F(DeviceTest, OutlivesAnOddCountOfOneTimeKeys) {
  Start();
  // The smallest 64-bit number: a plain subtraction such as 50 minus this count would overflow.
  // The answer comes with status 200, so it is read as a success.
  const std::string odd = R"({"one_time_key_counts": {"signed_curve25519": -9223372036854775808}})";
  home_.service().Fail("/keys/upload", http::Refusal(200, odd));
  Answer answer;
  ASSERT_TRUE(device_->Take(answer));
  EXPECT_TRUE(device_->Reply({}));
}

// libolm keeps a hundred one-time keys. It must not forget one for a new one that the homeserver can still give to
// somebody, or that a waiting message has taken.
TEST_F(DeviceTest, ReadsWhoeverWritesAfterManyStarts) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  // If every start after the first added one key to the fifty, 55 starts would make 50 + 54 = 104,
  // more than libolm keeps, and the oldest would be lost.
  for (int start = 0; start < 55; ++start) {
    Start();
    Sync();
  }
  Friend anna(home_, kAnna, "PHONE");
  olm::RoomSender session;
  anna.Share(anna.Find(kAlex, "KESP"), room, session);  // with the oldest key
  anna.Say(room, session, "Hallo");
  // Anna's message now waits unread while the homeserver runs low and fifteen starts follow
  // without a Sync. Whatever keys these make, the one that her message uses must survive them.
  TakeOneTimeKeys(40);
  for (int start = 0; start < 15; ++start) Start();
  EXPECT_THAT(Texts(Sync(), room), ElementsAre("Hallo"));
}

TEST_F(DeviceTest, KeepsKeysUntilItIsSureThatTheirRoomsLieOutside) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  std::optional<bool> is_inside;
  scope_ = [&is_inside](const std::string&) { return is_inside; };
  Start();
  Friend anna(home_, kAnna, "PHONE");
  olm::RoomSender session;
  anna.Share(anna.Find(kAlex, "KESP"), room, session);
  anna.Say(room, session, "Hallo");
  // Fetches the newest event from the history, still sealed, and opens it with what the device has
  // at that moment. It succeeds only as long as the room key is kept.
  const auto still_reads = [&] {
    Event event = Client(home_.url(), token_).History({}, room, 1).value().front();
    return device_->Unseal(room, event);
  };
  Sync();
  seconds_ += 3600;
  Sync();
  EXPECT_TRUE(still_reads());  // nobody knows yet what the scope is
  is_inside = false;
  // Dropping keys is checked over six syncs a minute apart, so the test does not say at which of
  // them the key goes.
  for (int minute = 0; minute < 6; ++minute) {
    seconds_ += 60;
    Sync();
  }
  EXPECT_FALSE(still_reads());
}

TEST_F(DeviceTest, ReadsWhileOthersWriteAndAskHowItStands) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  Friend anna(home_, kAnna, "PHONE");
  const Identity own = anna.Find(kAlex, "KESP");
  constexpr int kTimes = 10;
  // Declared after everything that the threads refer to, so it is destroyed first and joins them
  // while the room and the device are still there. Only the main thread calls Sync, because since_
  // and sessions_ have no lock.
  std::vector<std::jthread> others;
  for (int other = 0; other < 3; ++other) {
    others.emplace_back([&] {
      for (int time = 0; time < kTimes; ++time) {
        const Audience audience = {.room = room, .members = {kAlex, kAnna}};
        EXPECT_TRUE(device_->Seal({}, audience, "m.room.message", json::Object{{"body", "Ja"}}));
        EXPECT_EQ(device_->GetStatus({}).state, "ok");
      }
    });
  }
  for (int time = 0; time < kTimes; ++time) {
    olm::RoomSender session;
    anna.Share(own, room, session);
    anna.Say(room, session, "Hallo");
    // Thirty calls of Seal run beside these ten rounds. They return content and post nothing, and
    // since_ moves on, so each answer holds just the one new message.
    EXPECT_THAT(Texts(Sync(), room), ElementsAre("Hallo"));
  }
}

TEST_F(DeviceTest, IsOfNoUseAfterAReset) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  Start();
  Sync();
  EXPECT_TRUE(device_->Reset({}));
  const std::string reason = "e2ee: the device was reset; log in again";
  EXPECT_EQ(device_->Works().error().text(), reason);
  EXPECT_EQ(device_->GetStatus({}).state, "relogin: " + reason);
  EXPECT_EQ(device_->Seal({}, {.room = room}, "m.room.message", {}).error().text(), "messaging: relogin: " + reason);
  EXPECT_FALSE(std::filesystem::exists(folder_.Path("store")));
  EXPECT_EQ(Client(home_.url(), token_).WhoAmI({}).error().As<Refused>()->code, "M_UNKNOWN_TOKEN");

  // A reset device still takes answers without an error, so a sync loop can go on; it marks
  // encrypted events as "reset" and does not look at their content.
  Answer answer;
  answer.rooms = {{.room = room, .timeline = {{.type = "m.room.encrypted", .sender = kAnna}}}};
  EXPECT_TRUE(device_->Take(answer));
  EXPECT_TRUE(device_->Reply({}));
  EXPECT_THAT(Texts(answer, room), ElementsAre("reset"));
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
