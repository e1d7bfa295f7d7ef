/*
 * Holds whole conversations with the application and compares each spoken answer word for word.
 * Talk builds an application and sends it sentence after sentence as the same speaker at the same
 * device, so that a question, its answer and words like "es" hang together. The tables run on
 * homes from files, with a new application for each conversation. The last test uses a server
 * instead, stops and restarts it in between, and lets a second application in test mode share the
 * home of the first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/hash.h"
#include "base/temp_folder_for_tests.h"
#include "home/assistant/server_for_tests.h"
#include "home/fixture.h"
#include "wire/application.h"

namespace kesp::wire {
namespace {

using home::assistant::TestServer;

// Somebody who talks to the speaker of a room.
class Talk final {
 public:
  // The language and the room are copied into strings, as each sentence is sent with them long
  // after the caller's views may have ended.
  explicit Talk(Options options, std::string_view language = "de", std::string_view room = "")
      : language_(language), room_(room), app_(Build(std::move(options)).value()) {}

  Application& app() { return *app_; }

  // Each sentence gets a new id but the same device, speaker and room. The pipeline can thus take
  // "oben" as the answer to the question before it. What is returned is the text to be spoken.
  std::string Say(std::string_view text) {
    return app_->pipeline
        .Handle({}, {.id = NewId(),
                     .text = std::string(text),
                     .language = language_,
                     .device = "speaker",
                     .speaker = "alex",
                     .mode = core::mode::kInteractive,
                     .room = room_})
        .spoken;
  }

 private:
  const std::string language_;
  const std::string room_;
  const std::unique_ptr<Application> app_;
};

// The views point to literals in the tables. An empty room stands for a speaker whose place is
// unknown, which is why some conversations begin with "In welchem Raum?".
struct Conversation {
  std::string_view room;
  std::vector<std::pair<std::string_view, std::string_view>> lines;
};

// Each conversation starts from the state in the file, with nothing said before, so they can be
// reordered or removed freely. Their lines cannot, as each one builds on the lamps and the talk
// that the earlier ones left behind.
void Expect(const std::string& home, std::string_view language, const std::vector<Conversation>& conversations) {
  for (const auto& [room, lines] : conversations) {
    Talk talk({.home_fixture = home}, language, room);
    for (const auto& [said, answer] : lines) EXPECT_EQ(talk.Say(said), answer) << said;
  }
}

TEST(HomeTalk, German) {
  // The same question is answered in three ways: "oben" picks one hall, "beide" takes the two of
  // them, and "Nein, im Bad" drops both for another room while the order itself stays.
  constexpr std::string_view kWhichHall = "Meinst du Flur (Erdgeschoss) oder Flur (1. OG)?";
  // The reply "Im Büro" leads to a lamp that is not among these three, so an answer may go beyond
  // the choices offered.
  constexpr std::string_view kWhichLamp =
      "Meinst du Flur Deckenlampe, Wohnzimmer Deckenlampe oder Flur oben Deckenlampe?";
  // "Im Wohnzimmer" does not settle this one, so the question comes again in the same words, until
  // "Die erste" picks Steckdose 1.
  constexpr std::string_view kWhichSocket = "Meinst du Steckdose 1, Steckdose 2 oder Steckdose 3?";
  // The room spoken of last outranks the room of the speaker: asked in the kitchen about the
  // Wohnzimmer, "Licht aus" then darkens the Wohnzimmer. A repeated order reaches further. With
  // the Stehlampe on as well, the first "Licht aus" takes the main light, the second all lamps of
  // the room, and the third finds them off already. Orders for 11 or 25 lamps wait for a yes, and
  // "Nein" or "Lieber nicht" drops them. If a lamp does not respond, the answer counts those that
  // did: 1 of 2 in the cellar.
  Expect(
      "testdata/home.json", "de",
      {
          {"", {{"Mach das Licht im Flur an", kWhichHall}, {"oben", "Okay, Licht im Flur ist an."}}},
          {"", {{"Flurlicht an", kWhichHall}, {"beide", "Okay, Licht ist an."}}},
          {"", {{"Mach das Licht im Flur an", kWhichHall}, {"Nein, im Bad", "Okay, Licht im Bad ist an."}}},
          {"", {{"Mach die Deckenlampe an", kWhichLamp}, {"Im Büro", "Okay, Deckenlampe im Büro ist an."}}},
          {"",
           {{"Ist das Licht an?", "In welchem Raum?"},
            {"Im Büro", "Nein, alle sind aus."},
            {"Mach es an", "Okay, Licht im Büro ist an."},
            {"Etwas dunkler", "Okay, Licht ist dunkler."}}},
          {"", {{"Mach es an", "Welches Licht?"}}},
          {"bad", {{"Heller", "Okay, Licht ist heller."}}},
          {"kueche",
           {{"Ist im Wohnzimmer noch Licht an?", "Ja, 1 von 4 ist an."},
            {"Licht aus", "Okay, alle Lampen im Wohnzimmer sind aus."}}},
          {"kueche", {{"Sind alle Lampen im Bad an?", "Nein, alle sind aus."}, {"Licht an", "Okay, Licht ist an."}}},
          {"",
           {{"Mach die Stehlampe an", "Okay, Stehlampe ist an."},
            {"Mach im Wohnzimmer das Licht aus", "Okay, Licht im Wohnzimmer ist aus."},
            {"Mach im Wohnzimmer das Licht aus", "Okay, alle Lampen im Wohnzimmer sind aus."},
            {"Mach im Wohnzimmer das Licht aus", "Licht im Wohnzimmer ist schon aus."}}},
          {"",
           {{"Ventilator aus", "Ventilator ist schon aus."},
            {"Küche an", "Okay, Licht ist an."},
            {"Kannst du bitte das Licht im Bad anmachen?", "Okay, Licht im Bad ist an."},
            {"Filmabend an", "Okay, Filmabend."}}},
          {"",
           {{"Licht an", "In welchem Raum?"},
            {"Alle", "Soll ich wirklich alle 25 Lampen im ganzen Haus einschalten?"},
            {"Nein", "Okay, verworfen."},
            {"Licht an", "In welchem Raum?"},
            {"Die Stehlampe", "Okay, Stehlampe ist an."},
            {"Mach oben alles aus", "Soll ich wirklich alle 11 Lampen oben ausschalten?"}}},
          {"kueche",
           {{"Mach das Licht im Bad an", "Okay, Licht im Bad ist an."},
            {"Licht aus", "Okay, Licht im Bad ist aus."},
            {"Mach es dunkler", "Licht im Bad ist schon aus."},
            {"Mach das Licht hier an", "Okay, Licht hier ist an."}}},
          {"", {{"Mach das Licht hier an", "In welchem Raum?"}, {"Küche", "Okay, Licht in der Küche ist an."}}},
          {"", {{"Mach die Haustür an", "Meinst du Haustür Summer?"}, {"Ja", "Okay, Haustür Summer ist an."}}},
          {"",
           {{"Mach das Tor aus", "Tor kann ich nicht steuern."},
            {"Mach das Gartentor an", "Gartentor kann ich nicht steuern."},
            {"Mach das Radio an", "Ich finde „Radio“ nicht."}}},
          {"",
           {{"Mach die Steckdose aus", kWhichSocket},
            {"Im Wohnzimmer", kWhichSocket},
            {"Die erste", "Okay, Steckdose 1 im Wohnzimmer ist aus."}}},
          {"", {{"Mach den Ventilator an", "Okay, Ventilator ist an."}, {"Mach ihn aus", "Okay, Ventilator ist aus."}}},
          {"", {{"Im ganzen Haus das Flurlicht an", "Okay, Licht ist an."}}},
          {"", {{"Mach im Keller das Licht an", "1 von 2 Lampen im Keller ist an, Werkstatt Lampe reagiert nicht."}}},
          {"",
           {{"Ist das Haus abgeschlossen?", "Dafür habe ich keinen Sensor."},
            {"Ist die Haustür abgeschlossen?", "Dafür habe ich keinen Sensor."},
            {"Ist irgendwo noch Licht an?", "Ja, 1 von 25 ist an. Eine ist gerade nicht erreichbar."}}},
          {"", {{"Ist im Keller das Licht aus?", "Ja, alle sind aus."}}},
          {"",
           {{"Mach das Licht oben an", "Soll ich wirklich alle 11 Lampen oben einschalten?"},
            {"Lieber nicht", "Okay, verworfen."}}},
          {"", {{"Mach die Lampe am Fenster an", "Okay, Lampe am Fenster ist an."}}},
          {"", {{"Mach den Abendmodus an", "Okay, Abendmodus."}, {"Mach Filmabend an", "Okay, Filmabend."}}},
          {"",
           {{"Licht aus im ganzen Haus", "Soll ich wirklich alle 25 Lampen im ganzen Haus ausschalten?"},
            {"Ja", "Okay, alle Lampen im ganzen Haus sind aus."}}},
      });
}

TEST(HomeTalk, English) {
  // Both names contain the word bathroom, so "Upstairs" is enough as an answer. After it "it"
  // means that light, for switching it off and on again.
  constexpr std::string_view kWhich = "Do you mean Downstairs Bathroom or Upstairs Bathroom?";
  // Words that merely resemble an order must not switch anything. "Kitchen on" is one, but "The
  // kitchen's on" and "Right on" end up in the inbox. A lock is refused by its name, and a
  // question about something locked is answered with the lack of a sensor, not with whether the
  // door is closed.
  Expect("testdata/home-rooms.json", "en",
         {
             {"",
              {{"Turn on the bathroom light", kWhich},
               {"Upstairs", "Okay, the light in the Upstairs Bathroom is on."},
               {"Turn it off", "Okay, the light is off."},
               {"Turn it on again", "Okay, the light is on."}}},
             {"", {{"Turn on the front door", "Do you mean Front Door Buzzer?"}, {"No", "Okay, dropped."}}},
             {"office", {{"Is the light on?", "No, they're all off."}}},
             {"",
              {{"Is the garage open?", "No, the door is closed."},
               {"Turn on the front door lock", "I can't control front door lock."},
               {"Is the cellar locked?", "I don't have a sensor for that."},
               {"Are any lights on in the kitchen?", "No, they're all off."}}},
             {"",
              {{"Turn on the floor lamp", "I can't find \"floor lamp\"."},  // nor is the ground floor meant
               {"The kitchen's on", "I put that in your inbox."},
               {"Right on", "I put that in your inbox."},
               {"Kitchen on", "Okay, the light is on."}}},
         });
}

// Follows one application through the loss and return of its server, then sets a second one beside
// it. The steps depend on each other, as each expects the lamp in the state in which the previous
// one left it.
TEST(HomeTalk, GoesOnOnceTheServerIsBack) {
  const home::Fixture fixture = home::LoadFixture("testdata/home.json").value();
  TestServer server(fixture);
  const TempFolder folder;
  ASSERT_TRUE(file::Replace(folder.Path("token"), TestServer::kToken));
  // The configuration names the file of the token instead of holding the token itself. Both files
  // have to be written before the Talk below builds its application from them.
  ASSERT_TRUE(file::Replace(
      folder.Path("home.json"),
      json::Write(json::Value(json::Object{{"url", server.url()}, {"token_file", folder.Path("token")}}))));
  const Options options{.home_assistant_config = folder.Path("home.json")};
  // Built while the server answers, so this application knows the home by the time the server
  // stops.
  Talk talk(options);
  EXPECT_EQ(talk.Say("Mach das Licht im Bad an"), "Okay, Licht im Bad ist an.");
  EXPECT_EQ(server.StateOf("light.bad_decke"), "on");
  server.Stop();
  // The home is still known from before, so the request is understood and fails only when the
  // order is sent. The lamp therefore stays on.
  EXPECT_EQ(talk.Say("Mach das Licht im Bad aus"), "Das hat nicht geklappt. Home Assistant hat nicht reagiert.");
  // An application can also be built while the server is down, but it has never seen the home. It
  // cannot tell what the Bad is, so it gives another answer than the one above.
  EXPECT_EQ(Talk(options).Say("Mach das Licht im Bad aus"), "Home Assistant antwortet gerade nicht.");
  // The running application is neither rebuilt nor given a new address, so the server has to come
  // back under the same url.
  server.Start();
  EXPECT_EQ(talk.Say("Mach das Licht im Bad aus"), "Okay, Licht im Bad ist aus.");

  // Counts the background loops of an application that carry this name.
  const auto refreshes = [](const Application& app) {
    return std::ranges::count(app.loops, "home assistant refresh", &Loop::name);
  };
  EXPECT_EQ(refreshes(talk.app()), 1);
  Options beside = ForTests(options);
  // The second application is handed the home of the first and does not open its own. The first
  // one keeps it fresh already, so the second must not start a refresh loop: the counts are 1 and
  // 0.
  beside.home = talk.app().home;
  Talk trial(beside);
  EXPECT_EQ(refreshes(trial.app()), 0);
  EXPECT_EQ(trial.Say("Mach das Licht im Bad an"), "Testmodus: Licht im Bad wäre jetzt an.");
  // The trial said what would happen but sent no order, so the lamp is still off from the last
  // real one.
  EXPECT_EQ(server.StateOf("light.bad_decke"), "off");
}

}  // namespace
}  // namespace kesp::wire
