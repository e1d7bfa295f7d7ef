/*
 * Checks that the English table passes the checks shared by the word lists, and that its command
 * words separate a real title from an empty one. The second test guards the "command" list against
 * words that would swallow what people want to note.
 */
#include "lang/en/speech.h"
#include "lang/speech/word_lists_for_tests.h"

namespace kesp::lang::en {
namespace {

TEST(EnglishWordLists, AreUsable) { speech::ExpectUsable(WordLists()); }

// A title of command words alone is thrown away.
TEST(EnglishWordLists, CommandWordsAreNoTitles) {
  const speech::WordMap& lists = WordLists();
  // One word outside "command" is enough to save a title: in "Buy a new clock", "a" and "new" are
  // command words, but "buy" and "clock" are not. "Notebook" shows that a word counts as a whole,
  // though it begins with "note".
  for (const std::string_view title : {"Milk", "Alarm clock", "Call Anna", "Take out the trash", "Notebook", "Feed cat",
                                       "Buy a new clock", "Book for Mom", "Pills", "Plan next week"}) {
    EXPECT_TRUE(speech::SaysSomething(lists, title)) << title;
  }
  // Here each word is in "command", as "tasks", "for" and "today" are, so nothing is left to serve
  // as a title.
  for (const std::string_view command : {"Tasks for today", "Another task", "Note to self", "Quick note",
                                         "I have a new idea", "Write this down", "Remember"}) {
    // A failure here usually means that a word has been taken out of "command"; the printed phrase
    // shows which one to look for.
    EXPECT_FALSE(speech::SaysSomething(lists, command)) << command;
  }
}

}  // namespace
}  // namespace kesp::lang::en
