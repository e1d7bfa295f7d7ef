/*
 * Checks how English time phrases are read and where they are found in a sentence, with `now`
 * fixed so that results can be written out as dates. Expect gets a kind of time, a `now` and a
 * table that pairs each expected text with the phrases that have to give it. Such a text opens
 * with the kind of result, followed by its date or span, how sure the reading is and short codes;
 * `|` sets off another reading and `--` a reason. The codes count too, so two phrases can mean the
 * same minute and still need separate rows.
 */
#include "lang/en/time.h"

#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::en {
namespace {

using core::TimeKind;
using time::Expect;

// At ten in the morning 9am has passed and noon is still ahead, which decides whether a bare hour
// falls on this day or the next.
constexpr char kWednesday[] = "2026-03-11T10:00:00-04:00";

// An hour without am or pm goes to its next turn on the clock: at 10:00, "at 5" is 17:00 the same
// day, as 5:00 is over. "At 8.30" becomes 20:30 but keeps 8:30 the next morning as a second
// reading. Midnight and "tonight at two" belong to the coming night and so carry the next day's
// date. Hours that no clock shows, such as 13pm, are refused and not bent into a valid one.
TEST(EnglishTime, ReadsTheClockOfTwelveHours) {
  Expect(ParseTime, TimeKind::kReminder, kWednesday,
         {
             {"point 2026-03-11T17:00 sure U1 US-C1", {"5pm", "at 5 p.m.", "At 5 PM!", "5 in the afternoon"}},
             {"point 2026-03-11T17:00 assumption_minor U3", {"at 5", "at 5 sharp please", "by 5", "5 o'clock"}},
             {"point 2026-03-12T00:00 sure U6", {"at midnight", "midnight"}},
             {"point 2026-03-12T00:00 sure U6 US-C1", {"12am", "at 12 a.m."}},
             {"point 2026-03-12T00:30 sure U1 US-C1", {"12:30am"}},
             {"point 2026-03-11T20:30 sure U1 US-C1", {"at 8.30 pm", "8.30pm"}},
             {"point 2026-03-11T20:30 assumption_relevant U5 U3 | point 2026-03-12T08:30", {"at 8.30", "at 8 30"}},
             {"point 2026-03-12T03:00 sure U1 R2 US-C1", {"tomorrow at 3am", "3am tomorrow"}},
             {"point 2026-03-12T02:00 sure T1 U2 R2", {"tonight at two", "at 2 tonight"}},
             {"point 2026-03-12T03:30 sure T1 U2 R2", {"at 3 30 tonight"}},
             {"point 2026-03-12T07:00 assumption_minor R2 T2", {"first thing tomorrow"}},
             {"point 2026-03-11T12:00 sure U1", {"noon", "at noon", "at midday"}},
             {"point 2026-03-12T09:00 sure U1 R2 US-C1", {"tomorrow at 9am", "tomorrow, 9 a.m."}},
             {"not_understood -- invalid clock time: 13pm", {"at 13pm"}},
             {"not_understood -- invalid clock time: 25:00", {"25:00"}},
         });
}

// Whether a second reading is kept depends on which orders give a date. "4/5" is April 5 with May
// 4 beside it, "5/5" is the same both ways, "4/15" works only as month/day and "15/4" only as
// day/month, while "14/13" works as neither. "3/4" is ambiguous because March 4 has just passed:
// the usual order would jump to 2027, whereas April 3 is a few weeks away.
TEST(EnglishTime, ReadsTheMonthBeforeTheDay) {
  Expect(ParseTime, TimeKind::kReminder, kWednesday,
         {
             {"point 2026-04-05T09:00 assumption_relevant D1 T2 US-D1 | point 2026-05-04T09:00 assumption_minor D1 T2 "
              "-- numeric date read as month/day (US); day/month kept as alternative",
              {"4/5", "on 4/5", "4/5/26"}},
             {"point 2026-05-05T09:00 assumption_minor D1 T2 US-D1", {"5/5"}},
             {"point 2026-04-15T09:00 assumption_minor D1 T2 US-D1", {"4/15"}},
             {"point 2026-04-15T09:00 assumption_relevant D1 T2 US-D3 "
              "-- day/month order: only the day/month reading is a valid date",
              {"15/4"}},
             {"not_understood -- invalid date: 14/13", {"on 14/13"}},
             {"ambiguous V1 US-D1 | date 2027-03-04 | point 2026-04-03T09:00 assumption_minor D1 T2 "
              "-- numeric date read as month/day (US); day/month kept as alternative",
              {"3/4"}},
         });
}

// Two numbers next to a month have to be shared out between hour and day. In "at 9 April 13" the
// "at" claims the 9, and a colon or "pm" marks an hour in the same way. The first Monday in March
// is March 2 in 2026, already over, so the answer moves to March 1, 2027.
TEST(EnglishTime, TellsHoursFromDaysOfTheMonth) {
  Expect(ParseTime, TimeKind::kReminder, kWednesday,
         {
             {"point 2026-03-15T10:00 sure U1 D1 US-C1", {"on 15 March at 10 am", "March 15 10 am"}},
             {"point 2026-10-03T21:00 sure U1 D1 US-C1", {"on the third of October nine pm"}},
             {"point 2026-04-13T09:00 assumption_minor U3 D1", {"at 9 April 13", "April 13 at 9"}},
             {"point 2026-04-13T12:30 assumption_minor U5 U3 D1", {"12:30 April 13", "13 April 12:30"}},
             {"point 2026-09-15T19:00 assumption_minor D1 T2 US-D1", {"on 9/15 in the evening"}},
             {"point 2027-03-01T09:00 assumption_minor D1 T2", {"on the first Monday in March"}},
         });
  // The month is named once but holds for both ends of the span, wherever it stands. Without an
  // hour the appointment takes whole days.
  Expect(ParseTime, TimeKind::kAppointment, kWednesday,
         {{"allday 2026-07-13..2026-07-15 sure D1 L4",
           {"from the 13 to the 15th of July", "between the 13th and the 15th of july", "july 13-15"}}});
}

// What rings has no end, so nobody means a span.
TEST(EnglishTime, ReadsMinutesBeforeAnHourOfWhatRings) {
  for (const TimeKind kind : {TimeKind::kAlarm, TimeKind::kReminder}) {
    // At 10:00 the next 6:50 is tomorrow's, so "tomorrow" changes the codes but not the date.
    // 14:55 is still to come and stays on the same day.
    Expect(ParseTime, kind, kWednesday,
           {{"point 2026-03-12T06:50 sure U1 US-C1", {"ten to seven in the morning", "at 10 to 7 am"}},
            {"point 2026-03-12T06:50 sure U1 R2 US-C1", {"tomorrow ten to seven am"}},
            {"point 2026-03-11T14:55 sure U1 US-C1", {"at five to three pm", "at 5 minutes to 3pm"}}});
  }
  // An appointment has an end, so the same wording is a span here: "10 to 11 am" runs from 10:00
  // to 11:00 and is not 10:50. It starts the next day, since ten o'clock has already struck.
  Expect(ParseTime, TimeKind::kAppointment, kWednesday,
         {{"point 2026-03-12T10:00 -2026-03-12T11:00 sure U1 L2 US-C1", {"at 10 to 11 am"}}});
}

// An alarm prefers the morning even when the evening is nearer. "7:15" said at 10:00 rings at 7:15
// the next day and keeps 19:15 of the same day as the second reading, while a reminder "at 8.30"
// goes to the evening. The weekday series starts on Thursday because Wednesday's 6:30 is over.
TEST(EnglishTime, WakesPeopleInTheMorning) {
  Expect(
      ParseTime, TimeKind::kAlarm, kWednesday,
      {
          {"point 2026-03-12T07:15 assumption_relevant U5 U3 | point 2026-03-11T19:15", {"7:15", "at 7:15"}},
          {"point 2026-03-12T07:00 assumption_minor U3 R2", {"tomorrow at 7", "seven tomorrow"}},
          {"recurrence 2026-03-12T06:30 FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR assumption_minor Q1 U3", {"weekdays at 6:30"}},
      });
}

// One day after kWednesday, so "tomorrow" is Friday the 13th and "next week" starts on Monday the
// 16th.
constexpr char kThursday[] = "2026-03-12T10:00:00-04:00";

// From Wednesday the 11th, "next friday" is the 20th, with the 13th kept as the other reading,
// since this week's Friday is still ahead. "Next monday" has no second reading, because this
// week's Monday is over and the 16th is the only near one. A plain "friday" is the 13th, and "this
// friday in two weeks" counts 14 days on from there to the 27th. Adding an hour or asking for a
// deadline must leave these days alone.
TEST(EnglishTime, MeansNextWeekByNextFriday) {
  Expect(ParseTime, TimeKind::kReminder, kWednesday,
         {
             {"point 2026-03-20T09:00 assumption_relevant W2 T2 US-W2 | point 2026-03-13T09:00 assumption_relevant W2 "
              "T2 -- \"next <weekday>\": the one in next week assumed",
              {"next friday", "Next Fri."}},
             {"point 2026-03-20T20:00 assumption_relevant U1 W2 US-C1 US-W2 "
              "| point 2026-03-13T20:00 assumption_relevant U1 W2 US-C1 "
              "-- \"next <weekday>\": the one in next week assumed",
              {"next friday at 8pm"}},
             {"point 2026-03-16T09:00 assumption_minor W2 T2", {"next monday"}},
             {"point 2026-03-20T13:00 approx assumption_relevant E4 W2 U7 US-W2 "
              "| point 2026-03-13T13:00 approx assumption_relevant E4 W2 U7 "
              "-- \"next <weekday>\": the one in next week assumed",
              {"next friday after lunch"}},
             {"point 2026-03-13T09:00 assumption_minor W1 T2", {"friday", "on friday"}},
             {"point 2026-03-27T09:00 assumption_minor W7 T2", {"this friday in two weeks"}},
         });
  // The day must not depend on what else is said or asked.
  Expect(ParseTime, TimeKind::kDeadline, kWednesday,
         {
             {"deadline 2026-03-20 2026-03-20T18:00 assumption_relevant W2 F2 T2 US-W2 "
              "| deadline 2026-03-13 2026-03-13T18:00 assumption_relevant W2 F2 T2 "
              "-- \"next <weekday>\": the one in next week assumed",
              {"by next friday evening"}},
             {"ambiguous U4 F3 US-W2 | deadline 2026-03-20 2026-03-20T07:00 | deadline 2026-03-20 2026-03-20T19:00 "
              "-- 6 or 7 o'clock: morning or evening",
              {"by next friday at 7"}},
         });
  // On a Saturday the nearest one is next week's, and its evening is no other week.
  Expect(ParseTime, TimeKind::kReminder, "2026-03-14T20:30:00-04:00",
         {{"point 2026-03-16T08:00 assumption_minor U3 W2", {"next monday at 8"}}});
}

// Holidays that move have to be worked out for the year: in 2026 Thanksgiving is November 26 and
// Easter is April 5. One that has passed goes to the next year, so Valentine's Day is in 2027.
// "Before" and "after" lead to a workday and not just to the neighbouring date: Labor Day is
// Monday, September 7, so "before labor day" is Friday the 4th, and "after christmas" skips the
// weekend to Monday the 28th.
TEST(EnglishTime, KnowsTheHolidaysOfTheUnitedStates) {
  Expect(ParseTime, TimeKind::kReminder, kWednesday,
         {
             {"point 2026-11-27T09:00 assumption_minor H1 T2", {"the day after Thanksgiving", "black friday"}},
             {"point 2026-07-04T09:00 assumption_minor H1 T2", {"the 4th of July", "Independence Day"}},
             {"point 2027-02-14T09:00 assumption_minor H1 T2", {"Valentine’s Day", "on valentines day"}},
             {"point 2026-12-25T08:00 sure U1 H1 US-C1", {"on Christmas Day at 8 am"}},
             {"point 2026-04-06T09:00 assumption_minor H1 T2", {"on Easter Monday"}},
             {"point 2026-04-03T09:00 assumption_minor H1 T2", {"on Good Friday"}},
             {"point 2026-09-04T09:00 assumption_minor H2", {"before labor day"}},
             {"point 2026-12-28T09:00 assumption_relevant H2 | point 2027-01-04T09:00",
              {"after christmas", "after the holidays"}},
             {"range 2026-11-26 2026-11-26..2026-11-29 assumption_minor H3", {"over thanksgiving"}},
             {"range 2026-12-28 2026-12-28..2026-12-30 assumption_minor H3", {"between christmas and new year's"}},
         });
  // An appointment that names no end lasts one hour here. The result also notes a day off: July 3
  // counts as a holiday in 2026 because the 4th is a Saturday, and March 15 is a Sunday.
  Expect(ParseTime, TimeKind::kAppointment, kWednesday,
         {
             {"point 2026-07-03T12:00 -2026-07-03T13:00 holiday sure U1 L1 D1 H4", {"july 3 at noon"}},
             {"point 2026-03-15T12:00 -2026-03-15T13:00 wochenende sure U1 L1 W1", {"sunday at noon"}},
         });
  // The Friday before a Saturday's holiday is no workday.
  Expect(ParseTime, TimeKind::kDeadline, "2026-07-02T18:00:00-04:00",
         {{"deadline 2026-07-06 2026-07-06T17:00 assumption_relevant X1 | deadline 2026-07-06",
           {"eod", "by close of business", "end of the day"}}});
}

// A period without a day is pinned to one: "next month" to the 1st, "mid-April" to the 15th, "next
// week" to its Monday. A series starts at its first match after `now`, so the 1st and 3rd Monday
// begin with March 16, the third one. "A week from tomorrow" counts from Friday the 13th to the
// 20th. Where the day is only guessed, as in "every april" or "a month from friday", the result is
// ambiguous but still offers the guess.
TEST(EnglishTime, ReadsPeriodsAndSeries) {
  Expect(
      ParseTime, TimeKind::kReminder, kThursday,
      {
          {"point 2026-04-01T09:00 assumption_minor D5 T2", {"next month", "in April", "early april"}},
          {"point 2026-04-15T09:00 assumption_minor D5 T2", {"mid-April", "the middle of april"}},
          {"point 2026-03-16T09:00 assumption_minor D6 T2", {"next week"}},
          {"recurrence 2026-03-16T18:00 FREQ=WEEKLY;INTERVAL=2;BYDAY=MO sure Q1 US-C1",
           {"every other monday at 6pm", "every 2 weeks on monday, 6 p.m."}},
          {"recurrence 2026-03-16T09:00 FREQ=WEEKLY;INTERVAL=2;BYDAY=MO assumption_minor Q1",
           {"every second week on monday", "biweekly on mondays", "fortnightly on monday"}},
          {"recurrence 2026-04-01T09:00 FREQ=MONTHLY;INTERVAL=3;BYMONTHDAY=1 assumption_minor Q2",
           {"every 3 months on the 1st", "on the 1st every 3 months"}},
          {"recurrence 2026-03-31T09:00 FREQ=MONTHLY;BYMONTHDAY=-1 assumption_minor Q2",
           {"every month on the last day"}},
          {"ambiguous | recurrence 2026-04-01T09:00 FREQ=YEARLY;BYMONTH=4;BYMONTHDAY=1 assumption_minor Q2"
           " -- date is ambiguous",
           {"every april"}},
          {"ambiguous | recurrence 2026-04-01T09:00 FREQ=MONTHLY;INTERVAL=3;BYMONTHDAY=1 assumption_minor Q2"
           " -- date is ambiguous",
           {"every quarter"}},
          {"point 2026-03-20T09:00 assumption_minor R3 T2", {"a week from tomorrow"}},
          {"point 2026-03-19T17:00 sure U1 R2 US-C1", {"a week from now at 5pm"}},
          {"point 2026-03-27T09:00 assumption_minor W7 T2", {"in two weeks on friday"}},
          {"point 2026-04-13T09:00 assumption_minor R2 T2", {"a month from tomorrow"}},
          {"ambiguous | point 2026-04-10T09:00 assumption_minor W7 T2 -- date is ambiguous", {"a month from friday"}},
          {"recurrence 2026-03-16T09:00 FREQ=MONTHLY;BYDAY=1MO,3MO sure Q2 US-C1",
           {"the 1st and 3rd Monday of every month at 9am"}},
          {"recurrence 2026-03-27T09:00 FREQ=MONTHLY;BYDAY=-1FR assumption_minor Q2",
           {"the last friday of the month", "every month on the last friday"}},
          {"recurrence 2026-03-13T06:30 FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR sure Q1 US-C1", {"weekdays at 6:30am"}},
          {"recurrence 2026-03-16T09:00 FREQ=DAILY assumption_minor Q1", {"daily starting monday"}},
      });
  // The week ends on its Friday for a deadline, March 20 and not Sunday the 22nd. No hour was
  // named and none is added.
  Expect(ParseTime, TimeKind::kDeadline, kThursday,
         {{"deadline 2026-03-20 assumption_minor F1 D6", {"by the end of next week", "end of next week"}}});
}

// An end that would come before its start moves on by half a day or to the next date: "9-5" ends
// at 17:00, "10pm to 2" at 2:00 the next day. An am or pm said only at the end reaches back to the
// start if that fits. "7 to 9pm" starts at 19:00, but "9 to 5pm" at 9:00, as 21:00 lies after
// 17:00. "10 to 2am" starts at 22:00 the evening before.
TEST(EnglishTime, EndsAfterItStarts) {
  Expect(ParseTime, TimeKind::kAppointment, kWednesday,
         {
             {"point 2026-03-12T20:00 -2026-03-13T00:00 sure U1 L2 R2 US-C1", {"tomorrow from 8pm to midnight"}},
             {"point 2026-03-12T22:00 -2026-03-13T02:00 sure U1 L2 R2 US-C1",
              {"tomorrow 10pm-2am", "tomorrow from 10pm to 2"}},
             {"point 2026-03-12T09:00 -2026-03-12T17:00 assumption_minor U4 L2 R2",
              {"tomorrow 9-5", "tomorrow between 9 and 5"}},
             {"point 2026-03-12T09:00 -2026-03-12T17:00 sure U1 L2 R2 US-C1", {"tomorrow from 9 to 5pm"}},
             {"point 2026-03-12T19:00 -2026-03-12T21:00 sure U1 L2 R2 US-C1",
              {"tomorrow from 7 to 9pm", "tomorrow 7-9 p.m.", "tomorrow between 7 and 9 in the evening"}},
             {"point 2026-03-12T22:00 -2026-03-13T02:00 sure U1 L2 R2 US-C1", {"tomorrow from 10 to 2am"}},
         });
  // The deadline keeps Friday as its day although the moment it runs out, midnight, already bears
  // Saturday's date.
  Expect(ParseTime, TimeKind::kDeadline, kWednesday,
         {{"deadline 2026-03-13 2026-03-14T00:00 sure W1 U6 F2", {"by friday midnight"}}});
}

// Covers the days on which simple clock or calendar arithmetic goes wrong: an hour that comes
// twice, one that is left out, the turn of the year and a leap day.
TEST(EnglishTime, RemindsWhenTheClocksChangeAndYearsEnd) {
  // On November 1 the clocks go back, so 1:30 comes twice. Both readings are given and look alike
  // because the text shows no UTC offset. 3:00 comes once and stays sure.
  Expect(ParseTime, TimeKind::kReminder, "2026-10-31T10:00:00-04:00",
         {
             {"point 2026-11-01T01:30 assumption_relevant U1 R2 S3 US-C1 | point 2026-11-01T01:30",
              {"tomorrow at 1:30am"}},
             {"point 2026-11-01T03:00 sure U1 R2 US-C1", {"tomorrow at 3am"}},
         });
  // The clocks jump from 2:00 to 3:00 on March 8, so 2:30 does not exist and the reminder moves to
  // 3:30.
  Expect(ParseTime, TimeKind::kReminder, "2026-03-07T10:00:00-05:00",
         {{"point 2026-03-08T03:30 sure U1 R2 US-C1", {"tomorrow at 2:30am"}}});
  // Two hours before the new year, midnight is already in 2027. February 29 has to skip that year
  // too, as the next leap year is 2028.
  Expect(ParseTime, TimeKind::kReminder, "2026-12-31T22:00:00-05:00",
         {
             {"point 2027-01-01T00:00 sure U6", {"at midnight"}},
             {"point 2028-02-29T09:00 assumption_minor D3 T2", {"february 29", "Feb. 29th"}},
             {"point 2026-12-31T23:00 sure U1 H1 US-C1", {"new year's eve at 11pm"}},
         });
}

TEST(EnglishTime, SaysInEnglishWhatItDidNotUnderstand) {
  Expect(ParseTime, TimeKind::kReminder, kWednesday,
         {
             {"not_understood -- empty expression", {"", " ?! "}},
             {"not_understood -- not understood: \"cake\"", {"tomorrow a cake"}},
             {"not_understood -- \"by\" without a target", {"by"}},
             {"not_understood E3 -- no matching event in the calendar", {"after the meeting with Tom"}},
             {"unsupported Z1 -- location or state triggers are not supported", {"when I get home", "once it rains"}},
             {"ambiguous V1 -- lies in the past", {"yesterday", "last friday at 10", "last week"}},
             {"not_understood -- no time expression found", {std::string(64 * 1024, 'a')}},
         });
}

// `normalized` is the German wording that the English phrase was turned into, with "5pm" as 17:00.
// Words without a translation stay as they are, so "cake" can be seen in it, and an impossible
// hour is kept as it was said.
TEST(EnglishTime, TellsHowItReadThePhrase) {
  const Time now = *ParseRfc3339(kWednesday);
  EXPECT_EQ(ParseTime("Tomorrow at 5pm.", now, TimeKind::kReminder, {}).normalized, "morgen um 17:00");
  EXPECT_EQ(ParseTime("at 25:00", now, TimeKind::kReminder, {}).normalized, "um 25:00");
  EXPECT_EQ(ParseTime("tomorrow cake", now, TimeKind::kReminder, {}).normalized, "morgen cake");
}

constexpr std::string_view kMarked[] = {
    "remind me to call the bank [tomorrow at 9am]",
    "Call the café [tomorrow].",
    "lunch with Anna [next friday at noon]!",
    "take out the trash [every other tuesday at 6pm]",
    "the rent is [due by the end of next week]",
    "pay taxes [on 4/15]",
    "call Bob [on 3/24 10am]",
    "dinner [on saturday from 7 to 9pm] at Luigi's",
    "[5pm] call mom",
    "water the plants [biweekly]",
    "mow the lawn [fortnightly]",
    "call Bob [a week from tomorrow]",
    "call Bob [a week from now at 5pm]",
    "call Bob [a month from friday]",
    "call Bob [3 days from now]",
    "call Bob [an hour from now]",
    "call Bob [one week from today]",
    "invite 7 to 9 people",
    "call Bob [in two weeks on friday]",
    "pay the rent [every 3 months on the 1st]",
    "pay taxes [every april]",
    "pay taxes [every quarter]",
    "buy flowers [on Valentine’s Day]",
    "dinner [friday 7pm] with Tom",
    "send the report [by close of business friday]",
    "wake the kids [at a quarter to seven please]",
    "remind me [when I get home]",
    "remind me [on Easter Monday] to call Anna",
    "remind me [two days before Easter] to buy eggs",
    "remind me [the day before Christmas] to get the turkey out",
    "remind me [at five forty five] to leave",
    "remind me [at 8.30 pm] to leave",
    "remind me [in 2 hours 30 minutes] to stop",
    "buy milk and eggs",
    "remind me at the",
    "",

    // Words without effect belong to the title.
    "call mom [tomorrow at 9] on the landline",
    "call mom [tomorrow] from the office",
    "bake [tomorrow] a cake",
    "remind me [tomorrow] also to run",

    // A number that counts things is no hour, and a place in a row no day of the month.
    "[on friday] two guys are coming over",
    "call Bob [at nine thirty] about the car",
    "call Bob [at 9] 2 times",
    "gym [tomorrow 7]",
    "buy two tickets",
    "book dinner for two [tomorrow]",
    "reply to the mail from two clients",
    "extend the trip by 3 days",
    "party [on march 5] with Tom",
    "remind me [tomorrow] to watch the second episode",
    "remind me [on the first] to pay rent",

    // Words of other languages are none of the time: an "elf" is no eleven.
    "sew [tomorrow] elf costumes",
    "I may call you [tomorrow]",
};

// Both ends matter: a phrase cut short can change the time, and one that runs on takes words away
// from the title.
TEST(ExtractEnglishTime, FindsTheWholePhraseAndNothingOfTheTitle) {
  time::ExpectFound(ExtractTime, kWednesday, kMarked);
}

}  // namespace
}  // namespace kesp::lang::en
