/*
 * Takes a whole application through failures that pass and failures that stay, and looks at what
 * the user would find afterwards: cards, journal, late answers and files. The application lives in
 * a temporary folder and reads a clock that stands still until a test moves it. Most tests
 * therefore move the clock and call Tick on the retry queue themselves, which makes each attempt
 * happen at a known moment. Only the sweep test starts the loops and has to wait for them.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "capture/linear/service_for_tests.h"
#include "wire/application.h"

namespace kesp::wire {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The members outlive the applications that the tests build, which matters because each
// application reads the clock through this fixture.
class RetriesTest : public testing::Test {
 protected:
  // The data folder is the same for each application of a test, so a second one finds what the
  // first has left, as after a restart.
  std::unique_ptr<Application> Build(Options options) {
    options.data_dir = folder_.Path("data");
    options.now = [this] { return now_; };
    return wire::Build(std::move(options)).value();
  }

  // The text doubles as the id of the request, so a card can be looked up by what was said. Each
  // text should be said once per test.
  std::string Say(Application& app, std::string_view text) {
    const core::Request request = {.id = std::string(text), .text = std::string(text), .device = "kitchen"};
    return Told(app.pipeline.Handle({}, request));
  }

  // Shows the first action only, as in "error retry: linear..." while an attempt is in store and
  // "error: ..." when none is.
  static std::string Told(const core::Card& card) {
    const core::Action& action = card.actions.at(0);
    return Format("{}{}: {}", action.status, action.retry ? " retry" : "", action.reason);
  }

  // One minute is enough for the first retry to be due, and a single Tick makes it at once on this
  // thread. The card must exist already.
  std::string TellLater(Application& app, std::string_view text) {
    now_ = now_ + std::chrono::minutes(1);
    app.stores.retry->Tick({});
    return Told(*app.stores.cards->Card(text));
  }

  // Entries of all kinds, but only those that record a failure, as "main text: reason".
  static std::vector<std::string> Failed(const Application& app) {
    std::vector<std::string> failed;
    for (const auto& entry : app.stores.journal->List("")) {
      if (!entry->failed.empty()) failed.push_back(Format("{}: {}", entry->MainText(), entry->failed));
    }
    return failed;
  }

  const TempFolder folder_;
  const log::Capture log_;
  // Starts at the real time, because files get their age from the system. It has no lock, so move
  // it only before the loops are started.
  Time now_ = SystemNow();
};

TEST_F(RetriesTest, ATodoReachesItsTargetLater) {
  capture::linear::TestService service;
  const auto app = Build({.linear_key = service.kKey, .linear_team = service.kTeam, .linear_url = service.url()});
  // Refuses the creation once, so the retry gets through.
  service.line.Fail("issueCreate", http::Refusal(502));
  EXPECT_THAT(Say(*app, "To-do: Milch kaufen"), testing::StartsWith("error retry: linear"));
  // Say made the first attempt and Tick the second. The single issue below shows that the retry
  // did not create another.
  EXPECT_EQ(TellLater(*app, "To-do: Milch kaufen"), "done: done on attempt 2");
  ASSERT_EQ(service.Issues().size(), 1u);
  EXPECT_THAT(app->stores.retry->Pending(), IsEmpty());

  // Tried again for a day, it would complete whatever is called so by then.
  for (const char* const document : {"issues", "issues("}) service.line.Fail(document, http::Refusal(502));
  EXPECT_THAT(Say(*app, "Hake Brot backen ab"), testing::StartsWith("error retry: "));
  // The second failure is the last one here, so the same Tick that tries again also gives up and
  // writes to the journal.
  EXPECT_THAT(TellLater(*app, "Hake Brot backen ab"),
              testing::AllOf(testing::StartsWith("error: gave up after 2 attempts (linear: "),
                             testing::EndsWith("); saved to the notebook")));
  EXPECT_THAT(app->stores.retry->Pending(), IsEmpty());
  EXPECT_THAT(Failed(*app), ElementsAre(testing::StartsWith("Brot backen: linear: ")));
}

TEST_F(RetriesTest, OnlyTheMissingDeliveryIsMadeUpFor) {
  const std::string routing = folder_.Path("routing.json");
  // Format turns doubled braces into single ones, so {0} becomes the folder while {kind} and
  // {text} reach the routing file as they are.
  ASSERT_TRUE(file::Replace(routing, Format(R"({{
      "targets": {{"notes": {{"kind": "markdown", "dir": "{0}/notes", "path": "{{kind}}.md", "entry": "{{text}}"}}}},
      "routes": {{"todo.create": [{{"to": "journal"}}, {{"to": "notes", "mirror": true}}]}}}})",
                                            folder_.path())));
  // A file where the folder should be makes the mirror fail, while the journal, the main leg,
  // still takes the to-do. So the answer is "done", with one job in the queue.
  ASSERT_TRUE(file::Replace(folder_.Path("notes"), "in the way"));
  {
    // The block ends this application before the next one opens the same folder; the job has to
    // survive on disk.
    const auto app = Build({.routing_path = routing});
    EXPECT_THAT(Say(*app, "To-do: Milch kaufen"), testing::StartsWith("done: "));
    ASSERT_EQ(app->stores.retry->Pending().size(), 1u);
  }
  std::filesystem::remove(folder_.Path("notes"));
  const auto app = Build({.routing_path = routing});
  // Called for the clock and the Tick; the text it returns is of no interest, since a delivery
  // does not change the card.
  TellLater(*app, "To-do: Milch kaufen");
  EXPECT_THAT(app->stores.retry->Pending(), IsEmpty());
  EXPECT_EQ(file::Read(folder_.Path("notes/todo.md")).value(), "Milch kaufen\n");
  // Still one entry: the journal had the to-do already and must not get it again.
  EXPECT_EQ(app->stores.journal->List("todo.create").size(), 1u);
}

TEST_F(RetriesTest, RecordingsAreHeardLater) {
  // Tells the recordings apart by the file name in the body: silence gets a phrase that
  // recognizers make up, the others a real note.
  http::TestService service([](const http::Request& request) {
    const bool is_silent = request.body.contains("silence.wav");
    return http::Response{.body = is_silent ? R"({"text": "Vielen Dank."})" : R"({"text": "Notiz: Rad aufpumpen"})"};
  });
  const auto app = Build({.stt_url = service.url()});
  const std::string audio = folder_.Path("data/audio");
  ASSERT_TRUE(file::MakeFolder(audio));
  // Sets up what a failed recognition leaves behind: the file, and a job whose file has the
  // extension while the request's audio has not.
  const auto queue = [&](const std::string& id) {
    EXPECT_TRUE(file::Replace(Format("{}/{}.wav", audio, id), "RIFF"));
    EXPECT_TRUE(app->stores.retry->Add({.id = "stt:" + id,
                                        .kind = store::retry_kind::kSpeech,
                                        .request = {.id = id, .device = "watch", .audio = id},
                                        .file = id + ".wav"}));
  };
  const auto told = [&] {
    std::vector<std::string> texts;
    for (const api::LateAnswer& answer : app->late.Take("watch")) texts.push_back(answer.text);
    return texts;
  };
  queue("memo");
  service.Fail("memo.wav", http::Refusal(503));
  now_ = now_ + std::chrono::minutes(1);
  app->stores.retry->Tick({});
  EXPECT_THAT(told(), IsEmpty());
  // The first attempt was refused with 503 and nobody was told. The next one is not expected
  // within a minute, so the clock moves by two.
  now_ = now_ + std::chrono::minutes(2);
  app->stores.retry->Tick({});
  EXPECT_THAT(told(), ElementsAre("Deine Aufnahme „Notiz: Rad aufpumpen“: Notiz gespeichert."));
  EXPECT_EQ(app->stores.cards->Card("memo")->audio, "memo");
  EXPECT_THAT(app->stores.journal->List("note.create"), testing::SizeIs(1));

  // No second attempt is needed here: the made-up phrase is a final failure, so one Tick empties
  // the queue.
  queue("silence");
  now_ = now_ + std::chrono::minutes(1);
  app->stores.retry->Tick({});
  EXPECT_THAT(app->stores.retry->Pending(), IsEmpty());
  EXPECT_THAT(Failed(*app), ElementsAre("Aufnahme konnte nicht verarbeitet werden – bitte anhören.: no speech "
                                        "recognized"));
  EXPECT_EQ(app->stores.cards->Card("silence")->status, core::status::kError);
}

// What was given up is still to be done, so its card and its recording stay, too.
TEST_F(RetriesTest, TheSweepSparesWhatIsOpen) {
  const auto app = Build({.keep_audio = std::chrono::days(1), .keep_cards = std::chrono::days(1)});
  // The "#1" in the note checks that the request is cut from a key at the last "#": "Notiz:
  // Hallo#1#0" has to give "Notiz: Hallo#1".
  for (const char* const text : {"To-do: Milch kaufen", "To-do: Brot kaufen", "Notiz: Hallo#1", "Wie spät ist es?"}) {
    Say(*app, text);
  }
  capture::Journal& journal = *app->stores.journal;
  // Leaves only the note open, so its card is held by the journal alone.
  for (const auto& entry : journal.List(""))
    ASSERT_TRUE(journal.Set(entry->id, {.done = entry->MainText() != "Hallo#1"}));
  // The to-do itself is done, but this delivery is not. Without "failed:", "route:", "notes:" and
  // "#0" its key gives "To-do: Brot kaufen", which holds the card.
  ASSERT_TRUE(journal.RecordFailed({}, "failed:route:notes:To-do: Brot kaufen#0", "", {.capability = "todo.create"}));
  // The queued job holds "spoken.wav" by its name without the extension; nothing holds "old.wav".
  ASSERT_TRUE(app->stores.retry->Add({.id = "stt:spoken", .kind = "stt", .file = "spoken.wav"}));
  const std::string audio = folder_.Path("data/audio");
  ASSERT_TRUE(file::MakeFolder(audio));
  for (const char* const name : {"/spoken.wav", "/old.wav"}) ASSERT_TRUE(file::Replace(audio + name, "RIFF"));

  // Two days are past both limits of one day. The clock moves before Start, as the loops read it
  // from then on.
  now_ = now_ + std::chrono::days(2);
  Start(*app);
  const auto is_swept = [&] {
    const store::Cards& cards = *app->stores.cards;
    return !file::Read(audio + "/old.wav") && !cards.Card("To-do: Milch kaufen") && !cards.Card("Wie spät ist es?");
  };
  // The sweep runs in a loop of its own, so this waits up to 1000 times 10 ms, ten seconds, and
  // goes on as soon as it is done.
  for (int i = 0; i < 1000 && !is_swept(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_TRUE(is_swept());
  // Looked at only after the sweep has shown its effect; before that these checks would pass
  // without it.
  EXPECT_NE(app->stores.cards->Card("To-do: Brot kaufen"), nullptr);
  EXPECT_NE(app->stores.cards->Card("Notiz: Hallo#1"), nullptr);
  EXPECT_TRUE(file::Read(audio + "/spoken.wav"));
}

}  // namespace
}  // namespace kesp::wire
