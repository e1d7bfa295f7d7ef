/*
 * Runs sentences through Eval and IsSum and compares what is read and told. Expect joins
 * expression and result into one string, so a case fails when either the wrong part of the
 * sentence was taken or the value is wrong. The cases cover the choice of the operation, the
 * separators of both languages, and texts that must get no answer because part of them would be
 * ignored.
 */
#include "facts/calculator.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

namespace kesp::facts {
namespace {

// "2 plus 3 = 5", and "-" for nothing.
void Expect(std::string_view language, const std::vector<std::pair<std::string_view, std::string_view>>& cases) {
  for (const auto& [text, expected] : cases) {
    // Nothing turns into "-", so refusals can stand in the same table as results.
    const auto found = Eval(text, language);
    EXPECT_EQ(found ? found->expression + " = " + found->result : "-", expected) << text;
  }
}

TEST(Calculator, TakesOneOperationOnTwoNumbers) {
  // Expressions come back in lower case and with digits for words, which is why "5 X 3" is
  // expected as "5 x 3". In "einmal 3 plus 4" the "ein" is no number, and "eine Idee" is passed
  // over because no operation follows it.
  Expect("de", {
                   {"Was ist zwei plus drei?", "2 plus 3 = 5"},
                   {"Rechne mal 17 mal 23 aus.", "17 mal 23 = 391"},
                   {"hundert mal tausend", "100 mal 1000 = 100000"},
                   {"7 geteilt durch 2", "7 geteilt durch 2 = 3,5"},
                   {"5 X 3", "5 x 3 = 15"},
                   {"5x3", "5x3 = 15"},
                   {"10-5", "10-5 = 5"},
                   {"-5 minus 3", "-5 minus 3 = -8"},
                   {"Was ist minus 5 plus 3?", "minus 5 plus 3 = -2"},
                   {"Wie viel sind 19% von 200 Euro?", "19 % von 200 = 38"},
                   {"zwanzig Prozent von achtzig", "20 % von 80 = 16"},
                   {"Hast du eine Idee, was ein mal drei ist?", "ein mal 3 = 3"},
                   {"Sag mir einmal 3 plus 4", "3 plus 4 = 7"},
                   {"1 geteilt durch 1000", "1 geteilt durch 1000 = 0,001"},
               });
  // Percentages are told with "von" in English, too; other operations keep the words of the
  // speaker.
  Expect("en-US", {
                      {"What's fifteen percent of sixty?", "15 % von 60 = 9"},
                      {"a hundred times three", "100 times 3 = 300"},
                      {"negative five plus three", "negative 5 plus 3 = -2"},
                      {"What is 7 divided by 2", "7 divided by 2 = 3.5"},
                  });
}

TEST(Calculator, ReadsTheSeparatorsOfTheLanguage) {
  // A dot followed by three digits groups thousands here, but "1.5" has too few digits and "0.125"
  // begins with zero. "1.2.3" is neither grouped nor a decimal number.
  Expect("de", {
                   {"1.000 mal 3", "1.000 mal 3 = 3000"},
                   {"1,000 mal 3", "1,000 mal 3 = 3"},
                   {"1.234,5 plus 1", "1.234,5 plus 1 = 1235,5"},
                   {"1.5 plus 2", "1.5 plus 2 = 3,5"},
                   {"0.125 mal 8", "0.125 mal 8 = 1"},
                   {"1.2.3 plus 4", "-"},
               });
  // The same digits with the roles exchanged: "1.000" is now one, and "1,5" is still read as a
  // fraction.
  Expect("en", {
                   {"1,000 times 3", "1,000 times 3 = 3000"},
                   {"1.000 times 3", "1.000 times 3 = 3"},
                   {"1,234,567.5 plus 1", "1,234,567.5 plus 1 = 1234568.5"},
                   {"1,5 plus 2", "1,5 plus 2 = 3.5"},
               });
}

TEST(Calculator, KnowsWhatIsNothingElse) {
  for (const std::string_view text : {"zwei plus drei", "7 geteilt durch 2", "20% of 80", "1.000 mal 3"}) {
    EXPECT_TRUE(IsSum(text)) << text;
  }
  // Eval does answer "5 mal 3 Meter", but a word is left over.
  for (const std::string_view text : {"10 durch 0", "2 plus 3 mal 4", "5 mal 3 Meter", "drei", ""}) {
    EXPECT_FALSE(IsSum(text)) << text;
  }
}

// Half a sum would be answered with a wrong number.
TEST(Calculator, LeavesWhatIsMoreThanThat) {
  // These fail at different steps. "two hundred plus three" becomes "2 100 plus 3", where the 2 is
  // left in front of the match. "2 billion times 3" has no number right before its operation, and
  // "200 plus 19 Prozent" is followed by a word that changes its meaning. "0 durch 0" matches and
  // fails only by its value.
  for (const std::string_view text : {
           "2 plus 3 mal 4",
           "(2+3)*4",
           "two hundred plus three",
           "twenty-five plus three",
           "zweiundzwanzig plus eins",
           "5 plus 3 Millionen",
           "2 billion times 3",
           "200 plus 19 Prozent",
           "Wie viel Prozent sind 3 durch 4?",
           "x plus 3 mal 4",
           "Was ist die Wurzel aus 16 plus 9?",
           "3 plus 5 squared",
           "10 durch 0",
           "0 durch 0",
           "123456789 mal 987654321",  // has more digits than a double
           "zwanzig und drei",
           "kein mal 3",
           "Wie spät ist es?",
           "",
       }) {
    EXPECT_FALSE(Eval(text, "de")) << text;
  }
}

}  // namespace
}  // namespace kesp::facts
