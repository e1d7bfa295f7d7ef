/*
 * Checks what German time phrases, and one case with the English language, resolve to for
 * reminders, alarms, appointments and deadlines. Each table pairs one expected answer, written as
 * Told renders a Result, with the phrases that must give it at a fixed moment. Rules, grades and
 * alternatives are part of that text, so a change to any of them shows up even when the time stays
 * the same. The tests of days use deadlines, whose answer can be a plain date. Nothing is shared
 * but the two parsers and the usual moment.
 */
#include "lang/time/corpus_for_tests.h"
#include "lang/time/parse.h"

namespace kesp::lang::time {
namespace {

using enum core::TimeKind;

// Binds the language, as Expect passes a parser just the phrase, the moment, the kind and the
// options.
const Parser kGerman = [](std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options) {
  return Parse(phrase, now, kind, options, German());
};
const Parser kEnglish = [](std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options) {
  return Parse(phrase, now, kind, options, English());
};

// The week of this day runs from Monday the 9th to Sunday the 15th, and 10:00 is well past the
// small hours. Most expected dates below are counted from here.
constexpr char kWednesday[] = "2026-03-11T10:00:00+01:00";

// A plain day of a deadline shows what day was understood.
TEST(Days, Relative) {
  // "Acht Tage" in words is the idiom for a week and gives the 18th, while the digit is counted
  // and gives the 19th. "In zwei Wochen am Freitag" is the coming Friday, the 13th, plus 14 days.
  Expect(kGerman, kDeadline, kWednesday,
         {{"date 2026-03-11 sure R2", {"heute"}},
          {"date 2026-03-12 sure R2", {"morgen", "noch morgen", "in einem Tag"}},
          {"date 2026-03-13 sure R2", {"übermorgen", "in zwei Tagen"}},
          {"date 2026-03-25 sure R3", {"heute in zwei Wochen"}},
          {"date 2026-03-27 sure W7", {"in zwei Wochen am Freitag"}},
          {"date 2026-03-18 assumption_minor R4", {"in acht Tagen"}},
          {"date 2026-03-19 sure R2", {"in 8 Tagen"}},
          {"date 2026-04-11 sure R2", {"in einem Monat"}},
          {"date 2026-04-05 sure H1", {"Ostern"}}});
  // February has no 31st, so the month's last day is taken.
  Expect(kGerman, kDeadline, "2026-01-31T10:00:00+01:00", {{"date 2026-02-28 sure R2", {"in einem Monat"}}});
  // Easter of 2026 was on 5 April and has passed, so the search runs on into the next year.
  Expect(kGerman, kDeadline, "2026-12-28T10:00:00+01:00", {{"date 2027-03-28 sure H1", {"Ostern"}}});
}

// The modifiers part the readings. Said on a Wednesday, "Mittwoch" is a week ahead but "diesen
// Mittwoch" is today. "Nächsten Freitag" may be the 13th, still in this week, or the 20th, whereas
// "nächsten Montag" falls into the next week anyway and is sure. "Diesen Montag" was the 9th, so
// the 16th is just offered.
TEST(Days, Weekdays) {
  Expect(kGerman, kDeadline, kWednesday,
         {{"date 2026-03-13 sure W1", {"Freitag", "am Freitag"}},
          {"date 2026-03-16 sure W1", {"Montag"}},
          {"date 2026-03-18 sure W1", {"Mittwoch"}},
          {"date 2026-03-13 assumption_relevant W2 | date 2026-03-20", {"nächsten Freitag"}},
          {"date 2026-03-16 sure W2", {"nächsten Montag"}},
          {"date 2026-03-18 sure W3", {"kommenden Mittwoch"}},
          {"date 2026-03-11 sure W4", {"diesen Mittwoch"}},
          {"ambiguous W4 | date 2026-03-16 -- Datum nicht eindeutig", {"diesen Montag"}},
          {"date 2026-03-17 sure W5", {"nächste Woche Dienstag"}},
          {"date 2026-03-20 sure W6", {"übernächsten Freitag"}}});
  // On a Saturday the next Friday is already in the following week, so the second reading is gone.
  Expect(kGerman, kDeadline, "2026-03-14T10:00:00+01:00", {{"date 2026-03-20 sure W2", {"nächsten Freitag"}}});
}

// Here a plain weekday may be today: "Mittwoch in einer Woche" is 11 + 7 = 18. With "nächsten
// Freitag" both readings move by the week, from 13 and 20 to 20 and 27. "Diesen Montag" has
// passed, yet it serves as the start: 9 + 14 = 23.
TEST(Days, WeeksAfterAWeekday) {
  Expect(kGerman, kDeadline, kWednesday,
         {{"date 2026-03-27 sure W7", {"Freitag in zwei Wochen", "diesen Freitag in zwei Wochen"}},
          {"date 2026-03-18 sure W7", {"Mittwoch in einer Woche"}},
          {"date 2026-03-20 assumption_relevant W7 | date 2026-03-27", {"nächsten Freitag in einer Woche"}},
          {"date 2026-03-23 assumption_relevant W7 | date 2026-03-30", {"diesen Montag in zwei Wochen"}}});
}

// A date without a year that passed at most 30 days ago is asked about, like 3 March; 3 January is
// further back and silently becomes next year's. With a year said there is nothing to offer. "Am
// 11." is today's number, so next month leads and today is the alternative, until "Mittwoch"
// settles it for today, since 11 April is a Saturday.
TEST(Days, Dates) {
  Expect(kGerman, kDeadline, kWednesday,
         {{"date 2026-05-03 sure D1", {"3.5.", "am 3. Mai", "3.5.2026"}},
          {"date 2026-03-11 sure D1", {"11.3."}},
          {"ambiguous V1 | date 2027-03-03 -- Datum nicht eindeutig", {"3. März"}},
          {"date 2027-01-03 sure D3", {"3. Januar"}},
          {"ambiguous V1 -- Datum nicht eindeutig", {"3.5.2024"}},
          {"not_understood -- ungültiges Datum", {"31.4.", "30.2.", "29.2.2027"}},
          {"date 2026-03-15 assumption_minor D2", {"am 15."}},
          {"date 2026-04-03 assumption_minor D2", {"am 3."}},
          {"date 2026-04-11 assumption_relevant D2 | date 2026-03-11", {"am 11."}},
          {"date 2026-03-13 sure D2 D4", {"Freitag, den 13."}},
          {"date 2026-03-11 sure D2 D4", {"Mittwoch, den 11."}},
          {"date 2026-05-03 sure D1 D4", {"Sonntag, den 3. Mai", "am 3. Mai, Sonntag"}},
          {"ambiguous D4 | date 2026-03-13 | date 2026-03-14 -- Datum nicht eindeutig", {"Freitag, den 14."}}});
  // April has 30 days, so the 31st must be May's, though the number is still ahead of the 5th.
  Expect(kGerman, kDeadline, "2026-04-05T10:00:00+02:00", {{"date 2026-05-31 assumption_minor D2", {"am 31."}}});
}

TEST(Days, LeapDays) {
  // Neither 2026 nor 2027 has the day; D3 tells that the year is not the current one.
  Expect(kGerman, kDeadline, kWednesday, {{"date 2028-02-29 sure D3", {"29. Februar"}}});
  Expect(kGerman, kDeadline, "2028-01-05T10:00:00+01:00", {{"date 2028-02-29 sure D1", {"29. Februar"}}});
  // Five days gone is recent enough to ask, and the next such day is four years off.
  Expect(kGerman, kDeadline, "2028-03-05T10:00:00+01:00",
         {{"ambiguous V1 | date 2032-02-29 -- Datum nicht eindeutig", {"29. Februar"}}});
  // The year 2100 is no leap year, so eight years pass. The day of 2096 is 66 days back, too far
  // to ask about.
  Expect(kGerman, kDeadline, "2096-05-05T10:00:00+02:00", {{"date 2104-02-29 sure D3", {"29. Februar"}}});
}

// At 01:30 the day before may still be "heute" for the speaker, so "morgen" and "Mittwoch" can
// mean the day just begun. "Donnerstag" is not today's weekday and stays sure.
TEST(Days, InTheSmallHours) {
  Expect(kGerman, kDeadline, "2026-03-11T01:30:00+01:00",
         {{"date 2026-03-11 assumption_relevant M2 | date 2026-03-12", {"morgen"}},
          {"date 2026-03-11 assumption_relevant M3 | date 2026-03-10", {"heute"}},
          {"date 2026-03-11 assumption_relevant W1 M2 | date 2026-03-18", {"Mittwoch"}},
          {"date 2026-03-12 sure W1", {"Donnerstag"}}});
  // The small hours end at 05:00 sharp; from then on "morgen" is literal.
  Expect(kGerman, kDeadline, "2026-03-11T05:00:00+01:00", {{"date 2026-03-12 sure R2", {"morgen"}}});
}

// A day alone gets 09:00. For "heute" that has passed at 10:00, so ten minutes from now is
// suggested and tomorrow at 09:00 is the alternative. Where the day itself has two readings, both
// get the hour.
TEST(Reminders, WithoutATimeOfDay) {
  Expect(kGerman, kReminder, kWednesday,
         {{"point 2026-03-12T09:00 assumption_minor R2 T2", {"morgen", "Morgen!", "bitte noch morgen"}},
          {"point 2026-03-11T10:10 ambiguous T3 | point 2026-03-12T09:00", {"heute"}},
          {"point 2026-03-13T09:00 assumption_relevant W2 T2 | point 2026-03-20T09:00", {"nächsten Freitag"}}});
  // Nobody can be reminded yesterday.
  Expect(kGerman, kReminder, "2026-03-11T01:00:00+01:00",
         {{"point 2026-03-11T09:00 assumption_relevant M3 T2", {"heute"}}});
}

// A part of the day stands for one hour. "Morgens" names no day and can roll over to tomorrow at
// 08:00; "heute früh" does name one that is over, so its answer is ambiguous.
TEST(Reminders, InADaypart) {
  Expect(kGerman, kReminder, "2026-03-11T15:00:00+01:00",
         {{"point 2026-03-11T19:00 assumption_minor R2 T2", {"heute Abend"}},
          {"point 2026-03-12T08:00 assumption_minor T2", {"morgens"}},
          {"point 2026-03-12T07:00 ambiguous T3", {"heute früh"}}});
  // The evening's usual 19:00 is gone but the evening is not, so a time thirteen minutes ahead is
  // taken and tomorrow evening offered.
  Expect(kGerman, kReminder, "2026-03-11T19:32:00+01:00",
         {{"point 2026-03-11T19:45 assumption_relevant T3 | point 2026-03-12T19:00", {"heute Abend", "abends"}}});
  // Late in the night the alternative is the coming morning at 07:00, not another night.
  Expect(kGerman, kReminder, "2026-03-11T23:00:00+01:00",
         {{"point 2026-03-11T23:10 assumption_relevant T3 | point 2026-03-12T07:00", {"nachts", "heute Nacht"}}});
  // After midnight "heute Nacht" is the night to come, at 22:00, and "morgen früh" is the morning
  // of the day that has begun.
  Expect(kGerman, kReminder, "2026-03-11T01:00:00+01:00",
         {{"point 2026-03-11T22:00 assumption_minor M3 T2", {"heute Nacht"}},
          {"point 2026-03-11T07:00 assumption_relevant M2 T2 | point 2026-03-12T07:00", {"morgen früh"}}});
}

// At 08:00 seven in the morning has passed, so the evening comes first and tomorrow's morning is
// the alternative. "Um 3" gives 15:00 with nothing offered beside it. A part of the day, as in "um
// 7 Uhr abends", settles the hour and makes it sure.
TEST(Reminders, AtABareHour) {
  Expect(kGerman, kReminder, "2026-03-11T08:00:00+01:00",
         {{"point 2026-03-11T19:00 assumption_relevant U3 | point 2026-03-12T07:00", {"um 7", "um sieben Uhr"}},
          {"point 2026-03-11T15:00 assumption_minor U3", {"um 3"}},
          {"point 2026-03-11T12:00 assumption_minor U3", {"um 12"}},
          {"point 2026-03-11T19:30 assumption_relevant U5 U3 | point 2026-03-12T07:30", {"halb acht"}},
          {"point 2026-03-11T19:00 sure T1 U2", {"um 7 Uhr abends"}},
          {"point 2026-03-12T07:00 assumption_minor U3 R2", {"morgen um 7"}}});
  // Two hours earlier the morning's seven is still ahead, and the two readings change places.
  Expect(kGerman, kReminder, "2026-03-11T06:00:00+01:00",
         {{"point 2026-03-11T07:00 assumption_relevant U3 | point 2026-03-11T19:00", {"um 7"}}});
  // The option changes the grade alone; the time and its alternative stay as above.
  Expect(kGerman, kReminder, "2026-03-11T08:00:00+01:00",
         {{"point 2026-03-11T19:00 assumption_minor U3 | point 2026-03-12T07:00", {"um 7"}}},
         {.bare_hour_reminder_silent = true});
  // "Morgen um 9" is doubtful twice, in its hour and in its day, so it has two alternatives: 21:00
  // on the same day and 09:00 on the next.
  Expect(kGerman, kReminder, "2026-03-11T01:00:00+01:00",
         {{"point 2026-03-11T03:00 assumption_relevant U3 | point 2026-03-11T15:00", {"um 3"}},
          {"point 2026-03-11T17:00 assumption_minor U3", {"um 5"}},
          {"point 2026-03-11T09:00 assumption_relevant U3 M2 | point 2026-03-11T21:00 | point 2026-03-12T09:00",
           {"morgen um 9"}}});
}

// The hour is the evening's, too, when its minutes are said.
TEST(Reminders, AtMinutesInADaypart) {
  Expect(kGerman, kReminder, kWednesday,
         {{"point 2026-03-12T20:15 sure T1 U2 R2", {"morgen Abend um 8 Uhr 15"}},
          {"point 2026-03-12T20:15 sure U1 R2", {"morgen Abend um 20:15 Uhr"}},
          {"point 2026-03-12T00:30 sure T1 U2 R2", {"heute Nacht um 0:30"}},
          {"point 2026-03-12T10:15 sure T1 U2 R2", {"morgen früh um 10:15"}}});
}

// An alarm weighs the halves of the day differently from a reminder: "um 7" said in the forenoon
// leads with the next morning, not with 19:00. "Heute um 7" leaves just the evening, without an
// alternative. A series starts with its first time still ahead: daily at seven tomorrow, daily at
// three this afternoon.
TEST(Alarms, WakePeopleInTheMorning) {
  Expect(kGerman, kAlarm, kWednesday,
         {{"point 2026-03-12T07:00 assumption_relevant U3 | point 2026-03-11T19:00", {"um 7", "sieben"}},
          {"point 2026-03-12T07:30 assumption_relevant U5 U3 | point 2026-03-11T19:30", {"halb acht"}},
          {"point 2026-03-11T18:00 assumption_relevant U3 | point 2026-03-12T06:00", {"um 6"}},
          {"point 2026-03-12T06:30 assumption_relevant U5 U3 | point 2026-03-11T18:30", {"um halb sieben"}},
          {"point 2026-03-11T12:00 assumption_relevant U3 | point 2026-03-12T00:00", {"um 12"}},
          {"point 2026-03-11T19:00 assumption_minor U3 R2", {"heute um 7"}},
          {"point 2026-03-11T19:00 sure T1 U2", {"um 7 Uhr abends"}},
          {"point 2026-03-12T05:00 assumption_minor U3 R2", {"morgen um 5"}},
          {"point 2026-03-12T15:00 assumption_relevant U3 R2 | point 2026-03-12T03:00", {"morgen um 3"}},
          {"point 2026-03-16T06:00 assumption_minor U3 D6", {"nächste Woche um 6"}},
          {"recurrence 2026-03-12T07:00 FREQ=DAILY assumption_minor Q1 U3", {"jeden Tag um 7"}},
          {"recurrence 2026-03-12T04:30 FREQ=DAILY assumption_minor Q1 U3", {"täglich um halb fünf"}},
          {"recurrence 2026-03-11T15:00 FREQ=DAILY assumption_minor Q1 U3", {"täglich um 3"}}});
  // 18:00 is fifty minutes away and the morning leads, whereas at 10:00 the evening led for the
  // same words.
  Expect(kGerman, kAlarm, "2026-03-11T17:10:00+01:00",
         {{"point 2026-03-12T06:00 assumption_relevant U3 | point 2026-03-11T18:00", {"um 6"}},
          {"point 2026-03-12T05:30 assumption_relevant U5 U3 | point 2026-03-11T17:30", {"um halb sechs"}},
          {"point 2026-03-12T03:30 assumption_relevant U5 U3 | point 2026-03-12T15:30", {"um halb vier"}}});
  // Late in the evening even three o'clock is the night's. Twelve still means noon first, though
  // midnight is nearer.
  Expect(kGerman, kAlarm, "2026-03-11T22:30:00+01:00",
         {{"point 2026-03-12T05:00 assumption_relevant U3 | point 2026-03-12T17:00", {"um fünf"}},
          {"point 2026-03-12T03:00 assumption_relevant U3 | point 2026-03-12T15:00", {"um 3"}},
          {"point 2026-03-12T12:00 assumption_relevant U3 | point 2026-03-12T00:00", {"um 12"}}});
}

TEST(Reminders, WhoseTimeHasPassed) {
  // Seven was ten minutes ago, so besides the evening a time in five minutes is offered.
  Expect(kGerman, kReminder, "2026-03-11T07:10:00+01:00",
         {{"point 2026-03-11T19:00 assumption_relevant U3 R2 | point 2026-03-11T07:15", {"heute um 7"}}});
  // Without a day the time rolls over to tomorrow and is sure. With "heute" tomorrow contradicts
  // what was said, so the same time is ambiguous.
  Expect(kGerman, kReminder, "2026-03-11T15:00:00+01:00",
         {{"point 2026-03-12T14:00 sure U1", {"um 14 Uhr"}},
          {"point 2026-03-12T14:00 ambiguous V2", {"heute um 14 Uhr"}}});
  // The weekday of today means the one a week ahead, but 10:00 is still to come today and is
  // therefore offered.
  Expect(kGerman, kReminder, "2026-03-09T08:00:00+01:00",  // a Monday
         {{"point 2026-03-16T10:00 assumption_relevant U3 W1 | point 2026-03-09T10:00", {"Montag um 10"}}});
}

// "Kurz" is taken as five minutes, with ten as the alternative. "Gegen" keeps the hour and marks
// it as approximate. "Viertel acht" is a quarter of the way to eight, 07:15.
TEST(Reminders, NearATime) {
  Expect(kGerman, kReminder, "2026-03-11T08:00:00+01:00",
         {{"point 2026-03-11T15:05 assumption_relevant U1 U7 | point 2026-03-11T15:10", {"kurz nach 15 Uhr"}},
          {"point 2026-03-11T14:55 assumption_relevant U1 U7 | point 2026-03-11T14:50", {"kurz vor 15 Uhr"}},
          {"point 2026-03-11T15:00 approx assumption_minor U1 U7", {"gegen 15 Uhr"}},
          {"point 2026-03-12T07:15 assumption_relevant U5 U3 R2", {"morgen viertel acht"}}});
}

// Tonight's hours are the next ones, another night's begin the named day.
TEST(Reminders, AtNight) {
  // Two o'clock "heute Nacht" is already on the 12th, while eleven becomes 23:00 and stays on the
  // 11th.
  Expect(kGerman, kReminder, kWednesday,
         {{"point 2026-03-12T02:00 sure T1 U2 R2", {"heute Nacht um 2"}},
          {"point 2026-03-12T02:00 sure T1 U2", {"nachts um 2"}},
          {"point 2026-03-11T23:00 sure T1 U2 R2", {"heute Nacht um 11"}},
          {"point 2026-03-13T02:00 sure T1 U2 W1", {"Freitag Nacht um 2"}}});
  // Said within the night itself, two o'clock is one hour ahead and on the same date.
  Expect(kGerman, kReminder, "2026-03-11T01:00:00+01:00",
         {{"point 2026-03-11T02:00 assumption_relevant T1 U2 M3", {"heute Nacht um 2"}}});
}

// The midnight of a day is the one that ends it.
TEST(Reminders, AtMidnight) {
  // Friday is the 13th, so its 24:00 is shown as the 14th at 00:00, and half past as 00:30. Twelve
  // "in der Nacht" or "am Abend" follows the same rule, but with "Vormittag" or "Mittag" it is
  // noon. With "nächsten Freitag" both readings move, to the 14th and the 21st.
  Expect(kGerman, kReminder, kWednesday,
         {{"point 2026-03-12T00:00 sure U6", {"Mitternacht", "heute um Mitternacht"}},
          {"point 2026-03-13T00:00 sure U6", {"morgen um Mitternacht"}},
          {"point 2026-03-11T23:55 assumption_relevant U6 U7 | point 2026-03-11T23:50", {"kurz vor Mitternacht"}},
          {"point 2026-03-14T00:00 sure U1 W1", {"Freitag 24 Uhr", "Freitag um 24:00"}},
          {"point 2026-03-14T00:30 sure U1 W1", {"Freitag 24 Uhr 30"}},
          {"point 2026-03-14T00:00 assumption_relevant U1 W2 | point 2026-03-21T00:00", {"nächsten Freitag um 24 Uhr"}},
          {"point 2026-03-14T00:00 sure T1 U2 W1", {"Freitag Nacht um 12", "Freitag Abend um 12"}},
          {"point 2026-03-14T00:30 sure T1 U2 W1", {"Freitag Nacht um halb eins"}},
          {"point 2026-03-12T12:00 sure T1 U2 R2", {"morgen Vormittag um 12", "morgen Mittag um 12"}}});
  // Midnight was ten minutes ago, so the word means the next one. Half past twelve is still ahead
  // and stays on this date.
  Expect(kGerman, kReminder, "2026-03-11T00:10:00+01:00",
         {{"point 2026-03-11T00:30 sure T1 U2", {"nachts um halb eins"}},
          {"point 2026-03-11T00:30 assumption_relevant T1 U2 M3", {"heute Nacht um halb eins"}},
          {"point 2026-03-12T00:00 sure U6", {"Mitternacht"}}});
}

// On 29 March the clocks skip from 02:00 to 03:00, so 02:30 does not exist and becomes 03:30. On
// 25 October the hour from 02:00 comes twice, and both times are offered.
TEST(Reminders, OnSummerTimeNights) {
  Expect(kGerman, kReminder, "2026-03-28T20:00:00+01:00", {{"point 2026-03-29T03:30 sure U1", {"um 2:30"}}});
  Expect(kGerman, kReminder, "2026-10-24T20:00:00+02:00",
         {{"point 2026-10-25T02:30 assumption_relevant U1 S3 | point 2026-10-25T02:30", {"um 2:30"}}});
  // Shown leaves out the offset, so both answers above look alike. Their distance proves that the
  // first of the two hours leads and the second is the alternative.
  const Result twice = kGerman("um 2:30", *ParseRfc3339("2026-10-24T20:00:00+02:00"), kReminder, {});
  EXPECT_EQ(*twice.alternatives.front().start - *twice.start, std::chrono::hours(1));
}

// An appointment without an end lasts an hour. Nine o'clock without a day may be tonight or
// tomorrow morning and is asked about; with "heute" it has passed, so tomorrow is offered. Six and
// seven have a rule of their own, F3, which also gives a reason.
TEST(Appointments, AtAnHour) {
  Expect(kGerman, kAppointment, kWednesday,
         {{"point 2026-03-11T15:00 -2026-03-11T16:00 assumption_minor U4 L1", {"um 3"}},
          {"point 2026-03-12T12:00 -2026-03-12T13:00 sure U4 L1 R2", {"morgen um 12"}},
          {"point 2026-03-12T12:30 -2026-03-12T13:30 assumption_minor U5 U4 L1 R2", {"morgen um halb eins"}},
          {"point 2026-03-12T15:00 -2026-03-12T16:00 sure T1 U2 L1 R2", {"morgen um 3 nachmittags"}},
          {"point 2026-03-12T07:00 -2026-03-12T08:00 assumption_relevant U4 F3 L1 R2 "
           "| point 2026-03-12T19:00 -2026-03-12T20:00 -- 6/7 Uhr ohne Tageszeit: morgens angenommen",
           {"morgen um 7"}},
          {"point 2026-03-11T19:00 -2026-03-11T20:00 assumption_relevant U4 F3 L1 R2 "
           "| point 2026-03-11T07:00 -2026-03-11T08:00 -- 6/7 Uhr ohne Tageszeit: morgens angenommen",
           {"heute um 7"}},
          {"ambiguous U4 | point 2026-03-11T21:00 -2026-03-11T22:00 | point 2026-03-12T09:00 -2026-03-12T10:00 "
           "-- Uhrzeit ohne Tag mehrdeutig",
           {"um 9"}},
          {"ambiguous V2 | point 2026-03-12T09:00 -2026-03-12T10:00 -- Termin läge in der Vergangenheit",
           {"heute um 9"}}});
  // Two hours earlier nine in the morning is still ahead, and nothing needs to be asked.
  Expect(kGerman, kAppointment, "2026-03-11T08:00:00+01:00",
         {{"point 2026-03-11T09:00 -2026-03-11T10:00 assumption_minor U4 L1", {"um 9"}}});
  Expect(kGerman, kAppointment, "2026-03-09T10:00:00+01:00",  // a Monday
         {{"point 2026-03-16T15:00 -2026-03-16T16:00 assumption_relevant U1 L1 W1 "
           "| point 2026-03-09T15:00 -2026-03-09T16:00",
           {"Montag um 15 Uhr"}}});
}

// The end is sought after the start: "von 10 bis 2" ends at 14:00, "von 22 bis 2" on the next day.
// After a start at 18:00, six is the next morning, twelve hours later.
TEST(Appointments, EndAfterTheyStart) {
  Expect(kGerman, kAppointment, kWednesday,
         {{"point 2026-03-12T10:00 -2026-03-12T14:00 assumption_minor U4 L2 R2", {"morgen von 10 bis 2"}},
          {"point 2026-03-12T10:00 -2026-03-12T12:00 assumption_minor U4 L3 R2", {"morgen um 10 für zwei Stunden"}},
          {"point 2026-03-12T20:00 -2026-03-13T00:00 sure U1 L2 R2",
           {"morgen von 20 Uhr bis Mitternacht", "morgen von 20 bis 24 Uhr"}},
          {"point 2026-03-11T22:00 -2026-03-12T02:00 sure U1 L2", {"von 22 bis 2", "von 22 bis 2 Uhr"}},
          {"point 2026-03-12T18:00 -2026-03-13T06:00 sure U1 L2 R2", {"morgen von 18 bis 6"}},
          // What is offered is as long as was said.
          {"ambiguous U4 | point 2026-03-11T21:00 -2026-03-11T23:00 | point 2026-03-12T09:00 -2026-03-12T11:00 "
           "-- Uhrzeit ohne Tag mehrdeutig",
           {"von 9 bis 11", "um 9 für zwei Stunden"}}});
}

// "Freitag von 24 Uhr" begins on Saturday the 14th, so the hint speaks of a weekend although a
// Friday was named. The end at two follows on that same Saturday.
TEST(Appointments, AtMidnight) {
  Expect(kGerman, kAppointment, "2026-03-11T15:00:00+01:00",
         {{"point 2026-03-12T00:00 -2026-03-12T01:00 sure U6 L1", {"um Mitternacht"}},
          {"point 2026-03-13T00:00 -2026-03-13T01:00 sure U6 L1 R2", {"morgen um Mitternacht"}},
          {"point 2026-03-14T00:00 -2026-03-14T02:00 wochenende sure U1 L2 W1", {"Freitag von 24 Uhr bis 2"}}});
}

// A day alone is kept as a whole day, but ambiguous. From an end alone, the hour before it is
// offered. An afternoon suggests 15:00, with an hour earlier and an hour later to choose from.
TEST(Appointments, WithoutAStart) {
  Expect(kGerman, kAppointment, kWednesday,
         {{"allday 2026-03-12..2026-03-12 ambiguous T4 -- Termin ohne Uhrzeit", {"morgen"}},
          {"ambiguous L5 | point 2026-03-11T14:00 -2026-03-11T15:00 -- nur das Ende genannt", {"bis 15 Uhr"}},
          {"ambiguous L5 | point 2026-03-11T23:00 -2026-03-12T00:00 -- nur das Ende genannt", {"bis Mitternacht"}},
          {"point 2026-03-12T15:00 -2026-03-12T16:00 ambiguous T4 | point 2026-03-12T14:00 -2026-03-12T15:00 "
           "| point 2026-03-12T16:00 -2026-03-12T17:00",
           {"morgen Nachmittag"}}});
}

// The last day is included. A number without a month borrows it from the other date: in "am 28.
// bis 3. Mai" the start must come before the end, so it is 28 April. "Ganztägig" with just a part
// of the day names no day and is refused.
TEST(Appointments, OfWholeDays) {
  Expect(kGerman, kAppointment, kWednesday,
         {{"allday 2026-03-12..2026-03-12 sure R2 L4", {"morgen ganztägig", "morgen den ganzen Tag"}},
          {"allday 2026-03-16..2026-03-18 sure W1 L4", {"Montag bis Mittwoch"}},
          {"allday 2026-03-13..2026-03-16 sure W1 L4", {"Freitag bis Montag"}},
          {"allday 2026-05-03..2026-05-05 sure D1 L4", {"3. Mai bis 5. Mai", "3. Mai bis 5.", "am 3. bis 5. Mai"}},
          {"allday 2026-04-28..2026-05-03 sure D1 L4", {"am 28. bis 3. Mai"}},
          {"not_understood -- ganztägig ohne Tag", {"ganztägig nachmittags"}}});
  // The end is counted from the start, not from the day on which it is said.
  Expect(kGerman, kAppointment, "2026-01-02T10:00:00+01:00",
         {{"allday 2026-12-28..2027-01-03 sure D1 L4", {"28. Dezember bis 3. Januar"}},
          {"allday 2026-12-25..2027-01-01 sure H1 L4", {"Weihnachten bis Neujahr"}}});
}

TEST(Appointments, OnFreeDays) {
  // 3 October 2026 is a Saturday as well, yet the hint tells the holiday and not the weekend.
  Expect(kGerman, kAppointment, kWednesday,
         {{"point 2026-10-03T15:00 -2026-10-03T16:00 feiertag sure U1 L1 D1 H4", {"3. Oktober um 15 Uhr"}},
          {"point 2026-03-15T15:00 -2026-03-15T16:00 wochenende sure U1 L1 W1", {"Sonntag um 15 Uhr"}}});
  // Independence Day falls on a Saturday in 2026 and is observed on Friday the 3rd. The hint comes
  // in English with the language.
  Expect(kEnglish, kAppointment, "2026-03-11T10:00:00-04:00",
         {{"point 2026-07-03T15:00 -2026-07-03T16:00 holiday sure U1 L1 D1 H4", {"3. Juli um 15 Uhr"}}});
}

// Unlike the reminder at the same hour, the appointment tells of the shift and offers an earlier
// start. From 01:30 to 03:30 is one hour here, since the clocks skip the hour between.
TEST(Appointments, OnSummerTimeNights) {
  Expect(kGerman, kAppointment, "2026-03-28T20:00:00+01:00",
         {{"point 2026-03-29T03:30 -2026-03-29T04:30 wochenende assumption_relevant U1 L1 R2 S2 "
           "| point 2026-03-29T01:30 -2026-03-29T03:30",
           {"morgen um 2:30"}}});
}

// A day alone gets no time of day, and a doubt about the day carries over to the alternative.
TEST(Deadlines, OnADay) {
  Expect(kGerman, kDeadline, kWednesday,
         {{"deadline 2026-03-12 sure F1 R2", {"bis morgen", "spätestens morgen"}},
          {"deadline 2026-03-13 assumption_relevant F1 W2 | deadline 2026-03-20", {"bis nächsten Freitag"}}});
}

// "Bis 3" is the afternoon, but with seven both halves of the day are offered. Nine has passed at
// 10:00, so tomorrow is asked about. Parts of the day stand for other hours than in reminders:
// "morgen früh" is 09:00 instead of 07:00, "heute Abend" 18:00 instead of 19:00.
TEST(Deadlines, AtATime) {
  Expect(kGerman, kDeadline, kWednesday,
         {{"deadline 2026-03-13 2026-03-13T17:00 sure W1 U1 F2", {"bis Freitag 17 Uhr"}},
          {"deadline 2026-03-11 2026-03-11T15:00 assumption_minor U4 F2", {"bis 3"}},
          {"ambiguous U4 F3 | deadline 2026-03-11 2026-03-11T07:00 | deadline 2026-03-11 2026-03-11T19:00 "
           "-- 6 und 7 Uhr: morgens oder abends",
           {"bis 7"}},
          {"ambiguous V2 | deadline 2026-03-12 2026-03-12T09:00 -- Uhrzeit heute schon vorbei", {"bis 9"}},
          {"deadline 2026-03-12 2026-03-12T09:00 assumption_minor R2 F2 T2", {"bis morgen früh"}},
          {"deadline 2026-03-11 2026-03-11T18:00 assumption_minor R2 F2 T2", {"bis heute Abend"}}});
  // The afternoon is over at 18:00, so the day remains without a time and the next day is offered.
  Expect(kGerman, kDeadline, "2026-03-11T18:00:00+01:00",
         {{"deadline 2026-03-11 assumption_relevant F4 | deadline 2026-03-12", {"heute Nachmittag"}}});
}

// The day that was said stays the date, though the midnight that ends it shows the next one.
TEST(Deadlines, AtMidnight) {
  // "Kurz vor Mitternacht" is counted back from 00:00 on the 12th, which gives 23:55, or 23:50 as
  // the alternative. Here the date and the time show the same day again.
  Expect(kGerman, kDeadline, kWednesday,
         {{"deadline 2026-03-13 2026-03-14T00:00 sure W1 U1 F2", {"bis Freitag 24 Uhr"}},
          {"deadline 2026-03-11 2026-03-12T00:00 sure U6 F2", {"bis Mitternacht"}},
          {"deadline 2026-03-11 2026-03-11T23:55 assumption_relevant U6 F2 U7 | deadline 2026-03-11 2026-03-11T23:50",
           {"kurz vor Mitternacht"}}});
}

}  // namespace
}  // namespace kesp::lang::time
