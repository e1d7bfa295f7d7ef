/*
 * Checks that ModelFailed turns each kind of model failure into the right text and finality.
 */
#include "mail/provider.h"

#include <gtest/gtest.h>

#include <string>

#include "models/failure.h"

namespace kesp::mail {
namespace {

TEST(MailFailure, TellsWhyNoModelAnswered) {
  struct Case {
    Error error;
    std::string text;
    bool final;
  };
  // The HTTP status in a text is the one that ModelFailed sets: the 500 of a failed model does not
  // appear, and a timeout shows none.
  const Case cases[] = {
      {models::Refusal("json", 402, "", ""), "mail: credit (HTTP 402): the model provider's credit is exhausted", true},
      {models::Refusal("json", 429, "", ""), "mail: rate_limited (HTTP 429): the mail model is rate limited", false},
      {Error("late", DeadlinePassed()), "mail: timeout: the mail model did not answer in time", false},
      {models::AllFailed({models::Refusal("json", 500, "", ""), Error("x")}),
       "mail: unavailable: the mail model did not answer", false},
  };
  for (const auto& [error, text, final] : cases) {
    const Error told = ModelFailed(error);
    EXPECT_EQ(told.text(), text);
    EXPECT_EQ(capability::IsFinal(told), final);
  }
}

}  // namespace
}  // namespace kesp::mail
