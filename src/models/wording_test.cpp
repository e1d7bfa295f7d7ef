/*
 * Runs both functions against a scripted model: a test sets what the model says, makes the call,
 * then checks the parsed result or the question that was asked.
 */
#include "models/wording.h"

#include <gtest/gtest.h>

#include "models/model_for_tests.h"

namespace kesp::models {
namespace {

class WordingTest : public testing::Test, protected HouseForTests {};

TEST_F(WordingTest, MakesTickets) {
  // The reply sits in a Markdown code fence, which must not keep the JSON from being read.
  model->said.text = "```json\n{\"title\":\"Fix the login\",\"description\":\"- fails on phones\"}\n```";
  const Result<Ticket> ticket = WordTicket({}, role, "en-US", "so um fix the \"login\"", "Fix");
  ASSERT_TRUE(ticket) << ticket.error().text();
  EXPECT_EQ(ticket->title, "Fix the login");
  EXPECT_EQ(ticket->description, "- fails on phones");
  EXPECT_EQ(model->asked.front().messages[1].text,
            "Diktat: \"\"\"so um fix the \"login\"\"\"\"\nBisheriger Titel: Fix");
}

TEST_F(WordingTest, PolishesMessages) {
  model->said.text = R"({"text":"Bin gleich da!"})";
  EXPECT_EQ(Polish({}, role, "de", "bin gleich da").value(), "Bin gleich da!");
  // Bare text, an array, and a number in place of the string are errors, even where the wording
  // itself could be picked out.
  for (const char* const unreadable : {"Bin gleich da!", R"(["Bin gleich da!"])", R"({"text":7})"}) {
    model->said.text = unreadable;
    EXPECT_FALSE(Polish({}, role, "de", "bin gleich da")) << unreadable;
  }
}

}  // namespace
}  // namespace kesp::models
