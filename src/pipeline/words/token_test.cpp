/*
 * Checks the words, byte places and sentence limits that Tokens and Split report. Two helpers turn
 * the results into one string per text, so a wrong place or stray white space shows up as a plain
 * difference.
 */
#include "pipeline/words/token.h"

#include "base/text.h"
#include "core/corpus_for_tests.h"

namespace kesp::pipeline::words {
namespace {

// Starts at offset 10, so every expected place is ten more than the byte in the text. In "İ
// STRAẞE" the second word runs from 13 to 21, as its "ẞ" takes three bytes.
std::string Places(std::string_view text) {
  std::string told;
  for (const Token& token : Tokens(text, 10)) {
    told += Format("{} {}-{} ", token.word, token.place.start, token.place.end);
  }
  return told;
}

TEST(Tokens, TheirWordsAndPlaces) {
  core::Expect(Places, {{"ab 10-12 cd 13-15 ", {"ab cd", "AB_cd"}},
                        {"to-do's 11-20 bitte 25-30 ", {"'To-do’s – bitte!"}},
                        {"geht's 10-16 ", {"Geht's"}},
                        {"i 10-12 straße 13-21 ", {"İ STRAẞE"}},
                        {"a 11-12 ",
                         {"\xff"
                          "a\xff"}},
                        {"", {"", " - ’ …"}}});
}

std::string Sentences(std::string_view text) {
  std::string told;
  for (const Span& sentence : Split(text)) told.append("[").append(sentence.In(text)).append("]");
  return told;
}

TEST(Sentences, EndWhereOneIsOver) {
  core::Expect(Sentences, {{"[Es sind 3.5 Grad.][Danke]", {" Es sind 3.5 Grad.  Danke "}},
                           {"[Hallo…du]", {"Hallo…du"}},
                           {"[Wie bitte?!][Milch…][Brot]", {"Wie bitte?! Milch… Brot"}},
                           {"", {"", "   "}}});
  for (const std::string_view one :
       {"Termin bei Dr. Weber", "Meet Mr. Smith", "Kauf z. B. Milch", "Am 3. Mai Anna anrufen", "Um 10. dann Anna",
        "Das Licht im 2. Stock", "Am 24.12. Geschenke kaufen", "Hauptstr. 5", "At 5 p.m. tomorrow"}) {
    EXPECT_EQ(Split(one).size(), 1) << one;
  }
  // The counterparts of the samples above: "Um 10. dann" goes on with a small letter, "Um 10.
  // Maier" does not. "Am 24.12. Geschenke" is one sentence because a date needs no small letter
  // behind it.
  for (const std::string_view two : {"Am Freitag um 10. Blumen kaufen", "Call Anna at 5 p.m. Buy milk",
                                     "Um 10. Maier anrufen", "Vitamin C. Und Brot", "Kauf Milch usw. Danke"}) {
    EXPECT_EQ(Split(two).size(), 2) << two;
  }
}

// The colon in "8:30" has a digit behind it and cuts nothing, so the three pieces come from
// "Aufgabe:" and "anrufen;".
TEST(Sentences, AlsoInPieces) {
  const std::string_view text = "Neue Aufgabe: um 8:30 Anna anrufen; Danke";
  EXPECT_EQ(Split(text).size(), 1);
  EXPECT_EQ(Split(text, kPieceEnds).size(), 3);
}

}  // namespace
}  // namespace kesp::pipeline::words
