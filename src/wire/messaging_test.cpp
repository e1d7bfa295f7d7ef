/*
 * Plays conversations about chats against whole applications and checks what is said as well as
 * what leaves through the provider. Most talks run on a fixture in memory, where SentBy reads back
 * the messages sent; one uses a Matrix homeserver for tests, and the last test only builds
 * applications that must fail. Sentences in a talk depend on the ones before: a reply needs the
 * messages to have been read out, and a "ja" or "yes" confirms the question just asked.
 */
#include <gmock/gmock.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "messaging/matrix/homeserver_for_tests.h"
#include "messaging/memory.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr char kFile[] = "testdata/messaging.json";

// The cast is to a reference, so a provider of another kind throws instead of looking like one
// that has sent nothing.
std::vector<messaging::Outgoing> SentBy(const Application& app) {
  return dynamic_cast<const messaging::Memory&>(*app.networks).Sent();
}

// Each language gets a Talk of its own, so the count of sent messages starts at zero each time.
// The message read out is German in both, since it comes from the fixture, while questions and
// confirmations follow the language of the request.
TEST(MessagingTalk, AnswersWhatWasReadOut) {
  const struct {
    std::string_view language, read, answer, question, yes, told;
  } cases[] = {
      {"de", "Lies die Nachrichten von Mira vor", "Antworte ihr: ich komme",
       "Antwort an Mira Sommer über WhatsApp Privat: „Ich komme“. Senden?", "ja",
       "Nachricht an Mira Sommer über WhatsApp Privat geschickt."},
      {"en", "Read the messages from Mira", "Reply to her: on my way",
       "Reply to Mira Sommer on WhatsApp Privat: “On my way”. Send it?", "yes",
       "Message to Mira Sommer on WhatsApp Privat sent."},
  };
  for (const auto& [language, read, answer, question, yes, told] : cases) {
    Talk talk({.messaging_path = kFile});
    EXPECT_THAT(talk.Say(read, language), HasSubstr("Bringst du auf dem Heimweg Brot mit?"));
    EXPECT_EQ(talk.Say(answer, language), question);
    // Nothing may leave before the user confirms.
    EXPECT_TRUE(SentBy(talk.app()).empty());
    EXPECT_EQ(talk.Say(yes, language), told);
    // This must be an ASSERT: it ends the test before at(0) would throw on an empty list.
    ASSERT_EQ(SentBy(talk.app()).size(), 1u);
    EXPECT_EQ(SentBy(talk.app()).at(0).chat, "home/!mira");
    EXPECT_EQ(SentBy(talk.app()).at(0).reply_to, "");  // her last message stands in a group
  }
}

// Both talks get the same data folder. The inner block destroys the first one before the second
// starts, which stands for the restart.
TEST(MessagingTalk, RemembersAfterARestart) {
  const TempFolder folder;
  const Options options = {.messaging_path = kFile, .data_dir = folder.path()};
  {
    Talk talk(options);
    talk.Say("Schreib Olga ab jetzt per SMS");
    EXPECT_EQ(talk.Say("ja"), "Okay, Olga Novak schreibe ich ab jetzt über SMS.");
    talk.Say("Helga ist gerda_kocht auf Telegram");
    EXPECT_EQ(talk.Say("ja"), "Gespeichert: gerda_kocht auf Telegram ist Helga Sommer.");
    EXPECT_THAT(talk.Say("Gibt es neue Nachrichten?"), HasSubstr("Bootshaus"));
  }
  Talk talk(options);
  EXPECT_THAT(talk.Say("Schreib Olga: danke"), HasSubstr("über SMS"));
  EXPECT_THAT(talk.Say("Schreib Helga per Telegram: danke"), HasSubstr("An Helga Sommer über Telegram"));
  // The first talk already told of this message, so it is no longer new if the state was kept.
  EXPECT_THAT(talk.Say("Gibt es neue Nachrichten?"), Not(HasSubstr("Bootshaus")));
}

// A trial application runs beside a real one on the same provider. It may read and answer as
// usual, but must leave no trace in the provider, in the data folder or in what the real one
// counts as new.
TEST(MessagingTalk, OnlySeemsToSendInTests) {
  const TempFolder folder;
  Talk real({.messaging_path = kFile});
  Options beside = ForTests({.messaging_path = kFile});
  // The folder is set after ForTests, which would have reset it; messaging_path is a setting that
  // ForTests keeps.
  beside.data_dir = folder.path();
  beside.networks = real.app().networks;
  Talk trial(beside);
  EXPECT_THAT(trial.Say("Lies die Nachrichten von Mira vor"), HasSubstr("Heimweg"));
  trial.Say("Antworte ihr: ich komme");
  EXPECT_THAT(trial.Say("ja"), HasSubstr("Testmodus"));
  EXPECT_TRUE(SentBy(real.app()).empty());
  // A folder was given, yet no state file may appear in it, because StatePath is empty for tests.
  EXPECT_TRUE(file::IsMissing(file::Read(folder.Path("messaging-state.json")).error()));
  // What the trial read out is still new to the real application.
  EXPECT_THAT(real.Say("Gibt es neue Nachrichten?"), HasSubstr("Heimweg"));
}

// Its keys are the real kesp's, and so are those that still wait for it at the homeserver.
TEST(Messaging, LooksAtAnEncryptedAccountInTestsWithoutItsDevice) {
  // The account has one readable message in a room and one event addressed to its device "KESP".
  // The test application may show the first but must leave the second waiting.
  messaging::matrix::TestHomeserver home;
  const std::string alex = "@alex:home.example";
  const std::string anna = "@anna:home.example";
  const TempFolder folder;
  ASSERT_TRUE(file::Replace(folder.Path("token"), home.LogIn(alex, "KESP")));
  // Format reads single braces as places to fill, so the braces of the JSON are doubled. The
  // homeserver, the user and the token file are filled in, in this order.
  ASSERT_TRUE(file::Replace(folder.Path("messaging.json"), Format(R"({{
      "accounts": [{{"name": "home", "homeserver": "{}", "user_id": "{}", "access_token_file": "{}",
                     "e2ee": {{"pickle_key_file": "none"}}}}],
      "identities": [{{"id": "matrix", "account": "home", "network": "matrix"}}]}})",
                                                                  home.url(), alex, folder.Path("token"))));
  home.Say(home.AddRoom({alex, anna}), anna, "Kommst du heute?");
  home.SendToDevice(anna, alex, "KESP", "m.room.encrypted", json::Object());

  Talk talk(ForTests({.messaging_path = folder.Path("messaging.json")}));
  FollowChats(talk.app(), std::chrono::minutes(1));
  EXPECT_THAT(talk.Say("Hab ich neue Nachrichten?"), HasSubstr("Kommst du heute?"));
  // The event for the device is still there, and no request to a "/keys/" path was made.
  EXPECT_EQ(home.Messages(alex, "KESP"), 1u);
  EXPECT_EQ(home.service().Count("/keys/"), 0);
}

// The files fail at different stages: one names no accounts, one names a token file that the test
// never writes, and one names a fixture that cannot be opened. Only the start of each error is
// compared, which includes the path that AddMessaging puts in front.
TEST(Messaging, EndsTheStartWhenItsFileCannotBeUsed) {
  const TempFolder folder;
  const std::string path = folder.Path("messaging.json");
  const std::pair<std::string_view, std::string_view> files[] = {
      {"{}", "provider matrix needs accounts"},
      {R"({"accounts": [{"name": "home", "homeserver": "https://x.org", "user_id": "@a:x.org",
                         "access_token_file": "token"}],
           "identities": [{"id": "me", "account": "home", "network": "matrix"}]})",
       "matrix account \"home\": access token file: "},
      {R"({"fixture": "none.json", "identities": [{"id": "me", "account": "home", "network": "sms"}]})", "open "},
  };
  for (const auto& [content, error] : files) {
    ASSERT_TRUE(file::Replace(path, content));
    EXPECT_THAT(Build({.messaging_path = path}).error().text(),
                testing::StartsWith(Format("messaging {}: {}", path, error)));
  }
}

}  // namespace
}  // namespace kesp::wire
