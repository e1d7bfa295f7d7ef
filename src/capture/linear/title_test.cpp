/*
 * Checks the rule for faithful titles on pairs of utterance and title, in German and English. Each
 * refused title breaks one rule, such as adding a word, changing a number or naming no matter.
 */
#include "capture/linear/title.h"

#include <gtest/gtest.h>

#include <string>

namespace kesp::capture::linear {
namespace {

TEST(IsFaithful, TakesWhatWasSaidAndNothingElse) {
  // The last two rows share an utterance of 121 letters, so only the length of the title decides:
  // 120 is the most allowed. "To-do for tomorrow" fails although its words are akin to spoken
  // ones, because none says what to do.
  const struct {
    std::string utterance;
    std::string title;
    bool faithful;
  } cases[] = {
      {"Erinnere mich, die Steuererklärung zu machen", "Steuererklärung machen", true},
      {"Erinnere mich, die Steuererklärung zu machen", "Machen der STEUERERKLÄRUNGEN", true},
      {"Erinnere mich, die Steuererklärung zu machen", "Steuererklärung bis Freitag machen", false},
      {"idea a bike rack for the garage", "Bikes: rack for garage", true},
      {"call the plumber", "Call plumbing company", false},
      {"call the plumber", "Call plumbing", true},
      {"new tyres", "Tyre", true},
      {"new tyres", "Tyred", false},  // four letters in common are not enough for two longer words
      {"todo note for tomorrow", "To-do for tomorrow", false},
      {"todo note for tomorrow", "the", false},
      {"buy a lamp", "Buy a lamp", false},  // single letters are mostly debris
      {"buy 2 lamps", "Buy 2 lamps", true},
      {"buy 2 lamps", "Buy 3 lamps", false},
      {"buy 2 lamps", " … ", false},
      {std::string(121, 'x'), std::string(120, 'x'), true},
      {std::string(121, 'x'), std::string(121, 'x'), false},
  };
  for (const auto& [utterance, title, faithful] : cases) {
    EXPECT_EQ(IsFaithful(title, utterance), faithful) << utterance << " → " << title;
  }
}

}  // namespace
}  // namespace kesp::capture::linear
