/*
 * Plays short written cases through a whole theatre and compares what is said, or what went wrong,
 * with the expected text. Say does the work: it builds a case as JSON, reads it back, has the
 * runner make a stage for it and plays it there. Errors come back as plain text in the place of an
 * answer, so one table can hold both. What differs between cases, such as state, earlier turns or
 * a router's reply, is written in their JSON, not in the theatre they share.
 */
#include "eval/theatre.h"

#include <gmock/gmock.h>

#include <string>
#include <string_view>

#include "base/text.h"
#include "eval/play.h"

namespace kesp::eval {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class TheatreTest : public testing::Test {
 protected:
  // The local static is made on the first call and kept until the program ends, so directory and
  // home are opened once for the calls of Say.
  static const Theatre& Open() {
    static const Theatre kTheatre =
        OpenTheatre({.directory_path = "testdata/directory.json"}, "testdata/home.json").value();
    return kTheatre;
  }

  // What the card of the case says, or what went wrong. The rest of the case is written as in its file.
  static std::string Say(std::string_view text, std::string_view rest = "", std::string_view language = "de") {
    // Doubled braces come out as single ones. `text` and `rest` are pasted in without escaping, so
    // they must already be valid inside JSON. The comma goes in only when `rest` has something,
    // since a trailing one would spoil the object. The offset follows the language: noon is 11:00
    // UTC for "de" and 16:00 UTC for "en".
    const std::string line = Format(
        R"({{"id": "A", "mode": "interactive", "device": "kitchen", "speaker": "alex", "text": "{}",
             "recorded_at": "2020-03-11T12:00:00{}"{}{}}})",
        text, language == "en" ? "-04:00" : "+01:00", rest.empty() ? "" : ", ", rest);
    const Case test = json::Read<Case>(line).value();
    const Result<Stage> stage = Open().runner(test, language);
    // A stage that cannot be set up ends here, before anything is said. TellsWhatCannotBeSetUp
    // relies on getting this text unchanged.
    if (!stage) return stage.error().text();
    const Result<Played> played = Play({}, *stage, test, language);
    return played ? played->card.spoken : played.error().text();
  }
};

// Years after the case, and whatever the time is now.
TEST_F(TheatreTest, HasOneClock) {
  // The answers depend on the gap between a turn and the case, not on the day of the test: a timer
  // of 10 minutes set 4 minutes before leaves 6. The same question is still open after 1 minute
  // but no longer after 5, and then the setup itself is refused because it claims "question".
  const struct {
    std::string_view text, rest, answer;
  } cases[] = {
      {"Weck mich morgen um 6 Uhr 15", "", "Wecker für morgen 6:15 gestellt."},
      {"Wie lange noch?", R"("setup": {"turns": [{"text": "Timer 10 Minuten", "before": "4m"}]})", "Noch 6 Minuten."},
      {"Morgen um 10", R"("setup": {"turns": [{"text": "Neuer Termin mit Anna", "before": "1m"}], "open": "question"})",
       "Termin morgen um 10 Uhr eingetragen."},
      {"Morgen um 10", R"("setup": {"turns": [{"text": "Neuer Termin mit Anna", "before": "5m"}], "open": "question"})",
       R"(setup: the turns leave "" open, want "question")"},
      {"Was macht Claude?", R"("coder": "fixture")", "Drei Projekte. Weather-station wartet seit 4 Minuten auf deine"},
  };
  // Answers are compared by their beginning only, as some go on with words that do not matter
  // here.
  for (const auto& [text, rest, answer] : cases) EXPECT_THAT(Say(text, rest), StartsWith(answer)) << rest;
}

TEST_F(TheatreTest, BeginsWithWhatThereIsBeforeTheCase) {
  // This event has a date and no hour, and its date is the day after the case. So it has to turn
  // up when asked for tomorrow and stay away when asked for today.
  const std::string holiday = R"("setup": {"state": [{"capability": "event.create", "params": {"title": "Holiday",
                                                      "time": {"date": "2020-03-12"}}}]})";
  // Only a start at 10:00 is given, no end. "Halb elf" is 10:30, so the row that asks for it also
  // shows that such an event still takes up time half an hour after its start.
  const std::string meeting = R"("setup": {"state": [{"capability": "event.create", "params": {"title": "Jour fixe",
                                   "organizer": "chef@firma.example", "time": {"start": "2020-03-12T10:00:00+01:00"}}}],
                                  "calendar": {"read_only": true}})";
  // Each row brings all it needs in `rest`. One entry with "repeat": 3 counts as three to-dos, a
  // person added to the directory is found by first name, and the light is on because an earlier
  // turn switched it on.
  const struct {
    std::string_view language, text, rest, answer;
  } cases[] = {
      {"de", "Was muss ich noch machen?",
       R"("setup": {"state": [{"capability": "todo.create", "params": {"title": "Milch", "person": "alex"}, "repeat": 3}]})",
       "Du hast 3 offene To-dos. Als Nächstes: „Milch“"},
      {"en", "What's on tomorrow?", holiday, "Tomorrow, you have one appointment: Holiday."},
      {"en", "What's on today?", holiday, "You have no appointments today."},
      {"de", "Habe ich morgen um halb elf Zeit?", meeting, "Nein, morgen um 10 Uhr 30 hast du „Jour fixe“."},
      {"de", "Neuer Termin mit Mira morgen um 12", meeting,
       "Dein Kalender ist nur lesbar, ändern kann ich darin nichts."},
      {"de", "To-do für Bruno: Wand streichen",
       R"("setup": {"directory": [{"id": "bruno", "kind": "person", "name": "Bruno Maler"}]})",
       "To-do für Bruno Maler angelegt."},
      {"de", "Ist das Licht an?", R"("home": true, "room": "kueche", "setup": {"turns": [{"text": "Licht an"}]})",
       "Ja, Licht ist an."},
      {"de", "Schick mir das aufs Handy", R"("setup": {"turns": [{"text": "Wie spät ist es?"}]})",
       "Hab ich dir aufs Handy geschickt."},
      {"de", "Was gibt es Neues aus Hessen?", R"("web": true)", "Fake-Briefing zu Hessen."},
      {"de", "Die Stromrechnung",
       R"("setup": {"agent": "zededa", "agent_reply": "Welche Rechnung?", "open": "agent",
                    "turns": [{"text": "Frag Zededa, ob die Rechnung da ist"}]})",
       "Welche Rechnung?"},
      {"de", "Was macht Zededa?",
       R"("setup": {"agent": "zededa", "tasks": [{"name": "Recherche", "agent": "zededa"}]})",
       "Zededa ist noch an „Recherche“ dran."},
      {"de", "Was macht Claude?", R"("coder": "unreachable")", "Der Dev-Server antwortet gerade nicht"},
  };
  for (const auto& [language, text, rest, answer] : cases) {
    EXPECT_THAT(Say(text, rest, language), StartsWith(answer)) << text;
  }
}

TEST_F(TheatreTest, HasARouterThatSaysWhatTheCaseTellsIt) {
  // The router's JSON is filled in as a value, so its own braces stay single at the calls below.
  // Only the call that formats an error name into it has to double them.
  const auto ask = [](std::string_view router) {
    return Say("Wie hoch ist der Großglockner?", Format(R"("setup": {{"router": {}}})", router));
  };
  // An answer is spoken word for word, while a step is carried out: with no to-dos in the setup,
  // the route reports that nothing is open.
  EXPECT_EQ(ask(R"({"kind": "answer", "answer": "3798 Meter."})"), "3798 Meter.");
  EXPECT_EQ(ask(R"({"kind": "steps", "steps": [{"route": "query.todos"}]})"), "Du hast nichts offen.");
  // Whatever kind of error the router is given, the person hears the same excuse, so only the
  // common part of it is checked.
  for (const char* const error : {"credit", "auth", "rate_limited", "server", "timeout"}) {
    EXPECT_THAT(ask(Format(R"({{"error": "{}"}})", error)), HasSubstr("gerade nicht beantworten")) << error;
  }
}

TEST_F(TheatreTest, TellsWhatCannotBeSetUp) {
  // Whole messages are compared, since they have to lead people to the mistake in a case file.
  // "moon" shows how the name of a fixture becomes part of a path, and "alex" collides because
  // entries of the setup join those of the directory file.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"("home": true, "home_fixture": "moon")", "home: open testdata/home-moon.json: No such file or directory"},
      {R"("messaging": true, "messaging_fixture": "../x.json")",
       R"(case A: messaging_fixture "../x.json" must be a .json file name in testdata)"},
      {R"("setup": {"state": [{"capability": "event.create", "params": {"title": "x"}}]})",
       "state event.create: event fixture without time.start or time.date"},
      {R"("setup": {"state": [{"capability": "clock.timer"}]})", "state: no target for clock.timer"},
      {R"("setup": {"directory": [{"id": "alex"}]})", R"(directory testdata/directory.json: duplicate id "alex")"},
  };
  for (const auto& [rest, error] : cases) EXPECT_EQ(Say("Danke", rest), error);
  // A model is named, but the options hold no translator whose model it could replace. That has to
  // fail, not be passed over.
  EXPECT_EQ(OpenTheatre({.directory_path = "testdata/directory.json"}, "", "large").error().text(),
            "-models: no OpenAI-compatible translator to override");
}

}  // namespace
}  // namespace kesp::eval
