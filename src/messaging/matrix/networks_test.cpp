/*
 * Runs the accounts' followers against a small homeserver inside the test and looks at them from
 * outside, through the calls of the Provider. Rooms are prepared at the homeserver first, then the
 * fixture logs accounts in and starts the networks in their tasks, and then the tests compare what
 * the networks give with what the homeserver holds. Changes arrive in a queue on which tests wait
 * rather than sleep. A test may start several times; the folder and the homeserver stay, so a
 * later start finds what an earlier one left there.
 */
#include "messaging/matrix/networks.h"

#include <gmock/gmock.h>

#include <optional>
#include <string>
#include <vector>

#include "base/crypto.h"
#include "base/file.h"
#include "base/hash.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "capability/target.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix {
namespace {

using namespace std::chrono_literals;

using testing::ElementsAre;
using testing::IsEmpty;

constexpr char kAlex[] = "@alex:home.example";
constexpr char kWork[] = "@boss:home.example";  // Alex at work
constexpr char kAnna[] = "@anna:home.example";
constexpr char kBen[] = "@ben:home.example";

class MatrixNetworks : public testing::Test {
 protected:
  // An account whose token is that of a new device.
  Account LogIn(const std::string& name, const std::string& user) {
    // The name serves both as the token's file and as the device at the homeserver, so that a test
    // can later log out the device "work" by it.
    const std::string path = folder_.Path(name);
    EXPECT_TRUE(file::Replace(path, home_.LogIn(user, name) + "\n"));
    return {.name = name, .homeserver = home_.url(), .user_id = user, .access_token_file = path};
  }

  Networks& Start(std::vector<Account> accounts, Duration patience = 20s) {
    // The old tasks have to end before the assignment below lets go of the networks that they
    // follow.
    tasks_.reset();
    networks_ = Networks::Open({.accounts = std::move(accounts)}, {.folder = folder_.path()}).value();
    networks_->Watch([this] { changes_.TryPush(true); });
    networks_->Start(tasks_.emplace(), patience);
    return *networks_;
  }

  // Waits for changes until this is so.
  bool Becomes(const std::function<bool()>& so) {
    // Looks before it waits, so a change that came earlier is not missed. Entries left over from
    // before merely cause another look.
    while (!so()) {
      if (!changes_.Pop(soon_)) return false;
    }
    return true;
  }

  std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const Chat& chat : networks_->Chats(soon_).value()) names.push_back(chat.account + " " + chat.name);
    return names;
  }

  // More reactions than the homeserver tells of a room at first.
  void React(const std::string& room) {
    // Taken once before the loop, so that the 30 reactions point to the same event and not to one
    // another. They push earlier messages out of the homeserver's first answer, which forces a
    // request for the history.
    const json::Value last = Last(room)["event_id"];
    for (int i = 0; i < 30; ++i) {
      home_.Post(room, kAnna, "m.reaction", {{"m.relates_to", json::Object{{"event_id", last}}}});
    }
  }

  // What the homeserver got last of what stands in the room.
  json::Object Last(const std::string& room) { return home_.Events(room).back(); }

  // Made once with the fixture, so the waits of a test share it.
  const Context soon_ = Context().Within(20s);
  const TempFolder folder_;
  TestHomeserver home_;
  Queue<bool> changes_{1000};
  std::shared_ptr<Networks> networks_;
  // Declared last and therefore destroyed first: the tasks end while the networks, the queue and
  // the homeserver that they use still exist.
  std::optional<Tasks> tasks_;
};

TEST_F(MatrixNetworks, CarryMessagesBothWays) {
  const std::string room = home_.AddRoom({kAlex, kAnna});
  const std::string asked = home_.Say(room, kAnna, "Wann?");
  Networks& networks = Start({LogIn("home", kAlex)});
  ASSERT_THAT(Names(), ElementsAre("home Anna"));
  const std::string chat = "home/" + room;

  std::vector<Message> messages = networks.Messages(soon_, chat, 50).value();
  ASSERT_EQ(messages.size(), 1);
  EXPECT_EQ(messages[0].chat + messages[0].sender_name + messages[0].text, chat + "AnnaWann?");

  const Outgoing answer = {.chat = chat, .text = "Um 8", .reply_to = asked, .key = "k1"};
  const std::string sent = networks.Send(soon_, answer).value();
  // The same key a second time gives the id of the first sending and no second message, which the
  // size of 2 below confirms.
  EXPECT_EQ(networks.Send(soon_, answer).value(), sent);
  EXPECT_EQ(Last(room)["content"]["m.relates_to"]["m.in_reply_to"]["event_id"], asked);
  ASSERT_TRUE(networks.Send(soon_, {.chat = chat, .emoji = "👍", .reply_to = asked, .key = "k2"}));
  EXPECT_EQ(Last(room)["type"], "m.reaction");
  // The question and the answer make 2; the reaction is no message of its own.
  EXPECT_TRUE(Becomes([&] { return networks.Messages(soon_, chat, 50)->size() == 2; }));
  messages = networks.Messages(soon_, chat, 1).value();
  EXPECT_EQ(messages.at(0).id, sent);
  EXPECT_TRUE(messages.at(0).own);

  const std::string late = home_.Say(room, kAnna, "Gut");
  // "Gut" alone counts, as "Wann?" came before the user's own answer.
  EXPECT_TRUE(Becomes([&] { return networks.Chats(soon_)->at(0).unread == 1; }));
  ASSERT_TRUE(networks.MarkRead(soon_, chat, late));
  // Asked without Becomes: the count has to be right as soon as MarkRead returns, not just after
  // the next news.
  EXPECT_EQ(networks.Chats(soon_)->at(0).unread, 0);
}

TEST_F(MatrixNetworks, BringAttachments) {
  const std::string room = home_.AddRoom({kAlex, kAnna});
  const std::string file = home_.AddFile("PDF");
  // The homeserver holds just the sealed bytes. Key and counter travel in the event, and the hash
  // there is that of the sealed bytes, not of "voice".
  const std::string sealed = AesCtr(std::string(32, 'k'), std::string(16, '\0'), "voice").value();
  const json::Object keys = {{"v", "v2"},
                             {"url", home_.AddFile(sealed)},
                             {"key", json::Object{{"alg", "A256CTR"}, {"k", Base64Url(std::string(32, 'k'))}}},
                             {"iv", Base64(std::string(16, '\0'))},
                             {"hashes", json::Object{{"sha256", Base64(Sha256(sealed))}}}};
  home_.Post(room, kAnna, "m.room.message", {{"msgtype", "m.audio"}, {"body", "a.ogg"}, {"file", keys}});
  Networks& networks = Start({LogIn("home", kAlex)});
  ASSERT_TRUE(networks.Ready(soon_));
  const std::string chat = "home/" + room;
  EXPECT_EQ(networks.Media(soon_, {.chat = chat, .media = file}).value(), "PDF");
  // A plain file needs no more than chat and address, but this one is asked for with the listed
  // message, as its keys stand in that event.
  EXPECT_EQ(networks.Media(soon_, networks.Messages(soon_, chat, 1)->at(0)).value(), "voice");
  EXPECT_EQ(capability::FailureKind(networks.Media(soon_, {.chat = chat}).error()), "not_found");
  EXPECT_EQ(capability::FailureKind(networks.Media(soon_, {.chat = chat, .media = "mxc://x/y"}).error()), "not_found");
}

TEST_F(MatrixNetworks, KnowOnlyTheirChats) {
  // Alex is alone here, and a room without a bridge and without others is no chat.
  const std::string left = home_.AddRoom({kAlex});
  const std::string sealed = home_.AddRoom({kAlex, kAnna}, "", true);
  Networks& networks = Start({LogIn("home", kAlex)});
  ASSERT_TRUE(networks.Ready(soon_));
  // An id without a slash, an unknown account, a room that is no chat, and a sealed room for an
  // account without keys. Once the account is found, the error names the room alone.
  const std::pair<std::string, std::string> cases[] = {
      {"home", "messaging: not_found: no chat home"},
      {"away/" + sealed, "messaging: not_found: no chat away/" + sealed},
      {"home/" + left, "messaging: not_found: no chat " + left},
      {"home/" + sealed, "messaging: encrypted: room is end-to-end encrypted"},
  };
  for (const auto& [chat, error] : cases) {
    EXPECT_EQ(networks.Send(soon_, {.chat = chat, .text = "Hallo", .key = "k"}).error().text(), error);
  }
}

TEST_F(MatrixNetworks, ReadAndWriteEncryptedChats) {
  ASSERT_TRUE(file::Replace(folder_.Path("key"), std::string(32, 'k')));
  const std::string room = home_.AddRoom({kAlex, kAnna}, "", true);
  std::vector<Account> accounts = {LogIn("alex", kAlex), LogIn("anna", kAnna)};
  // Both sides of the conversation live in one Networks, each with its own device. Nothing here
  // verifies these devices, so sending has to trust them all.
  for (Account& account : accounts) account.e2ee = {.pickle_key_file = folder_.Path("key"), .send_trust = "all"};
  Networks& networks = Start(accounts);
  ASSERT_THAT(Names(), ElementsAre("alex Anna", "anna Alex"));
  EXPECT_TRUE(networks.Chats(soon_)->at(0).e2ee);

  const std::string first = networks.Send(soon_, {.chat = "anna/" + room, .text = "Wann?", .key = "1"}).value();
  EXPECT_EQ(Last(room)["type"], "m.room.encrypted");
  const auto heard = [&] { return networks.Messages(soon_, "alex/" + room, 1).value(); };
  // The list may still be empty while the message is on its way, hence the check before the first
  // element is touched.
  EXPECT_TRUE(Becomes([&] { return !heard().empty() && heard()[0].id == first; }));
  EXPECT_EQ(heard()[0].text, "Wann?");
  EXPECT_TRUE(Becomes([&] { return networks.Chats(soon_)->at(0).unread == 1; }));

  // The homeserver forgets that the room is encrypted; nobody else does.
  home_.Post(room, kAnna, "m.room.encryption", {}, "");
  // Same tokens and same folder, so these are the old devices with their old keys.
  Start(accounts);
  ASSERT_THAT(Names(), ElementsAre("alex Anna", "anna Alex"));
  EXPECT_TRUE(networks_->Chats(soon_)->at(0).e2ee);
  const Outgoing answer = {.chat = "alex/" + room, .text = "Um 8", .thread = first, .key = "2"};
  ASSERT_TRUE(networks_->Send(soon_, answer));
  EXPECT_EQ(Last(room)["type"], "m.room.encrypted");
  const auto answered = [&] { return networks_->Messages(soon_, "anna/" + room, 1).value(); };
  EXPECT_TRUE(Becomes([&] { return answered().at(0).text == "Um 8"; }));
  EXPECT_EQ(answered()[0].thread, first);

  // After these reactions, the first answer to a new start no longer reaches back to "Um 8". It
  // has to come from the history and be opened once more.
  React(room);
  home_.ForgetAnswers();
  Start(accounts);
  ASSERT_TRUE(networks_->Ready(soon_));
  EXPECT_EQ(answered().at(0).text, "Um 8");
}

// Nobody waits for an account that somebody has to log in anew, nor twice for one whose homeserver is silent.
TEST_F(MatrixNetworks, ListWhatIsKnown) {
  home_.AddRoom({kAlex, kAnna});
  home_.AddRoom({kWork, kBen});
  const Account home = LogIn("home", kAlex);
  const Account work = LogIn("work", kWork);
  Start({home, work});
  EXPECT_THAT(Names(), ElementsAre("home Anna", "work Ben"));

  const log::Capture log;
  home_.LogOut(kWork, "work");
  // With the usual patience of 20 s, waiting just once for the account that is logged out would
  // exceed the 10 s at the end.
  const Monotonic::time_point before = Monotonic::now();
  Start({work, home});
  EXPECT_THAT(Names(), ElementsAre("home Anna"));
  Start({work});
  EXPECT_EQ(capability::FailureKind(networks_->Chats(soon_).error()), "auth");

  TestHomeserver silent;
  silent.service().Fail("/sync", http::kSilence);
  Account away = work;
  away.homeserver = silent.url();
  Start({away, home}, 200ms);
  // The second follower is "home", as they stand in the order of the configuration. Waiting for it
  // here keeps the 200 ms from running out before its chats are known.
  ASSERT_TRUE(networks_->followers()[1]->Ready(soon_));
  // If each listing waited its 200 ms for the silent homeserver, 100 of them would take 20 s.
  for (int i = 0; i < 100; ++i) EXPECT_THAT(Names(), ElementsAre("home Anna"));
  EXPECT_LT(Monotonic::now() - before, 10s);
}

TEST_F(MatrixNetworks, AskForAHistoryOnce) {
  const std::string room = home_.AddRoom({kAlex, kAnna});
  home_.Say(room, kAnna, "Hallo");
  React(room);
  home_.Say(room, kAnna, "Na?");
  const std::string empty = home_.AddRoom({kAlex, kBen});
  React(empty);
  Networks& networks = Start({LogIn("home", kAlex)});
  ASSERT_TRUE(networks.Ready(soon_));
  home_.service().Fail("/messages", http::Refusal(502));
  // Nothing is known of this room yet but reactions, so the failed request is an error and not an
  // empty list.
  EXPECT_FALSE(networks.Messages(soon_, "home/" + empty, 50));
  home_.service().Fail("/messages", http::Refusal(502));
  EXPECT_EQ(networks.Messages(soon_, "home/" + room, 50)->size(), 1);  // what is known does for now
  // A refusal with 403 is final: the history counts as asked for, and the empty list is the
  // answer.
  home_.service().Fail("/messages", http::Refusal(403));
  for (int i = 0; i < 3; ++i) {
    EXPECT_THAT(*networks.Messages(soon_, "home/" + empty, 50), IsEmpty());
    EXPECT_EQ(networks.Messages(soon_, "home/" + room, 50)->size(), 2);
  }
  // Two requests end in 502 and one in 403, and the fourth brings "Hallo". The second and third
  // rounds of the loop ask for nothing.
  EXPECT_EQ(home_.service().Count("/messages"), 4);
}

}  // namespace
}  // namespace kesp::messaging::matrix
