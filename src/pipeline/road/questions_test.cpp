// Utterances without a command: who is asked, and what follows from the answer.
#include "pipeline/road/questions.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <map>

#include "base/queue.h"
#include "pipeline/road/house_for_tests.h"
#include "pipeline/road/plan.h"

namespace kesp::pipeline {
namespace {

using namespace std::chrono_literals;

constexpr char kOneWay[] = "one-way";
constexpr char kCannot[] =
    "Ich kann dir aber Termine, To-dos und Erinnerungen sagen, Geräte schalten oder etwas notieren.";

// "answer Vier Meter.", "live", "fails credit", "steps query.todos + query.time | what date"
Result<core::Answer> ReadAnswer(std::string_view told) {
  // Without a blank, find gives npos and min turns it into the length, so substr(blank) is empty
  // instead of out of range. "cannot" thus becomes the kind "cannot" with no text.
  const size_t blank = std::min(told.find(' '), told.size());
  core::Answer answer{.kind = std::string(told.substr(0, blank)), .model = "fake"};
  const std::string_view rest = text::Trim(told.substr(blank));
  // "fails credit" becomes an error that carries the failure kind "credit", so the test can play a
  // provider that is down, which is something else than a model that answers "cannot".
  if (answer.kind == "fails") return Error("down", capability::Failure(rest));
  if (answer.kind == "steps") {
    for (const std::string_view step : text::Split(rest, " + ")) answer.steps.push_back(core::Read(step));
    // Steps here ask to be composed, which is why a model may be called a second time, then with
    // the results of the steps.
    answer.compose = true;
  } else {
    answer.text = rest;
  }
  return answer;
}

// Stands for a translator that works and finds no intent in the words, so that what follows
// depends on the other models.
Result<core::Understanding> NoCommand(const Context&, const core::Inquiry&) {
  return core::Understanding{.out_of_scope = true};
}

// The house's rules, but strangers have no work for agents.
class PolicyForAgents final : public core::Decider {
 public:
  // Rejects agent.delegate when the speaker is empty and lets everything else through. This is
  // what separates the cases with the speaker "" from those with "anna".
  core::Decision Decide(const core::DecideInput& input) const override {
    const bool is_refused = input.intent.capability == "agent.delegate" && input.request.speaker.empty();
    return {.verdict = is_refused ? core::Verdict::kReject : core::Verdict::kExecute};
  }
};

// Declines in Handle and acts in CarryOut, so a delegation counts as handed over only when the
// road really carries it out.
class Agent final : public Domain {
 public:
  std::vector<std::string_view> Capabilities() const override { return {"agent.delegate"}; }
  std::optional<Reply> Handle(Command) const override { return std::nullopt; }
  std::optional<Reply> CarryOut(Command command) const override {
    // The text is fixed, so among the cases below only the question about the flight may get as
    // far as a handover. Another question that did would fail here.
    EXPECT_EQ(command.action.params.Text("text"), "Was kostet ein Flug?");
    return End(command, core::status::kHandedOver);
  }
};

// Knows the time, and how to count.
class Clerk final : public Domain {
 public:
  std::vector<std::string_view> Capabilities() const override { return {"calc", "query.time"}; }
  // Ends whatever it gets as done, without any wording. That is why the card for "calc" below has
  // no text behind the status.
  std::optional<Reply> Handle(Command command) const override { return End(command, core::status::kDone); }
};

// Runs one utterance per case through a fresh house. A question that no model answers is told so,
// while a statement goes to the inbox. For the tower the plan's "Vier." wins over the answer's
// "Fünf.", for the joke it is the other way round. A model that fails changes the wording to
// "gerade nicht", as it may work later.
TEST(Questions, FollowWhatTheModelSays) {
  // The expected cards are written as Told gives them: capability and status of each action,
  // separated by commas, then a colon and what is spoken.
  const std::string offer = "agent.delegate clarify: Das kann ich nicht selbst beantworten. Soll ich Zededa fragen?";
  const std::string handed_over = "agent.delegate handed_over: Ich geb das an Zededa. Ich sag Bescheid.";
  const std::string no_agent = "chat.reply done: Das kann ich nicht selbst beantworten.";
  const std::string cannot = Format("chat.reply done: Das kann ich nicht beantworten. {}", kCannot);
  const std::string cannot_now = Format("chat.reply done: Das kann ich gerade nicht beantworten. {}", kCannot);
  const std::string kept = "inbox inbox: Hab ich in den Eingangskorb gelegt.";
  const std::string not_now =
      "inbox inbox: Das kann ich gerade nicht beantworten. Ich hab's in den Eingangskorb gelegt.";
  constexpr std::string_view kFlight = "Was kostet ein Flug?";
  constexpr std::string_view kJoke = "Erzähl mir einen Witz";
  // A case without a mode or speaker is an interactive request by "anna". With kOneWay nobody can
  // reply, so the same "agent" answer leads to a handover at once instead of an offer.
  const struct {
    std::string_view said;
    // The keys "answer", "plan" and "search" name models of the house. "compose" is no model of
    // its own but what a model says when it is asked again with results.
    std::map<std::string_view, std::string_view> models;  // what each says
    std::string card;
    std::string_view mode = core::mode::kInteractive;
    std::string_view speaker = "anna";
  } cases[] = {
      {"Wie hoch ist der Turm?", {{"answer", "answer Vier Meter."}}, "chat.reply done: Vier Meter."},
      {"Wie hoch ist der Turm?", {{"answer", "fails timeout"}}, cannot_now},
      {"Wie hoch ist der Turm?", {{"answer", "cannot"}}, cannot},
      {"Wie hoch ist der Turm?", {}, cannot},
      {"Wie hoch ist der Turm?", {{"answer", "answer Fünf."}, {"plan", "answer Vier."}}, "chat.reply done: Vier."},
      {kJoke, {{"answer", "answer Fünf."}, {"plan", "answer Vier."}}, "chat.reply done: Fünf."},
      {kJoke, {{"answer", "fails timeout"}}, not_now},
      {kJoke, {}, kept},
      {"Guten Morgen!", {{"answer", "answer Moin!"}}, "chat.reply done: Moin!"},
      {"Guten Morgen!", {}, "chat.reply done: Guten Morgen!"},
      {"Hallo kesp!", {}, "chat.reply done: Hallo!"},
      {"Danke, gute Nacht", {{"answer", "agent"}}, "chat.reply done: Gute Nacht!"},
      {"Morgen Milch kaufen und die Garage aufräumen", {{"answer", "answer Gern."}}, kept},
      {"Milch holen", {{"answer", "answer Gern."}}, kept, kOneWay},
      {"Der Teppich hat Flecken. Was hilft dagegen? Wir haben keinen Reiniger mehr im Haus.",
       {{"answer", "answer Salz."}},
       "inbox inbox, chat.reply done: Hab ich in den Eingangskorb gelegt. Salz."},
      {"Der Teppich hat Flecken. Was hilft dagegen? Wir haben keinen Reiniger mehr im Haus.",
       {{"answer", "agent"}},
       kept},

      {"Regnet es?", {{"answer", "live"}, {"search", "answer Ja, in Kiel."}}, "chat.reply done: Ja, in Kiel."},
      {"Regnet es?", {{"answer", "live"}, {"search", "answer"}}, offer},
      {"Regnet es?", {{"answer", "live"}}, offer},
      {"Regnet es?", {{"answer", "live"}, {"search", "fails server"}}, cannot_now},
      {"Regnet es?", {{"plan", "live"}, {"search", "answer Ja."}}, "chat.reply done: Ja."},
      {"Regnet es?", {{"plan", "live"}}, cannot},

      {kFlight, {{"answer", "agent"}}, offer},
      {kFlight, {{"answer", "agent"}}, no_agent, core::mode::kInteractive, ""},
      {kFlight, {{"answer", "agent"}}, handed_over, kOneWay},
      {kFlight, {{"answer", "agent"}}, no_agent, kOneWay, ""},
      {kJoke, {{"answer", "agent"}}, kept, kOneWay},
      {kJoke, {{"answer", "agent"}}, not_now, core::mode::kInteractive, ""},

      {"Was ist offen, und wer macht es?",
       {{"plan", "steps query.todos + agent.zededa"}},
       "query.todos done, agent.delegate clarify: Du hast nichts offen. "
       "Das kann ich nicht selbst beantworten. Soll ich Zededa fragen?"},
      {"Was ist offen und was steht an?",
       {{"plan", "steps query.todos + query.calendar | time heute"}, {"compose", "answer Heute ist frei."}},
       "query.todos done, query.calendar done, chat.reply done: Heute ist frei."},
      {"Was ist offen und was steht an?",
       {{"plan", "steps query.todos + query.calendar | time heute"}, {"compose", "answer Um 9 ist etwas."}},
       "query.todos done, query.calendar done: Du hast nichts offen. Heute hast du keine Termine."},
      {"Was kommt im Radio?", {{"plan", "steps query.mail + device.on | area Küche"}}, cannot},
  };
  // Declared before the loop because each house gets a pointer to it.
  const PolicyForAgents policy;
  for (const auto& [said, models, card, mode, speaker] : cases) {
    const auto model = [&models](std::string_view name) -> Model {
      // A name that the case leaves out gives a null model, so the house has none of that kind.
      // "fails timeout" instead gives a model that is there and breaks down. The cases expect
      // different words for the two.
      if (!models.contains(name)) return nullptr;
      return [&models, name](const Context&, const core::Inquiry& inquiry) {
        // With results in the inquiry the entry "compose" is read. Where a case has none, at()
        // throws, so such a case also shows that nobody asked for a composition.
        return ReadAnswer(models.at(inquiry.results.empty() ? name : "compose"));
      };
    };
    // A new house for each case keeps cards, log and open questions of one case away from the
    // next. It must not outlive the iteration, as its models refer to the case.
    House house(
        [&](Parts& parts) {
          parts.services.translate = NoCommand;
          parts.services.answer = model("answer");
          parts.services.plan = model("plan");
          parts.services.search = model("search");
        },
        &policy);
    // The agent has to be added before the first request, or there would be nobody to carry out
    // the delegation.
    house.road().Add(std::make_unique<Agent>());
    core::Request request = house.Request(said);
    request.mode = mode;
    request.speaker = speaker;
    EXPECT_EQ(Told(house.Handle(request)), card) << said;
    // Follows the offer to its end: "Ja" to the open question must hand over the flight question
    // itself and not the word "Ja", which Agent checks. Other offers are left alone, since Agent
    // expects the flight.
    if (said == kFlight && card == offer) EXPECT_EQ(Told(house.Handle(house.Request("Ja"))), handed_over);
  }
}

// A model may take a question for a command. What the words do not back is answered.
TEST(Questions, AreNoCommands) {
  // Each case gives the words, the single intent the translator makes of them, and the card.
  // "chat.reply done: Gern." means that the intent was dropped and the answer model spoke. "3 mal
  // 4" is kept as a calculation, whereas "Dreisatz" is not.
  const struct {
    std::string_view said;
    std::string_view understood;
    std::string_view card;
  } cases[] = {
      {"Wer kommt morgen zum Essen?", "todo.create | title Essen", "chat.reply done: Gern."},
      {"Was läuft heute im Kino?", "query.time | what time", "chat.reply done: Gern."},
      {"Welchen Tag haben wir?", "query.time | what date", "query.time done: Es ist 10:00 Uhr."},
      {"Was ist ein Dreisatz?", "calc | expression Dreisatz", "chat.reply done: Gern."},
      {"Was ergibt 3 mal 4 dann?", "calc | expression 3 mal 4", "calc done"},
      {"Wie heißt das Lied?", "query.todos", "chat.reply done: Gern."},
      {"Was kostet ein Flug?", "agent.delegate | text Was kostet ein Flug", "chat.reply done: Gern."},
      {"Geht der Staubsauger vom Nachbarn?", "query.device_state | target Staubsauger", "chat.reply done: Gern."},
      {"Stopp mal das Ganze dann doch", "system.stop", "system.stop done"},
  };
  // Finds no device, whatever is asked, so the neighbour's "Staubsauger" is none of the house and
  // the question about it goes to the answer model.
  class Home final : public core::DeviceResolver {
    core::DeviceValue Resolve(const core::DeviceQuery&) const override { return {.error = "not_found"}; }
  };
  const Home home;
  for (const auto& [said, understood, card] : cases) {
    House house([&](Parts& parts) {
      parts.home = &home;
      parts.services.answer = [](const Context&, const core::Inquiry&) { return ReadAnswer("answer Gern."); };
      // Returns the same intent without regard to the inquiry. It refers to the loop's case, which
      // lives as long as the house of this iteration.
      parts.services.translate = [&](const Context&, const core::Inquiry&) -> Result<core::Understanding> {
        return core::Understanding{.intents = {core::Read(understood)}};
      };
    });
    house.road().Add(std::make_unique<Clerk>());
    EXPECT_EQ(Told(house.Handle(house.Request(said))), card) << said;
  }
}

TEST(Questions, AskOnceWhileTheTranslatorWorks) {
  // Makes the translator wait for the answer model. If the road asked for an answer only after the
  // translation, Pop would wait in vain and the test would not get its cards. Queue and counter
  // stand before the house, so they outlive its tasks.
  Queue<bool> asked(1);
  std::atomic<int> calls = 0;
  House house([&](Parts& parts) {
    parts.services.translate = [&](const Context& ctx, const core::Inquiry& inquiry) -> Result<core::Understanding> {
      TRY(asked.Pop(ctx));
      // The two utterances take different ways: "Ist das Licht..." is understood as a command, so
      // its answer is not needed. For the tower the translator fails, and the answer already under
      // way has to be used.
      if (inquiry.request.text.starts_with("Ist")) return core::Understanding{.intents = {core::Read("device.on")}};
      return Error("down", capability::Failure("credit"));
    };
    parts.services.answer = [&](const Context& ctx, const core::Inquiry& inquiry) -> Result<core::Answer> {
      ++calls;
      // The queue holds one entry, so a second call before the translator took the first would
      // fail here. The counter at the end catches a second call that comes later.
      EXPECT_TRUE(asked.TryPush(true));
      // Sleeps until the context ends and then returns that error. Only a cancelled context lets
      // this task finish in time.
      if (inquiry.request.text.starts_with("Ist")) return Sleep(ctx, 1h).error();
      return ReadAnswer("answer Vier.");
    };
  });
  EXPECT_EQ(Told(house.Handle(house.Request("Wie hoch ist der Turm?"))), "chat.reply done: Vier.");
  EXPECT_EQ(Told(house.Handle(house.Request("Ist das Licht bitte mal an?"))), "device.on done: Okay.");
  house.tasks().Join();  // nobody waits an hour for an answer that nobody needs
  EXPECT_EQ(calls, 2);
}

// The limit for an answer must hold both beside a translator and without one. The window is 10 ms
// and the model would take an hour, so the card has to name "timeout" as the failure.
TEST(Questions, WaitNotForEver) {
  for (const bool has_translator : {true, false}) {
    House house([&](Parts& parts) {
      parts.windows.answer = 10ms;
      if (has_translator) parts.services.translate = NoCommand;
      parts.services.answer = [](const Context& ctx, const core::Inquiry&) -> Result<core::Answer> {
        return Sleep(ctx, 1h).error();
      };
    });
    const core::Card card = house.Handle(house.Request("Wie hoch ist der Turm?"));
    EXPECT_EQ(card.actions.front().params.Text("provider_failure"), "timeout");
  }
}

// Whoever has a model that sends the question to the web is not kept waiting in silence.
TEST(Questions, AreAnsweredFromTheWebLater) {
  // Holds the web search back until the test has seen the first card. Otherwise the search might
  // finish first, and there would be no "Moment, ich schau nach." to check.
  Queue<bool> card_is_stored(1);
  std::vector<std::string> told;
  std::vector<std::string> heard;
  House house([&](Parts& parts) {
    // The search waits for the test, so this short span surely runs out and the notice is given.
    parts.windows.notice = 1ms;
    parts.services.translate = NoCommand;
    parts.services.answer = [&](const Context&, const core::Inquiry& inquiry) {
      // Collects what the model is told of earlier turns. The first question adds nothing, which
      // the comparison at the end relies on.
      for (const core::Turn& turn : inquiry.history) heard.push_back(turn.answer);
      return ReadAnswer("live");
    };
    parts.services.search = [&](const Context& ctx, const core::Inquiry&) -> Result<core::Answer> {
      TRY(card_is_stored.Pop(ctx));
      return ReadAnswer("answer Ja, in Kiel.");
    };
    parts.services.tell = [&](const core::Request&, std::string text) { told.push_back(std::move(text)); };
  });
  const core::Request request = house.Request("Regnet es?");
  EXPECT_EQ(Told(house.Handle(request)), "chat.reply handed_over: Moment, ich schau nach.");
  card_is_stored.TryPush(true);
  // The late answer is written by a task. Joining it first makes sure that the card is complete
  // and that `told` is no longer written to while it is read.
  house.tasks().Join();
  // The stored card keeps the notice and gets the answer behind it, while the speaker is told just
  // the new part.
  EXPECT_EQ(Told(*house.cards().Card(request.id)), "chat.reply done: Moment, ich schau nach. Ja, in Kiel.");
  EXPECT_EQ(told, std::vector<std::string>{"Ja, in Kiel."});

  // Opens the gate ahead of the second question, so that its search need not wait. The history
  // must then hold the late answer alone, without the notice.
  card_is_stored.TryPush(true);
  house.Handle(house.Request("Und morgen?"));
  EXPECT_EQ(heard, std::vector<std::string>{"Ja, in Kiel."});
}

TEST(Questions, TellOnceAnHourWhatAProviderWants) {
  constexpr std::string_view kNotice = "Das Guthaben beim Modellanbieter ist aufgebraucht.";
  // The model reads this by reference at each call, so assigning it changes how the provider fails
  // from then on.
  std::string failure = "server";
  House house([&](Parts& parts) {
    parts.services.translate = NoCommand;
    parts.services.answer = [&](const Context&, const core::Inquiry&) { return ReadAnswer("fails " + failure); };
  });
  const auto tells = [&](const core::Request& request) { return house.Handle(request).spoken.starts_with(kNotice); };
  const std::string question = "Wie hoch ist der Turm?";
  // A server failure is nothing that somebody in the house could settle, so it gets no notice, and
  // it does not use up the hour either.
  EXPECT_FALSE(tells(house.Request(question)));
  failure = "credit";
  core::Request aloud = house.Request(question);
  // In a public room the notice is held back. The next request is still told, so an unspoken
  // notice does not start the hour.
  aloud.room_public = true;
  EXPECT_FALSE(tells(aloud));
  EXPECT_TRUE(tells(house.Request(question)));
  // The hour counts from the last notice that was spoken: after 59 minutes it is still silent, and
  // after 59 + 1 = 60 it speaks again, so the full hour is included.
  house.now = house.now + 59min;
  EXPECT_FALSE(tells(house.Request(question)));
  house.now = house.now + 1min;
  EXPECT_TRUE(tells(house.Request(question)));
}

// Numbers count as they are written and as a whole. "10" is not in the source, which has "10:30",
// nor is "1", though "12" begins with it, and "2.5" differs from "2,5". An answer without numbers
// passes.
TEST(Questions, InventNoNumbers) {
  constexpr std::string_view kSource = "Um 10:30 sind es 2,5 Grad, und 12.";
  for (const char* answer : {"Um 10:30.", "2,5 und 12 Grad", "Keine Ahnung"}) {
    EXPECT_TRUE(HasOnlyNumbersOf(kSource, answer)) << answer;
  }
  for (const char* answer : {"Um 10.", "2.5 Grad", "1"}) EXPECT_FALSE(HasOnlyNumbersOf(kSource, answer)) << answer;
}

}  // namespace
}  // namespace kesp::pipeline
