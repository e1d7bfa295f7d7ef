/*
 * Reads each text of a table with ReadEvents, over a window of May 2026 in Berlin, and compares
 * the events as short lines, in the order in which they come back. An error becomes a line too, so
 * a text that fails can stand in the same table. Each text is read twice, with plain line ends and
 * then with a byte order mark and CRLF, which must change nothing. A further test builds its texts
 * in code and checks that fruitless searches end at the deadline and that events of too many bytes
 * are refused.
 */
#include "calendar/ics/events.h"

#include <gmock/gmock.h>

#include <string>

#include "base/text.h"

namespace kesp::calendar::ics {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::ElementsAreArray;

// What stands in a calendar, and what of it takes place in May 2026, as people in Berlin see it.
struct Case {
  // Printed when a comparison fails, as the only sign of which case it was.
  const char* what;
  const char* text;
  // Entry by entry as the text has them, and by time only within a series: in the first case Wed
  // 20 comes after Tue 26. Where reading fails, the error's text is the only line.
  std::vector<std::string> events;
};

// The first case's series falls on the Tuesdays 5, 12, 19 and 26 May: EXDATE drops the 5th, one
// RECURRENCE-ID moves the 12th to Wednesday, another cancels the 19th, and the 26th stays. In
// "lengths", Berlin is two hours ahead of UTC, so 22:00Z on 30 April is midnight: an event that
// ends then is out, and one that ends a minute later is in. COUNT=5 from 28 April reaches 2 May,
// because dates that EXDATE takes away still count.
const Case kCases[] = {
    {"of Google: times in UTC, a moved and a cancelled occurrence that stand before their series, an alarm's own title",
     R"(BEGIN:VCALENDAR
PRODID:-//Google Inc//Google Calendar 70.9054//EN
VERSION:2.0
X-WR-TIMEZONE:Europe/Berlin
BEGIN:VTIMEZONE
TZID:Europe/Berlin
BEGIN:DAYLIGHT
TZOFFSETFROM:+0100
TZOFFSETTO:+0200
DTSTART:19700329T020000
RRULE:FREQ=YEARLY;BYMONTH=3;BYDAY=-1SU
END:DAYLIGHT
END:VTIMEZONE
BEGIN:VEVENT
DTSTART;TZID=Europe/Berlin:20260513T140000
DTEND;TZID=Europe/Berlin:20260513T150000
UID:jour-fixe@google.com
RECURRENCE-ID;TZID=Europe/Berlin:20260512T100000
SUMMARY:Jour fixe\, diesmal Mittwoch
END:VEVENT
BEGIN:VEVENT
DTSTART:20260519T080000Z
UID:jour-fixe@google.com
RECURRENCE-ID:20260519T080000Z
STATUS:CANCELLED
SUMMARY:Jour fixe
END:VEVENT
BEGIN:VEVENT
DTSTART;TZID=Europe/Berlin:20260303T100000
DTEND;TZID=Europe/Berlin:20260303T110000
RRULE:FREQ=WEEKLY;WKST=MO;UNTIL=20260602T215959Z;BYDAY=TU
EXDATE;TZID=Europe/Berlin:20260428T100000
EXDATE;TZID=Europe/Berlin:20260505T100000
UID:jour-fixe@google.com
SUMMARY:Jour fixe
END:VEVENT
BEGIN:VEVENT
DTSTART:20260520T160000Z
DTEND:20260520T173000Z
UID:7f3a@google.com
ATTENDEE;CUTYPE=INDIVIDUAL;ROLE=REQ-PARTICIPANT;PARTSTAT=ACCEPTED;CN=Mia Be
 rg;X-NUM-GUESTS=0:mailto:mia@example.org
ATTENDEE;CUTYPE=INDIVIDUAL;PARTSTAT=NEEDS-ACTION:MAILTO:Ben@Example.org
LOCATION:Café Süd\; hinten\nim Hof
SUMMARY:Geburtstag von Jörg mit einem ziemlich langen Titel\, der über d
 ie Zeile geht
BEGIN:VALARM
ACTION:EMAIL
SUMMARY:Alarm notification
DURATION:PT15M
ATTENDEE:mailto:me@example.org
TRIGGER:-P0DT0H30M0S
END:VALARM
END:VEVENT
END:VCALENDAR
)",
     {"Wed 13 14:00-15:00 Jour fixe, diesmal Mittwoch", "Tue 26 10:00-11:00 Jour fixe",
      "Wed 20 18:00-19:30 Geburtstag von Jörg mit einem ziemlich langen Titel, der über die Zeile geht"
      " @ Café Süd; hinten im Hof [Mia Berg ben@example.org]"}},

    {"of Outlook: zones under names of its own, with quotes around what needs them",
     R"(BEGIN:VCALENDAR
METHOD:PUBLISH
PRODID:Microsoft Exchange Server 2010
X-WR-CALNAME:Calendar
BEGIN:VTIMEZONE
TZID:Eastern Standard Time
BEGIN:STANDARD
DTSTART:16010101T020000
TZOFFSETFROM:-0400
TZOFFSETTO:-0500
RRULE:FREQ=YEARLY;INTERVAL=1;BYDAY=1SU;BYMONTH=11
END:STANDARD
BEGIN:DAYLIGHT
DTSTART:16010101T020000
TZOFFSETFROM:-0500
TZOFFSETTO:-0400
RRULE:FREQ=YEARLY;INTERVAL=1;BYDAY=2SU;BYMONTH=3
END:DAYLIGHT
END:VTIMEZONE
BEGIN:VTIMEZONE
TZID:(UTC+05:30) Chennai; Kolkata
BEGIN:STANDARD
DTSTART:16010101T000000
TZOFFSETFROM:+0530
TZOFFSETTO:+0530
END:STANDARD
END:VTIMEZONE
BEGIN:VEVENT
ATTENDEE;ROLE=REQ-PARTICIPANT;CN="Berg; Mia: Sales";RSVP=TRUE:mailto:mia@example.org
RRULE:FREQ=MONTHLY;UNTIL=20271231T140000Z;INTERVAL=1;BYDAY=2TU
UID:040000008200E00074C5B7101A82E008
SUMMARY;LANGUAGE=en-US:Review
DTSTART;TZID=Eastern Standard Time:20260113T090000
DTEND;TZID=Eastern Standard Time:20260113T093000
TRANSP:OPAQUE
STATUS:CONFIRMED
X-MICROSOFT-CDO-BUSYSTATUS:BUSY
LOCATION;LANGUAGE=en-US:
END:VEVENT
BEGIN:VEVENT
SUMMARY:Call
DTSTART;TZID="(UTC+05:30) Chennai; Kolkata":20260507T133000
DTEND;TZID="(UTC+05:30) Chennai; Kolkata":20260507T140000
END:VEVENT
BEGIN:VEVENT
SUMMARY:Unknown place
DTSTART;TZID=Customized Time Zone:20260508T133000
END:VEVENT
END:VCALENDAR
)",
     {"Tue 12 15:00-15:30 Review [Berg; Mia: Sales]", "Thu 7 10:00-10:30 Call", "Fri 8 13:30 Unknown place"}},

    {"of Apple: whole days, further dates, a span that goes on from April",
     R"(BEGIN:VCALENDAR
CALSCALE:GREGORIAN
PRODID:-//Apple Inc.//macOS 14.4//EN
BEGIN:VEVENT
DTSTART;VALUE=DATE:20200510
DTEND;VALUE=DATE:20200511
RRULE:FREQ=YEARLY;BYMONTH=5;BYDAY=2SU
SUMMARY:Muttertag
BEGIN:VALARM
X-WR-ALARMUID:0A
TRIGGER:-PT15H
ATTACH;VALUE=URI:Chord
END:VALARM
END:VEVENT
BEGIN:VEVENT
DTSTART;VALUE=DATE:20260427
DTEND;VALUE=DATE:20260503
SUMMARY:Urlaub
END:VEVENT
BEGIN:VEVENT
DTSTART;VALUE=DATE:20260514
DURATION:P2D
SUMMARY:Brückentag
END:VEVENT
BEGIN:VEVENT
DTSTART:20260531
SUMMARY:Pfingsten
END:VEVENT
BEGIN:VEVENT
DTSTART;TZID=Europe/Berlin:20260504T180000
DTEND;TZID=Europe/Berlin:20260504T190000
RDATE;TZID=Europe/Berlin:20260504T180000,20260506T183000
RDATE;VALUE=PERIOD:20260521T160000Z/PT1H
SUMMARY:Probe
END:VEVENT
END:VCALENDAR
)",
     {"Sun 10 to Mon 11 Muttertag", "Mon 27 to Sun 3 Urlaub", "Thu 14 to Sat 16 Brückentag",
      "Sun 31 to Mon 1 Pfingsten", "Mon 4 18:00-19:00 Probe", "Wed 6 18:30-19:30 Probe", "Thu 21 18:00-19:00 Probe"}},

    {"lengths",
     R"(BEGIN:VCALENDAR
BEGIN:VEVENT
DTSTART:20260501T080000Z
DTEND:20260501T070000Z
DURATION:PT1H30M
SUMMARY:ends before it starts
END:VEVENT
BEGIN:VEVENT
DTSTART:20260502T080000Z
DTEND:20260502T070000Z
SUMMARY:and has no length
END:VEVENT
BEGIN:VEVENT
DTSTART:20260430T213000Z
DTEND:20260430T220000Z
SUMMARY:over when May begins
END:VEVENT
BEGIN:VEVENT
DTSTART:20260430T213000Z
DTEND:20260430T220100Z
SUMMARY:almost
END:VEVENT
BEGIN:VEVENT
DTSTART:20260531T220000Z
SUMMARY:begins when May is over
END:VEVENT
END:VCALENDAR
)",
     {"Fri 1 10:00-11:30 ends before it starts", "Sat 2 10:00 and has no length", "Thu 30 23:30-00:01 almost"}},

    {"rules as some write them",
     R"(BEGIN:VCALENDAR
BEGIN:VEVENT
DTSTART:20260529T080000Z
RRULE:INTERVAL=0;X-DAYS=2;FREQ=DAILY;COUNT=0
SUMMARY:members that say nothing
END:VEVENT
BEGIN:VEVENT
DTSTART:20260529T080000Z
RRULE:FREQ=HOURLY
SUMMARY:every hour
END:VEVENT
BEGIN:VEVENT
DTSTART:20260529T080000Z
RRULE:every day
SUMMARY:no rule
END:VEVENT
BEGIN:VEVENT
DTSTART:20260428T080000Z
RRULE:FREQ=DAILY;COUNT=5
EXDATE:soon,20260430T080000Z,20260501T080000Z
SUMMARY:counted
END:VEVENT
END:VCALENDAR
)",
     {"Fri 29 10:00 members that say nothing", "Sat 30 10:00 members that say nothing",
      "Sun 31 10:00 members that say nothing", "Fri 29 10:00 every hour", "Fri 29 10:00 no rule",
      "Sat 2 10:00 counted"}},

    {"cut off, with an alarm that never ends and an event that never does",
     R"(begin:vcalendar
nonsense
BEGIN:VEVENT
DTSTART:20260501T080000Z
SUMMARY:lost
BEGIN:VEVENT
DTSTART:20260502T080000Z
SUMMARY:whole
BEGIN:VALARM
SUMMARY:alarm
END:VEVENT
BEGIN:VTODO
SUMMARY:task
DTSTART:20260502T080000Z
END:VTODO
BEGIN:VEVENT
DTSTART:20261402T080000Z
SUMMARY:month 14
END:VEVENT
BEGIN:VEVENT
SUMMARY:never
END:VEVENT
BEGIN:VEVENT
DTSTART:20260503T080000Z
SUMMARY:cut o)",
     {"Sat 2 10:00 whole"}},

    {"blank", " \n\n", {}},
    {"a page to sign in",
     "<!DOCTYPE html>\n<title>Sign in: account</title>\n",
     {"ics: no calendar, but something else"}},
};

// "Mon 4 18:00-19:00 Probe @ Aula [Mia Berg]", "Thu 14 to Sat 16 Brückentag".
std::string Show(const core::Event& event) {
  // Monday comes first because cctz numbers its weekdays from Monday, and the cast below uses that
  // number as the index.
  static constexpr const char* kDays[] = {"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};
  // Leaves the month out, so days just outside May look like those in it: "Mon 27" is in April
  // where Urlaub starts, and "Mon 1" is in June where Pfingsten ends.
  const auto day = [](const Time& time) {
    const CivilDay day(time.Reading());
    return Format("{} {}", kDays[static_cast<int>(cctz::get_weekday(day))], day.day());
  };
  // In "2026-05-04T18:00:00+02:00" the date and the T take 11 characters, and the next 5 are
  // "18:00".
  const auto clock = [](const Time& time) { return Rfc3339(time).substr(11, 5); };
  std::string shown = day(event.start);
  // The end of whole days is the day after the last one, so a single day such as 31 May shows as
  // "Sun 31 to Mon 1".
  shown += event.all_day ? " to " + day(event.end) : " " + clock(event.start);
  // An event without a length has no end set, and then the start stands alone, as in "Sat 2
  // 10:00".
  if (!event.all_day && event.end.IsSet()) shown += "-" + clock(event.end);
  shown += " " + event.title;
  if (!event.location.empty()) shown += " @ " + event.location;
  return event.attendees.empty() ? shown : shown + " " + text::List(event.attendees);
}

// Turns a failure into a list of one line, so that a single matcher serves for events and errors
// alike.
std::vector<std::string> Show(const Result<std::vector<core::Event>>& events) {
  if (!events) return {events.error().text()};
  std::vector<std::string> shown;
  for (const core::Event& event : *events) shown.push_back(Show(event));
  return shown;
}

// Puts the UTF-8 byte order mark in front and makes each line end CRLF. ReadEvents drops the mark,
// and the carriage returns go when the lines are taken apart, so the same events are expected.
std::string AsOnWindows(std::string_view text) {
  std::string written = "\xEF\xBB\xBF";
  for (const char c : text) written += c == '\n' ? "\r\n" : std::string(1, c);
  return written;
}

class CalendarText : public testing::Test {
 protected:
  // Midnight in Berlin, as the hours, minutes and seconds left out are zero.
  Time At(int month, int day) const { return Time::At(CivilSecond(2026, month, day), berlin_); }

  Result<std::vector<core::Event>> Read(std::string_view text, const Context& ctx = {}) const {
    // The window ends where June begins, and what starts at that very moment is outside. The zone
    // given here also reads whole days and times that name no zone, so it has to be the one that
    // the bounds are made in.
    return ReadEvents(ctx, text, berlin_, {At(5, 1), At(6, 1)});
  }

  const Zone berlin_ = Zone::Load("Europe/Berlin").value();
};

TEST_F(CalendarText, TellsWhatTakesPlace) {
  for (const Case& c : kCases) {
    EXPECT_THAT(Show(Read(c.text)), ElementsAreArray(c.events)) << c.what;
    EXPECT_THAT(Show(Read(AsOnWindows(c.text))), ElementsAreArray(c.events)) << c.what;
  }
}

// A rule may search the centuries for a day that never comes, or name every hour of the year.
TEST_F(CalendarText, StopsWhatWouldNeverEnd) {
  // No END:VCALENDAR is needed here or below: a text counts as a calendar once that component
  // begins.
  std::string searches = "BEGIN:VCALENDAR\n";
  for (int i = 0; i < 1000; ++i) {
    // 30 February never comes, so each of these rules searches in vain. There are a thousand, so
    // that together they outlast the 10 ms given below.
    searches += "BEGIN:VEVENT\nDTSTART:20260501\nRRULE:FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=30\nEND:VEVENT\n";
  }
  const Result<std::vector<core::Event>> never = Read(searches, Context().Within(10ms));
  // Running out of time has to be an error. An empty list would look like a month in which nothing
  // takes place.
  EXPECT_TRUE(!never && never.error().Is<DeadlinePassed>());

  // Becomes "0,1,2" and so on up to "23", which makes the daily rule below hourly.
  std::string hours = "0";
  for (int i = 1; i < 24; ++i) hours += Format(",{}", i);
  // The title counts anew for each occurrence: 24 a day for 31 days make 744, and 744 times
  // 100,000 bytes are 74.4 million, more than the 64 MiB (about 67.1 million) that one text's
  // events may take.
  EXPECT_THAT(Show(Read(Format("BEGIN:VCALENDAR\nBEGIN:VEVENT\nDTSTART:20260501T000000\nRRULE:FREQ=DAILY;BYHOUR={}\n"
                               "SUMMARY:{}\nEND:VEVENT\n",
                               hours, std::string(100'000, 'x')))),
              ElementsAre("ics: too many events"));
}

}  // namespace
}  // namespace kesp::calendar::ics
