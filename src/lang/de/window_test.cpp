/*
 * Pins the window that WindowOf gives for German phrases. Each table row puts one expected window
 * before the phrases that must yield it, and each table is read against one fixed moment, so the
 * day of the run doesn't matter. The end of a window is the first moment outside it: a whole day
 * runs to the next date.
 */
#include <gtest/gtest.h>

#include "lang/de/time.h"
#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::de {
namespace {

constexpr std::string_view kWednesday = "2026-03-11T10:00:00+01:00";

// A date without a clock time means midnight. Whole days start there even when part of the day is
// gone: at 10:00 "heute" still starts at 00:00, while "später" starts at 10:00. The night crosses
// midnight, from 20:00 to 05:00. A date just past stays in this year, so "am 3. März" is eight
// days ago and not next March.
TEST(GermanWindows, CoverDaysAndTheirParts) {
  time::ExpectWindows(
      WindowOf, kWednesday,
      {
          {"2026-03-11..2026-03-12", {"heute", "noch heute", "heute den ganzen Tag"}},
          {"2026-03-12..2026-03-13", {"morgen", "für morgen"}},
          {"2026-03-16..2026-03-17", {"am Montag", "diesen Montag", "montags"}},
          {"2026-03-03..2026-03-04", {"am 3. März"}},  // just past
          {"2026-03-10..2026-03-11", {"gestern", "letzten Dienstag"}},
          {"2026-03-11T18:00..2026-03-12", {"heute Abend", "am Abend", "nach der Arbeit"}},
          {"2026-03-12T05:00..2026-03-12T12:00", {"morgen früh"}},
          {"2026-03-13T12:00..2026-03-13T18:00", {"am Freitag Nachmittag", "am späten Freitag Nachmittag"}},
          {"2026-03-11T20:00..2026-03-12T05:00", {"heute Nacht"}},
          {"2026-03-11T10:00..2026-03-12", {"später", "nachher", "den Rest des Tages"}},
          {"2026-03-11..2026-03-13", {"heute und morgen", "heute oder morgen"}},
      });
}

// Weeks end at midnight before Monday. "in zwei Wochen" gives the whole week from 23 March, but
// "in 14 Tagen" gives one day, 11 + 14 = 25 March. "die nächsten drei Tage" means the rest of
// today and three full days, so it ends on the 15th. Open phrases get an end as well: "ab Montag"
// covers two weeks. Easter Sunday is 5 April in 2026, and its window runs from Good Friday through
// Easter Monday.
TEST(GermanWindows, CoverPeriods) {
  time::ExpectWindows(WindowOf, kWednesday,
                      {
                          {"2026-03-11..2026-03-16", {"diese Woche"}},
                          {"2026-03-11T10:00..2026-03-16", {"später diese Woche", "den Rest der Woche", "bis Sonntag"}},
                          {"2026-03-16..2026-03-23", {"nächste Woche", "in einer Woche", "irgendwann nächste Woche"}},
                          {"2026-03-17..2026-03-18", {"nächste Woche Dienstag", "Dienstag nächster Woche"}},
                          {"2026-03-23..2026-03-30", {"in zwei Wochen", "übernächste Woche"}},
                          {"2026-03-25..2026-03-26", {"in 14 Tagen", "heute in zwei Wochen"}},
                          {"2026-03-02..2026-03-09", {"letzte Woche"}},
                          {"2026-03-14..2026-03-16", {"am Wochenende", "an diesem Wochenende"}},
                          {"2026-03-11..2026-04-01", {"diesen Monat", "im März"}},
                          {"2026-04-01..2026-05-01", {"im April", "nächsten Monat", "in einem Monat"}},
                          {"2026-04-21..2026-05-01", {"Ende April"}},
                          {"2026-09-01..2027-01-01", {"Ende des Jahres"}},
                          {"2026-03-11T10:00..2027-01-01", {"dieses Jahr"}},
                          {"2026-03-16..2026-03-19", {"von Montag bis Mittwoch"}},
                          {"2026-04-03..2026-04-07", {"über Ostern"}},
                          {"2026-03-16..2026-03-30", {"ab Montag", "ab nächster Woche"}},
                          {"2026-03-11T10:00..2026-03-25", {"demnächst"}},
                          {"2026-03-11T10:00..2026-03-15", {"die nächsten drei Tage", "in den nächsten drei Tagen"}},
                          {"2026-03-11T10:00..2026-03-26", {"in den nächsten zwei Wochen"}},
                      });
}

// A single clock time opens a window of one hour. An hour that may mean morning or evening takes
// the next one to come: at 10:00 "um 8" is 20:00, but "morgen um 8" is 08:00. "ab" and "nach" run
// to midnight, and "vor" starts now or, for another day, at its midnight.
TEST(GermanWindows, CoverClockTimes) {
  time::ExpectWindows(WindowOf, kWednesday,
                      {
                          {"2026-03-11T15:00..2026-03-11T16:00", {"um 15 Uhr", "um 3", "heute um 15 Uhr"}},
                          {"2026-03-11T20:00..2026-03-11T21:00", {"um 8", "heute Abend um 8"}},
                          {"2026-03-12T08:00..2026-03-12T09:00", {"morgen um 8"}},
                          {"2026-03-13T14:00..2026-03-13T16:00", {"am Freitag zwischen 14 und 16 Uhr"}},
                          {"2026-03-11T15:00..2026-03-12", {"ab 15 Uhr", "nach 15 Uhr"}},
                          {"2026-03-13T15:00..2026-03-14", {"nächsten Freitag nach 15 Uhr"}},
                          {"2026-03-11T13:00..2026-03-12", {"nach dem Mittagessen"}},
                          {"2026-03-11T10:00..2026-03-11T12:00", {"vor 12 Uhr", "in den nächsten zwei Stunden"}},
                          {"2026-03-12..2026-03-12T09:00", {"morgen vor 9 Uhr"}},
                          {"2026-03-11T10:00..2026-03-11T11:00", {"jetzt", "im Moment"}},
                          {"2026-03-11T10:20..2026-03-11T11:20", {"in 20 Minuten"}},
                      });
  // At 22:00 a bare "um 15 Uhr" moves to tomorrow, while "heute" holds it on today although the
  // hour is over. "nach 8" keeps this evening, which is still running.
  time::ExpectWindows(WindowOf, "2026-03-11T22:00:00+01:00",
                      {
                          {"2026-03-11T15:00..2026-03-11T16:00", {"heute um 15 Uhr"}},
                          {"2026-03-12T15:00..2026-03-12T16:00", {"um 15 Uhr"}},
                          {"2026-03-11T20:00..2026-03-12", {"nach 8"}},
                          {"2026-03-12T12:00..2026-03-12T18:00", {"am Nachmittag"}},
                      });
}

// A weekend that has begun is still the current one, so "nächstes Wochenende" is a week later.
TEST(GermanWindows, KnowWhatRuns) {
  time::ExpectWindows(WindowOf, "2026-03-14T10:00:00+01:00",  // a Saturday
                      {
                          {"2026-03-14..2026-03-16", {"am Wochenende", "diese Woche"}},
                          {"2026-03-21..2026-03-23", {"nächstes Wochenende"}},
                      });
  // At 02:00 the night is still running, so "heute Nacht" ends at 05:00 the same day. "morgen"
  // gives the day that has already begun, the same as "heute".
  time::ExpectWindows(WindowOf, "2026-03-13T02:00:00+01:00",
                      {
                          {"2026-03-13..2026-03-13T05:00", {"heute Nacht", "nachts"}},
                          {"2026-03-13..2026-03-14", {"heute", "morgen"}},
                      });
}

// A dash means no window. April has 30 days, and 17 March 2026 is a Tuesday, so a date that
// contradicts itself is refused and not corrected. "seit gestern" names a start without an end.
// The huge week count and the byte that is no valid UTF-8 must give no window either.
TEST(GermanWindows, NeedATime) {
  time::ExpectWindows(WindowOf, kWednesday,
                      {{"-",
                        {"", "?", "mit Anna", "irgendwann", "wenn ich zuhause bin", "nach dem Termin mit Anna",
                         "am 31. April", "Montag, den 17. März", "seit gestern", "in 99999999 Wochen", "\xFF"}}});
}

}  // namespace
}  // namespace kesp::lang::de
