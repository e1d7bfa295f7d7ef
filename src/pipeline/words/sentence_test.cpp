/*
 * Checks how Classify and IsClearQuestion read German and English utterances, from sample
 * sentences listed under the answer each must give. The class samples go through one helper per
 * language, which picks the lexicon and turns the class into its trace word, so the words of
 * ToText are checked along the way. IsClearQuestion is the stricter of the two and is called
 * directly, with samples for both answers.
 */
#include "pipeline/words/sentence.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

std::string ClassInGerman(std::string_view text) { return std::string(ToText(Classify(text, German()))); }
std::string ClassInEnglish(std::string_view text) { return std::string(ToText(Classify(text, English()))); }

// Near pairs mark the borders: "Kauf Milch" has two words and is small talk, "Kauf Milch und Brot"
// has four and is a statement. Empty input counts as small talk too, and a greeting before a
// question leaves it a question.
TEST(Sentences, TheirClass) {
  core::Expect(
      ClassInGerman,
      {{"question",
        {"Wie spät ist es", "Hallo. Wie spät ist es?", "Guten Morgen, wie wird das Wetter", "Hab ich morgen was vor",
         "Ich brauche Milch. Wann schließt der Laden?", "Bitte erklär mir die Relativitätstheorie.",
         "War Anna schon da?", "Regnet es morgen", "Brauche ich morgen einen Schirm",
         "Termin bei Dr. Weber, wann war der?", "Lies mir bitte eine Geschichte vor", "Schreib mir ein Gedicht",
         "Wirf eine Münze", "Übersetz ins Englische: der Hund bellt"}},
       {"statement",
        {"Kauf Milch und Brot", "Hab gerade gedacht, wir könnten grillen", "Muss noch das Auto waschen",
         "Brauche noch Milch", "Rasen mähen bis morgen.", "Anna kommt am 3. Mai zu uns", "Milch kaufen. Danke.",
         "Was wir noch brauchen: Milch, Eier", "Schreib Anna wegen Samstag", "Bring den Müll raus"}},
       {"mixed", {"Ich hab gestern mit Anna über den Urlaub gesprochen. Wie hoch ist die Zugspitze?"}},
       {"small_talk",
        {"", "Kauf Milch", "Guten Morgen!", "Danke schön, bis morgen", "Na du", "Ich hab dich lieb", "Du bist toll"}}});
  core::Expect(
      ClassInEnglish,
      {{"question",
        {"What time is it", "Do we have milk", "I wonder how tall it is", "Good morning, is it raining",
         "Please tell me a joke", "Read me a story", "Help me with my homework", "Flip a coin"}},
       {"statement", {"Had a great idea for the garden", "Don't forget the milk tonight", "Have the car washed"}},
       {"small_talk", {"Thank you very much", "See you later", "I love you"}}});
}

TEST(Sentences, ClearQuestions) {
  for (const std::string_view text : {"Hey kesp, wie hoch ist der Everest?", "Weißt du, wann der Laden schließt",
                                      "Was ist 8:30 plus zwei Stunden?", "Sag mir, wie spät es ist"}) {
    EXPECT_TRUE(IsClearQuestion(text, German())) << text;
  }
  // "Wie hoch ist der Everest" fails here but passes above with an address and a question mark. A
  // request to switch something fails despite its question mark, as does a question inside a note.
  for (const std::string_view text : {"", "Guten Morgen!", "Wie hoch ist der Everest", "Kannst du das Licht ausmachen?",
                                      "Notiz: kommt Anna?", "Frage an Anna: kommt sie?"}) {
    EXPECT_FALSE(IsClearQuestion(text, German())) << text;
  }
  EXPECT_TRUE(IsClearQuestion("Could you tell me the time", English()));
  EXPECT_FALSE(IsClearQuestion("Could you dim the lights?", English()));
}

}  // namespace
}  // namespace kesp::pipeline::words
