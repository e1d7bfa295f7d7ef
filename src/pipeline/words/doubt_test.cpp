/*
 * Checks that a doubted intent makes its action at best ambiguous and leaves one assumption, and
 * that an intent without doubts changes nothing.
 */
#include "pipeline/words/doubt.h"

#include <gtest/gtest.h>

namespace kesp::pipeline::words {
namespace {

TEST(Doubt, MakesAnActionAmbiguous) {
  // Two doubts after an unrelated feature: only V24, the first, may be recorded.
  const core::Intent doubted{.capability = "todo.create", .features = {"reply", "unsure:V24", "unsure:V05"}};
  const struct {
    core::Certainty given, verified;
  } cases[] = {{"", "ambiguous"},
               {"sure", "ambiguous"},
               {"assumption_relevant", "ambiguous"},
               {"not_understood", "not_understood"}};
  for (const auto& [given, verified] : cases) {
    // A fresh action for each case, as the call appends to its assumptions.
    core::Action action;
    EXPECT_EQ(VerifiedCertainty(doubted, action, given), verified);
    ASSERT_EQ(action.assumptions.size(), 1);
    EXPECT_EQ(action.assumptions[0].rule, "V24");
    EXPECT_EQ(action.assumptions[0].chosen, "todo.create");
  }
  core::Action action;
  EXPECT_EQ(VerifiedCertainty({.features = {"reply"}}, action, "sure"), "sure");
  EXPECT_TRUE(action.assumptions.empty());
}

}  // namespace
}  // namespace kesp::pipeline::words
