/*
 * Checks plans from end to end with a scripted model: the fixture puts a reply in its mouth, calls
 * MakePlan and looks both at the plan and at the prompt that the model was given. No service is
 * asked, so what is tested is the prompt's wording, the reading of the JSON and the refusal of
 * steps that the question does not support. Each test has a fresh fixture, and thus its own list
 * of recorded prompts.
 */
#include "models/plan.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "models/model_for_tests.h"

namespace kesp::models {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class PlanTest : public testing::Test, protected HouseForTests {
 protected:
  // Sets the reply before asking, as the model repeats whatever `said` holds. An error from
  // MakePlan is not expected here, so the value is taken at once.
  core::Answer Plan(std::string question, std::string answer, std::span<const std::string> results = {}) {
    model->said.text = std::move(answer);
    const core::Request request = Request(std::move(question));
    // "agent.zededa" stands for a route that the catalog does not know; the other two have slots
    // there.
    const std::map<std::string, std::string> routes = {{"agent.zededa", "hand real work to the agent"},
                                                       {"clock.query", "Remaining time."},
                                                       {"query.calendar", "What is on the calendar."}};
    return MakePlan({}, role, house, {.request = request, .routes = routes, .results = results}).value();
  }

  // Flattens a plan into lines that one matcher can compare in order: first the kind, a "+" for
  // compose and the text, then the steps, then the checks.
  static std::vector<std::string> Told(const core::Answer& plan) {
    std::vector<std::string> told = {plan.kind + (plan.compose ? "+" : "") + plan.text};
    for (const core::Intent& step : plan.steps) told.push_back(core::Told(step));
    told.insert(told.end(), plan.checks.begin(), plan.checks.end());
    return told;
  }
};

TEST_F(PlanTest, HasOnlyStepsThatWereAskedFor) {
  const std::string question = "Passt morgen noch was rein, bevor der Timer klingelt?";
  // The first query keeps "morgen", which was said, and loses the nameless pair without a check.
  // The second gives its params as an object, and its empty name is left out. "übermorgen" was not
  // said, so its step goes and leaves two checks. "home.open" is not among the routes. The agent's
  // step stays but without its text, as the catalog has no slots to check that against.
  EXPECT_THAT(Told(Plan(question, R"({"kind":"steps","answer":"","compose":true,"steps":[
          {"route":"query.calendar","params":[{"name":"time","value":"morgen"},{"name":"","value":"x"}]},
          {"route":"clock.query","params":{"kind":"timer","name":""}},
          {"route":"query.calendar","params":[{"name":"time","value":"übermorgen"}]},
          {"route":"home.open","params":[]},
          {"route":"agent.zededa","params":[{"name":"text","value":"Überweise Geld"}]}]})")),
              ElementsAre("steps+", "query.calendar | time morgen", "clock.query | kind timer", "agent.zededa",
                          "V58:dropped query.calendar.time", "V58:step not backed by the utterance query.calendar",
                          "V58:unknown route home.open"));

  // The prompt of the only call so far.
  const std::vector<Message>& messages = model->asked.front().messages;
  EXPECT_THAT(messages[0].text, HasSubstr("\n\nRouten:\nagent.zededa: hand real work to the agent\n"
                                          "clock.query(kind: \"timer\" | \"alarm\" | \"reminder\", name, time): "));
  // Compared in full, so an added line or a changed order shows. 08:05 UTC reads 09:05 in Berlin,
  // and with no history there is no line for the conversation.
  EXPECT_EQ(messages[1].text, "Jetzt: Friday 2026-12-25 09:05\nOrt: Köln\nFrage: " + question);
}

TEST_F(PlanTest, AnswersOrSaysThatItCannot) {
  // Only the first line of Told, in which the text follows the kind without a space.
  const auto kind = [this](std::string answer) { return Told(Plan("Wie hoch ist der K2?", answer)).front(); };
  // The blanks around the text are trimmed, and the missing "compose" and "steps" do no harm.
  EXPECT_EQ(kind(R"({"kind":"answer","answer":" 8.611 Meter. "})"), "answer8.611 Meter.");
  EXPECT_EQ(kind(R"({"kind":"live","answer":"","compose":false,"steps":[]})"), "live");
  // A marker in place of an answer is not passed on as text to be spoken.
  EXPECT_EQ(kind(R"({"kind":"answer","answer":"[ZEDEDA]"})"), "cannot");
  // A kind outside the schema, as a model might say that is not bound by it.
  EXPECT_EQ(kind(R"({"kind":"maybe"})"), "cannot");
}

TEST_F(PlanTest, MakesOneAnswerOfResults) {
  const std::vector<std::string> results = {"Morgen um 9 Zahnarzt.", "Der Timer läuft noch 5 Minuten."};
  const core::Answer answer = Plan("Schaffe ich das?", R"({"kind":"answer","answer":"Ja, bis 9 Uhr."})", results);
  EXPECT_EQ(answer.text, "Ja, bis 9 Uhr.");
  // More than 50 tokens means at least 204 bytes of messages. The bound is loose so that the
  // prompts can be reworded.
  EXPECT_GT(answer.tokens, 50);
  // The kind says "answer", but the text asks for a search. With results at hand that must not
  // start one.
  EXPECT_EQ(Plan("Schaffe ich das?", R"({"kind":"answer","answer":"[LIVE]"})", results).kind, "cannot");
  // Taken after the last call, since a further one could move the recorded prompts. It belongs to
  // the first of the two calls.
  const std::vector<Message>& messages = model->asked.front().messages;
  // Nothing follows the composer's text: the routes that the fixture passes are not listed in this
  // round.
  EXPECT_THAT(messages[0].text, testing::EndsWith("\nkind = \"answer\"."));
  EXPECT_THAT(messages[1].text, testing::StartsWith("Ergebnisse:\n1. Morgen um 9 Zahnarzt.\n2. Der Timer"));
}

}  // namespace
}  // namespace kesp::models
