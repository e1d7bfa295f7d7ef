/*
 * Checks which span of days MailWhen makes of a phrase, against a fixed moment so that the results
 * do not shift with the clock. Understood writes the window as "from..to", with an empty side
 * where it is open, and "-" when there is none. A second test feeds in times and counts at the
 * edge of what the calendar can hold.
 */
#include "lang/de/mail_when.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "core/corpus_for_tests.h"

namespace kesp::lang::de {
namespace {

// The first ten characters of an RFC 3339 text are the date, so the hour of a bound is not
// checked.
std::string Day(const Time& time) { return time.IsSet() ? Rfc3339(time).substr(0, 10) : ""; }

std::string Understood(std::string_view phrase) {
  // The weekday phrases depend on the day chosen: "seit Mittwoch" starts today, "letzten Mittwoch"
  // is 5 June. A date without a year depends on it as well, so "vom 20.6." falls in 2023.
  const Time now = Time::At(CivilSecond(2024, 6, 12, 15), *Zone::Load("Europe/Berlin"));  // a Wednesday
  const auto window = MailWhen(phrase, now);
  return window ? Format("{}..{}", Day(window->from), Day(window->to)) : "-";
}

TEST(GermanMailWhen, CountsByTheCalendar) {
  // The second date is the first day no longer in the window, so "heute" runs from 12 to 13 June.
  // "in den letzten 7 Tagen" counts today and starts on 6 June; "seit 3 Tagen" does not and starts
  // on the 9th.
  core::Expect(Understood,
               {
                   {"2024-06-12..2024-06-13", {"heute", " Heute "}},
                   {"2024-06-11..2024-06-12", {"gestern", "von gestern"}},
                   {"2024-06-10..2024-06-11", {"vorgestern"}},
                   {"2024-06-11..", {"seit gestern"}},
                   {"2024-06-05..2024-06-06", {"letzten Mittwoch", "vom vergangenen Mittwoch"}},
                   {"2024-06-10..", {"seit Montag", "seit vorgestern"}},
                   {"2024-06-12..", {"seit Mittwoch"}},
                   {"2024-06-03..", {"seit letzter Woche"}},
                   {"2024-05-01..", {"seit letztem Monat"}},
                   {"2024-06-09..", {"seit 3 Tagen"}},
                   {"2024-05-29..", {"seit zwei Wochen"}},
                   {"2024-06-06..",
                    {"in den letzten 7 Tagen", "aus den vergangenen sieben Tagen", "die letzten sieben Tage",
                     "während der letzten sieben Tage"}},
                   {"2024-06-10..2024-06-17", {"diese Woche", "aus dieser Woche"}},
                   {"2024-06-03..2024-06-10",
                    {"letzte Woche", "aus der letzten Woche", "von der vorigen Woche", "letztes Wochenende"}},
                   {"2024-06-01..2024-07-01", {"diesen Monat"}},
                   {"2024-05-01..2024-06-01", {"letzten Monat", "im vergangenen Monat"}},
                   {"2024-01-01..2025-01-01", {"dieses Jahr"}},
                   {"2023-01-01..2024-01-01", {"vergangenes Jahr", "aus dem letzten Jahr"}},
                   {"2024-05-03..2024-05-04", {"am 3.5.2024", "am 3.5.24", "am 3. Mai", "vom 3.5."}},
                   {"2023-06-20..2023-06-21", {"vom 20.6."}},
                   {"2024-05-01..2024-05-02", {"am 31.4."}},
                   {"..2024-03-01", {"vor dem 1.3.2024", "vor dem 1. März", "vor dem März", "vor dem März 2024"}},
                   {"2024-05-03..", {"seit dem 3.5.", "seit 3.5."}},
                   {"2024-03-01..2024-04-01", {"im März", "maerz", "Anfang März"}},
                   {"2023-12-01..2024-01-01", {"im Dezember"}},
                   {"2023-03-01..2023-04-01", {"vom März 2023"}},
                   {"-",
                    {"", "seit heute", "seit", "morgen", "nächste Woche", "am 13.13.", "in den letzten 0 Tagen",
                     "vorletzte Woche", "vor zwei Wochen", "in den letzten fünfzehn Tagen", "seit einundzwanzig Tagen",
                     "März 3", "vor dem Urlaub", "seit 99999999999999999999 Tagen", "\xFF"}},
               });
}

TEST(GermanMailWhen, SurvivesTimesBeyondTheCalendar) {
  EXPECT_TRUE(MailWhen("letztes Jahr", Time()));
  // 2147483647 weeks are 15032385529 days, more than 32 bits hold; a window must still come out,
  // whatever its dates.
  EXPECT_TRUE(MailWhen("seit 2147483647 Wochen", Time(0)));
}

}  // namespace
}  // namespace kesp::lang::de
