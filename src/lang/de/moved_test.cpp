/*
 * Checks how a spoken German time moves an existing event. Each table fixes the present moment and
 * the event's start and end, then lists new spans next to the phrases that must give them. What a
 * phrase leaves out, be it day, hour or length, comes from the event; "?" marks phrases that give
 * no new time.
 */
#include <gtest/gtest.h>

#include "lang/de/time.h"
#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::de {
namespace {

constexpr std::string_view kWednesday = "2026-03-11T10:00:00+01:00";

TEST(GermanMoves, KeepWhatIsNotSaid) {
  // The event is on Thursday from 9 to 11. "Freitag" changes the day alone and "um 3" the hour
  // alone, read as 15:00; both keep the two hours. "Von 18 bis 19 Uhr" names its own end. "In zwei
  // Stunden" counts from now, Wednesday 10:00, not from the event.
  time::ExpectMoves(Moved, kWednesday, "2026-03-12T09:00", "2026-03-12T11:00",
                    {
                        {"2026-03-12T15:00..T17:00", {"15 Uhr", "um 15 Uhr", "um 3", "Donnerstag 15 Uhr"}},
                        {"2026-03-12T08:00..T10:00", {"8 Uhr", "um acht"}},
                        {"2026-03-12T13:00..T15:00", {"nach dem Mittagessen"}},
                        {"2026-03-13T09:00..T11:00", {"Freitag", "übermorgen", "den 13. März", "den 13."}},
                        {"2026-03-13T14:00..T16:00", {"Freitag 14 Uhr", "Freitag um 2"}},
                        {"2026-03-12T18:00..T19:00", {"von 18 bis 19 Uhr"}},
                        {"2026-03-19T09:00..T11:00", {"nächste Woche", "nächste Woche Donnerstag", "in 8 Tagen"}},
                        {"2026-03-11T12:00..T14:00", {"in zwei Stunden"}},
                        {"?", {"morgen Nachmittag", "auf den Abend", "nächsten Monat", "jeden Freitag", "später", ""}},
                    });
}

TEST(GermanMoves, CountFromTheEvent) {
  // A bare "Donnerstag" is the one after the event, 2 April, while "morgen" and "diesen
  // Donnerstag" count from now and give 12 March.
  time::ExpectMoves(Moved, kWednesday, "2026-04-01T10:00", "2026-04-01T10:30",  // in three weeks
                    {
                        {"2026-04-02T10:00..T10:30", {"Donnerstag", "am Donnerstag", "den 2."}},
                        {"2026-03-12T10:00..T10:30", {"morgen", "diesen Donnerstag", "nächsten Donnerstag"}},
                        {"2026-04-01T07:00..T07:30", {"um 7"}},
                    });
  // At 10:00 the morning's eight o'clock is over, and "8 Uhr" has to come out as 20:00.
  time::ExpectMoves(Moved, kWednesday, "2026-03-11T19:00", "2026-03-11T22:00",  // this evening
                    {
                        {"2026-03-11T20:00..T23:00", {"8 Uhr", "um acht", "20 Uhr"}},
                        {"2026-03-13T18:30..T21:30", {"Freitag halb sieben"}},
                        {"?", {"9 Uhr morgens"}},  // has passed
                    });
}

TEST(GermanMoves, KeepWholeDaysWhole) {
  // End dates are exclusive: 17 to 19 March covers two days, and "bis 8. Mai" ends on the 9th.
  // Naming an hour turns the days into a single hour.
  time::ExpectMoves(Moved, kWednesday, "2026-03-17", "2026-03-19",
                    {
                        {"2026-03-19..2026-03-21 all day", {"Donnerstag", "den 19. März"}},
                        {"2026-05-04..2026-05-09 all day", {"vom 4. bis 8. Mai"}},
                        {"2026-03-24..2026-03-26 all day", {"übernächste Woche"}},
                        {"?", {"nächste Woche"}},  // where they are
                        {"2026-03-17T14:00..T15:00", {"14 Uhr"}},
                    });
}

}  // namespace
}  // namespace kesp::lang::de
