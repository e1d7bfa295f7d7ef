/*
 * Pins which time an intent ends up with, and when that time turns an event into a to-do. A row
 * holds an utterance, the intents as the model took them, and the intents expected after the
 * checks, in the same order. Where both lists agree, the row guards against a repair that goes too
 * far.
 */
#include "pipeline/verify/times.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Times, AreTakenWhole) {
  // The reminder gets "morgen um 8" only as the single intent; beside the Zahnarzt event it stays
  // without a time. Where the time grows to "Am Montag um 10 Uhr", the title loses the same words,
  // and "den ganzen Tag" moves from the duration into the time.
  ExpectVerified(
      true,
      {{"Erinnere mich morgen um 8 an den Müll",
        {"reminder.create | title den Müll"},
        {"reminder.create | time morgen um 8 | title den Müll"}},
       {"Guten Morgen, erinnere mich an den Müll",
        {"reminder.create | time Morgen | title den Müll"},
        {"reminder.create | title den Müll"}},
       {"Erinnere mich an den Müll und morgen um 8 Zahnarzt",
        {"reminder.create | title den Müll", "event.create | time morgen um 8 | title Zahnarzt"},
        {"reminder.create | title den Müll", "event.create | time morgen um 8 | title Zahnarzt"}},
       {"Am Montag um 10 Uhr Zahnarzt und kauf Zahnpasta",
        {"event.create | time um 10 Uhr | title Am Montag um 10 Uhr Zahnarzt", "todo.create | title kauf Zahnpasta"},
        {"event.create | time Am Montag um 10 Uhr | title Zahnarzt", "todo.create | title kauf Zahnpasta"}},
       {"Am Montag den ganzen Tag Messe",
        {"event.create | duration den ganzen Tag | time Am Montag | title Messe"},
        {"event.create | time Am Montag den ganzen Tag | title Messe"}},
       {"Morgen um 8 den Müll rausbringen",
        {"todo.create | time Morgen um 8 den Müll | title den Müll rausbringen"},
        {"todo.create | time Morgen um 8 | title den Müll rausbringen"}},
       {"Verschieb das Meeting um 1 Stunde",
        {"event.move | event das Meeting | time um 1 Stunde"},
        {"event.move | event das Meeting | time um 1 Stunde"}}});
}

TEST(Times, OfDeadlinesMakeTodos) {
  // "bis" alone does not decide: Oma's stay lasts until Sonntag and remains an event, while
  // "fällig" makes a deadline of "am Freitag". In the last row the deadline of the Steuer must not
  // reach Kino in the same sentence.
  ExpectVerified(
      true,
      {{"Steuer bis Freitag",
        {"event.create | time bis Freitag | title Steuer"},
        {"todo.create | time bis Freitag | title Steuer"}},
       {"Die Miete ist am Freitag fällig",
        {"event.create | time am Freitag | title Die Miete"},
        {"todo.create | time am Freitag | title Die Miete"}},
       {"Oma ist bis Sonntag bei uns",
        {"event.create | time bis Sonntag | title Oma bei uns"},
        {"event.create | time bis Sonntag | title Oma bei uns"}},
       {"Am Freitag Kino und die Steuer bis Montag abgeben",
        {"event.create | time Am Freitag | title Kino", "todo.create | time bis Montag | title die Steuer abgeben"},
        {"event.create | time Am Freitag | title Kino", "todo.create | time bis Montag | title die Steuer abgeben"}}});
  ExpectVerified(false, {{"Taxes by Friday",
                          {"event.create | time by Friday | title Taxes"},
                          {"todo.create | time by Friday | title Taxes"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
