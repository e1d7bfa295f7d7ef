/*
 * Speaks whole sentences to a complete application and checks the answers, with the calendar
 * coming in turn from a file, the journal, a Google test server and the program itself. Who holds
 * a capability is checked by the name of its bound target. Most tests fix the clock, since words
 * such as "morgen" depend on it, and say their sentences in an order where later ones build on
 * earlier ones.
 */
#include <gmock/gmock.h>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "calendar/google_for_tests.h"
#include "calendar/memory.h"
#include "models/service_for_tests.h"
#include "wire/components.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using testing::HasSubstr;

// With this clock "morgen" is Thursday 21 May, "Freitag" is 22 May, and Tuesday of next week is 26
// May.
const Now kWednesday = [] { return *ParseRfc3339("2026-05-20T10:00:00+02:00"); };

// The capability must be bound, since the target is dereferenced unchecked.
std::string NameOf(Application& app, std::string_view capability) { return app.targets.For(capability)->Name(); }

TEST(Calendar, AnswersFromItsExample) {
  // The path is relative, so the test has to run in the folder that contains config. The answers
  // below depend on the entries in that example; whoever changes it must adapt them.
  Talk talk({.calendar_path = "config/calendar.example.json", .timezone = "Europe/Berlin", .now = kWednesday});
  const std::pair<std::string_view, std::string_view> german[] = {
      {"Was hab ich nächste Woche vor?", "am Dienstag 8 Uhr 30 Zahnarzt"},
      {"Wann ist der Zahnarzttermin?", "„Zahnarzt“ ist am Dienstag um 8 Uhr 30."},
      {"Bin ich Freitag Abend frei?", "Nein"},
      {"Welche Kundentermine hab ich nächste Woche?", "Kundentermin Druckerei"},
  };
  for (const auto& [question, answer] : german) EXPECT_THAT(talk.Say(question), HasSubstr(answer)) << question;
  const std::pair<std::string_view, std::string_view> english[] = {
      {"What's on next week?", "on Tuesday 8:30 AM Zahnarzt"},
      {"When is the dentist appointment?", "\"Zahnarzt\" is on Tuesday at 8:30 AM."},
      {"Am I free on Friday evening?", "No"},
  };
  for (const auto& [question, answer] : english) EXPECT_THAT(talk.Say(question, "en"), HasSubstr(answer)) << question;
}

TEST(Calendar, IsTheJournalWhereThereIsNoOther) {
  // Declared before the talk and so destroyed after it: the folder outlives the application that
  // keeps its data there.
  const TempFolder folder;
  Talk talk({.data_dir = folder.path(), .timezone = "Europe/Berlin", .now = kWednesday});
  talk.Say("Termin morgen um 10 Uhr Zahnarzt");
  EXPECT_THAT(talk.Say("Bin ich morgen um 10 Uhr frei?"), HasSubstr("Nein"));
  EXPECT_THAT(talk.Say("Wann ist mein Zahnarzttermin?"), HasSubstr("morgen um 10 Uhr"));
  talk.Say("Verschieb den Zahnarzttermin auf 11 Uhr");
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), HasSubstr("11 Uhr Zahnarzt"));
  // Takes back the last step, the move to 11 o'clock, and not the appointment itself, which is why
  // 10 o'clock is expected next.
  talk.Say("Rückgängig");
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), HasSubstr("10 Uhr Zahnarzt"));
  talk.Say("Sag den Zahnarzttermin ab");
  // Answers the question that comes before an appointment is cancelled.
  talk.Say("Ja");
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), HasSubstr("keine Termine"));
  talk.Say("Termin jeden Montag um 17 Uhr Training");
  // 8 June is a Monday, the third after the clock's Wednesday, so this shows that the series goes
  // on beyond its first date of 25 May.
  EXPECT_THAT(talk.Say("Was hab ich am 8. Juni vor?"), HasSubstr("17 Uhr Training"));
}

TEST(Calendar, IsWrittenAtGoogle) {
  const calendar::TestGoogle google;
  const google::Account account = google.account();
  const TempFolder folder;
  const std::string path = folder.Path("calendar.json");
  // Just the provider and the account; no calendars are named, so AtGoogle passes an empty list
  // and no usual one.
  ASSERT_TRUE(
      file::Replace(path, json::Write(json::Object{{"provider", "google"}, {"google", json::ToValue(account)}})));
  Talk talk({.calendar_path = path, .timezone = "Europe/Berlin", .now = kWednesday});
  EXPECT_EQ(talk.Say("Neuer Termin Zahnarzt morgen um 10 Uhr"), "Termin morgen um 10 Uhr eingetragen.");
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), HasSubstr("Zahnarzt"));
  talk.Say("Verschieb den Zahnarzttermin auf Freitag um 11 Uhr");
  // Still one event, so the move has changed the old one and not added a second. It is an
  // assertion because front() below needs an element.
  ASSERT_EQ(google.Events().size(), 1u);
  // The Friday after Wednesday 20 May, with the offset of Berlin in summer.
  EXPECT_EQ(google.Events().front()["start"]["dateTime"], "2026-05-22T11:00:00+02:00");
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), testing::Not(HasSubstr("Zahnarzt")));
}

// Goes through what a section may ask of an agent: one that doesn't exist, one that is only
// queried, one that only creates. No sentence is said; the bindings alone are compared, and each
// call builds on those that the calls before have left.
TEST(Calendar, IsKeptByAnAgentWhereTheChannelsSaySo) {
  class Butler final : public core::Agent {
   public:
    std::string Name() const override { return "butler"; }
    Result<core::AgentReply> Send(const Context&, std::string_view, std::string_view,
                                  const core::AgentOptions&) override {
      return core::AgentReply{.text = "CREATED 1\nEND"};
    }
  };
  log::Capture log;
  Talk talk;
  Application& app = talk.app();
  const std::string before = NameOf(app, "event.create");
  // The agent isn't there yet, so the section goes on without it: one warning is logged, the
  // queries are bound, and event.create stays with its earlier target.
  AddCalendar(app, {.agent = "butler", .create = true});
  EXPECT_EQ(log.Take().size(), 1u);
  EXPECT_EQ(NameOf(app, "event.create"), before);

  app.agents.push_back(std::make_unique<Butler>());
  // Now the agent is found, but as create isn't set, event.create still isn't bound anew.
  AddCalendar(app, {.agent = "butler", .query = true});
  EXPECT_EQ(NameOf(app, "event.create"), before);
  for (const char* const asked : {"query.calendar", "query.event_search", "query.free_time"}) {
    EXPECT_EQ(NameOf(app, asked), "calendar") << asked;
  }
  // This time the agent becomes the provider, and event.create changes hands.
  AddCalendar(app, {.agent = "butler", .create = true});
  EXPECT_EQ(NameOf(app, "event.create"), "calendar");

  const TempFolder folder;
  const std::string path = folder.Path("calendar.json");
  ASSERT_TRUE(file::Replace(path, R"({"provider": "agent", "agent": "butler"})"));
  // Build makes a new Application, which knows nothing of the butler added to the one above. The
  // text begins with the name that Wrap puts before the error.
  EXPECT_EQ(Build({.calendar_path = path}).error().text(), "calendar " + path + ": agent \"butler\" is not configured");
  // The same file passes here, as AddFile returns early when a test finds no agent.
  EXPECT_TRUE(Build(ForTests({.calendar_path = path}))) << "no agent is there on purpose";
}

// Without a calendar file those that the program itself brings are read.
TEST(Calendar, ReadsWhatItIsGiven) {
  // Given through the options and not by a file, so it gets into the sources by way of the
  // section, even though there is none in the channels.
  const auto memory = std::make_shared<calendar::Memory>();
  memory->Add({.title = "Konzert", .start = *ParseRfc3339("2026-05-21T20:00:00+02:00")});
  Talk talk({.timezone = "Europe/Berlin", .calendars = {memory}, .now = kWednesday});
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), HasSubstr("Konzert"));
  // Goes into the journal, as no agent takes new events. The answers after it must therefore draw
  // on both sources.
  talk.Say("Termin morgen um 10 Uhr Zahnarzt");
  EXPECT_THAT(talk.Say("Was hab ich morgen vor?"), HasSubstr("10 Uhr Zahnarzt")) << "they stand beside one's own";
  EXPECT_THAT(talk.Say("Bin ich morgen um 10 Uhr frei?"), HasSubstr("Nein"));
}

TEST(Calendar, LetsAModelTellWhoIsACustomer) {
  // The model gives this reply whatever it is asked. It picks the second entry, and the word
  // before the list shows that the JSON is found within other text.
  const models::TestService model("Sure: [2]");
  const auto memory = std::make_shared<calendar::Memory>();
  memory->Add({.title = "Kundenkarte abholen", .start = *ParseRfc3339("2026-05-21T09:00:00+02:00")});
  // Must start later than the other one, so that it is the second entry, the one the model names.
  memory->Add({.title = "Essen mit Frau Berg", .start = *ParseRfc3339("2026-05-21T12:00:00+02:00")});
  Talk talk({.timezone = "Europe/Berlin",
             .llm_url = model.options().url,
             .llm_key = model.kKey,
             .llm_models = {"test-model"},
             .calendars = {memory},
             .now = kWednesday});
  // Binds the queries anew, now with a classifier that asks the model from the options above. The
  // memory is among the sources again, as they are put together from app.options.calendars at each
  // call.
  AddCalendar(talk.app(), {.classify = "llm"});
  const std::string answer = talk.Say("Welche Kundentermine hab ich morgen?");
  EXPECT_THAT(answer, HasSubstr("Essen mit Frau Berg"));
  // The title contains "Kunde", yet the entry is left out because the model didn't name it.
  EXPECT_THAT(answer, testing::Not(HasSubstr("Kundenkarte")));
}

}  // namespace
}  // namespace kesp::wire
