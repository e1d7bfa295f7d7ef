// What people say to the coding agent and of it, through the whole program.
#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "agents/coder/fixture.h"
#include "base/file.h"
#include "base/http/service_for_tests.h"
#include "base/temp_folder_for_tests.h"
#include "capture/linear/service_for_tests.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

namespace coder = agents::coder;
using testing::HasSubstr;

using Dialogue = std::vector<std::pair<std::string_view, std::string_view>>;

// The tests speak to a whole application whose coding agent sits behind a local HTTP service. A
// GET is answered with what the fixture sees, and every other method hands a request to it, so
// Taken() tells what really arrived, whatever the user was told.
class CoderTest : public testing::Test {
 protected:
  // The body runs after all members are made, so the folder exists and the bridge has its address
  // by the time both are written into the config.
  CoderTest() {
    file::Replace(folder_.Path("key"), "secret\n").value();
    // Doubled braces come out of Format as single ones. The timeout of half a second is what ends
    // the wait in the test whose bridge takes a minute to answer.
    file::Replace(folder_.Path("coder.json"), Format(R"({{"url": "{}", "key_file": "{}", "timeout": "500ms"}})",
                                                     bridge_.url(), folder_.Path("key")))
        .value();
  }

  Options Here() const { return {.coder_path = folder_.Path("coder.json")}; }

  // Each from its own start. A "…" stands for the rest of an answer.
  void Expect(std::string_view language, const std::vector<Dialogue>& dialogues) const {
    // One Talk and one fixture serve all dialogues of a call, so work handed over in an earlier
    // one is still there in the later ones.
    Talk talk(Here());
    // Looks at the bridge once before anybody speaks, so the sessions are known from the first
    // sentence on.
    talk.app().coder->Poll({});
    for (const Dialogue& dialogue : dialogues) {
      for (const auto& [said, answer] : dialogue) {
        const bool goes_on = answer.ends_with("…");
        // The mark takes three bytes in UTF-8, so its size is measured and not taken for one.
        // "Mach ich.…" thus asks only that the answer begins with "Mach ich.".
        const std::string_view begin = answer.substr(0, answer.size() - (goes_on ? std::string_view("…").size() : 0));
        const std::string heard = talk.Say(said, language);
        // An answer shorter than the expected beginning is compared as it is and fails, since
        // substr cuts at the end of the string. The sentence that was said is printed with a
        // failure.
        EXPECT_EQ(goes_on ? heard.substr(0, begin.size()) : heard, begin) << said;
      }
    }
  }

  const TempFolder folder_;
  const std::unique_ptr<coder::Fixture> agent_ = coder::Fixture::Load("testdata/coder.json").value();
  // Declared last and therefore destroyed first: the handler reaches the fixture through this, so
  // the fixture has to outlive the service.
  http::TestService bridge_{[this](const http::Request& request) {
    if (request.method == "GET") return http::Response{.body = json::Write(*agent_->Look({}))};
    return http::Response{.body = json::Write(*agent_->Submit({}, *json::Read<coder::Request>(request.body)))};
  }};
};

// However the order is phrased, the project is cut out of it and the rest is read back; only a
// "Ja" hands it over. A "Nein" with another project keeps the work and asks again for that one,
// while a bare "Nein" drops it.
TEST_F(CoderTest, IsSpokenToInGerman) {
  constexpr std::string_view kWhere =
      "In welchem Projekt soll Claude das machen? Ich kenne weather-station, Shop und the-game.";
  // Three phrasings have to end in this same question, among them one that names the project only
  // when asked for it, as "Webshop".
  constexpr std::string_view kReads = "Soll Claude in Shop jetzt im Hintergrund loslegen: „die Tests reparieren“?";
  constexpr std::string_view kGiven = "Ich habe das an Claude in Shop gegeben. Es läuft jetzt im Hintergrund.";
  Expect(
      "de",
      {
          {{"Sag Claude, er soll im Shop die Tests reparieren", kReads},
           {"Ja", kGiven},
           {"Sag Bescheid, wenn er fertig ist", "Mach ich. Ich sag dir Bescheid, wenn Claude in Shop fertig ist."}},
          {{"Sag Claude, er soll die Tests reparieren", kWhere}, {"Im Webshop", kReads}, {"Nein", "Okay, verworfen."}},
          {{"Kannst du Claude sagen, dass er im Shop die Tests reparieren soll?", kReads},
           {"Nein, in der Kasse", "Soll Claude in Kasse jetzt im Hintergrund loslegen: „die Tests reparieren“?"},
           {"Ja", "Ich habe das an Claude in Kasse gegeben. Es läuft jetzt im Hintergrund."}},
          {{"Claude, reparier im Spiel die Tests",
            "Soll ich das für Claude in the-game hinterlegen: „reparier die Tests“?"}},
          {{"Sag Claude, er soll im Garten die Tests reparieren", "Ein Projekt „Garten“ kenne ich nicht. In welchem…"}},
          {{"Sag Claude, er soll im Archiv aufräumen", "In Archiv nimmt Claude keine Aufträge an."}},
          {{"Was macht Claude gerade?",
            "Drei Projekte. Weather-station wartet seit 4 Minuten auf deine Freigabe. Shop arbeitet seit 12…"}},
          {{"Ist Claude im Shop schon fertig?", "Nein, Claude arbeitet in Shop noch, seit 12 Minuten."}},
          {{"Wartet Claude auf mich?", "Ja. Weather-station wartet seit 4 Minuten auf deine Freigabe."}},
          {{"Sag mir Bescheid, wenn Claude im Shop fertig ist", "Mach ich.…"}},
          {{"Gib Bescheid, wenn Claude in der Wetterstation auf mich wartet", "Weather-station wartet seit 4…"}},
      });
  // Two dialogues say "Ja", one for Shop and one for Kasse. All others end in a refusal, an open
  // question or a mere answer and must leave nothing behind. This stops the test, because front()
  // needs an element.
  ASSERT_EQ(agent_->Taken().size(), 2);
  EXPECT_EQ(agent_->Taken().front().text, "die Tests reparieren");
  // No dialogue says who is speaking, so the name has to travel along with the request.
  EXPECT_EQ(agent_->Taken().front().speaker, "alex");
}

// The question depends on what a project does with work: Shop starts on it, weather-station makes
// an issue of it, and the-game has it left for Claude. Changing the project in a "No" therefore
// changes the kind of question, too.
TEST_F(CoderTest, IsSpokenToInEnglish) {
  constexpr std::string_view kReads = "Shall Claude start on it in Shop now: \"fix the tests\"?";
  Expect("en", {
                   {{"Tell Claude to fix the tests in the shop", kReads},
                    {"yes", "I gave it to Claude in Shop. It's running in the background now."},
                    {"Let me know when it's done", "Will do. I'll let you know when Claude is done in Shop."}},
                   {{"Claude, fix the tests in the shop project", kReads},
                    {"No, in the weather station", "Shall I create an issue for weather-station: \"fix the tests\"?"},
                    {"Yes", "I created issue ABC-102 for weather-station."}},
                   {{"Tell Claude to fix the tests", "In which project should Claude do that?…"},
                    {"The game", "Shall I leave this for Claude in the-game: \"fix the tests\"?"}},
                   {{"Have Claude add a cart to the shop", "Shall Claude start on it in Shop now: \"add a cart\"?"}},
                   {{"Is Claude done with the shop?", "No, Claude is still working in Shop, for 12 minutes."}},
                   {{"What's Claude doing in the garden?", "I don't know a project \"garden\".…"}},
               });
}

// A missing answer and a refusal must not sound alike. After a refusal the user can simply ask
// again, but after silence the work may already be under way, and saying that nothing was handed
// over could get it done twice.
TEST_F(CoderTest, SaysWhenNobodyKnowsWhetherWorkWasTaken) {
  Talk talk(Here());
  // The fault is set between the question and the "Ja", so it meets the handing over and not the
  // reading of the projects before it.
  const auto hand_over = [&](const http::Fault& fault) {
    talk.Say("Sag Claude, er soll im Shop die Tests reparieren");
    bridge_.Fail("POST", fault);
    return talk.Say("Ja");
  };
  constexpr std::string_view kNobodyKnows =
      "Der Dev-Server hat nicht geantwortet – ich weiß nicht, ob Claude den Auftrag bekommen hat.";
  EXPECT_EQ(hand_over(http::kMute), kNobodyKnows);
  // The bridge would answer after a minute, but the config allows it 500 ms.
  EXPECT_EQ(hand_over({.wait = std::chrono::minutes(1)}), kNobodyKnows);
  // The code in the body selects a sentence that gives the reason; the 503 below has no such code,
  // but is a clear refusal all the same.
  EXPECT_EQ(hand_over(http::Refusal(409, R"({"code": "no_requests"})")),
            "In Shop nimmt Claude keine Aufträge an. Ich habe nichts übergeben.");
  EXPECT_THAT(hand_over(http::Refusal(503)), HasSubstr("Ich habe nichts übergeben."));
  // One of the four did arrive, though no answer confirmed it. That is why kNobodyKnows may not
  // deny it.
  EXPECT_EQ(agent_->Taken().size(), 1);

  // With the sessions out of reach the answer admits it, rather than repeat what was seen earlier.
  bridge_.Fail("GET", http::kSilence);
  EXPECT_EQ(talk.Say("Was macht Claude?"), "Der Dev-Server antwortet gerade nicht – ich weiß nicht, was dort läuft.");
}

// The wish is noted first, then the bridge reports the end, and a poll by hand turns that into a
// late answer for the device that asked.
TEST_F(CoderTest, TellsTheDeviceThatWaits) {
  Talk talk(Here());
  talk.Say("Sag Bescheid, wenn Claude im Shop fertig ist");
  // The session ends a minute after the wish, so its end cannot be mistaken for one that was there
  // before.
  const Time later = SystemNow() + std::chrono::minutes(1);
  const coder::Session done = {.project = "Shop", .state = "finished", .since = later, .summary = "Alle Tests laufen."};
  // This response replaces the fixture's own, so the poll sees Shop finished and no other session.
  bridge_.Fail("GET",
               {.instead = http::Response{.body = json::Write(coder::Snapshot{.at = later, .sessions = {done}})}});
  talk.app().coder->Poll({});
  const std::vector<api::LateAnswer> told = talk.app().late.Take("kitchen");
  ASSERT_EQ(told.size(), 1);
  EXPECT_EQ(told.front().text, "Claude ist in Shop fertig: Alle Tests laufen.");
}

// Goes to the pipeline directly, because mode, device and room have to be set for each request.
TEST_F(CoderTest, IsForTheOwnerAndNeedsAYes) {
  const std::unique_ptr<Application> app = Build(Here()).value();
  core::Request request = {.id = "1",
                           .text = "Sag Claude, er soll im Shop die Tests reparieren",
                           .language = "de",
                           .device = "watch",
                           .speaker = "alex",
                           .mode = core::mode::kOneWay};
  // A one-way device cannot answer a question, so the work is not started but kept in the inbox,
  // with the full sentence and the project that was recognised.
  const core::Action kept = app->pipeline.Handle({}, request).actions.front();
  EXPECT_EQ(kept.capability + " " + kept.params.Text("text") + " " + kept.params.Text("project"),
            "inbox " + request.text + " Shop");

  request = {.id = "2", .text = "Was macht Claude?", .device = "hallway", .speaker = "alex", .mode = "interactive"};
  request.room_public = true;
  // The speaker is the same as before, so it is the public room that decides. The unchanged count
  // shows that the bridge is not even asked.
  const long asked = bridge_.Count();
  EXPECT_EQ(app->pipeline.Handle({}, request).spoken, "Das sage ich nur dir, nicht hier.");
  EXPECT_EQ(bridge_.Count(), asked);
  EXPECT_TRUE(agent_->Taken().empty());
}

// The same sentence takes two ways: without a coder file it becomes a ticket at once, and with one
// whose requests go to Linear it is first read back and needs a "Ja".
TEST(CoderFile, MayLetWorkBecomeIssues) {
  capture::linear::TestService linear;
  const TempFolder folder;
  file::Replace(folder.Path("coder.json"), R"({"url": "file:testdata/coder.json", "request": "linear"})").value();
  Options options = {.linear_key = linear.kKey,
                     .linear_team = linear.kTeam,
                     .linear_users = {{"coder", "u-coder"}},
                     .linear_url = linear.url()};
  constexpr std::string_view kWork = "Sag Claude, er soll im Shop die Tests reparieren";
  // This Talk ends with the line, but its ticket stays in the service, so the next one is HOME-2.
  EXPECT_EQ(Talk(options).Say(kWork), "Ticket HOME-1 an den Coding-Agenten.");  // without a bridge

  options.coder_path = folder.Path("coder.json");
  Talk talk(options);
  EXPECT_EQ(talk.Say(kWork), "Soll ich für Shop ein Issue anlegen: „die Tests reparieren“?");
  EXPECT_EQ(talk.Say("Ja"), "Ich habe das für Shop als Issue HOME-2 angelegt.");
  EXPECT_EQ(linear.Issues().at(0).title, "Shop: die Tests reparieren");
  EXPECT_EQ(linear.Issues().at(1).title, "[Shop] die Tests reparieren");
  // The delegate is the user that linear_users gives for "coder".
  EXPECT_EQ(linear.Issues().at(1).delegate, "u-coder");
}

// The example config must work as it stands, and an incomplete one must stop the start with an
// error that names the file and what is missing.
TEST(CoderFile, StartsAsItIsOrSaysWhatItLacks) {
  EXPECT_EQ(Talk({.coder_path = "config/coder.example.json"}).Say("Was macht Claude im Laden?").substr(0, 7),
            "Zwei Si");

  const TempFolder folder;
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"({"url": "http://dev:1"})", "key_file is required for an HTTP bridge"},
      {R"({"url": "nats:coder"})", "coder: nats:coder needs a NATS connection (KESP_NATS_URL)"},
      {R"({"url": "file:testdata/coder.json", "request": "linear"})",
       "request \"linear\" needs KESP_LINEAR_KEY and KESP_LINEAR_USERS with coder=<user id>"},
      {R"({"url": "file:testdata/coder.json", "notify": {"proactive": true}})",
       "notify.proactive needs notify.push ntfy or notify.device"},
      {R"({"url": "file:testdata/coder.json", "notify": {"proactive": true, "push": "ntfy"}})",
       "notify.push ntfy needs KESP_NTFY_URL"},
      {R"({"url": "file:testdata/coder.json", "notify": {"proactive": true, "push": "sms"}})",
       "notify.push \"sms\": want ntfy or device"},
  };
  // Each case overwrites the same file. If a build succeeds against expectation, the empty string
  // differs from the error and the case fails.
  for (const auto& [content, error] : cases) {
    file::Replace(folder.Path("coder.json"), content).value();
    const auto app = Build({.coder_path = folder.Path("coder.json")});
    EXPECT_EQ(app ? "" : app.error().text(), Format("coder {}: {}", folder.Path("coder.json"), error));
  }
}

}  // namespace
}  // namespace kesp::wire
