/*
 * Checks which texts count as small talk, first with any number of other words beside it and then
 * with a limit on them.
 */
#include "models/small_talk.h"

#include <gtest/gtest.h>

namespace kesp::models {
namespace {

TEST(SmallTalk, IsFoundAsWholeWords) {
  for (const std::string_view text : {"Hi there", "Na du?", "Wie geht es dir", "Wie geht’s?", "How’s it going?",
                                      "Danke für die Info", "Schönen Abend noch!"}) {
    EXPECT_TRUE(IsSmallTalk(text)) << text;
  }
  // "This" holds "hi" and "Danken" begins with "danke", so a search for mere parts of words would
  // find both.
  for (const std::string_view text : {"", "?", "This", "Wer baute den Kölner Dom?", "Danken"}) {
    EXPECT_FALSE(IsSmallTalk(text)) << text;
  }
}

TEST(SmallTalk, WithFewOtherWords) {
  EXPECT_TRUE(IsSmallTalk("Danke schön, bis morgen", 1));
  EXPECT_TRUE(IsSmallTalk("Thank you very much!", 0));
  EXPECT_TRUE(IsSmallTalk("Danke für die Info", 1));
  EXPECT_TRUE(IsSmallTalk("Danke und tschüss!", 0));
  EXPECT_FALSE(IsSmallTalk("Danke, und Milch", 0));
  EXPECT_FALSE(IsSmallTalk("Rasen mähen bis morgen.", 1));
}

}  // namespace
}  // namespace kesp::models
