/*
 * Checks that what is said behind a "nein" replaces the person, time or title said before it, and
 * that an intent is doubted when the right side names something it could not take over. Each row
 * gives an utterance, the intents as understood and the intents expected after the checks.
 */
#include "pipeline/verify/corrections.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Corrections, OfPeople) {
  ExpectVerified(true,
                 {{"Ruf Anna an, nein, Peter", {"call.start | person Anna"}, {"call.start | person Peter"}},
                  {"Ruf Anna an, nein, ruf lieber Peter Vogel an, und mach das Licht aus",
                   {"call.start | person Anna", "device.off | target das Licht"},
                   {"call.start | person Peter Vogel", "device.off | target das Licht"}},
                  {"Ruf Anna an, nein, den Klempner",
                   {"call.start | person Anna"},
                   {"inbox inbox: V05: person before a self-correction"}},
                  {"Erinnere Max um 8, nein, um 9 an den Müll",
                   {"reminder.create | person Max | time um 8 | title den Müll"},
                   {"reminder.create | person Max | time um 9 | title den Müll"}},
                  {"Aufgabe für Anna und Max, nein, Lena: aufräumen",
                   {"todo.create | person Anna | title aufräumen", "todo.create | person Max | title aufräumen"},
                   {"todo.create | person Anna | title aufräumen", "todo.create | person Lena | title aufräumen"}}});
}

TEST(Corrections, ThatWereMissedAreAskedAbout) {
  // Butter is new and in no intent, so the entry is kept but marked unsure.
  ExpectVerified(true, {{"Setz Milch auf die Einkaufsliste, nein, Butter",
                         {"list.add | list Einkaufsliste | title Milch"},
                         {"list.add | list Einkaufsliste | title Milch | +unsure:V05"}}});
}

TEST(Corrections, OfTitles) {
  // "bei" occurs on both sides, so the title is replaced from there on: "Milch " and "bei Edeka
  // holen". "Peter" is one word against the two of "Anna anrufen", so that title stays.
  const struct {
    std::string_view utterance, title, right;
  } cases[] = {
      {"Milch kaufen, nein, doch lieber Butter kaufen", "Milch kaufen, nein, doch lieber Butter kaufen",
       "Butter kaufen"},
      {"Milch bei Rewe, nein, bei Edeka holen", "Milch bei Rewe, nein, bei Edeka holen", "Milch bei Edeka holen"},
      {"Anna anrufen, nein, Peter", "Anna anrufen, nein, Peter", "Anna anrufen, nein, Peter"},
  };
  for (const auto& [utterance, title, right] : cases) {
    ExpectVerified(true,
                   {{utterance, {Format("todo.create | title {}", title)}, {Format("todo.create | title {}", right)}}});
  }
}

TEST(Corrections, OfTimes) {
  // The part not said again is kept: "um 10" takes over "am Montag", and "übermorgen" takes over
  // "um halb 9". The day is put first even when the clock was said first. With two corrections,
  // "um 9" becomes "um 10" and then "um 11".
  const struct {
    std::string_view utterance, time, right;
  } cases[] = {
      {"Zahnarzt am Montag um 9, nein, um 10", "am Montag um 9", "am Montag um 10"},
      {"Zahnarzt am Montag um 9, nein, um 10", "um 10", "am Montag um 10"},
      {"Zahnarzt am Montag um 9, nein, um 10", "am Montag um 9, nein, um 10", "am Montag um 10"},
      {"Zahnarzt um 9 am Montag, nein, um 10", "um 9 am Montag", "am Montag um 10"},
      {"Zahnarzt morgen um halb 9, nein, übermorgen", "morgen um halb 9", "übermorgen um halb 9"},
      {"Zahnarzt morgen um 9. Nein, warte mal, 10 Uhr.", "morgen um 9", "morgen 10 Uhr"},
      {"Zahnarzt um 9, nein, 10", "um 9", "10"},
      {"Zahnarzt um 9, nein, um 10, nein, um 11", "um 9", "um 11"},
  };
  for (const auto& [utterance, time, right] : cases) {
    ExpectVerified(true, {{utterance,
                           {Format("event.create | time {} | title Zahnarzt", time)},
                           {Format("event.create | time {} | title Zahnarzt", right)}}});
  }
}

}  // namespace
}  // namespace kesp::pipeline::verify
