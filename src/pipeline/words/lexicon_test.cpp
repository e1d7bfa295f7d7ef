/*
 * Runs the German and English lexicons on short utterances and compares what they find. Named
 * writes a result as capability, kind and the text left behind the name, so one string also checks
 * where the name ends.
 */
#include "pipeline/words/lexicon.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

std::string Named(std::string_view text, const Lexicon& lexicon) {
  const std::optional<CaptureName> name = lexicon.CaptureKeyword(text);
  if (!name) return "-";
  return name->capability + (name->kind.empty() ? "" : " " + name->kind) + "|" + std::string(text.substr(name->end));
}

// "Notiz Fahrt" must win over the shorter "Notiz". Four times "bitte" puts "Notiz" at index 4,
// while the search tries only 0 to 3.
TEST(Lexicon, FindsHowACaptureIsNamed) {
  core::Expect(
      [](std::string_view text) { return Named(text, German()); },
      {{"todo.create| Rasen mähen",
        {"Neue Aufgabe Rasen mähen", "Bitte neue Aufgabe Rasen mähen", "Guten Morgen, Todo Rasen mähen"}},
       {"note.create| bitte: Milch", {"Merk dir bitte: Milch", "Hey kesp, merk dir bitte: Milch"}},
       {"capture.trips trips| nach Wien", {"Fahrtenbuch nach Wien", "Notiz Fahrt nach Wien"}},
       {"-",
        {"", "Milch notiz", "Bitte bitte bitte bitte Notiz", "Notiz-App installieren", "Kannst du mir notieren"}}});
  core::Expect([](std::string_view text) { return Named(text, English()); },
               {{"note.create| buy milk", {"Note to self buy milk", "Make a note buy milk"}}});
}

TEST(Lexicon, TellsCommandsFromWhatIsDictated) {
  // An empty text passes, since all_of holds for no tokens.
  for (const std::string_view text : {"", "Merk dir bitte:", "Neue Aufgabe für morgen", "Fahrtenbuch"}) {
    EXPECT_TRUE(German().OnlyCommand(text)) << text;
  }
  EXPECT_FALSE(German().OnlyCommand("Merk dir Milch"));
}

TEST(Lexicon, AListThatIsMissingFindsNothing) {
  // A missing key gives the shared empty list, not an error.
  EXPECT_FALSE(German()["verify:nothing"].In("Milch"));
  EXPECT_TRUE(German()["verify:reference_text"].Is("das hier"));
}

}  // namespace
}  // namespace kesp::pipeline::words
