/*
 * Checks the matcher from outside: whole words, stars, numbers, the choice among several entries,
 * and the time that odd input takes. Most tests build a matcher with Finding, run it on a text and
 * compare the string that Told makes of the spans. As Told cuts the spans from the original text,
 * a wrong byte offset shows up as a wrong string, even where folding changes characters.
 */
#include "pipeline/words/phrases.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

std::string Told(std::string_view text, const std::vector<Span>& places) {
  std::string told;
  for (const Span& place : places) told.append("[").append(place.In(text)).append("]");
  return told;
}

// What of these entries stands in the text.
std::function<std::string(std::string_view)> Finding(const std::vector<std::string>& entries) {
  // The entries are copied, since the function is called after the list in the test is gone.
  return [entries](std::string_view text) {
    // Static, because Phrases keeps only a pointer to its number words. "*undzwanzig" shows that
    // these may have stars themselves: it makes "fünfundzwanzig" a number.
    static const std::vector<std::string> numbers = {"acht", "zwanzig", "*undzwanzig", "hundred", "five"};
    static const Phrases number_words(numbers);
    return Told(text, Phrases(entries, &number_words).Find(text));
  };
}

TEST(Phrases, AreFoundAsWholeWords) {
  // Blanks and commas may stand between the words of an entry, but a full stop may not: "erinner
  // mich. nicht" gives nothing.
  core::Expect(Finding({"erinner mich nicht", "liste", "to-do", "geht's", "ß"}),
               {{"[Erinner mich,  NICHT]", {"Bitte Erinner mich,  NICHT!", "Bitte Erinner mich,  NICHT"}},
                {"[erinner\u00a0mich\nnicht]", {"erinner\u00a0mich\nnicht daran"}},
                {"[to-do][Liste]", {"Die to-do-Liste"}},
                {"[liste][liste]", {"liste liste"}},
                {"[Geht’s]", {"Geht’s noch"}},
                {"[ẞ]", {"Ein ẞ", "İ ẞ, bitte"}},
                {"", {"", "listen", "Checkliste", "erinner mich. nicht", "\xff"}}});
}

TEST(Phrases, WithStars) {
  // A lone star is exactly one word, so "steht * an" fits neither "steht an" nor "steht heute was
  // an".
  core::Expect(Finding({"*termin", "sag* ab", "steht * an", "untertitel …"}),
               {{"[Termin]", {"Der Termin.", "Termin-Erinnerung"}},
                {"[Arzttermin]", {"Arzttermin"}},
                {"[Zahnarzt-Termin]", {"Zahnarzt-Termin"}},
                {"[sagt, ab]", {"Sie sagt, ab"}},
                {"[Steht morgen an]", {"Steht morgen an"}},
                {"[Untertitel von irgendwem, 2020]", {"Untertitel von irgendwem, 2020"}},
                {"", {"Termine", "Terminal", "sag Anna ab", "steht an", "steht heute was an", "Untertitel"}}});
}

TEST(Phrases, WithNumbers) {
  // Digits inside an entry need no word border before them: "$#" finds "$5" in "US$5". In "um
  // hundred five cents" the number stops before the word that is not in the list.
  core::Expect(Finding({"um #", "#:#", "# uhr", "#%", "$#", "bis #*"}),
               {{"[um 8]", {"um 8, dann", "um 8"}},
                {"[um 12.30]", {"um 12.30."}},
                {"[um acht]", {"um acht"}},
                {"[um fünfundzwanzig]", {"um fünfundzwanzig"}},
                {"[um hundred five]", {"um hundred five cents"}},
                {"[10:30]", {"Also 10:30"}},
                {"[20%]", {"20%", "5-20% mehr"}},
                {"[$5]", {"US$5"}},
                {"[bis 10ten]", {"bis 10ten"}},
                {"", {"um achtzig", "um eine Antwort", "8", "um #"}}});
}

TEST(Phrases, TheLongestCounts) {
  // "das ganze haus" would fit too, but begins inside the match already made, and the search goes
  // on only behind that.
  core::Expect(Finding({"vergiss das", "vergiss das ganze", "das ganze haus"}),
               {{"[Vergiss das ganze]", {"Vergiss das ganze Haus", "Vergiss das ganze"}}});
}

TEST(Phrases, AsAWholeTextAndAmongTokens) {
  const Phrases phrases(std::vector<std::string_view>{"lösche", "das", "das hier", "to-do", "such*"});
  for (const std::string_view text : {"Lösche", "das hier", "To-do", "suchen"}) EXPECT_TRUE(phrases.Is(text)) << text;
  // The blank in " das" counts: Is begins at the first character and skips nothing.
  for (const std::string_view text : {"", "lösche alles", " das", "To-do-Liste"})
    EXPECT_FALSE(phrases.Is(text)) << text;

  const auto count = [&](std::string_view text) { return phrases.At(Tokens(text)); };
  EXPECT_EQ(count("Das hier. Und mehr"), 2);
  // Tokens are compared without the marks between them, so neither a comma nor a full stop matters
  // here, unlike in Find.
  EXPECT_EQ(count("Das, hier"), 2);
  EXPECT_EQ(count("das Haus"), 1);
  EXPECT_EQ(count("To-do-Liste"), 0) << "tokens are never cut";
  EXPECT_EQ(count(""), 0);
}

TEST(Phrases, VeryWordsOfAText) {
  const auto places = [](std::string_view text, std::string_view phrase) { return Told(text, Places(text, phrase)); };
  // The blank before "morgen" in the phrase is dropped, and "Morgenmantel" is passed over as a
  // longer word.
  EXPECT_EQ(places("Den Morgenmantel morgen waschen, ja, Morgen!", " morgen"), "[morgen][Morgen]");
  EXPECT_EQ(places("Ruf Anna’s Mutter an", "Anna"), "[Anna]");
  EXPECT_EQ(places("C# und C++ lernen", "C#"), "[C#]");
  EXPECT_EQ(places("Ein * und #", "*"), "[*]");
  EXPECT_EQ(places("Milch", "  "), "");
}

// Entries come from the user's settings too, and texts from anywhere.
TEST(Phrases, NothingTakesLong) {
  // These entries have empty patterns, stars next to stars and chains of numbers, each of which
  // could make matching try many ends at many places. Nothing is compared; the calls only have to
  // return soon on 16,000 bytes.
  const Phrases odd(std::vector<std::string_view>{"", "*", "**", "* *", "#", "…", "*a*", "# # #"});
  for (const std::string_view piece : {"a-", "1.", "eins ", "bis ", ",", "ä’"}) {
    std::string text;
    while (text.size() < 16'000) text += piece;
    odd.Find(text);
    German()["verify:device_word"].Find(text);
    German()["verify:clock"].Find(text);
    Split(text);
  }
}

}  // namespace
}  // namespace kesp::pipeline::words
