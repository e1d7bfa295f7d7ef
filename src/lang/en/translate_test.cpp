/*
 * Compares Translate's German with the exact text expected for English phrases. The first four
 * tests look at the text alone and go through days, times of day, spans and series; the last also
 * checks the rule codes, the alternative, the error and `day_first`. All phrases are translated as
 * appointments, so "10 to 11am" is a span here and the rule for what rings stays out of play.
 */
#include "lang/en/translate.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::lang::en {
namespace {

struct Case {
  std::string_view phrase;
  std::string_view german;
};

// Looks only at `text`. A phrase that should also report a rule or an error belongs in
// TellsWhatItChose.
void Expect(const std::vector<Case>& cases) {
  for (const auto& [phrase, german] : cases)
    EXPECT_EQ(Translate(phrase, core::TimeKind::kAppointment).text, german) << phrase;
}

// Empty input and marks alone give an empty text. A length counted from a day changes places with
// it: "two weeks from monday" is "montag in 2 wochen". "twenty-first" and "20 first" must both end
// as "21.".
TEST(Translate, Days) {
  Expect({
      {"", ""},
      {" ?! ", ""},
      {"Tomorrow!", "morgen"},
      {"the day after tomorrow", "übermorgen"},
      {"sat, jan. 5", "samstag , 5. januar"},
      {"March 3rd, 2027", "3. märz 2027"},
      {"the 3rd of march", "den 3. märz"},
      {"on the twenty-first", "den 21."},
      {"the 20 first", "den 21."},
      {"march 5 in the morning", "5. märz morgens"},
      {"mid-March", "mitte märz"},
      {"week 12", "kw 12"},
      {"next week nine oh five", "nächste woche um 5 nach 9"},
      {"in a week", "in 1 woche"},
      {"in two months", "in 2 monaten"},
      {"by friday at the latest", "bis freitag"},
      {"at the latest on friday", "spätestens freitag"},
      {"two weeks from monday", "montag in 2 wochen"},
      {"a week from today", "heute in 1 woche"},
      {"a week from the 20th", "am 20. in 1 woche"},
      {"two weeks after May 3rd", "am 3. mai in 2 wochen"},
      {"3 days after the 20th", "am 20. in 3 tagen"},
      {"monday after next", "übernächsten montag"},
      {"Valentine’s Day", "valentinesday"},
      {"all-day on friday", "den ganzen tag freitag"},
      {"between monday and friday", "von montag bis freitag"},
  });
}

// Times with a known half of the day come out in digits, as "5pm" does with "17:00". Without one,
// "5:20" and "5:40" become words, which leave the half open. "12 at night" on friday is 24:00, the
// end of that day, while "3 at night" is 3:00.
TEST(Translate, TimesOfDay) {
  Expect({
      {"Tomorrow at 5pm.", "morgen um 17:00"},
      {"5:30 a.m. tomorrow", "5:30 morgen"},
      {"at noon", "um 12:00"},
      {"at 12am", "mitternacht"},
      {"12:30am", "0:30"},
      {"12pm", "12:00"},
      {"friday at 12 at night", "freitag um 24:00"},
      {"5 in the evening", "17:00"},
      {"12 in the morning", "12 morgens"},
      {"at 3 at night", "um 3:00"},
      {"5:00", "um 5"},
      {"5:20", "um 20 nach 5"},
      {"5:40", "um 20 vor 6"},
      {"at 5:45", "um viertel vor 6"},
      {"12:30", "um halb 1"},
      {"17:05 0:30", "17:05 0:30"},
      {"half past 12.", "um halb 1"},
      {"quarter to 1", "um viertel vor 1"},
      {"quarter past five pm", "17:15"},
      {"five past ten", "um 5 nach 10"},
      {"20 minutes after 5pm", "17:20"},
      {"at 10 to 5", "um 10 vor 5"},
      {"by ten to 5", "bis um 10 vor 5"},
      {"nine oh five", "um 5 nach 9"},
      {"at nine thirty am", "um 9:30"},
      {"9 30", "um halb 10"},
      {"at about 5", "gegen 5"},
      {"5 o'clock", "5 uhr"},
  });
}

// "9-5" gets no "von", as its hyphen is already "bis" when the rule for "9 to" at the start looks
// for "to". In "at 10 to 11am" the "am" holds for both ends.
TEST(Translate, Spans) {
  Expect({
      {"9-5", "9 bis 5"},
      {"9 to 5", "von 9 bis 5"},
      {"9am–5pm", "9:00 bis 17:00"},
      {"at 10 to 11am", "um 10:00 bis 11:00"},
      {"between 2 and 4", "von 2 bis 4"},
      {"in twenty-five minutes", "in 25 minuten"},
      {"in an hour", "in 1 stunde"},
      {"in a couple of hours", "in 2 stunden"},
      {"in a quarter of an hour", "in 1 viertelstunde"},
      {"for an hour and a half", "für anderthalb stunden"},
      {"after the meeting with Tom", "nach dem meeting mit tom"},
  });
}

// "the 2nd and 4th tuesday of the month" depends on the order of the rules: the one for a single
// ordinal would take "4th tuesday of the month" alone and leave the 2nd behind.
TEST(Translate, Series) {
  Expect({
      {"every monday", "jeden montag"},
      {"mondays and wednesdays", "montags und mittwochs"},
      {"on weekends", "jedes wochenende"},
      {"every other monday", "alle 2 wochen am montag"},
      {"every two weeks on friday", "alle 2 wochen am freitag"},
      {"biweekly", "alle 2 wochen"},
      {"every other month", "alle 2 monate"},
      {"every 3 days", "alle 3 tage"},
      {"the last friday of the month", "jeden letzten freitag im monat"},
      {"the first monday of every month", "jeden 1. montag im monat"},
      {"the 2nd and 4th tuesday of the month at 9", "jeden 2. und 4. dienstag im monat um 9"},
      {"every month on the 15th", "jeden monat am 15."},
      {"each month on the last friday", "jeden letzten freitag im monat"},
      {"the 15th of each month", "jeden monat am 15."},
      {"monthly", "jeden monat"},
      {"every year on december 24", "jeden jahr 24. dezember"},
  });
}

// The alternative is expected only where both numbers can be the month and differ, so "3/4" has
// one and "3/14" and "5/5" have none. Phrases with an error keep their wording in the text.
TEST(Translate, TellsWhatItChose) {
  struct {
    std::string_view phrase;
    std::string_view text;
    std::string_view rules;
    // The defaults let a row end early when it expects no alternative and no error.
    std::string_view alternative = "";
    std::string_view error = "";
  } const kCases[] = {
      {"5pm or 6pm", "17:00 or 18:00", "US-C1"},
      {"12 in the morning", "12 morgens", ""},
      {"on 3/4 at 5pm", "4.3. um 17:00", "US-C1 US-D1", "3.4. um 17:00"},
      {"3/24 10am", "24.3. 10:00", "US-C1 US-D1"},
      {"3/4/26", "4.3.2026", "US-D1", "3.4.2026"},
      {"3/4-3/6", "4.3. bis 6.3.", "US-D1", "3.4. bis 3.6."},
      {"5/5", "5.5.", "US-D1"},
      {"3/14", "14.3.", "US-D1"},
      {"14/3", "14.3.", "US-D3"},
      {"14/13", "14/13", "", "", "invalid date: 14/13"},
      {"and/or", "and/or", ""},
      {"13pm", "13pm", "", "", "invalid clock time: 13pm"},
      {"25:00", "25:00", "", "", "invalid clock time: 25:00"},
  };
  for (const auto& expected : kCases) {
    const Translation translation = Translate(expected.phrase, core::TimeKind::kAppointment);
    EXPECT_EQ(translation.text, expected.text) << expected.phrase;
    // Codes are compared in the order they were added. "on 3/4 at 5pm" gives US-C1 before US-D1,
    // because the clock rules run before slash dates are read. "5pm or 6pm" uses US-C1 twice and
    // must list it once.
    EXPECT_EQ(text::Join(std::vector<std::string>(translation.rules.begin(), translation.rules.end()), " "),
              expected.rules)
        << expected.phrase;
    EXPECT_EQ(translation.alternative, expected.alternative) << expected.phrase;
    EXPECT_EQ(translation.error, expected.error) << expected.phrase;
    // "14/3" is the one phrase here whose date works only with the day first; a new row of that
    // sort needs this condition widened.
    EXPECT_EQ(translation.day_first, expected.phrase == "14/3") << expected.phrase;
  }
}

}  // namespace
}  // namespace kesp::lang::en
