/*
 * Checks that the German word lists pass the shared usability test and that SaysSomething tells
 * real titles from bare commands.
 */
#include "lang/de/speech.h"
#include "lang/speech/word_lists_for_tests.h"

namespace kesp::lang::de {
namespace {

TEST(GermanWordLists, AreUsable) { speech::ExpectUsable(WordLists()); }

// A title of command words alone is thrown away.
TEST(GermanWordLists, CommandWordsAreNoTitles) {
  const speech::WordMap& lists = WordLists();
  // Words that also occur in commands must not spoil a title: "Termin machen" and "Liste
  // schreiben" still say something.
  for (const std::string_view title :
       {"Milch", "Wecker", "Anna anrufen", "Müll raus", "Termin machen", "Licht an", "Notizbuch", "Liste schreiben",
        "Speicher aufräumen", "Oma schreiben", "Ideen sammeln", "Steuer", "Buch für Mama"}) {
    EXPECT_TRUE(speech::SaysSomething(lists, title)) << title;
  }
  // Days and polite words add no content, so "Aufgaben für heute" leaves nothing to use as a
  // title.
  for (const std::string_view command :
       {"Aufgaben für heute", "To-dos für morgen", "Bitte leg folgende Aufgaben an", "Notiz an mich selbst",
        "Kurze Notiz", "Als Notiz speichern", "Ich hab da eine neue Idee", "Merk dir bitte mal", "Heute noch"}) {
    EXPECT_FALSE(speech::SaysSomething(lists, command)) << command;
  }
}

}  // namespace
}  // namespace kesp::lang::de
