/*
 * Tries the judgement from both sides: transcripts that must be recognised as invented, and near
 * misses that must pass.
 */
#include "voice/invented.h"

#include <gtest/gtest.h>

namespace kesp::voice {
namespace {

// The long line has 17 words, too many for a credit at the beginning, and is caught by "amara org"
// within it. The years vanish before the comparison with whole phrases.
TEST(Invented, IsWhatNobodySaid) {
  for (const std::string_view text : {
           "",
           "42",
           "a.",
           " … ",
           "Vielen Dank.",
           "VIELEN DANK FÜRS ZUSCHAUEN!",
           "Untertitelung des ZDF, 2020",
           "Untertitelung des ZDF für funk, 2017",
           "Untertitel im Auftrag des ZDF für funk",
           "Untertitel von Stephanie Geiges",
           "Untertitel der Amara.org-Community",
           "So, das war es. Untertitel der Amara.org-Community und noch viele Worte mehr als sonst hier",
           "Thank you... for watching!",
           "Subtitles by the community",
           "Copyright WDR 2021",
           "you",
           "ja ja ja",
           "Ja. Ja, ja, nein",
       }) {
    EXPECT_TRUE(IsInvented(text)) << text;
  }
}

// "ja ja" stays below three repetitions, and three of six words are not more than half. The long
// sentence begins like a credit but has 16 words, above the 12 allowed.
TEST(Invented, IsNothingThatPeopleSay) {
  for (const std::string_view text : {
           "Danke.",
           "ja",
           "ja ja",
           "ja ja nein nein nein ja",
           "vielen Dank für die Blumen",
           "Thank you, Anna",
           "Copyrightfrage klären",
           "Untertitel einschalten",
           "Schreib auf: Untertitel von Anna",
           "Subtitles by the community are what I need to look up for the film tonight please",
           "Termin 2020",
       }) {
    EXPECT_FALSE(IsInvented(text)) << text;
  }
}

}  // namespace
}  // namespace kesp::voice
