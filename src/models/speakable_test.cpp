/*
 * Checks Speakable and WholeSentences on fixed German and English texts. The first table covers
 * what is taken out or rewritten, the second where a sentence ends.
 */
#include "models/speakable.h"

#include <gtest/gtest.h>

#include <string>

namespace kesp::models {
namespace {

TEST(Speakable, LeavesWhatCanBeReadAloud) {
  const struct {
    std::string_view written;
    std::string_view spoken;
  } cases[] = {
      {"Laut [Tagesschau](https://example.org/a_(b)?c=d \"Titel\") regnet es.", "Laut Tagesschau regnet es."},
      {"Es regnet ([a.org](https://a.org/x), [b.org](https://b.org)). Mehr auf www.example.org.", "Es regnet."},
      {"Es regnet, mehr dazu unter https://a.org/x. Morgen 😊 wird es schön! ☀️", "Es regnet. Morgen wird es schön!"},
      {"Es kostet 3,50 Euro laut https://a.org.", "Es kostet 3,50 Euro laut."},
      {"See https://a.org.\nIt rains. Find out more at https://b.org\nBring a coat.", "It rains. Bring a coat."},
      {"Es regnet.\n\nQuellen:\n- https://a.org\n- https://b.org", "Es regnet."},
      {"Es regnet (https://example.org). Morgen [auch]", "Es regnet. Morgen [auch]."},
      {"12 Grad[1][3], am Abend 8 [2, 4–6]. 【4†source】 Wind: 3 [[5]](https://example.org) [quelle: x]",
       "12 Grad, am Abend 8. Wind: 3."},
      {"# Heute\n\n- **Sonne** in Wien\n* Regen_in `Bonn`!\n\n---\n|:--|--|\n> Nebel in Kiel (kurz).",
       "Heute. Sonne in Wien. Regen in Bonn! Nebel in Kiel (kurz)."},
      {"1. Der Senat tagt\n2) Die Bahn streikt", "Der Senat tagt. Die Bahn streikt."},
      {"Einheit ist am\n3. Oktober.", "Einheit ist am. 3. Oktober."},
      {"3. Oktober.", "3. Oktober."},
      {"Er sagte: „Ja.“\r\nWann ?", "Er sagte: „Ja.“ Wann?"},
      {"[ZEDE[1]DA] [LIVE]", ""},
      {"<b>Regen</b> bei 3 < 5 Grad.<br/></mail>", "Regen bei 3 < 5 Grad."},
      {"---", ""},
  };
  // The default of four sentences applies, and the case that begins with "# Heute" uses all of
  // them. Where "[1]" stands inside another pair of brackets, it has to go first, since only then
  // is there a tag for the next step to remove.
  for (const auto& [written, spoken] : cases) EXPECT_EQ(Speakable(written), spoken) << written;
}

TEST(Speakable, EndsWhatNeverEnds) {
  // Nothing in this mebibyte ends a sentence; Speakable adds a full stop, and the cut to 2000
  // characters leaves " …" at the end.
  const std::string spoken = Speakable(std::string(1 << 20, 'x'));
  EXPECT_LT(spoken.size(), 3000u);
  EXPECT_TRUE(spoken.ends_with(" …"));
}

TEST(Speakable, CountsSentencesAsPeopleDo) {
  const struct {
    std::string_view text;
    std::string_view first;
  } cases[] = {
      {"The U.S. Senate voted. It passed.", "The U.S. Senate voted."},
      {"Dr. Blau kommt am 3. Oktober. Gut.", "Dr. Blau kommt am 3. Oktober."},
      {"It is on Tue, Jan. 12 at ten. Come with Jan. He waits.", "It is on Tue, Jan. 12 at ten."},
      {"Das sind z.B. Äpfel usw. Und 5 Mio. Birnen! Ja.", "Das sind z.B. Äpfel usw. Und 5 Mio. Birnen!"},
      {"Es kostet 3.50 Euro bei foo.bar. 12 Leute kamen.", "Es kostet 3.50 Euro bei foo.bar."},
      {"Sie rief: „Halt!“ Dann ging sie.", "Sie rief: „Halt!“"},
      {"Wirklich? „Ja“, sagte er.", "Wirklich?"},
  };
  // "U.S" consists of single letters and the "3" before "Oktober" is short, so their full stops
  // end nothing, while the one behind "foo.bar" does.
  for (const auto& [text, first] : cases) EXPECT_EQ(Speakable(text, 1), first) << text;

  EXPECT_EQ(WholeSentences("Er ist 8.849 Meter hoch. Bestiegen wurde er am 29. Mai. Zuerst von"),
            "Er ist 8.849 Meter hoch. Bestiegen wurde er am 29. Mai.");
  // "8" has no more than two characters, so its full stop may belong to a day and ends no
  // sentence.
  EXPECT_EQ(WholeSentences("Er ist 8."), "");
  // "Ja" is just as short, so the only end found here is the one behind "hoch".
  EXPECT_EQ(WholeSentences("Ja. Er ist hoch."), "Ja. Er ist hoch.");
}

}  // namespace
}  // namespace kesp::models
