/*
 * Tests the follower against an in-process homeserver that can be stopped, restarted and told to
 * fail. The fixture builds a follower from its account, token and store, so a test sets up rooms,
 * faults and encryption first and calls Start afterwards. From then on the follower's threads feed
 * two queues: one wakes the test to look at the rooms again, the other records the pauses asked
 * for. Requests that reached the homeserver are counted where the rooms alone would not show how
 * an answer came about.
 */
#include "messaging/matrix/follower.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "capability/target.h"
#include "messaging/matrix/e2ee/friend_for_tests.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix {
namespace {

using namespace std::chrono_literals;

using testing::AllOf;
using testing::ElementsAre;
using testing::Ge;
using testing::HasSubstr;
using testing::Le;

constexpr char kAlex[] = "@alex:home.example";
constexpr char kAnna[] = "@anna:home.example";
constexpr char kBen[] = "@ben:home.example";

class FollowerTest : public testing::Test {
 protected:
  // Follows the account from now on, in place of an earlier one.
  Follower& Start(const std::optional<messaging::Scope>& scope = {}) {
    // Replacing a follower whose tasks still run would pull it away from under them. The options
    // copy the account, token and store, so later changes to these members count only from the
    // next start.
    Stop();
    account_.homeserver = home_.url();
    account_.scope = scope;
    follower_.emplace(Follower::Options{.account = account_,
                                        .scope_rooms = scope ? scope->rooms : std::vector<std::string>(),
                                        .scope_contacts = scope ? scope->contacts : std::vector<std::string>(),
                                        .token = token_,
                                        .store = store_,
                                        .bridges = bridges_,
                                        .changed = [this] { changes_.TryPush(true); },
                                        .pause =
                                            [this](const Context& ctx, Duration span) {
                                              // Does not sleep: the span is only recorded, so even
                                              // a wait of minutes is over at once. Returning
                                              // whether the context is alive lets the loops end
                                              // when their tasks are cancelled.
                                              pauses_.TryPush(span);
                                              return ctx.Alive();
                                            }});
    tasks_.emplace();
    follower_->Start(*tasks_);
    return *follower_;
  }

  // The account is a device in encrypted rooms from the next start on.
  void Encrypt() {
    ASSERT_TRUE(file::Replace(folder_.Path("key"), std::string(32, 'k')));
    account_.e2ee = {.pickle_key_file = folder_.Path("key"), .send_trust = "all"};
    store_ = folder_.Path("store");
  }

  void Stop() {
    // The tasks run inside the follower, so they have to end before it goes.
    tasks_.reset();
    follower_.reset();
  }

  // Copies the texts out, since the rooms may be read only while Look holds the follower's mutex.
  // A message that cannot be opened yet counts too, with an empty text.
  std::vector<std::string> Texts(const std::string& room) {
    return follower_->Look([&room](const Rooms& rooms) {
      std::vector<std::string> texts;
      for (const Message& message : rooms.Messages(room)) texts.push_back(message.text);
      return texts;
    });
  }

  // A set sorts the names, so tests can list them alphabetically whatever the order of the chats;
  // two chats of one name would count as one.
  std::set<std::string> Chats() {
    return follower_->Look([](const Rooms& rooms) {
      std::set<std::string> names;
      for (const Chat& chat : rooms.Chats()) names.insert(chat.name);
      return names;
    });
  }

  // Waits for changes until this is so.
  bool Becomes(const std::function<bool()>& so) {
    // Looks before it waits, and a change that comes in between stays in the queue, so none is
    // missed. A leftover entry from earlier costs just one more look.
    while (!so()) {
      if (!changes_.Pop(soon_)) return false;
    }
    return true;
  }

  const TempFolder folder_;
  const Context soon_ = Context().Within(20s);
  const Bridges bridges_{Config()};
  Queue<bool> changes_{1000};
  Queue<Duration> pauses_{1000};  // that the follower would have made
  TestHomeserver home_;
  const std::string token_ = home_.LogIn(kAlex, "KESP");
  std::string store_;
  messaging::Account account_ = {.name = "home", .user_id = kAlex};
  std::optional<Follower> follower_;
  // Declared last and so destroyed first, while the follower, the homeserver and the queues that
  // the tasks use are still there.
  std::optional<Tasks> tasks_;
};

TEST_F(FollowerTest, IsReadyWithTheNewestThoughTheHomeserverRepeatsItself) {
  const std::string room = home_.AddRoom({kAlex, kAnna});
  for (const char* text : {"Hallo", "Bist du da?"}) {
    home_.Say(room, kAnna, text);
    // In the second round the homeserver repeats its first full answer, which ends at "Hallo",
    // because user, device, position and filter are the same. Ready must therefore hold back until
    // a further answer has brought "Bist du da?".
    ASSERT_TRUE(Start().Ready(soon_));
    EXPECT_EQ(Texts(room).back(), text);
  }

  home_.Say(room, kAnna, "Dann eben nicht");
  EXPECT_TRUE(Becomes([&] { return Texts(room).size() == 3; }));
  home_.Post(room, kAlex, "m.room.member", {{"membership", "leave"}}, kAlex);
  EXPECT_TRUE(Becomes([&] { return Chats().empty(); }));
  EXPECT_FALSE(follower_->Trouble());
}

TEST_F(FollowerTest, WaitsEverLongerWhileNothingWorks) {
  home_.AddRoom({kAlex, kAnna});
  log::Capture log;
  for (const http::Fault& fault : {http::Refusal(502), http::Refusal(429), http::kCut})
    home_.service().Fail("/sync", fault);
  ASSERT_TRUE(Start().Ready(soon_));
  const std::vector<log::Record> records = log.Take();
  ASSERT_GE(records.size(), 3);  // their end may follow
  EXPECT_EQ(records[0].message, "matrix sync failed");
  EXPECT_THAT(records[0].fields[2].value, HasSubstr("matrix 502"));
  // The base doubles with each failure, and up to half of it may come on top: 1 to 1.5 s, 2 to 3
  // s, 4 to 6 s.
  for (const Duration least : {1s, 2s, 4s}) {
    EXPECT_THAT(pauses_.Pop(soon_).value(), AllOf(Ge(least), Le(least * 3 / 2)));
  }
}

TEST_F(FollowerTest, MissesNothingOfAnOutage) {
  const std::string room = home_.AddRoom({kAlex, kAnna});
  ASSERT_TRUE(Start().Ready(soon_));
  const log::Capture log;
  home_.Stop();
  EXPECT_THAT(pauses_.Pop(soon_).value(), Le(1500ms)) << "the waits begin anew after a success";
  EXPECT_EQ(capability::FailureKind(follower_->Trouble().value()), "unavailable");
  // Trouble does not take readiness back: the rooms known so far can still be read.
  EXPECT_TRUE(follower_->IsReady());
  // This goes straight into the homeserver's memory, so it works while nobody can connect. The
  // restart keeps the port, and the follower finds it under the old address.
  home_.Say(room, kAnna, "Hallo");
  home_.Start();
  EXPECT_TRUE(Becomes([&] { return Texts(room).size() == 1; }));
}

TEST_F(FollowerTest, BeginsAnewWhereNoAnswerCanGoOn) {
  const std::string room = home_.AddRoom({kAlex, kAnna});
  const log::Capture log;
  for (const http::Fault& fault : {http::Refusal(400), http::kCut}) home_.service().Fail("since=", fault);
  Start();
  ASSERT_TRUE(home_.service().Await(soon_, "since=", 2));
  home_.Say(room, kAnna, "Hallo");
  ASSERT_TRUE(home_.service().Await(soon_, "since=", 3));
  // Three of the six name a position, so three do not: the refusal and the cut each sent the
  // follower back to asking for everything.
  EXPECT_EQ(home_.service().Count("/sync"), 6);
}

TEST_F(FollowerTest, SaysWhenTheAccountIsSignedOut) {
  home_.AddRoom({kAlex, kAnna});
  const log::Capture log;
  home_.LogOut(kAlex, "KESP");
  const Result<> ready = Start().Ready(soon_);
  ASSERT_FALSE(ready);
  EXPECT_EQ(capability::FailureKind(ready.error()), "auth");
  // Trying again soon cannot help a token that is gone, so the wait is long from the first failure
  // on instead of starting at a second.
  EXPECT_EQ(pauses_.Pop(soon_).value(), 5min);
}

TEST_F(FollowerTest, SeesOnlyItsScope) {
  const auto add_bridged = [this](const std::string& name) {
    const json::Object content = {{"protocol", json::Object{{"id", "whatsapp"}}}};
    home_.Post(home_.AddRoom({kAlex, kBen}, name), kBen, "m.bridge", content, "whatsapp");
  };
  const std::string named = home_.AddRoom({kAlex, kBen}, "Verein");
  home_.Post(named, kBen, "m.room.canonical_alias", {{"alias", "#verein:home.example"}}, "");
  const std::string with_anna = home_.AddRoom({kAlex, kAnna}, "Anna");
  home_.SetData(kAlex, "m.direct", {{kAnna, json::Array{with_anna}}});
  home_.AddRoom({kAlex, kBen}, "Ben");
  add_bridged("Cem");
  // Each chat gets in by another way: "Verein" by its alias, "Anna" as a direct chat with a
  // contact, "Cem" by its bridge. "Ben" fits none of them and stays out.
  ASSERT_TRUE(Start({{.networks = {"whatsapp"}, .rooms = {"#verein:home.example"}, .contacts = {kAnna}}}).Ready(soon_));
  EXPECT_THAT(Chats(), ElementsAre("Anna", "Cem", "Verein"));

  // A new chat ends the question that is on its way.
  add_bridged("Gerda");
  EXPECT_TRUE(Becomes([&] { return Chats().contains("Gerda"); }));
  // Nothing happens in Anna's room itself; it goes because the scope no longer holds it.
  home_.SetData(kAlex, "m.direct", {});
  EXPECT_TRUE(Becomes([&] { return !Chats().contains("Anna"); }));
  EXPECT_THAT(Chats(), ElementsAre("Cem", "Gerda", "Verein"));
}

TEST_F(FollowerTest, HandsInALongListOfRoomsOnce) {
  std::vector<std::string> rooms = {home_.AddRoom({kAlex, kAnna}, "Anna")};
  for (int i = 0; i < 100; ++i) rooms.push_back(Format("!left{}:home.example", i));
  ASSERT_TRUE(Start({{.rooms = rooms}}).Ready(soon_));
  home_.Say(rooms[0], kAnna, "Hallo");
  EXPECT_TRUE(Becomes([&] { return !Texts(rooms[0]).empty(); }));
  // At least two syncs have used the list by now, one for Ready and one for "Hallo", yet it was
  // uploaded a single time.
  EXPECT_EQ(home_.service().Count("/filter"), 1);
}

TEST_F(FollowerTest, NamesTheRoomThatItsScopeCannotFind) {
  const log::Capture log;
  Start({{.rooms = {"#nowhere:home.example"}}});
  // The first pause shows that the attempt has failed, so there is a trouble to read.
  pauses_.Pop(soon_).value();
  EXPECT_THAT(follower_->Trouble().value().text(), HasSubstr("scope room #nowhere:home.example: "));
  EXPECT_FALSE(follower_->IsReady());
}

TEST_F(FollowerTest, OpensWhatWaitedForItsKey) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", /*encrypted=*/true);
  const log::Capture log;
  home_.service().Fail("/whoami", http::Refusal(401));  // by a proxy, which knows nothing of the token
  home_.service().Fail("/keys/upload", http::Refusal(502));
  Encrypt();
  Start();
  ASSERT_TRUE(Becomes([this] { return follower_->IsReady(); }));
  // One failure at each of the two requests gives waits of exactly 1 s and 2 s, with nothing on
  // top as there is after failed syncs.
  EXPECT_EQ(pauses_.Pop(soon_), 1s);
  EXPECT_EQ(pauses_.Pop(soon_), 2s);

  e2ee::Friend anna(home_, kAnna, "PHONE");
  e2ee::olm::RoomSender session;
  // Taken before she writes, as a Megolm key opens nothing older than the point at which it was
  // exported.
  const json::Object key = e2ee::Friend::Key(room, session);
  anna.Say(room, session, "Hallo");
  EXPECT_TRUE(Becomes([&] { return Texts(room).size() == 1; }));
  EXPECT_THAT(Texts(room), ElementsAre(""));
  ASSERT_TRUE(anna.channels().Send({}, {anna.Find(kAlex, "KESP")}, "m.room_key", key));
  EXPECT_TRUE(Becomes([&] { return Texts(room).front() == "Hallo"; }));
}

TEST_F(FollowerTest, DoesNotSyncWithoutItsStore) {
  const log::Capture log;
  Encrypt();
  // The token belongs to the device "KESP", so the account now names a device that is not the one
  // logged in.
  account_.device_id = "ANOTHER";
  const Result<> ready = Start().Ready(soon_);
  ASSERT_FALSE(ready);
  EXPECT_EQ(capability::FailureKind(ready.error()), "relogin");
  tasks_->Join();
  // With the tasks joined no request can follow, so the zero is final.
  EXPECT_EQ(home_.service().Count("/sync"), 0);
}

// The homeserver drops what it has sent to a device up to the position that is named next.
TEST_F(FollowerTest, LeavesTheKeysOfADeviceToTheDevice) {
  const std::string room = home_.AddRoom({kAlex, kAnna}, "Anna");
  home_.SendToDevice(kAnna, kAlex, "KESP", "m.room.encrypted", json::Object());
  Encrypt();
  // Encryption stays configured but there is no store, so the follower may only look. The scope
  // below makes both streams run, and neither may name a position.
  store_.clear();
  ASSERT_TRUE(Start({{.rooms = {room}}}).Ready(soon_));
  EXPECT_THAT(Chats(), ElementsAre("Anna"));
  ASSERT_TRUE(home_.service().Await(soon_, "/sync", 6));
  EXPECT_EQ(home_.service().Count("since="), 0);
  // A sync drops inbox messages up to the position it names. Without one that is 0, which lies
  // before every message, so this one is still waiting for its device.
  EXPECT_EQ(home_.Messages(kAlex, "KESP"), 1);
}

}  // namespace
}  // namespace kesp::messaging::matrix
