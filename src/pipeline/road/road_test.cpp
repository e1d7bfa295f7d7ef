// Commands on the general road: what becomes of them, what is asked, and what a target is told.
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "pipeline/road/house_for_tests.h"
#include "pipeline/road/recent.h"
#include "pipeline/road/todos.h"
#include "policy/action.h"

namespace kesp::pipeline {
namespace {

// The rules by which kesp decides, with what they need to know of a message in these tests.
class Rules final : public core::Decider {
 public:
  // Turns the input into the facts that policy::Decide expects, lets it judge, and turns its
  // result back into a core::Decision. The tests thus run against the policy's own rules; only the
  // facts about a message are simplified.
  core::Decision Decide(const core::DecideInput& input) const override {
    policy::ActionInput facts{.capability = input.intent.capability,
                              .mode = input.request.mode,
                              .certainty = input.certainty,
                              .missing = input.missing};
    // Captures are judged by the rules for notes: "capture.x" goes in as "note.create". Only the
    // facts change, not the intent.
    if (facts.capability.starts_with("capture.")) facts.capability = "note.create";
    if (facts.capability == "message.send") {
      policy::MessageInput& message = facts.message.emplace();
      message.words = static_cast<int>(text::Words(input.text).size());
      message.wording_unsure = input.intent.Has("wording_unsure");
      // Whoever was found with an id counts as an exactly known team member. Without an id the two
      // fields keep their defaults, so an open recipient is judged differently from a known one.
      if (input.recipient != nullptr && !input.recipient->id.empty()) {
        message.recipient = policy::RecipientClass::kTeam;
        message.recipient_certainty = policy::RecipientCertainty::kExact;
      }
    }
    const policy::ActionResult result = policy::Decide(facts);
    return {
        .verdict = VerdictOf(result.outcome), .level = result.level, .rules = result.rules, .reason = result.reason};
  }

 private:
  // Two outcomes become one here: kConfirm and kDraft both end as kDraft. An outcome not named in
  // the switch falls to default and is carried out, so a new one that must not be carried out
  // needs its own case.
  static core::Verdict VerdictOf(policy::Outcome outcome) {
    switch (outcome) {
      case policy::Outcome::kAsk: return core::Verdict::kAsk;
      case policy::Outcome::kConfirm:
      case policy::Outcome::kDraft: return core::Verdict::kDraft;
      case policy::Outcome::kInbox: return core::Verdict::kInbox;
      case policy::Outcome::kReject: return core::Verdict::kReject;
      case policy::Outcome::kExecuteMarked: return core::Verdict::kExecuteMarked;
      default: return core::Verdict::kExecute;
    }
  }
};

// GoogleTest builds a new fixture for each test, so the to-dos, mocks and history of one test do
// not reach the next. Within a test they add up, and several tests build on that.
class RoadTest : public testing::Test {
 protected:
  Command Begin(std::string_view told, const core::Request& request) {
    return house_.road().Begin(Context().With(request).With(core::Session()), Read(told));
  }
  Command Begin(std::string_view told) { return Begin(told, house_.Request("")); }
  // Calls the overload that takes a command, so an error is not turned into an inbox reply by Do
  // on the way.
  Reply Handle(std::string_view told) { return house_.road().Handle(Begin(told)); }

  static std::string GermanOf(const core::Action& action) {
    // Static, so that the languages are loaded once and not for each sentence that is checked.
    static const auto languages = Languages();
    return languages.at("de").speech->Spoken({.speaker = "anna", .actions = {action}});
  }

  // What the last command told its target.
  std::string Given(std::string_view mock) const {
    // Looks only at the newest item, so a case in a loop sees its own action as long as that
    // action reached the target. An empty string means that the mock got nothing at all. The
    // expected JSON has its keys in alphabetical order, whatever the order of the slots.
    const std::vector<capability::Mock::Item> items = house_.mocks.at(std::string(mock))->Items();
    return items.empty() ? "" : json::Write(json::Value(items.back().action.params.values()));
  }

  // Declared before house_, whose initializer takes its address: members are built in the order of
  // declaration and destroyed in reverse, so the house does not outlive its rules.
  const Rules rules_;
  House house_{
      [](Parts& parts) {
        const Kind bill = {
            .id = "bill", .capability = "todo.create", .spans = {{"body", "zahlen"}}, .fields = {{"color", "red"}}};
        parts.kinds = {{"bill", bill}};
      },
      &rules_};
};

// The cases cover what is changed on the way to a target. "bis Freitag" at the end of a title
// becomes a deadline on 2026-03-13, but stays in the title when it stands in the middle of a
// capture. "bald" names no day and stays too. An appointment at 15:00 without an end gets one at
// 16:00. The doctor is nobody the house knows, so the person is left empty and the appointment is
// still made.
TEST_F(RoadTest, TellsTargetsWhatWasSaid) {
  const struct {
    std::string_view command;
    std::string_view target;
    std::string_view given;
  } cases[] = {
      {"todo.create | title Milch kaufen", "todo", R"({"person":"anna","title":"Milch kaufen"})"},
      {"list.add | title Brot kaufen | list To-do-Liste", "todo", R"({"person":"anna","title":"Brot kaufen"})"},
      {"list.add | title Brot | list Einkaufsliste", "lists", R"({"list":"Einkaufsliste","title":"Brot"})"},
      {"todo.create | title Steuern machen bis Freitag", "todo",
       R"({"person":"anna","time":{"date":"2026-03-13","type":"deadline"},"title":"Steuern machen"})"},
      {"todo.create | title Steuern machen bald", "todo", R"({"person":"anna","title":"Steuern machen bald"})"},
      {"todo.create | title Buch bis Freitag lesen | +capture", "todo",
       R"({"person":"anna","title":"Buch bis Freitag lesen"})"},
      {"todo.create | title Strom | +kind:bill", "todo",
       R"({"body":"zahlen","fields":{"color":"red"},"kind":"bill","person":"anna","title":"Strom"})"},
      {"todo.create | title Blumen | person peter_neu", "todo", R"({"person":"peter_neu","title":"Blumen"})"},
      {"note.create | content Der Schlüssel liegt unter der Matte | +kind:bill", "notes",
       R"({"content":"Der Schlüssel liegt unter der Matte"})"},
      {"event.create | title Impfung mit Dr. Weber | person Dr. Weber | time am Freitag um 15 Uhr", "calendar",
       R"({"person":"","time":{"end":"2026-03-13T16:00:00+01:00","start":"2026-03-13T15:00:00+01:00","type":"point"},)"
       R"("title":"Impfung mit Dr. Weber"})"},
      {"message.send | person Anna | clause dass | text ich später komme", "messages",
       R"({"person":"anna","text":"Ich komme später."})"},
  };
  for (const auto& [command, target, given] : cases) {
    const Reply reply = Handle(command);
    EXPECT_EQ(reply.action.status, core::status::kDone) << command << ": " << reply.action.reason;
    EXPECT_EQ(Given(target), given) << command;
  }
}

// "von gestern" was read as a time, although it says which photos are meant. The title must get
// the words back at the place they had in the request: in the middle, at the end or at the
// beginning.
TEST_F(RoadTest, LosesNoWordsThatNameNoDay) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"Fotos sortieren", "Fotos von gestern sortieren"},
      {"Fotos sortieren", "Fotos sortieren von gestern"},
      {"Fotos sortieren", "von gestern Fotos sortieren"},
  };
  for (const auto& [title, said] : cases) {
    // The request carries the whole sentence, because the lost words can only be found there: the
    // title slot no longer has them. The full stop must not end up in the title.
    const core::Request request = house_.Request(Format("To-do {}.", said));
    house_.road().Handle(Begin(Format("todo.create | title {} | time von gestern", title), request));
    EXPECT_EQ(Given("todo"), Format(R"({{"person":"anna","title":"{}"}})", said));
  }
}

// Each case leaves one thing open and expects the question for it. One similar name is offered by
// itself, two people of the same name are both offered, and an unknown name is asked for without
// choices. A day without an hour brings a different question from no time at all.
TEST_F(RoadTest, AsksForWhatIsOpen) {
  const struct {
    std::string_view command;
    std::string_view question;
    std::string_view fills;  // the slot, and what it may be filled with
  } cases[] = {
      {"todo.create", "Was genau?", "title"},
      {"todo.create | title Blumen | person Wibbi", "Meinst du Wibke?", "person wibke"},
      {"todo.create | title Blumen | person Peter", "Meinst du Peter Alt oder Peter Neu?",
       "person peter_alt peter_neu"},
      {"todo.create | title Blumen | person Xaver", "Für wen?", "person"},
      {"todo.create | title Blumen | +unsure:V24", "„Blumen“ – soll ich das so machen?", ""},
      {"event.create | title Friseur | time am Freitag", "Um wie viel Uhr?", "time"},
      {"event.create | title Friseur", "Wann?", "time"},
      {"reminder.create | time um 8 Uhr", "Was genau?", "title"},
      {"query.calendar | time irgendwann", "Wann?", "time"},
      {"query.todos | person Xaver", "Wen meinst du?", "person"},
      {"message.send | person Anna", "Was soll ich schreiben?", "text"},
      {"message.send | text bis gleich", "Wem soll ich schreiben?", "person"},
      {"message.send | person Peter | text bis gleich", "Meinst du Peter Alt oder Peter Neu?",
       "person peter_alt peter_neu"},
  };
  for (const auto& [command, question, fills] : cases) {
    const Reply reply = Handle(command);
    EXPECT_EQ(reply.action.status, core::status::kClarify) << command;
    // ASSERT and not EXPECT, because the lines below read the question. A missing one ends the
    // test here, and the cases after it are not run.
    ASSERT_TRUE(reply.question) << command;
    std::string slot = reply.question->slot;
    // Joins the slot and the values of its choices for one comparison: two choices for the person
    // give "person peter_alt peter_neu", and none leave just "person".
    for (const core::Choice& choice : reply.question->choices) slot += " " + choice.value;
    EXPECT_EQ(reply.question->text, question) << command;
    EXPECT_EQ(slot, fills) << command;
  }
}

// In one-way mode nobody can answer, so what would be asked elsewhere ends in the inbox or as a
// draft. Without a speaker, "mich" and "ich" have nobody to stand for, and the commands are still
// done without a question.
TEST_F(RoadTest, EndsWithoutAskingWhereNobodyAnswers) {
  core::Request one_way = house_.Request("");
  one_way.mode = core::mode::kOneWay;
  core::Request nobodys = house_.Request("");
  nobodys.speaker.clear();
  const struct {
    // A reference, so both requests must be complete before the table and live as long as it does.
    const core::Request& request;
    std::string_view command;
    std::string_view status;
    std::string_view reason;
  } cases[] = {
      {one_way, "todo.create | title Blumen | person Peter", "inbox", "not certain enough: ambiguous"},
      {one_way, "query.calendar | time irgendwann", "inbox", "not clear what is asked for"},
      {one_way, "message.send | person Peter | text bis gleich", "draft",
       "recipient not certain: draft without recipient"},
      {one_way, "message.send | person Anna | text bis gleich", "done", "level S, 0 points"},
      {nobodys, "todo.create | title Milch kaufen", "done", "internal and reversible"},
      {nobodys, "reminder.create | person mich | title Müll | time morgen um 8", "done", "internal and reversible"},
      {nobodys, "query.todos | person ich", "done", "read only"},
  };
  for (const auto& [request, command, status, reason] : cases) {
    const Reply reply = house_.road().Handle(Begin(command, request));
    EXPECT_EQ(reply.action.status, status) << command;
    EXPECT_EQ(reply.action.reason, reason) << command;
    EXPECT_FALSE(reply.question) << command;
  }
}

// Mocks would take most of these.
TEST_F(RoadTest, PromisesNothingWithoutItsService) {
  const struct {
    std::string_view command;
    std::string_view status;
    std::string_view said;
  } cases[] = {
      {"agent.delegate | text das Angebot schreiben", "inbox", "Hab ich in den Eingangskorb gelegt."},
      {"agent.status", "done", "Gerade läuft nichts bei Zededa."},
      {"call.start | person Anna", "rejected", "Anrufen ist bei mir nicht eingerichtet."},
      {"clock.timer | duration 10 Minuten", "rejected", "Timer und Wecker kann ich hier nicht stellen."},
      {"coder.status", "rejected", "Es ist kein Coding-Agent verbunden – ich sehe nicht, woran programmiert wird."},
      {"light.set | color blau", "rejected", "Ich kann noch keine Geräte steuern."},
      {"mail.compose | person Anna | text hallo", "rejected", "Mail ist bei mir nicht eingerichtet."},
      {"message.react | emoji Daumen hoch", "rejected", "Nachrichten sind nicht eingerichtet."},
      {"nav.route | destination Hauptbahnhof", "inbox", "Hab ich in den Eingangskorb gelegt."},
      {"system.undo", "rejected", "Da gibt es nichts rückgängig zu machen."},
      {"coffee.make", "rejected", "Das mache ich so nicht."},
  };
  for (const auto& [command, status, said] : cases) {
    const Reply reply = Handle(command);
    EXPECT_EQ(reply.action.status, status) << command;
    // The sentence is made from the action alone and not from reply.say, so status, reason and
    // parameters must be enough to say what happened.
    EXPECT_EQ(GermanOf(reply.action), said) << command << ": " << reply.action.reason;
  }
  // The wording is only half of it: after all the cases, no mock may have received anything.
  for (const auto& [name, mock] : house_.mocks) EXPECT_TRUE(mock->Items().empty()) << name;
}

TEST_F(RoadTest, KeepsMessagesThatCannotGoAsAsked) {
  // Run with and without the mark for a delegated message, because the channel must hold back both
  // in the same way. The spoken "per Signal." is expected as plain "signal".
  for (const std::string_view delegated : {"", " | +delegated"}) {
    const Reply by_signal =
        Handle(Format("message.send | person Anna | text bis gleich | channel per Signal.{}", delegated));
    EXPECT_EQ(by_signal.action.status, core::status::kDraft);
    EXPECT_EQ(by_signal.action.params.Text("channel"), "signal");
    EXPECT_EQ(by_signal.action.message_level, "E");
    EXPECT_FALSE(by_signal.question) << "a yes would send it another way";
  }

  // What an agent was asked for waits for a yes, which carries out what was read back.
  const std::string_view delegated = "message.send | person Anna | text bis gleich | via_agent zededa | +delegated";
  const Reply draft = Handle(delegated);
  EXPECT_EQ(draft.action.status, core::status::kDraft);
  // The last rule in the list is the one that made a draft of this message, which is otherwise fit
  // to be sent.
  EXPECT_EQ(draft.action.rules.back(), "A1");
  ASSERT_TRUE(draft.question);
  EXPECT_EQ(draft.question->text, "An Anna: „bis gleich“. Abschicken?");
  // Checked before the yes, to show that reading the draft back has sent nothing.
  EXPECT_EQ(Given("messages"), "");
  Command yes = Begin(delegated);
  // The yes takes over the action kept in the question, so CarryOut works on what was read back
  // and not on a new reading of the sentence.
  yes.action = draft.question->action;
  EXPECT_EQ(house_.road().CarryOut(yes).action.status, core::status::kDone);
  EXPECT_EQ(Given("messages"), R"({"person":"anna","text":"bis gleich","via_agent":"zededa"})");
}

TEST_F(RoadTest, TicksOffTheToDoThatIsMeant) {
  for (const char* const title :
       {"Milch kaufen", "Milchreis kochen", "Die Garage mal aufräumen", "Erste Rate zahlen"}) {
    ASSERT_EQ(Handle(Format("todo.create | title {}", title)).action.status, core::status::kDone);
  }
  // "die Milch" fits both "Milch kaufen" and "Milchreis kochen", so nothing is ticked off yet, and
  // both are still open for the cases below.
  const Reply several = Handle("todo.complete | title die Milch");
  ASSERT_TRUE(several.question);
  EXPECT_EQ(several.question->text, "Meinst du Milch kaufen oder Milchreis kochen?");
  EXPECT_EQ(several.question->slot, "title");

  // The order matters, because each case takes a to-do off the list. The full title "milch kaufen"
  // is clear despite the Milchreis. The garage is found although "mal" stands between the words,
  // and fails the second time because it is done. "Milch" alone is clear at the end, since only
  // "Milchreis kochen" is left.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"milch kaufen", core::status::kDone},
      {"Garage aufräumen", core::status::kDone},
      {"Garage aufräumen", core::status::kError},
      {"Rate", core::status::kDone},
      {"Milch", core::status::kDone},
  };
  for (const auto& [title, status] : cases) {
    const Reply reply = Handle(Format("todo.complete | title {}", title));
    EXPECT_EQ(reply.action.status, status) << title << ": " << reply.action.reason;
  }
  // All four to-dos are ticked off by now, so the list must be empty; one wrongly left open would
  // show here.
  EXPECT_EQ(GermanOf(Handle("query.list | list To-do-Liste").action), "Du hast nichts offen.");
}

TEST(Todos, AreFoundByWhatTheySay) {
  // An entry is a title, optionally followed by a bar and a date. Only the title is searched, so
  // "2026" finds nothing although the first entry has it in its date. An empty topic or a bare
  // article leaves all entries in, and "muell" finds "Müll".
  const std::vector<std::string> todos = {"Müll rausbringen|2026-03-12", "Kapitel 2 lesen|", "Kapitel 3 lesen", "a|b"};
  const std::pair<std::string_view, std::vector<std::string>> cases[] = {
      {"", todos},
      {"der", todos},
      {"muell", {todos[0]}},
      {"2026", {}},
      {"Kapitel", {todos[1], todos[2]}},
      {"Kapitel 3", {todos[2]}},
  };
  for (const auto& [topic, found] : cases) EXPECT_EQ(Mentioning(todos, topic), found) << topic;
}

// Eight to-dos are read as three, three and two. The first part offers to go on at offset 3, the
// second at 6, and the third has nothing left to offer, which ends the loop.
TEST_F(RoadTest, ReadsLongListsInParts) {
  for (int i = 1; i <= 8; ++i) ASSERT_EQ(Handle(Format("todo.create | title Nummer {}", i)).action.status, "done");
  Reply part = Handle("query.todos");
  std::vector<int64_t> offsets;
  while (part.question) {
    EXPECT_EQ(part.question->intent.capability, "system.next");
    EXPECT_EQ(part.question->text, "") << "the list's own words ask";
    offsets.push_back(part.question->action.params.Int("offset"));
    Command next = Begin("system.next");
    // The offset travels in the question's action. Without this line each round would begin
    // without knowing where the last one stopped.
    next.action = part.question->action;
    part = ReadOut(next, 8);
  }
  EXPECT_EQ(offsets, (std::vector<int64_t>{3, 6}));

  core::Request one_way = house_.Request("");
  one_way.mode = core::mode::kOneWay;
  const Reply whole = house_.road().Handle(Begin("query.todos", one_way));
  EXPECT_FALSE(whole.question);
  // With nobody to say "go on", the list comes in one piece and is marked as closed.
  EXPECT_TRUE(whole.action.params.Flag("closed"));
}

TEST_F(RoadTest, RemembersWhomAndWhat) {
  Handle("todo.create | title Blumen | person Carla");
  Handle("todo.create | title Milch");
  // Peter fits two people, so this ends in a question. That is why neither he nor "Müll" turns up
  // in the lists below.
  Handle("todo.create | title Müll | person Peter");
  Handle("query.todos | person Ben");
  const core::Request request = house_.Request("");
  const Parts& parts = house_.road().parts();
  // Newest first. The speaker is left out, although "Milch" fell to her. A query counts too:
  // asking about Ben's to-dos puts him at the front.
  EXPECT_EQ(RecentPeople(parts, request), (std::vector<std::string>{"ben", "carla"}));
  EXPECT_EQ(RecentActions(parts, request),
            (std::vector<std::string>{"query.todos", "todo.create Milch", "todo.create Blumen"}));
  // "ihm" must become Ben, whom the query named last.
  Handle("todo.create | title Tee kochen | person ihm");
  EXPECT_EQ(Given("todo"), R"({"person":"ben","title":"Tee kochen"})");
}

// Fails, lacks something, or only keeps what it gets.
class Clumsy final : public capability::Target {
 public:
  Result<std::string> Execute(const Context&, std::string_view key, const core::Action&) override {
    if (error) return *error;
    return std::string(key);
  }
  std::string Name() const override { return "clumsy"; }
  std::vector<capability::Trait> Traits() const override { return {"reminder", "body"}; }
  bool StoresOnly() const override { return true; }

  // Public, so that the test can set it anew before each case; empty means success.
  std::optional<Error> error;
};

TEST(Targets, TellWhatBecameOfAnAction) {
  const Rules rules;
  std::vector<std::string> queued;
  House house(
      [&](Parts& parts) {
        // Records what would be tried again and returns true, which stands for having taken it
        // over. Then the action is marked for retry.
        parts.retry = [&](const Command& command, std::string_view target, const Error& error) {
          queued.push_back(Format("{} {} {}", target, command.Key(), error.text()));
          return true;
        };
      },
      &rules);
  const auto target = std::make_shared<Clumsy>();
  for (const char* const capability : {"message.send", "note.create", "reminder.create", "todo.create"}) {
    // Replaces the mocks of the house for these four capabilities, so every case below runs into
    // the same target.
    house.targets.Bind(capability, target);
  }
  // "unavailable" marks a failure that may pass, so the action is queued for another try. The
  // error "never" in the last case goes to the inbox without one.
  const Error busy("busy", capability::Failure("unavailable"));
  const struct {
    std::string_view command;
    std::optional<Error> error;
    std::string_view outcome;
  } cases[] = {
      {"note.create | content Hallo", {}, "done internal and reversible"},
      {"todo.create | title Milch", {}, "inbox target clumsy lacks [due]"},
      {"reminder.create | title Müll | time um 18 Uhr", {}, "draft no reminder notifier configured: stored only"},
      {"message.send | person Anna | text hallo", {}, "draft no delivery channel configured: saved as draft"},
      {"note.create | content Hallo", busy, "error busy unavailable retry"},
      {"note.create | content Hallo", Error("never", capability::Failure("", true)), "inbox never"},
  };
  for (const auto& [command, error, outcome] : cases) {
    target->error = error;
    const Context ctx = Context().With(house.Request("")).With(core::Session());
    // Uses the overload with Do and gives place 1, which becomes the end of the key that the queue
    // records.
    const core::Action action = house.road().Handle(house.road().Begin(ctx, Read(command), 1)).action;
    const std::string_view retried = action.retry ? "retry" : "";
    EXPECT_EQ(
        text::OneLine(Format("{} {} {} {}", action.status, action.reason, action.params.Text("failure"), retried)),
        outcome);
  }
  // Only the fifth case may be queued. Each case makes one request, so its key is "r5#1".
  EXPECT_EQ(queued, std::vector<std::string>{"clumsy r5#1 busy"});
}

// Takes messages that are mails, and asks before they leave.
class Mails final : public Domain {
 public:
  // Keeps only a reference: the road owns its domains, so it must live longer than this one.
  explicit Mails(const Road& road) : road_(road) {}

  std::vector<std::string_view> Capabilities() const override { return {"mail.compose", "message.send"}; }

  std::optional<Reply> Handle(Command command) const override {
    if (command.intent.capability == "message.send") {
      if (command.Said("channel") != "Mail") return std::nullopt;
      command.intent.capability = "mail.compose";
      // Goes back through the road under the new capability, so that Begin makes a matching
      // action. The road then asks this domain again, now for mail.compose, which passes the
      // branch above and does not go round again.
      return road_.Handle(command);
    }
    road_.Fill(command);
    core::Decision decision{.verdict = core::Verdict::kExecute};
    // The decision starts as kExecute and is turned into one that asks, so Conclude replies with a
    // question and nothing leaves yet.
    AskFirst(decision);
    return road_.Conclude(command, decision);
  }

  std::optional<Reply> CarryOut(Command command) const override {
    // Goes by the action and not the intent, because after a yes the action is the one that was
    // kept in the question.
    if (command.action.capability != "mail.compose") return std::nullopt;
    return End(command, core::status::kDone, "posted");
  }

 private:
  const Road& road_;
};

TEST_F(RoadTest, DomainsTakeWhatIsTheirs) {
  house_.road().Add(std::make_unique<Mails>(house_.road()));
  // Names no channel, so the domain declines and the message reaches the mock on the general road.
  EXPECT_EQ(Handle("message.send | person Anna | text hallo").action.status, core::status::kDone);
  EXPECT_NE(Given("messages"), "") << "left to the general road";

  const Reply mail = Handle("message.send | channel Mail | person Ben | text hallo");
  ASSERT_TRUE(mail.question);
  EXPECT_EQ(mail.action.capability, "mail.compose");
  Command yes = Begin("mail.compose");
  yes.action = mail.question->action;
  // "posted" is said only by Mails, so this shows that the yes came back to the domain and not to
  // a target.
  EXPECT_EQ(house_.road().CarryOut(yes).action.reason, "posted");
  // The mail counts for the history like any other action. Anna was written to as well, but she is
  // the speaker and does not appear.
  EXPECT_EQ(RecentPeople(house_.road().parts(), house_.Request("")), std::vector<std::string>{"ben"});
}

}  // namespace
}  // namespace kesp::pipeline
