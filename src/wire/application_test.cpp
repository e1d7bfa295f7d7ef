/*
 * Builds whole applications from Options, speaks to them through Talk and checks the answers, then
 * looks behind them at stores, note files, routes and tickets. What a test varies is mostly the
 * options and the files that they name, which are written before Build reads them. A temporary
 * folder carries state from one application to the next where it must survive, and the first has
 * to end before another may use the same folder. Wrong options are checked by the text of the
 * error from Build.
 */
#include "wire/application.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "capability/plugins.h"
#include "capture/linear/service_for_tests.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

TEST(Application, LeadsDialoguesInBothLanguages) {
  const struct {
    // The sentences of a language are one conversation, and their order matters: the list can be
    // read out because milk was put on it, and "Morgen um 10" answers the question "Wann?".
    std::string_view language;
    std::vector<std::pair<std::string_view, std::string_view>> said;
  } dialogues[] = {
      {"de",
       {{"Setz Milch auf die Einkaufsliste", "Steht drauf."},
        {"Was steht auf der Einkaufsliste?", "1: Milch."},
        {"Erinnere mich morgen um acht an den Müll", "Ich erinnere dich morgen um 8 Uhr."},
        {"Wie spät ist es in Klingonien?",
         "Das kann ich nicht beantworten. Ich kann dir aber Termine, To-dos und Erinnerungen sagen, Geräte schalten "
         "oder etwas notieren."},
        {"Schreib Mira, ich komme später",
         "Ich kann noch nichts verschicken. Die Nachricht an Mira Sommer liegt als Entwurf bereit."},
        {"Neuer Termin mit Mira", "Wann?"},
        {"Morgen um 10", "Termin morgen um 10 Uhr eingetragen."},
        {"Timer 10 Minuten", "10 Minuten, läuft."}}},
      {"en",
       {{"Add milk to the shopping list", "Added."},
        {"What's on the shopping list?", "You have one open item: milk."},
        {"Remind me tomorrow at eight to take out the bins", "I'll remind you tomorrow at 8 AM."}}},
  };
  const auto noon = [] { return ParseRfc3339("2026-03-11T12:00:00Z").value(); };
  for (const auto& [language, said] : dialogues) {
    // A new application for each language. With a shared one, the English list would already hold
    // the German milk and would not have one open item.
    Talk talk(ForTests({.now = noon}));  // after midnight, "tomorrow" is the day that has begun
    for (const auto& [sentence, answer] : said) EXPECT_EQ(talk.Say(sentence, language), answer) << sentence;
  }
}

TEST(Application, KeepsWhatItIsToldInItsFolder) {
  const TempFolder folder;
  const Options options = {.data_dir = folder.path()};
  {
    // The inner scope ends this application, which gives the folder free for the one below.
    Talk talk(options);
    EXPECT_EQ(talk.Say("To-do: Milch kaufen"), "Notiert.");
    EXPECT_EQ(talk.Say("Erzähl mir was über Quarks"), "Hab ich in den Eingangskorb gelegt.");
    // While the first application lives, a second on the same folder must fail. The type of the
    // error is checked, so a failure for another reason does not pass.
    const auto second = Build(options);
    ASSERT_FALSE(second);
    EXPECT_TRUE(second.error().Is<file::InUse>());
  }
  Talk talk(options);
  EXPECT_EQ(talk.Say("Was steht auf meiner To-do-Liste?"), "Du hast ein offenes To-do. Als Nächstes: „Milch kaufen“.");
  const auto inbox = talk.app().stores.journal->List("inbox");
  ASSERT_EQ(inbox.size(), 1u);
  EXPECT_EQ(inbox.front()->params.Text("text"), "Erzähl mir was über Quarks");
  // Two sentences before the restart and one after it: the cards are kept as well, and the failed
  // Build added none.
  EXPECT_THAT(talk.app().stores.cards->RecentCards(-1), testing::SizeIs(3));
}

TEST(Application, LearnsTheCapturesOfItsUser) {
  Options options = ForTests({});
  options.capture_path = "config/capture.example.json";
  Talk talk(options);
  EXPECT_EQ(talk.Say("Tagebuch: heute am See"), "Steht im Tagebuch.");
  EXPECT_EQ(talk.Say("Diary: at the lake", "en"), "It's in your diary.");
  // The word in front of the colon picks a list, and the rest becomes the entry. The next question
  // shows that the list can be asked for by its name, too.
  EXPECT_EQ(talk.Say("Drogerie: Zahnpasta"), "Auf der Drogerieliste.");
  EXPECT_EQ(talk.Say("Was steht auf der Drogerieliste?"), "1: Zahnpasta.");
  EXPECT_EQ(talk.Say("Merker: der Schlüssel hängt im Flur"), "Notiz gespeichert.");
  const capability::Capability& repair = talk.app().catalog.at("capture.repair");
  // The keywords of both languages stand in one text, because a capability has a single
  // description.
  EXPECT_EQ(repair.doc,
            "Own capture kind \"repair\": an utterance starting with \"Reparatur\", \"Repair\" is ALWAYS this, however "
            "long; title = first sentence, body = the further sentences, verbatim.");
  // Checks the end alone: the sentence is added to the description that list.add has anyway, and
  // does not replace it.
  EXPECT_THAT(talk.app().catalog.at("list.add").doc,
              testing::EndsWith(" An utterance starting with \"Drogerie\" is this on the list \"Drogerieliste\"."));
}

TEST(Application, PutsTodosIntoLinear) {
  capture::linear::TestService service;
  Talk talk({.linear_key = service.kKey, .linear_team = service.kTeam, .linear_url = service.url()});
  // These are the same words as when to-dos stay in the journal: the user does not notice where
  // they are kept.
  EXPECT_EQ(talk.Say("To-do: Milch kaufen"), "Notiert.");
  EXPECT_EQ(talk.Say("Was steht auf meiner To-do-Liste?"), "Du hast ein offenes To-do. Als Nächstes: „Milch kaufen“.");
}

// Whoever asks in English hears of the ticket in English.
TEST(Application, GivesWorkToTheCodingAgentAsTickets) {
  capture::linear::TestService service;
  // linear_users maps a role to the id of a user in Linear. The id given for "coder" must turn up
  // as the delegate of the ticket.
  Talk talk({.linear_key = service.kKey,
             .linear_team = service.kTeam,
             .linear_users = {{"coder", "u-coder"}},
             .linear_url = service.url()});
  // Tickets are numbered by the service, so the second one below is HOME-2 whatever the language.
  EXPECT_EQ(talk.Say("Claude, räum die Logs auf"), "Ticket HOME-1 an den Coding-Agenten.");
  EXPECT_EQ(talk.Say("Claude, tidy up the logs", "en"), "Ticket HOME-2 for the coding agent.");
  EXPECT_EQ(service.Issues().at(0).delegate, "u-coder");
  EXPECT_THAT(talk.app().stores.tasks->Open(""), testing::IsEmpty());  // nobody asks for more
}

// Somebody's own target for ideas.
class Ideas final : public capability::Target {
 public:
  Result<std::string> Execute(const Context&, std::string_view, const core::Action&) override { return "idea-1"; }
  std::string Name() const override { return name; }
  std::vector<capability::Trait> Traits() const override { return {"body"}; }

  // Public and changeable, so that a test can rename a target that its plugin has already handed
  // out.
  std::string name = "ideas";
};

TEST(Application, AsksItsPlugins) {
  const auto ideas = std::make_shared<Ideas>();
  // Nothing hands the plugin to Build: its constructor makes it known, and it counts while the
  // object lives. The function refers to `ideas`, which is therefore declared first and destroyed
  // last.
  const capability::Plugin plugin("idea.create",
                                  [&ideas]() -> Result<std::shared_ptr<capability::Target>> { return ideas; });
  const TempFolder folder;
  const std::string routing = folder.Path("routing.json");
  // The route names the target by what Name returns and not by the capability of the plugin, so
  // one plugin can serve a second capability.
  ASSERT_TRUE(file::Replace(routing, R"({"routes": {"note.create": [{"to": "ideas"}]}})"));
  const auto app = Build({.routing_path = routing, .data_dir = folder.Path("data")}).value();
  EXPECT_EQ(app->targets.For("idea.create")->Name(), "ideas");
  EXPECT_EQ(app->targets.For("note.create")->Name(), "ideas");
  // The plugin is still there, but ForTests leaves it out, so an ordinary test reaches no target
  // from outside.
  EXPECT_NE(Build(ForTests({})).value()->targets.For("idea.create")->Name(), "ideas");

  // The plugin gives the same object again, so the next Build sees the new name. "journal" is
  // taken by the application itself, and a route to it would be ambiguous.
  ideas->name = "journal";
  EXPECT_EQ(Build({.routing_path = routing}).error().text(),
            "routing " + routing + ": plugin target idea.create is named \"journal\", a predefined target name");
  const capability::Plugin unknown("idea.sell",
                                   [&ideas]() -> Result<std::shared_ptr<capability::Target>> { return ideas; });
  // The first plugin still has its clashing name, but without a routing file it is the unknown
  // capability that is reported.
  EXPECT_EQ(Build({}).error().text(), "plugin target: unknown capability \"idea.sell\"");
}

TEST(Application, RoutesWhatItIsTold) {
  const TempFolder folder;
  const std::string routing = folder.Path("routing.json");
  // Format turns doubled braces into single ones, so the file contains {kind} and {text} for the
  // target to fill in, while {0} becomes the folder here. The routes differ on purpose: notes go
  // to the files for one speaker alone, to-dos and reminders are kept in the journal and mirrored,
  // and the inbox goes to the files.
  ASSERT_TRUE(file::Replace(routing, Format(R"({{
      "targets": {{"notes": {{"kind": "markdown", "dir": "{0}/notes", "path": "{{kind}}.md", "entry": "{{text}}"}}}},
      "routes": {{"note.create": [{{"to": "notes", "when": {{"speaker": "alex"}}}}],
                 "todo.create": [{{"to": "journal"}}, {{"to": "notes", "mirror": true}}],
                 "reminder.create": [{{"to": "journal"}}, {{"to": "notes", "mirror": true}}],
                 "inbox": [{{"to": "notes"}}]}}}})",
                                            folder.path())));
  Talk talk({.routing_path = routing, .data_dir = folder.Path("data")});
  EXPECT_EQ(talk.Say("Notiz: Der Schlüssel hängt im Flur"), "Notiz gespeichert.");
  EXPECT_EQ(talk.Say("To-do: Milch kaufen"), "Notiert.");
  EXPECT_EQ(talk.Say("Erzähl mir was über Quarks"), "Hab ich in den Eingangskorb gelegt.");
  // One file for each kind, as the path of the target says. The target makes the folder by itself,
  // since nothing above has created it.
  EXPECT_EQ(file::Read(folder.Path("notes/note.md")).value(), "Der Schlüssel hängt im Flur\n");
  EXPECT_EQ(file::Read(folder.Path("notes/todo.md")).value(), "Milch kaufen\n");
  EXPECT_EQ(file::Read(folder.Path("notes/inbox.md")).value(), "Erzähl mir was über Quarks\n");
  // To-dos are read from the journal, their first target; the mirror is just a copy.
  EXPECT_EQ(talk.Say("Was steht auf meiner To-do-Liste?"), "Du hast ein offenes To-do. Als Nächstes: „Milch kaufen“.");

  talk.Say("Erinnere mich morgen um acht an den Müll");
  talk.Say("Nein, um neun");
  // The correction changes the reminder that exists and does not add a second one, although it is
  // mirrored.
  EXPECT_THAT(talk.Say("Welche Erinnerungen habe ich?"), testing::StartsWith("Du hast eine Erinnerung: morgen 9 Uhr"));

  // What cannot be delivered now is not lost.
  const log::Capture log;
  ASSERT_TRUE(file::Replace(folder.Path("blocked"), ""));
  std::filesystem::remove_all(folder.Path("notes"));
  std::filesystem::create_symlink(folder.Path("blocked"), folder.Path("notes"));
  talk.Say("To-do: Brot kaufen");
  const std::vector<store::RetryJob> jobs = talk.app().stores.retry->Pending();
  // One job, for the mirror alone: the journal has taken the to-do already and must not get it
  // twice.
  ASSERT_EQ(jobs.size(), 1u);
  EXPECT_EQ(jobs.front().target + " " + jobs.front().action->params.Text("title"), "notes Brot kaufen");
}

// Nobody may hear that the milk is struck off while it still stands where the list is kept.
TEST(Application, ChangesListsWhereTheyAreKept) {
  const TempFolder folder;
  const std::string routing = folder.Path("routing.json");
  const std::string page = folder.Path("notes/list/Einkaufsliste.md");
  // The same steps run with the list kept in the files alone, and with the journal in charge and
  // the files as a mirror. The page must look the same either way.
  const std::string_view routes[] = {R"([{"to": "notes"}])", R"([{"to": "journal"}, {"to": "notes", "mirror": true}])"};
  for (const std::string_view route : routes) {
    ASSERT_TRUE(file::Replace(routing, Format(R"({{"targets": {{"notes": {{"kind": "markdown", "dir": "{}/notes"}}}},
                                                   "routes": {{"list.add": {}}}}})",
                                              folder.path(), route)));
    // Made anew for each route, as the routing file is read when the application is built.
    Talk talk({.routing_path = routing});
    talk.Say("Setz Milch auf die Einkaufsliste");
    talk.Say("Setz Butter auf die Einkaufsliste");
    EXPECT_EQ(talk.Say("Streich Milch von der Einkaufsliste"), "Gestrichen.");
    // A struck entry keeps its line and gets a tick, which is what lets the undo below bring it
    // back in the same place.
    EXPECT_EQ(file::Read(page).value(), "- [x] Milch\n- [ ] Butter\n");
    EXPECT_EQ(talk.Say("Mach das rückgängig"), "Rückgängig gemacht: „Milch“.");
    EXPECT_EQ(file::Read(page).value(), "- [ ] Milch\n- [ ] Butter\n");
    talk.Say("Leere die Einkaufsliste");
    EXPECT_EQ(talk.Say("Ja"), "Die Liste ist leer.");
    // Emptying needs a yes. It ticks the open entries and removes no lines.
    EXPECT_EQ(file::Read(page).value(), "- [x] Milch\n- [x] Butter\n");
    // Otherwise the second round would begin with the ticked entries of the first on its page.
    std::filesystem::remove_all(folder.Path("notes"));
  }

  for (const char* const place : {"till", "issues"}) {
    // Neither target can be read or changed, just added to. Nothing is expected to listen at the
    // address of the webhook, so the refusal must come from what the target can do and not from a
    // failed request. PATH serves as the key because it is set nearly everywhere, which saves the
    // test from changing the environment.
    ASSERT_TRUE(
        file::Replace(routing, Format(R"({{"targets": {{"till": {{"kind": "webhook", "url": "http://127.0.0.1:1"}},
                                          "issues": {{"kind": "linear", "team": "HOME", "key_env": "PATH"}}}},
                             "routes": {{"list.add": [{{"to": "{}"}}]}}}})",
                                      place)));
    // The answer names the target as the routing file does, so the user learns where to strike the
    // milk off.
    EXPECT_EQ(Talk({.routing_path = routing}).Say("Streich Milch von der Einkaufsliste"),
              Format("Das steht in „{}“, dort kann ich nur etwas hinzufügen.", place));
  }
}

TEST(Application, KnowsTheHolidaysOfItsRegion) {
  const TempFolder folder;
  ASSERT_TRUE(file::MakeFolder(folder.Path("holidays")));
  // The application finds the file by its name, which holds the region in lower case and the
  // month. Region, month and clock must fit together: the clock below stands at 3 June, so
  // "morgen" is the holiday on the 4th.
  ASSERT_TRUE(file::Replace(folder.Path("holidays/publicholidays-de-he-de-2026-06.json"),
                            R"([{"name": "Fronleichnam", "start": "2026-06-04", "end": "2026-06-04"}])"));
  const Now now = [] { return *ParseRfc3339("2026-06-03T10:00:00+02:00"); };
  EXPECT_EQ(Talk({.data_dir = folder.path(), .region = "DE-HE", .now = now}).Say("Ist morgen Feiertag?"),
            "Ja, morgen ist Fronleichnam.");

  log::Capture log;
  // A region that is no code does not stop Build. The user hears what one looks like upon asking,
  // and the log gets a single entry for the build and the question together.
  EXPECT_THAT(Talk({.region = "Hessen"}).Say("Ist morgen Feiertag?"), testing::EndsWith("zum Beispiel DE-HE."));
  EXPECT_EQ(log.Take().size(), 1u);
}

TEST(Application, StartsWithItsExampleFiles) {
  const auto app =
      Build({.capture_path = "config/capture.example.json", .routing_path = "config/routing.example.json"});
  ASSERT_TRUE(app) << app.error().text();
  EXPECT_EQ((*app)->targets.For("capture.diary")->Name(), "notebook");
  EXPECT_EQ((*app)->targets.For("query.list")->Name(), "journal");
}

TEST(Application, TellsWhatIsWrongWithItsOptions) {
  const TempFolder folder;
  // Writes a file while the table of cases is being made and returns its path for the options. It
  // uses EXPECT_TRUE because ASSERT_TRUE returns without a value, which a function with a result
  // does not allow.
  const auto write = [&folder](std::string_view name, std::string_view content) {
    EXPECT_TRUE(file::Replace(folder.Path(name), content));
    return folder.Path(name);
  };
  const std::pair<Options, std::string> cases[] = {
      {{.directory_path = "/none"}, "directory /none: No such file or directory"},
      {{.timezone = "Mars/Base"},
       "timezone: unknown time zone \"Mars/Base\"; KESP_TIMEZONE must be a name such as Europe/Vienna"},
      {{.capture_path = write("french", R"({"keywords": {"note.create": {"fr": ["note"]}}})")},
       "capture " + folder.Path("french") + ": language \"fr\": there is no language pack for it (de, en)"},
      {{.capture_path = write("taken", R"({"keywords": {"note.create": {"de": ["mimi"]}}})")},
       "capture " + folder.Path("taken") + ": capture keyword \"mimi\""},
      {{.routing_path = write("unknown", R"({"routes": {"todo.*": [{"to": "linear"}]}})")},
       "routing " + folder.Path("unknown") +
           ": routes \"todo.*\"[0]: unknown target \"linear\" (set KESP_LINEAR_KEY and KESP_LINEAR_TEAM, or "
           "declare a target of kind linear); known: journal"},
      {{.routing_path = write("company", R"({"routes": {"note.create": [{"to": "journal", "when": {"speaker": )"
                                         R"("nordlicht"}}]}})")},
       "routing " + folder.Path("company") +
           ": routes \"note.create\"[0]: when.speaker \"nordlicht\" is not a person in the directory"},
      {{.routing_path = write("mirror", R"({"routes": {"query.list": [{"to": "journal", "mirror": true}]}})")},
       "routing " + folder.Path("mirror") +
           ": routes \"query.list\": query.list is a query; queries cannot be mirrored"},
      {{.routing_path = write("unfit", R"({"targets": {"notes": {"kind": "markdown", "dir": "/none"}},
                                          "routes": {"query.todos": [{"to": "notes"}]}})")},
       "routing " + folder.Path("unfit") + ": routes \"query.todos\": target \"notes\" cannot answer queries"},
  };
  for (const auto& [options, fault] : cases) {
    const auto app = Build(options);
    if (app) ADD_FAILURE() << fault;
    // A successful Build has no error to read, so the case ends here, and the others still run.
    if (app) continue;
    // Compares the beginning alone, so that a message may go on with advice or a longer list of
    // names.
    EXPECT_THAT(app.error().text(), testing::StartsWith(fault));
  }
}

}  // namespace
}  // namespace kesp::wire
