/*
 * Calls the commands mostly as a shell would, through Main with captured output, and compares exit
 * status, standard output and standard error. Data comes from files in temporary folders, from
 * test data, or from a simulated Home Assistant. The last tests cover how the process ends: with a
 * task that hangs, and with an output that cannot be written. Some change state of the whole
 * process, such as an environment variable or standard output, and put it back before they go on.
 */
#include "app/commands.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "api/devices.h"
#include "app/call_for_tests.h"
#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "home/assistant/config.h"
#include "home/assistant/server_for_tests.h"
#include "wire/application.h"

namespace kesp::app {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(Commands, HelpIsNoMistakeButAnUnknownWordIs) {
  // No word and an unknown word both give 2, and help that was asked for gives 0. Case counts, and
  // what follows a known word such as "help" does not change the outcome.
  const std::vector<std::pair<std::vector<std::string_view>, int>> cases = {
      {{}, 2}, {{"Version"}, 2}, {{"-x"}, 2}, {{""}, 2}, {{"-h"}, 0}, {{"--help"}, 0}, {{"help", "version"}, 0},
  };
  for (const auto& [arguments, status] : cases) {
    const Outcome outcome = Call(arguments);
    EXPECT_EQ(outcome.status, status) << (arguments.empty() ? "no word" : arguments.front());
    EXPECT_TRUE(outcome.err.starts_with("usage:\n"));
    EXPECT_EQ(outcome.out, "");
    // Without arguments there is no word to complain about. The empty string is a word, though,
    // and is named as unknown.
    EXPECT_EQ(outcome.err.contains("\nno such command: "), status == 2 && !arguments.empty());
  }
}

TEST(Commands, VersionGoesToStandardOutput) {
  // The extra argument is passed on to the command, which takes no notice of it.
  const Outcome outcome = Call({"version", "ignored"});
  EXPECT_EQ(outcome.status, 0);
  EXPECT_TRUE(outcome.out.starts_with("0.1.0-dev ")) << outcome.out;
  EXPECT_TRUE(outcome.out.ends_with("\n"));
  EXPECT_EQ(outcome.err, "");
}

TEST(Commands, NewDevicesAreReady) {
  const Outcome browser = Call({"devices", "new", "-speaker", "alex"});
  ASSERT_EQ(browser.status, 0) << browser.err;
  const auto devices = api::ParseDevices(browser.out);
  ASSERT_TRUE(devices) << devices.error().text();
  // The call gives no name, so the single entry shows the defaults: a browser in interactive mode,
  // with the speaker from the flag.
  const auto& [token, device] = *devices->begin();
  EXPECT_EQ(token.size(), 48u);
  EXPECT_EQ(device.name + " " + device.mode + " " + device.speaker, "browser interactive alex");
  EXPECT_THAT(device.features, testing::ElementsAre("speak", "listen", "display"));
  EXPECT_FALSE(device.scopes);

  const Outcome wrong = Call({"devices", "new", "-mode", "both"});
  EXPECT_EQ(wrong.status, 1);
  // Nothing may reach standard output on a failure, as it is usually redirected into the devices
  // file.
  EXPECT_EQ(wrong.out, "");
  EXPECT_THAT(wrong.err, StartsWith("error: device \"browser\" has mode \"both\""));
  EXPECT_THAT(Call({"devices"}).err, StartsWith("error: usage: kesp devices new "));
  // Two calls must not give the same token.
  EXPECT_NE(Call({"token"}).out, Call({"token"}).out);
}

TEST(Commands, HomeIndexExplainsTheRooms) {
  const auto index = [](std::vector<std::string_view> flags) {
    // Puts the command and the test home in front, so that each case names only the flags that it
    // adds.
    flags.insert(flags.begin(), {"home", "index", "-home", "testdata/home-rooms.json"});
    return Call(flags);
  };
  const Outcome all = index({});
  EXPECT_EQ(all.status, 0) << all.err;
  EXPECT_THAT(all.out, StartsWith("hallway  \"Hallway\"\n  floor:      unknown\n  say:        Hallway, Flur, "));
  // Each line stands for one rule of the index: a main light known by its name, an unavailable
  // lamp, an area taken from a name, switches summed up, a sensor with its state, and a group
  // without an area. The line breaks around them prove that the whole line matches.
  for (const std::string_view line : {
           "\n  main light: light.hallway_ceiling (Ceiling Light) – named like a ceiling light\n  lamps (2):\n",
           "\n    light.kids_room (Lamp, unavailable)\n",
           "\n    light.office_shelf (Shelf)  [area from name]\n",
           "\n    4 × switch without a lamp name (e.g. switch.tv; -v lists all)\n",
           "\n    binary_sensor.front_door (Front Door) – door, now off\n",
           "\n    light.outside (Outside Lights) – light group without area\n",
           "\n9 rooms, 2 with several lamps and no clear main light ",
       }) {
    EXPECT_THAT(all.out, HasSubstr(line));
  }
  // With -v the switches that were only counted above are listed one by one.
  EXPECT_THAT(index({"-v"}).out, HasSubstr("\n    switch.stereo (Stereo) – switch without a lamp name\n"));

  // The area is found in spite of its capitals, and the totals at the end are left out for a
  // single room.
  const Outcome cellar = index({"-area", "CELLAR"});
  EXPECT_THAT(cellar.out, StartsWith("cellar  \"Cellar\"\n"));
  EXPECT_THAT(cellar.out, Not(HasSubstr("rooms, ")));
  EXPECT_THAT(index({"-json", "-area", "cellar"}).out,
              StartsWith("{\n  \"rooms\": [\n    {\n      \"id\": \"cellar\""));
  EXPECT_THAT(index({"-json"}).out, StartsWith("{\n  \"loose_excluded\": [\n"));
  EXPECT_THAT(index({"-area", "sauna"}).err, StartsWith("error: no room \"sauna\" (ids: hallway, living_room, "));

  EXPECT_THAT(Call({"home"}).err, StartsWith("error: usage: kesp home index "));
  // Holds only while KESP_HOMEASSISTANT_CONFIG is not set in the environment of the tests.
  EXPECT_EQ(Call({"home", "index"}).err, "error: no home: pass -config or -home (or set KESP_HOMEASSISTANT_CONFIG)\n");
}

// Serves the same home once through a simulated Home Assistant and once from its file. Equal
// output shows that nothing of what the index tells is lost on the way through the server.
TEST(Commands, HomeIndexIsTheSameForAHomeInHomeAssistant) {
  const std::string path = "testdata/home.json";
  const home::Fixture house = home::LoadFixture(path).value();
  home::assistant::TestServer server(house);
  const TempFolder folder;
  // The configuration names a file with the token, not the token itself, so the file has to exist
  // before the command runs.
  ASSERT_TRUE(file::Replace(folder.Path("token"), server.kToken));
  const home::assistant::Config config = {
      .url = server.url(), .token_file = folder.Path("token"), .settings = house.settings};
  ASSERT_TRUE(file::Replace(folder.Path("config"), json::Write(config)));
  EXPECT_EQ(Call({"home", "index", "-v", "-config", folder.Path("config")}).out,
            Call({"home", "index", "-v", "-home", path}).out);
}

TEST(Commands, MistypedFlagsShowTheRightOnes) {
  const Outcome outcome = Call({"devices", "new", "-test-olny"});
  // A wrong flag gives 2 and the list of flags, without the "error: " that other failures begin
  // with.
  EXPECT_EQ(outcome.status, 2);
  EXPECT_EQ(outcome.out, "");
  EXPECT_THAT(outcome.err, StartsWith("unknown flag -test-olny\n"));
  EXPECT_THAT(outcome.err, HasSubstr("-test-only "));
}

TEST(Commands, FeedbackStandsBesideWhatWasSaid) {
  const TempFolder folder;
  // The folder is still empty, and missing feedback is an error, not an empty list.
  EXPECT_EQ(Call({"feedback", "-data", folder.path()}).status, 1);
  // The middle line is no JSON and is left out without failing the command. In the last one
  // refers_to is a number, which counts as no reference: it comes out as an empty string.
  ASSERT_TRUE(file::Replace(folder.Path("feedback.jsonl"),
                            R"({"at": "2026-03-11T10:00:00Z", "params": {"text": "falsch", "refers_to": "r1"}})"
                            "\n{damaged\n"
                            R"({"at": "2026-03-11T11:00:00Z", "params": {"refers_to": 7}})"));
  // Two cards share one request id. The later one counts, so the output says "done" and not
  // "clarify".
  ASSERT_TRUE(file::Replace(folder.Path("cards.jsonl"),
                            R"({"request_id": "r1", "text": "Licht aus", "status": "clarify", "actions": []})"
                            "\n"
                            R"({"request_id": "r1", "text": "Licht aus", "status": "done", "actions": []})"));
  const Outcome outcome = Call({"feedback", "-data", folder.path()});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // The id of each case is "FB-" with the request id behind it, so the entry without a reference
  // gets the bare "FB-". Its missing text becomes null, while what would come from the card stays
  // empty.
  EXPECT_EQ(outcome.out,
            R"({"actions":null,"at":"2026-03-11T10:00:00Z","case":{"id":"FB-r1","phase":"P0","priority":"P0",)"
            R"("mode":"interactive","device":"","speaker":"unknown","recorded_at":"0001-01-01T00:00:00Z",)"
            R"("text":"Licht aus","expect":[],"card_status":"done"},"device":"","feedback":"falsch","path":"",)"
            R"("refers_to":"r1","said":"Licht aus","status":"done","trace":null})"
            "\n"
            R"({"actions":null,"at":"2026-03-11T11:00:00Z","case":{"id":"FB-","phase":"P0","priority":"P0",)"
            R"("mode":"interactive","device":"","speaker":"unknown","recorded_at":"0001-01-01T00:00:00Z",)"
            R"("text":"","expect":[]},"device":"","feedback":null,"path":"",)"
            R"("refers_to":"","said":"","status":"","trace":null})"
            "\n");
}

TEST(Commands, UnderstandLeadsDialogues) {
  // The words before the first flag are joined into one sentence, and each -then adds a further
  // turn to the same dialogue.
  const Outcome outcome =
      Call({"understand", "Setz", "Milch auf die Einkaufsliste", "-test", "-at", "2026-03-11T10:00:00+01:00", "-mode",
            "interactive", "-then", "Was steht auf der Einkaufsliste?", "-then",
            "Erinnere mich morgen um acht an den Müll"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  std::string told;
  for (const std::string_view line : text::Split(outcome.out, "\n")) {
    // Cuts off the indent of two spaces but keeps the comma at the end of each line, which is why
    // the expected text has commas throughout.
    if (line.starts_with("  \"spoken\"") || line.starts_with("  \"recorded_at\"")) told += line.substr(2);
  }
  // Each turn is dated 5 seconds after the one before: 10:00:00, 10:00:05 and 10:00:10. The second
  // answer names the milk of the first turn, so the turns share their data.
  EXPECT_EQ(told, R"("recorded_at": "2026-03-11T10:00:00+01:00","spoken": "Steht drauf.",)"
                  R"("recorded_at": "2026-03-11T10:00:05+01:00","spoken": "1: Milch.",)"
                  R"("recorded_at": "2026-03-11T10:00:10+01:00","spoken": "Ich erinnere dich morgen um 8 Uhr.",)");
}

// Two processes that write the same files would lose what both were told.
TEST(Commands, UnderstandTellsWhyItCannotStart) {
  const TempFolder folder;
  ::setenv("KESP_DATA_DIR", folder.path().c_str(), 1);
  // Plays the other process by holding the folder's lock until the test ends. The first call must
  // fail on it, while the second gets by with -test.
  const auto other = file::FolderLock::Take(folder.path());
  const Outcome refused = Call({"understand", "To-do: Milch kaufen"});
  const Outcome beside = Call({"understand", "-test", "To-do: Milch kaufen"});
  ::unsetenv("KESP_DATA_DIR");
  EXPECT_EQ(refused.status, 1);
  EXPECT_EQ(refused.err, "error: KESP_DATA_DIR: folder " + folder.path() +
                             " is in use by another process; add -test to try a sentence beside it\n");
  EXPECT_EQ(beside.status, 0);
  // A sentence of nothing but a space counts as missing.
  EXPECT_EQ(Call({"understand", "-test", " "}).err, "error: sentence missing\n");
  EXPECT_EQ(Call({"understand", "Licht aus", "-mode", "both"}).err, "error: mode must be one-way or interactive\n");
}

// A library that hangs must not keep the program from ending, nor use what is gone.
TEST(CommandsDeathTest, LeaveATaskThatDoesNotEnd) {
  // The threadsafe style starts the test program anew for the child instead of only forking it,
  // which matters in a process that may have threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto leave = [](Result<> outcome) {
    auto app = wire::Build(wire::ForTests({})).value();
    app->tasks.Go("quick", [](const Context&) {});
    // Sleeps far longer than the patience of 100 ms and does not look at its context, so it cannot
    // be ended in time.
    app->tasks.Go("stuck", [](const Context&) { std::this_thread::sleep_for(std::chrono::hours(1)); });
    (void)End(std::move(app), std::move(outcome), std::chrono::milliseconds(100));
  };
  // The stuck task alone does not turn success into failure: the status still follows from the
  // command's outcome, 0 here and 1 below.
  EXPECT_EXIT(leave({}), testing::ExitedWithCode(0), "a task does not end; leaving without it.*stuck");
  EXPECT_EXIT(leave(Error("the disk is full")), testing::ExitedWithCode(1), "error: the disk is full");
}

// "kesp devices new > devices.json" on a full disk leaves no devices behind.
TEST(Commands, OutputThatIsLostIsAnError) {
  // Empties the buffer first, or earlier output would go to the full device as well.
  std::fflush(stdout);
  // Keeps the real standard output, so that it can be put back after the call.
  const file::Handle old(::dup(STDOUT_FILENO));
  // Each write to this Linux device fails as on a full disk.
  const file::Handle full(::open("/dev/full", O_WRONLY));
  ::dup2(full.get(), STDOUT_FILENO);
  // The token may fit into the buffer, so that the failure shows only when Finish flushes it.
  const int status = Main(std::vector<std::string_view>{"token"});
  ::dup2(old.get(), STDOUT_FILENO);
  // The error mark stays on the stream after the descriptor is restored. Without this, each later
  // command in the same process would be reported as failed.
  std::clearerr(stdout);
  EXPECT_EQ(status, 1);
}

}  // namespace
}  // namespace kesp::app
