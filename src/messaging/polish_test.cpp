/*
 * Checks the three layers of polishing one by one: Tidy, the reasons of WhyRefused, and Polisher
 * with a model and a clock that the test controls. The tables pair dictated text with the expected
 * outcome. The last tests look at which result is kept, for how long, and what remains without a
 * model.
 */
#include "messaging/polish.h"

#include <gmock/gmock.h>

#include <chrono>

namespace kesp::messaging {
namespace {

using namespace std::chrono_literals;

// In the first row the blank before the comma goes and one comes after it; five words then earn a
// full stop, while the three of the second do not. In "1,5" the comma stays inside the number, and
// ":)" keeps its blank.
TEST(Tidy, SetsCapitalsBlanksAndStops) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"ich komme ,aber  erst später", "Ich komme, aber erst später."},
      {"komme gleich heim", "Komme gleich heim"},
      {"äpfel sind aus , 1,5 Kilo fehlen !", "Äpfel sind aus, 1,5 Kilo fehlen!"},
      {"bin gleich da :) bis dann", "Bin gleich da :) bis dann."},
      {" \n ", ""},
      {",", ","},
  };
  for (const auto& [dictated, tidy] : cases) EXPECT_EQ(Tidy(dictated), tidy);
}

// The first block holds what may change: spelling, marks, words joined or split, a hesitation, a
// repeated word and one short new word. The second follows the order of the checks, and each row
// must pass those before its own: "Ich komme heute" is long enough to fail for its missing "nicht"
// and not for its length.
TEST(Polish, AcceptsCorrectionsAlone) {
  const struct {
    std::string_view dictated, answer, reason;
  } cases[] = {
      {"wie gehts dir", "Wie geht's dir?", ""},
      {"ich weis das du kommst", "Ich weiß, dass du kommst.", ""},
      {"wir sind jetzt zu hause", "Wir sind jetzt zuhause.", ""},
      {"das sommerfest fällt aus", "Das Sommer-Fest fällt aus.", ""},
      {"ich ich komme äh um 5", "Ich komme um 5.", ""},
      {"bring brot milch mit", "Bring Brot und Milch mit.", ""},
      {"i dont know if shes there", "I don't know if she's there.", ""},

      {"komm heim", "", "empty"},
      {"komm heim", "Komm heim, das Essen steht schon auf dem Tisch", "length"},
      {"wir treffen uns heute abend um acht", "Wir treffen uns", "length"},
      {"ich schulde dir 1500 Euro", "Ich schulde dir 150 Euro.", "number"},
      {"die nummer ist 0 1 1 7", "Die Nummer ist 0 1 7.", "number"},
      {"schau auf die seite", "Schau auf www.x.de", "link"},
      {"das ist wichtig", "Das ist *wichtig*", "markup"},
      {"ich freu mich", "Ich freu mich 😀", "emoji"},
      {"ich komme heute nicht", "Ich komme heute", "negation"},
      {"ich habe ein auto", "Ich habe kein Auto.", "negation"},
      {"ich bin gleich da", "Hallo, ich bin gleich da.", "new word"},
      {"ich bin da", "Oh wow, ich bin da.", "new words"},
      {"Anna holt Ben ab", "Ben holt Anna ab.", "order"},
      {"wir kommen morgen vielleicht", "Wir kommen morgen.", "order"},
      {"bis sonntag dann", "Bis Montag dann.", "new word"},
      {"see you on tuesday", "See you on Thursday.", "new word"},
      {"there are eleven of us", "There are seven of us.", "new word"},
  };
  for (const auto& [dictated, answer, reason] : cases) EXPECT_EQ(WhyRefused(dictated, answer), reason) << answer;
}

TEST(Polisher, KeepsAnswersForHalfAnHour) {
  Time now(1'000'000);
  int calls = 0;
  Result<std::string> answer = std::string(" Bin gleich da! ");
  Polisher polisher(
      [&](const Context&, const std::string&, const std::string&) {
        // Tells a kept result from a new one. The answer is captured by reference, so assigning to
        // it changes what the model says next.
        ++calls;
        return answer;
      },
      [&] { return now; });
  const auto polish = [&](const std::string& language = "de") {
    const Polisher::Polished polished = polisher.Polish({}, language, "bin gleich da");
    return polished.rule + " " + polished.text;
  };

  EXPECT_EQ(polish(), "polish:model Bin gleich da!");
  answer = Error("down");
  EXPECT_EQ(polish(), "polish:model Bin gleich da!");
  // The language is part of the key, so the model is asked again and its failure shows, although
  // the German result is still kept.
  EXPECT_EQ(polish("en"), "polish:rejected:unavailable Bin gleich da");
  EXPECT_EQ(calls, 2);
  // Exactly the limit, at which an entry already counts as old. The third call brings "zurück", a
  // long word that was not dictated, so the tidied text is returned.
  now = now + 30min;
  answer = std::string("Bin gleich zurück");
  EXPECT_EQ(polish(), "polish:rejected:new word Bin gleich da");
  EXPECT_EQ(calls, 3);
}

TEST(Polisher, TidiesWithoutAModel) {
  EXPECT_EQ(Polisher().Polish({}, "de", "bin da").rule, "polish:tidy");
  // A text of blanks is empty once tidied and is returned as such.
  EXPECT_EQ(Polisher().Polish({}, "de", " ").text, "");
}

}  // namespace
}  // namespace kesp::messaging
