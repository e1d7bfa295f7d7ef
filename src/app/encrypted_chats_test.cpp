// The user's encrypted chats: the program itself, and phones with the encryption of today's clients.
#include <gmock/gmock.h>

#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "app/server_for_tests.h"
#include "base/dialogue_for_tests.h"
#include "base/hash.h"
#include "messaging/matrix/phone_for_tests.h"

namespace kesp::app {
namespace {

using messaging::matrix::TestHomeserver;
using messaging::matrix::TestPhone;
using testing::HasSubstr;
using testing::Not;

constexpr char kAlex[] = "@alex:home.example";
constexpr char kAnna[] = "@anna:home.example";
constexpr char kDevice[] = "KESP";

// Gives each test its own homeserver, data folder and server. The constructor only writes the
// configuration, the token and the key. The server is started by the test itself, and so finds
// these files in place.
class EncryptedChatsTest : public testing::Test {
 protected:
  EncryptedChatsTest() {
    // Doubled braces come out of Format as single ones. The four placeholders take, in this order,
    // the homeserver's address, the user and the paths of token and key.
    const std::string file = Format(
        R"({{"accounts": [{{"name": "home", "homeserver": "{}", "user_id": "{}", "access_token_file": "{}",
                            "e2ee": {{"pickle_key_file": "{}"}}}}],
             "identities": [{{"id": "matrix", "name": "Matrix", "account": "home", "network": "matrix"}}]}})",
        home_.url(), kAlex, data_.Path("token"), data_.Path("key"));
    EXPECT_TRUE(file::Replace(data_.Path("messaging.json"), file));
    EXPECT_TRUE(file::Replace(data_.Path("token"), home_.LogIn(kAlex, kDevice)));
    EXPECT_TRUE(file::Replace(data_.Path("key"), Base64(RandomBytes(32))));
    phone_.CrossSign();
    anna_.CrossSign();
  }

  std::string Tell(std::string_view text) const { return server_.Call(kBrowser, Say(text)).body; }

  // Waits until kesp knows what was written last.
  void AwaitNews() {
    // A failed assertion leaves only this helper, and the test goes on behind the call.
    ASSERT_TRUE(home_.AwaitCaughtUp(Context().Within(std::chrono::minutes(1)), kAlex, kDevice)) << server_.Log();
  }

  // Waits until the homeserver has been asked so often.
  bool AwaitRequests(const Context& ctx, long count) { return home_.service().Await(ctx, "", count).has_value(); }

  // The order of the members matters: the room and the phones are made from the homeserver, the
  // settings from the folder, and the server from the settings. They are destroyed in reverse, so
  // the homeserver goes last.
  TestHomeserver home_;
  const std::string chat_ = home_.AddRoom({kAlex, kAnna}, "", true);
  const TempFolder data_;
  const std::vector<std::string> settings_ = {"KESP_DATA_DIR=" + data_.path(),
                                              "KESP_MESSAGING=" + data_.Path("messaging.json")};
  TestPhone phone_{home_, kAlex, "PHONE"};
  TestPhone anna_{home_, kAnna, "ANNA"};
  ServerForTests server_{kLocal, settings_};
};

TEST_F(EncryptedChatsTest, AreReadAndWrittenByAVerifiedSession) {
  ASSERT_TRUE(server_.Start()) << server_.Log();
  AwaitNews();
  anna_.Write(chat_, "Bringst du Brot mit?");
  AwaitNews();
  EXPECT_THAT(Tell("Hab ich neue Nachrichten?"), HasSubstr("Bringst du Brot mit?"));
  EXPECT_THAT(Tell("Schreib Anna: ich bringe Brot mit"), HasSubstr("Senden?"));
  EXPECT_THAT(Tell("ja"), HasSubstr("geschickt")) << server_.Log();
  EXPECT_EQ(anna_.Read(chat_, "Ich bringe Brot mit.")["encrypted"], true);

  // Some apps keep their keys back from sessions that their owner has not verified.
  anna_.RenewKey(chat_);
  anna_.Write(chat_, "Nur für Geprüfte", true);
  AwaitNews();
  EXPECT_THAT(Tell("Hab ich neue Nachrichten?"), Not(HasSubstr("Geprüfte")));

  DialogueForTests verify({Program(), "matrix", "verify", "-request"}, settings_);
  const std::string signs = text::Join(phone_.Compare(kDevice, false), "  ");
  // Ends at the output that shows the same signs as the phone. If the command ends without them,
  // `told` is empty and the assertion below fails.
  std::optional<std::string> told;
  while ((told = verify.Hear()) && !told->contains(signs)) continue;
  ASSERT_TRUE(told) << server_.Log();
  // Both sides have to agree: the command gets its "y" and the phone its confirmation before the
  // exit status is looked at.
  verify.Say("y\n");
  EXPECT_TRUE(phone_.Confirm(true));
  EXPECT_EQ(verify.End(), 0);
  EXPECT_TRUE(phone_.Trusts(kAlex, kDevice));

  // The key before this one was held back from the session while it was unverified, so a message
  // that it should read needs a key handed out after the verification.
  anna_.RenewKey(chat_);
  anna_.Write(chat_, "Nur für Bestätigte", true);
  AwaitNews();
  EXPECT_THAT(Tell("Hab ich neue Nachrichten?"), HasSubstr("Nur für Bestätigte"));
}

// Whatever was under way: a request taken and not answered, keys that were used and had not yet gone.
TEST_F(EncryptedChatsTest, OutliveKillsAtAnyMoment) {
  ASSERT_TRUE(server_.Start()) << server_.Log();
  AwaitNews();
  anna_.Write(chat_, "Hallo");
  AwaitNews();
  // Each round moves the kill by one request: if 40 were counted before, round 3 kills at the
  // 43rd.
  for (int moment = 1; moment <= 5; ++moment) {
    // While it writes, with new keys as after each start.
    Tell(Format("Schreib Anna: Antwort {}", moment));
    // Ends the killer's wait when the answer to "ja" comes before that many requests were made.
    // Without it, join() could wait for a request that nobody sends.
    Cancellation writing{Context()};
    // The count is taken here in the test's own thread, before "ja" is said, so that requests made
    // while writing are counted from the right point.
    std::jthread killer([&, count = home_.service().Count() + moment] {
      if (AwaitRequests(writing.context(), count)) server_.Signal(SIGKILL);
    });
    Tell("ja");
    writing.Cancel();
    killer.join();
    // The killer may not have struck, so this makes sure that the process has ended before the
    // next start.
    server_.End(SIGKILL);

    // While it takes in what was written meanwhile.
    anna_.RenewKey(chat_);
    anna_.Write(chat_, Format("Frage {}", moment));
    // Taken before the start, so that the first requests of the new process count too.
    const long count = home_.service().Count() + moment;
    ASSERT_TRUE(server_.Start()) << server_.Log();
    EXPECT_TRUE(AwaitRequests(Context().Within(std::chrono::minutes(1)), count)) << server_.Log();
    server_.End(SIGKILL);

    // This start is not cut short, and has to deliver both what was written while the server was
    // down and what comes now.
    ASSERT_TRUE(server_.Start()) << server_.Log();
    anna_.Write(chat_, Format("Nachtrag {}", moment));
    AwaitNews();
    EXPECT_THAT(Tell("Hab ich neue Nachrichten?"),
                AllOf(HasSubstr(Format("Frage {}", moment)), HasSubstr(Format("Nachtrag {}", moment))));
  }
  Tell("Schreib Anna: Alles gut");
  Tell("ja");
  anna_.Read(chat_, "Alles gut");
  // Looks at all events of the chat and not just the last, so that an error left by any of the
  // five rounds fails the test.
  for (const json::Value& event : anna_.Events(chat_)) EXPECT_TRUE(event["error"].IsNull()) << json::Write(event);
}

}  // namespace
}  // namespace kesp::app
