/*
 * Checks how phrases are split and rewritten into tokens, and how single words are classed. Two
 * tables compare the joined texts through Read, which shows neither class nor value; those are
 * checked word by word through Classify. The last two tests go through the tokens by place, since
 * the article flag and the source word do not appear in the joined text either. German is the
 * language wherever a case does not pass English().
 */
#include "lang/time/tokens.h"

#include <gtest/gtest.h>

#include "lang/time/phrase.h"

namespace kesp::lang::time {
namespace {

// Joined returns a string of its own, so the result outlives the temporary Tokens that owns the
// words.
std::string Read(std::string_view phrase, const Language& language = German()) {
  return Tokens(phrase, language).Joined();
}

// Near misses stand beside the forms they resemble: "17 h" turns into "17 uhr" but "17h" stays,
// and "Q3" is a quarter while "q5" is left alone.
TEST(Tokens, BringPhrasesIntoOneForm) {
  struct {
    std::string_view phrase;
    std::string_view expected;
  } const kCases[] = {
      {"", ""},
      {" \t\n„“()!?; ", ""},
      {"Übermorgen um 9 Uhr!", "übermorgen um 9 uhr"},
      {"bis spätestens Freitag, 17 h", "bis spätestens freitag , 17 uhr"},
      {"um 17h", "um 17h"},
      {"am 3. März.", "am 3. märz"},
      {"ca. 15.3. (9 – 17:00)", "ca 15.3. 9 - 17:00"},
      {"morgen .", "morgen ."},
      {"bis zum 3.", "bis zum 3."},
      {"um 9. morgen 17:00. um 17.30.", "um 9. morgen 17:00 um 17.30"},
      {"um halb 8.", "um halb 8"},
      {"1,5 Stunden", "1 , 5 stunden"},
      {"einundzwanzig neunundfünfzig sechzig", "21 59 sechzig"},
      {"ersten zweite dritter vierten siebtes achtem zwanzigsten einunddreißigste", "1. 2. 3. 4. 7. 8. 20. 31."},
      {"hundert nullte einte heute letzten", "hundert nullte einte heute letzten"},
      {"Monatsende", "ende des monats"},
      {"kw12 kw 12 kw123", "kw 12 kw 12 kw123"},
      {"Q3 q5", "3. quartal q5"},
      {"3mal einmal keinmal mal", "3 mal 1 mal keinmal mal"},
      {"anderthalb Stunden ganztägig übers Wochenende", "#1.5 stunden ganztaegig über wochenende"},
  };
  for (const auto& [phrase, expected] : kCases) EXPECT_EQ(Read(phrase), expected) << phrase;
}

TEST(Tokens, ReplaceWordsThatStandForOthers) {
  struct {
    std::string_view phrase;
    std::string_view expected;
  } const kCases[] = {
      {"tomorrow at 9", "morgen um 9"},
      {"Tomorrow, 9", "morgen , 9"},
      {"today today", "heute heute"},
      {"todays", "todays"},
      {"end of next week?", "bis ende nächster woche"},
      {"end of next year", "end of next year"},
      {"Buß- und Bettag", "bussundbettag"},
      {"am Tag der Deutschen Einheit!", "am tagdereinheit"},
      {"Tag der, Arbeit", "tag der , arbeit"},
      {"Erster Mai", "1. mai"},
  };
  for (const auto& [phrase, expected] : kCases) EXPECT_EQ(Read(phrase), expected) << phrase;
  // With English the word "tomorrow" stays as it is, where the German cases above turn it into
  // "morgen".
  EXPECT_EQ(Read("tomorrow, am monats letzten", English()), "tomorrow , am monatsletzten");
}

// Cases without a value expect 0, so a word that is refused must not leave a half-read number
// behind: 999999999 has nine digits and passes, 1000000000 has ten and is kOther with 0.
TEST(Tokens, KnowWhatAWordIs) {
  struct {
    std::string_view word;
    Word kind;
    int value = 0;
  } const kCases[] = {
      {"vierzehn", Word::kNumber, 14},
      {"999999999", Word::kNumber, 999'999'999},
      {"1000000000", Word::kOther},
      {"-1", Word::kOther},
      {"3.", Word::kOrdinal, 3},
      {"3..", Word::kOther},
      {"sonnabend", Word::kWeekday, static_cast<int>(Weekday::saturday)},
      {"montags", Word::kWeekdayAdverb, static_cast<int>(Weekday::monday)},
      {"jänner", Word::kMonth, 1},
      {"mittag", Word::kDaypart, static_cast<int>(Daypart::kMittag)},
      {"cob", Word::kSpecial, static_cast<int>(Special::kEod)},
      {"ostern", Word::kHoliday},
      {"thanksgiving", Word::kOther},
      {"noch", Word::kFiller},
      {",", Word::kFiller},
      {"morgen", Word::kOther},
      {"", Word::kOther},
  };
  for (const auto& [word, kind, value] : kCases) {
    const Token token = Classify(word, German());
    EXPECT_EQ(token.word, kind) << word;
    EXPECT_EQ(token.value, value) << word;
  }
  EXPECT_EQ(Classify("thanksgiving", English()).word, Word::kHoliday);
  EXPECT_EQ(Classify("noch", English()).word, Word::kOther);
}

// "einen Kuchen" is no "ein Uhr".
TEST(Tokens, TellArticlesFromNumbers) {
  const Tokens tokens("ein eine einer einem einen einmal eins 1 einundzwanzig ersten", German());
  // Place 5 is the "1" of "einmal", which splits into "1 mal" and still counts as an article;
  // "mal" at place 6 starts the rest.
  for (size_t place = 0; place < 6; ++place) EXPECT_TRUE(tokens[place].article) << tokens[place].source;
  for (size_t place = 6; place < tokens.size(); ++place) EXPECT_FALSE(tokens[place].article) << tokens[place].source;
}

TEST(Tokens, KeepTheWordTheyCameFrom) {
  const Tokens tokens("Acht, Monatsende", German());
  ASSERT_EQ(tokens.size(), 5u);
  EXPECT_EQ(tokens[0].source, "acht");
  // "Monatsende" becomes the three tokens "ende", "des" and "monats" at places 2 to 4, behind "8"
  // and the comma, and they share one source.
  for (size_t place = 2; place < 5; ++place) EXPECT_EQ(tokens[place].source, "monatsende");
  // Place 5 is one beyond the end and must give the empty token.
  EXPECT_EQ(tokens[5].text, "");
}

}  // namespace
}  // namespace kesp::lang::time
