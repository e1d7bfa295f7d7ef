/*
 * Tests `kesp serve` from outside, as a process with its own flags, settings and home. Each test
 * starts a server, waits until it says that it listens, and then judges it by its log, its answers
 * and its exit status. The texts looked for in the log are therefore part of what the tests fix.
 * Ports are 0 where the server may choose, so that tests do not take each other's.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <string>

#include "api/devices.h"
#include "app/server_for_tests.h"
#include "base/http/service_for_tests.h"

namespace kesp::app {
namespace {

using testing::HasSubstr;

// Three servers: one refused for lack of the flag, one local with HTTPS, and one that wants the
// address of the second.
TEST(Serve, OffersTheExamplesToThisMachineAlone) {
  ServerForTests open({"-addr", "127.0.0.1:0"});
  EXPECT_FALSE(open.Start());
  // Signal 0 sends nothing: the process has ended by itself, and only its status is fetched.
  EXPECT_EQ(open.End(0), 1);
  EXPECT_THAT(open.Log(), HasSubstr("uses the public example tokens of browser, hallway, home, tests, watch;"));

  const TempFolder folder;  // of a home whose server is off
  ASSERT_TRUE(file::Replace(folder.Path("token"), "secret"));
  // Doubled braces are Format's way to write single ones; only the "{}" is filled, with the path
  // of the token.
  ASSERT_TRUE(file::Replace(folder.Path("home.json"),
                            Format(R"({{"url": "http://127.0.0.1:1", "token_file": "{}"}})", folder.Path("token"))));
  std::vector<std::string> arguments = kLocal;
  arguments.insert(arguments.end(), {"-tls-addr", ":0"});
  ServerForTests local(arguments, {"KESP_HOMEASSISTANT_CONFIG=" + folder.Path("home.json")});
  ASSERT_TRUE(local.Start()) << local.Log();
  EXPECT_THAT(local.Address("https (self-signed) listening"), testing::StartsWith("127.0.0.1:"));
  EXPECT_THAT(local.Log(), HasSubstr("nothing is kept"));
  // A home that does not answer is logged but does not keep the server from starting.
  EXPECT_THAT(local.Log(), HasSubstr("\"home assistant\" answers=false"));

  // `local` is still running and holds this port.
  ServerForTests second({"-insecure-example-tokens", "-addr", local.Address()});
  EXPECT_FALSE(second.Start());
  EXPECT_EQ(second.End(0), 1);
  EXPECT_THAT(second.Log(), HasSubstr("Address already in use; is kesp running already?"));
}

// One device for each case: a known speaker is passed over in silence, a misspelt one gets the
// warning, and a missing one the information.
TEST(Serve, TellsWhichDevicesHearNoMails) {
  const TempFolder folder;
  ASSERT_TRUE(
      file::Replace(folder.Path("devices.json"),
                    api::WriteDevices({{api::NewToken(), {.name = "mine", .mode = "interactive", .speaker = "alex"}},
                                       {api::NewToken(), {.name = "typo", .mode = "interactive", .speaker = "alec"}},
                                       {api::NewToken(), {.name = "new", .mode = "interactive"}}})));
  ServerForTests server({"-addr", "127.0.0.1:0", "-devices", folder.Path("devices.json")});
  ASSERT_TRUE(server.Start()) << server.Log();
  EXPECT_THAT(server.Log(), HasSubstr("\"the device has no speaker: no mails, messages and calls there\" device=new"));
  EXPECT_THAT(server.Log(), HasSubstr("\"the device's speaker is not in the directory\" device=typo speaker=alec"));
  EXPECT_THAT(server.Log(), testing::Not(HasSubstr("device=mine")));
}

TEST(Serve, KeepsWhatItHasAnsweredWhenItIsKilled) {
  const TempFolder data;
  ServerForTests server(kLocal, {"KESP_DATA_DIR=" + data.path()});
  ASSERT_TRUE(server.Start()) << server.Log();
  EXPECT_EQ(server.Call(kBrowser, Say("To-do: Milch kaufen")).body, "✅ Notiert.");
  // SIGKILL cannot be caught, so no shutdown code runs. Whatever the second start finds was
  // written before.
  server.End(SIGKILL);
  ASSERT_TRUE(server.Start()) << server.Log();
  EXPECT_THAT(server.Call(kBrowser, Say("Was steht auf meiner To-do-Liste?")).body, HasSubstr("„Milch kaufen“"));
}

TEST(Serve, DoesWithoutItsTestModeOnAFullDisk) {
  const TempFolder data;
  // A plain file takes the name that the folder of the test mode needs, so making that folder
  // fails much as it would without room.
  ASSERT_TRUE(file::Replace(data.Path("test"), "")) << "there is no room for a folder here";
  ServerForTests server(kLocal, {"KESP_DATA_DIR=" + data.path()});
  ASSERT_TRUE(server.Start()) << server.Log();
  EXPECT_EQ(server.Call(kBrowser, Say("Wie spät ist es?")).status, 200);
}

TEST(Serve, AnswersTheRequestsUnderWayBeforeItStops) {
  http::TestService model([](const http::Request&) { return http::Response{.status = 500}; });
  // The wait holds the request open long enough for the signal to arrive in the middle of it.
  model.Fail("", {.wait = std::chrono::seconds(1)});
  ServerForTests server(kLocal, {"KESP_LLM_URL=" + model.url(), "KESP_LLM_KEY=none", "KESP_LLM_MODELS=a"});
  ASSERT_TRUE(server.Start()) << server.Log();
  Tasks tasks;
  http::Response answer;
  tasks.Go("device", [&](const Context&) { answer = server.Call(kBrowser, Say("Wibble wobble")); });
  // Signalling before the model has been asked might stop the server before the request is under
  // way.
  ASSERT_TRUE(model.Await(Context().Within(std::chrono::seconds(30))));
  server.Signal(SIGINT);
  // This sends SIGINT a second time. The exit status is still 0, because a further signal changes
  // nothing.
  EXPECT_EQ(server.End(SIGINT), 0);
  // `answer` is written by the task, so it may be read only after this.
  tasks.Join();
  EXPECT_EQ(answer.status, 200) << answer.body;
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(server.folder()), std::filesystem::directory_iterator()),
            1)
      << "more than the log";
}

}  // namespace
}  // namespace kesp::app
