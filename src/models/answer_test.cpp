/*
 * Asks Answer and AnswerLive through a test model whose reply is set beforehand, and compares what
 * comes back. One test runs through replies and checks the kind and text or the error, the other
 * checks the messages that reached the model.
 */
#include "models/answer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "models/model_for_tests.h"

namespace kesp::models {
namespace {

class AnswerTest : public testing::Test, protected HouseForTests {
 protected:
  // The kind and the text, or the error.
  std::string Ask(decltype(Answer)& ask, std::string said, bool cut = false) {
    model->said.text = std::move(said);
    model->said.cut = cut;
    const Result<core::Answer> answer = ask({}, role, house, {.request = Request("Wie warm ist es in Rom?")});
    // An answer gets its kind in front, while an error stands for itself, so one string can be
    // compared in both cases.
    return answer ? Format("{}: {}", answer->kind, answer->text) : answer.error().text();
  }
};

TEST_F(AnswerTest, SpeaksWhatIsWhole) {
  const struct {
    std::string said;
    std::string_view answer;
    std::string_view live;
    // Rows with three values are replies that ended by themselves. With a cut, only finished
    // sentences count: "Morgen wird es" is dropped behind "12 Grad.", and a reply without any
    // finished sentence leaves nothing.
    bool cut = false;
  } cases[] = {
      {"Es sind 12 Grad.", "answer: Es sind 12 Grad.", "answer: Es sind 12 Grad."},
      {"<think>Rom …</think>\n\n12 Grad.", "answer: 12 Grad.", "answer: 12 Grad."},
      {"[LIVE]", "live: ", "answer: no answer"},
      {"[ZEDEDA]", "agent: ", "answer: no answer"},
      {"Okay.", "agent: ", "answer: no answer"},
      {"<think>Rom liegt", "answer: empty answer", "answer: empty answer"},

      // What a limit cut off.
      {"Es sind 12 Grad. Morgen wird es", "answer: Es sind 12 Grad.", "answer: Es sind 12 Grad.", true},
      {"In Rom sind es heute etwa", "answer: empty answer", "answer: empty answer", true},
  };
  for (const auto& [said, answer, live, cut] : cases) {
    EXPECT_EQ(Ask(Answer, said, cut), answer) << said;
    EXPECT_EQ(Ask(AnswerLive, said, cut), live) << said;
  }

  // Pages have marks of their own, and none of ours.
  EXPECT_EQ(Ask(AnswerLive, "**12 Grad**[1][3]"), "answer: 12 Grad.");
  // Without the "[1]" inside, the rest closes up to "[ZEDEDA]", which must not be spoken either.
  EXPECT_EQ(Ask(AnswerLive, "Frag [ZEDE[1]DA] danach."), "answer: Frag danach.");
}

TEST_F(AnswerTest, TellsTheConversationSoFar) {
  model->said.text = "8.611 Meter.";
  const std::vector<core::Turn> history = {{.question = "Wie hoch ist der Mount Everest?", .answer = "8.849 Meter."},
                                           {.question = "Hallo?", .answer = ""}};
  const core::Request request = Request("Und der K2?");
  EXPECT_EQ(Answer({}, role, house, {.request = request, .history = history})->model, "test-model");

  const std::vector<Message>& messages = model->asked.front().messages;
  // The system text, the first question, its answer and the new question. "Hallo?" got no answer
  // and is left out altogether. The check ends the test here, as the lines below index the
  // messages.
  ASSERT_EQ(messages.size(), 4u);
  EXPECT_THAT(messages[0].text, testing::StartsWith("Du bist kesp"));
  EXPECT_THAT(messages[0].text,
              testing::HasSubstr("\nJetzt: Friday 2026-12-25 09:05\nDer Nutzer ist in Köln\nDie Frage"));
  EXPECT_EQ(messages[1].text, "Wie hoch ist der Mount Everest?");
  EXPECT_EQ(messages[2].role, "assistant");
  EXPECT_EQ(messages[3].text, "Und der K2?");
}

}  // namespace
}  // namespace kesp::models
