/*
 * Checks NextOccurrence against a table of rules, with times written as a wall clock in Berlin
 * shows them. One loop turns the texts of a case into instants of that zone, asks for the next
 * time and compares its reading as text. NextOccurrence works through EachOccurrence, so the table
 * also covers the reading of rules, their ends and the refusal of costly ones.
 */
#include "base/recurrence.h"

#include <gtest/gtest.h>

#include <string>

namespace kesp {
namespace {

// Times are readings to the minute, such as "2026-03-02T07:30", without a zone.
struct Case {
  const char* what;
  const char* rule;
  const char* first;
  const char* after;
  const char* next;  // empty for none
};

TEST(Recurrence, FindsTheNextTime) {
  // One hour ahead of UTC in winter. On 29 March 2026 its clocks go from 02:00 to 03:00, so a
  // reading of 02:30 does not exist that day and 03:30 is expected.
  const Zone berlin = Zone::Load("Europe/Berlin").value();
  // Some numbers: UNTIL=20260304T063000Z is 07:30 in Berlin, so that day still counts, and a
  // second less shuts it out. The rule with six hours and four minutes names 24 times a day, which
  // is just allowed, and ends because no day fits. Five hours and ten minutes make 50, so that
  // rule is refused although 29 February exists. A refused rule and an ended series both give an
  // empty `next`.
  const Case cases[] = {
      {"the first one counts", "FREQ=DAILY", "2026-03-02T07:30", "2026-03-01T12:00", "2026-03-02T07:30"},
      {"strictly after", "FREQ=DAILY", "2026-03-02T07:30", "2026-03-02T07:30", "2026-03-03T07:30"},
      {"from Friday to Monday", "FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR", "2026-03-02T07:30", "2026-03-06T07:31",
       "2026-03-09T07:30"},
      {"the weekday of the first", "FREQ=WEEKLY", "2026-03-04T18:00", "2026-03-04T18:00", "2026-03-11T18:00"},
      {"the clock on the wall, not the hours", "FREQ=DAILY", "2026-03-27T07:30", "2026-03-28T08:00",
       "2026-03-29T07:30"},
      {"an hour that clocks skip", "FREQ=DAILY", "2026-03-27T02:30", "2026-03-28T02:30", "2026-03-29T03:30"},
      {"and the day after it", "FREQ=DAILY", "2026-03-27T02:30", "2026-03-29T03:30", "2026-03-30T02:30"},
      {"far on", "FREQ=DAILY", "1990-03-02T07:30", "2026-03-02T08:00", "2026-03-03T07:30"},
      {"every second week", "FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,FR", "2026-03-02T07:30", "2026-03-06T08:00",
       "2026-03-16T07:30"},
      {"its Sunday ends the week of the first", "FREQ=WEEKLY;INTERVAL=2;BYDAY=SU", "2026-03-02T07:30",
       "2026-03-02T08:00", "2026-03-08T07:30"},
      {"far on", "FREQ=WEEKLY;INTERVAL=2", "2026-03-02T07:30", "2026-12-01T08:00", "2026-12-07T07:30"},
      {"every third day", "FREQ=DAILY;INTERVAL=3", "2026-03-02T07:30", "2026-12-01T08:00", "2026-12-03T07:30"},
      {"every second month", "FREQ=MONTHLY;INTERVAL=2", "2026-03-02T07:30", "2026-12-01T08:00", "2027-01-02T07:30"},
      {"counted", "FREQ=DAILY;COUNT=3", "2026-03-02T07:30", "2026-03-03T08:00", "2026-03-04T07:30"},
      {"counted to its end", "FREQ=DAILY;COUNT=3", "2026-03-02T07:30", "2026-03-04T07:30", ""},
      {"until a day", "FREQ=DAILY;UNTIL=20260304", "2026-03-02T23:30", "2026-03-03T23:30", "2026-03-04T23:30"},
      {"ended with that day", "FREQ=DAILY;UNTIL=20260304", "2026-03-02T23:30", "2026-03-04T23:30", ""},
      {"until an instant", "FREQ=DAILY;UNTIL=20260304T063000Z", "2026-03-02T07:30", "2026-03-03T08:00",
       "2026-03-04T07:30"},
      {"ended a second before", "FREQ=DAILY;UNTIL=20260304T062959Z", "2026-03-02T07:30", "2026-03-03T08:00", ""},
      {"the 31st is rare", "FREQ=MONTHLY;BYMONTHDAY=31", "2026-01-31T09:00", "2026-01-31T09:00", "2026-03-31T09:00"},
      {"the last Friday", "FREQ=MONTHLY;BYDAY=-1FR", "2026-01-30T09:00", "2026-02-01T09:00", "2026-02-27T09:00"},
      {"never", "FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=30", "2026-01-30T09:00", "2026-02-01T09:00", ""},
      {"three times a day", "FREQ=DAILY;BYHOUR=8,12,16", "2026-03-02T08:00", "2026-03-03T12:00", "2026-03-03T16:00"},
      // Whose search would take hours.
      {"each second of never", "FREQ=SECONDLY;BYMONTH=2;BYMONTHDAY=30", "2026-01-30T09:00", "2026-02-01T09:00", ""},
      {"often on a day that never comes", "FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30;BYHOUR=1,2,3,4,5,6;BYMINUTE=0,15,30,45",
       "2026-01-30T09:00", "2026-02-01T09:00", ""},
      {"each minute of a rare day", "FREQ=DAILY;BYMONTH=2;BYMONTHDAY=29;BYHOUR=1,2,3,4,5;BYMINUTE=0,1,2,3,4,5,6,7,8,9",
       "2026-01-30T09:00", "2026-02-01T09:00", ""},
      {"members that say nothing", "RSCALE=GREGORIAN;INTERVAL=0;X-DAYS=2;FREQ=DAILY", "2026-03-02T07:30",
       "2026-03-02T07:30", "2026-03-03T07:30"},
      {"no rule", "every day", "2026-01-30T09:00", "2026-02-01T09:00", ""},
      {"nothing", "", "2026-01-30T09:00", "2026-02-01T09:00", ""},
  };
  // The Z serves only to get the text parsed; the reading is then placed anew in Berlin, so
  // "07:30" means 07:30 there and not in UTC.
  const auto time = [&berlin](const std::string& text) {
    const Time reading = ParseRfc3339(text + ":00Z").value();
    return Time::At(reading.Reading(), berlin);
  };
  for (const Case& c : cases) {
    const std::optional<Time> next = NextOccurrence(c.rule, time(c.first), time(c.after));
    // The first 16 characters reach from the year to the minute; seconds and offset are cut off,
    // which makes the result comparable with the table.
    EXPECT_EQ(next ? Rfc3339(*next).substr(0, 16) : "", c.next) << c.what;
  }
}

}  // namespace
}  // namespace kesp
