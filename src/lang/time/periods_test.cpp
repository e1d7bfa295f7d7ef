/*
 * Runs German phrases, and the grammar's form of English ones, through Parse at fixed times and
 * compares the answers in written form. Each case pairs one expected text with the phrases that
 * must all give it. The text holds the type, the days or times, the certainty and the rule codes;
 * alternatives follow after "|" and a message after "--". A range shows the day that stands for it
 * before its first and last day. The tests share only the constants and the two callables below.
 */
#include "lang/time/corpus_for_tests.h"
#include "lang/time/parse.h"

namespace kesp::lang::time {
namespace {

using core::TimeKind;

// The middle of ISO week 11, so that Friday and the weekend still lie ahead.
constexpr char kWednesday[] = "2026-03-11T10:00:00+01:00";
// The same week three days later, when the rules for the weekend apply.
constexpr char kSaturday[] = "2026-03-14T10:00:00+01:00";

// Binds the language, so that Expect can call the parser for both in the same way.
const auto kGerman = [](std::string_view phrase, const Time& now, TimeKind kind, const Options& options) {
  return Parse(phrase, now, kind, options, German());
};
// English phrases as the grammar reads them.
const auto kEnglish = [](std::string_view phrase, const Time& now, TimeKind kind, const Options& options) {
  return Parse(phrase, now, kind, options, English());
};

// Deadlines without "bis" are asked for here, because Period then returns the plain range with its
// certainty and alternatives.
TEST(Periods, CoverDays) {
  // "KW 10" is over in week 11 and moves to 2027, while 2026 does have a week 53. The day that
  // stands for the middle of March is Friday the 13th, as the 15th is a Sunday. January to March
  // is still the running quarter, so its first day may lie in the past.
  Expect(kGerman, TimeKind::kDeadline, kWednesday,
         {{"range 2026-03-13 2026-03-09..2026-03-15 assumption_minor D6", {"diese Woche", "in dieser Woche"}},
          {"range 2026-03-16 2026-03-16..2026-03-22 assumption_minor D6", {"nächste Woche"}},
          {"range 2026-03-18 2026-03-18..2026-03-18 assumption_minor D6", {"Mitte nächster Woche"}},
          {"range 2026-03-14 2026-03-14..2026-03-15 assumption_minor W8", {"am Wochenende"}},
          {"range 2026-03-14 2026-03-14..2026-03-15 sure W8", {"kommendes Wochenende"}},
          {"range 2026-03-21 2026-03-21..2026-03-22 sure W8", {"übernächstes Wochenende"}},
          {"range 2026-03-14 2026-03-14..2026-03-15 assumption_relevant W8 | range 2026-03-21 2026-03-21..2026-03-22",
           {"nächstes Wochenende"}},
          {"range 2026-03-09 2026-03-09..2026-03-15 sure D7", {"KW 11"}},
          {"range 2027-03-08 2027-03-08..2027-03-14 sure D7", {"KW 10", "in der 10. Kalenderwoche"}},
          {"range 2026-12-28 2026-12-28..2027-01-03 sure D7", {"KW 53"}},
          {"not_understood D7 -- Zeitraum nicht verstanden", {"KW 54", "KW 0"}},
          {"range 2026-03-01 2026-03-01..2026-03-31 assumption_minor D5", {"im März"}},
          {"range 2027-02-01 2027-02-01..2027-02-28 assumption_minor D5", {"im Februar"}},
          {"range 2026-05-04 2026-05-01..2026-05-10 assumption_minor D5", {"Anfang Mai"}},
          {"range 2026-03-13 2026-03-11..2026-03-20 assumption_minor D5", {"Mitte des Monats"}},
          {"range 2026-01-01 2026-01-01..2026-03-31 assumption_minor D8", {"im 1. Quartal", "Q1"}},
          {"range 2027-01-01 2027-01-01..2027-12-31 assumption_minor D8", {"nächstes Jahr"}}});
  // This week's Friday has passed. "Diese Woche" and "am Wochenende" have no likeliest reading and
  // ask back, whereas "Ende der Woche" prefers next week's Friday and keeps the rest of this
  // weekend as its alternative.
  Expect(kGerman, TimeKind::kDeadline, kSaturday,
         {{"ambiguous D6 | date 2026-03-14 | range 2026-03-20 2026-03-16..2026-03-22 -- Zeitraum nicht eindeutig",
           {"diese Woche", "bis diese Woche"}},
          {"ambiguous W8 | date 2026-03-14 | range 2026-03-21 2026-03-21..2026-03-22 -- Zeitraum nicht eindeutig",
           {"am Wochenende", "nächstes Wochenende"}},
          {"range 2026-03-20 2026-03-20..2026-03-22 assumption_relevant D6 | range 2026-03-14 2026-03-14..2026-03-15",
           {"Ende der Woche"}}});
  // This Saturday belongs to week 53 of the ISO year 2026, so "KW 53" is the running week and "KW
  // 1" begins two days later.
  Expect(kGerman, TimeKind::kDeadline, "2027-01-02T10:00:00+01:00",
         {{"range 2026-12-28 2026-12-28..2027-01-03 sure D7", {"KW 53"}},
          {"range 2027-01-04 2027-01-04..2027-01-10 sure D7", {"KW 1"}}});
  // One day after the quarter has ended, its name means that of the next year.
  Expect(kGerman, TimeKind::kDeadline, "2026-04-01T10:00:00+02:00",
         {{"range 2027-01-01 2027-01-01..2027-03-31 assumption_minor D8", {"im 1. Quartal"}}});
}

// The same periods as bounds: which day is due depends on the kind of period, not just on its last
// day.
TEST(Periods, EndWhereADeadlineIsDue) {
  // "Nächste Woche" and "KW 12" are the same seven days, yet the first is due on Monday with
  // Friday as an alternative and the second on Friday alone. The end of May falls back from Sunday
  // the 31st to Friday the 29th; the end of a quarter or a year is its last calendar day.
  Expect(kGerman, TimeKind::kDeadline, kWednesday,
         {{"deadline 2026-03-13 assumption_minor F1 D6", {"bis diese Woche", "bis Ende der Woche"}},
          {"deadline 2026-03-16 assumption_relevant F3 D6 | deadline 2026-03-20", {"bis nächste Woche"}},
          {"deadline 2026-03-20 assumption_minor F3 D7", {"bis KW 12"}},
          {"deadline 2026-03-31 sure F1 D5", {"bis Ende des Monats", "bis zum Ende des Monats"}},
          {"deadline 2026-05-29 sure F1 D5", {"bis Ende Mai"}},
          {"deadline 2026-03-31 sure F1 D8", {"bis Ende 1. Quartal"}},
          {"deadline 2026-12-31 assumption_minor F1 D8", {"bis Ende des Jahres", "bis Ende dieses Jahres"}}});
}

TEST(Periods, RemindOnOneDayAndHoldNoAppointment) {
  // The day that stands for "im März" is the 1st and that for "Anfang März" the 2nd. Both have
  // passed, so the reminder is proposed in ten minutes, with the next morning as the alternative,
  // and asks back.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"point 2026-03-13T09:00 assumption_minor D6 T2", {"diese Woche"}},
          {"point 2026-03-16T09:00 assumption_minor D6 T2", {"nächste Woche"}},
          {"point 2027-01-01T09:00 assumption_minor D8 T2", {"Anfang nächsten Jahres"}},
          {"point 2026-03-11T10:10 ambiguous T3 | point 2026-03-12T09:00", {"im März", "Anfang März"}}});
  // The hour counts, whatever the period.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"point 2026-03-14T11:15 assumption_minor U1 W8", {"am Wochenende um 11 Uhr 15"}},
          {"point 2026-03-16T19:00 assumption_minor D6 T2", {"nächste Woche abends"}}});
  // The middle of the month lasts until this very day, but Friday the 13th stands for it and is
  // over, so the answer asks back as well.
  Expect(kGerman, TimeKind::kReminder, "2026-03-20T10:00:00+01:00",
         {{"point 2026-03-20T10:10 ambiguous T3 | point 2026-03-21T09:00", {"Mitte des Monats"}}});
  // Without an hour an appointment is ambiguous at best. The week shrinks to Monday to Friday and
  // the weekend keeps both days; the alternative weekend is not listed.
  Expect(kGerman, TimeKind::kAppointment, kWednesday,
         {{"range 2026-03-16 2026-03-16..2026-03-20 ambiguous D6 T4", {"nächste Woche"}},
          {"range 2026-03-14 2026-03-14..2026-03-15 ambiguous W8 T4", {"nächstes Wochenende"}}});
}

// When a phrase names both a day and a period, the day is the answer and the period limits where
// it may lie.
TEST(Periods, GiveWayToTheDayInThem) {
  // January 2026 is over, so the fifth Friday is looked for in January 2027, which begins with a
  // Friday: 1, 8, 15, 22, 29. Tomorrow, the 12th, is not in the week from the 16th to the 22nd,
  // and such a contradiction is rejected instead of preferring one half.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"point 2027-12-25T09:00 assumption_minor D1 T2", {"Weihnachten nächstes Jahr"}},
          {"point 2027-03-03T09:00 assumption_minor D1 T2", {"am 3. März nächstes Jahr"}},
          {"point 2026-04-06T09:00 assumption_minor D1 T2", {"am ersten Montag im April"}},
          {"point 2026-03-27T09:00 assumption_minor D1 T2", {"am letzten Freitag im März"}},
          {"point 2027-01-29T09:00 assumption_minor D1 T2", {"am fünften Freitag im Januar"}},
          {"point 2026-03-13T09:00 assumption_minor D1 T2", {"am Freitag im März"}},
          {"not_understood -- ungültiges Datum", {"morgen nächste Woche", "Weihnachten im März"}}});
  // The hour is taken as given, and the appointment lasts one hour because the phrase tells no
  // end.
  Expect(kGerman, TimeKind::kAppointment, kWednesday,
         {{"point 2027-03-03T10:00 -2027-03-03T11:00 assumption_minor U4 L1 D1", {"am 3. März nächstes Jahr um 10"}}});
  // For a deadline only the end of "Montag bis Ende März" counts.
  Expect(kGerman, TimeKind::kDeadline, kWednesday,
         {{"deadline 2027-03-03 sure F1 D1", {"bis 3. März nächstes Jahr"}},
          {"deadline 2026-03-31 sure F1 D5", {"Montag bis Ende März"}}});
}

// A range of days does not make one long reminder but a series with one on each day.
TEST(Series, RemindOnEachDayOfARange) {
  // Weekdays give a weekly series without an end, also across the weekend from Friday to Monday.
  // Calendar dates give a daily one that stops: the last second of 5 May in German summer time is
  // 21:59:59 UTC.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"recurrence 2026-03-12T08:30 FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR sure Q1", {"Montag bis Freitag um 8:30"}},
          {"recurrence 2026-03-13T19:00 FREQ=WEEKLY;BYDAY=FR,SA,SU,MO assumption_minor Q1 T2",
           {"von Freitag bis Montag abends"}},
          {"recurrence 2026-05-03T09:00 FREQ=DAILY;UNTIL=20260505T215959Z assumption_minor Q1 Q3",
           {"vom 3. bis 5. Mai"}}});
}

// How an hour that may be in the morning or in the evening is settled for a repeated reminder.
TEST(Series, RemindInTheMorningRather) {
  // It is 10:00, so a series at 7 starts tomorrow, while its evening reading could still start
  // today. A part of the day removes the doubt, and "jeden Abend um 8:30" becomes 20:30. Midnight
  // starts the day it is written with: "jeden Freitag um Mitternacht" first rings at 00:00 on
  // Friday the 13th, and "24 Uhr" today is 00:00 tomorrow.
  const std::vector<core::Case> cases = {
      {"recurrence 2026-03-12T07:00 FREQ=DAILY assumption_relevant Q1 U3 | recurrence 2026-03-11T19:00 FREQ=DAILY",
       {"täglich um 7", "jeden Tag um 7 Uhr"}},
      {"recurrence 2026-03-11T15:00 FREQ=DAILY assumption_minor Q1 U3", {"täglich um 3"}},
      {"recurrence 2026-03-11T12:30 FREQ=DAILY assumption_minor Q1 U3", {"täglich um halb eins"}},
      {"recurrence 2026-03-12T07:00 FREQ=DAILY sure Q1", {"täglich morgens um 7"}},
      {"recurrence 2026-03-11T20:30 FREQ=DAILY sure Q1", {"jeden Abend um 8:30", "täglich abends um 8 Uhr 30"}},
      {"recurrence 2026-03-11T19:00 FREQ=DAILY assumption_minor Q1 T2", {"jeden Abend", "täglich abends"}},
      {"recurrence 2026-03-12T00:00 FREQ=DAILY sure Q1",
       {"täglich um Mitternacht", "täglich um 24 Uhr", "täglich nachts um 12"}},
      {"recurrence 2026-03-13T00:00 FREQ=WEEKLY;BYDAY=FR sure Q1", {"jeden Freitag um Mitternacht"}}};
  Expect(kGerman, TimeKind::kReminder, kWednesday, cases);
  // The option only raises the certainty, so that there is no need to ask back; the time and the
  // evening alternative stay the same.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"recurrence 2026-03-12T07:00 FREQ=DAILY assumption_minor Q1 U3 | recurrence 2026-03-11T19:00 FREQ=DAILY",
           {"täglich um 7"}}},
         {.bare_hour_reminder_silent = true});
  // In the coming night the clocks jump from 2:00 to 3:00. As 2:30 does not exist on the 29th, the
  // first reminder comes at 3:30.
  Expect(kGerman, TimeKind::kReminder, "2026-03-28T20:00:00+01:00",
         {{"recurrence 2026-03-29T03:30 FREQ=DAILY sure Q1", {"täglich um 2:30"}}});
}

// The first date must itself fit the rule of the series, which is why it is often much later than
// the next day.
TEST(Series, KeepToTheirDays) {
  // The second Tuesday of March was the 10th, so that series begins on 14 April, and 29 February
  // has to wait for 2028. The order of the words makes no difference: "am Montag jede zweite
  // Woche" equals "jede zweite Woche am Montag". Where the phrase does not tell which day it
  // means, as in "jeden April", the first of the month is only proposed and the answer asks back.
  Expect(
      kGerman, TimeKind::kReminder, kWednesday,
      {{"recurrence 2026-03-12T09:00 FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR assumption_minor Q1", {"werktags"}},
       {"recurrence 2026-03-13T09:00 FREQ=WEEKLY;INTERVAL=2;BYDAY=FR assumption_minor Q1",
        {"alle 2 Wochen am Freitag"}},
       {"recurrence 2026-03-12T09:00 FREQ=DAILY;INTERVAL=3 assumption_minor Q2", {"alle 3 Tage", "jeden dritten Tag"}},
       {"recurrence 2026-03-16T09:00 FREQ=WEEKLY;INTERVAL=2;BYDAY=MO assumption_minor Q1",
        {"jede zweite Woche am Montag", "am Montag jede zweite Woche", "alle 14 Tage montags", "vierzehntägig montags",
         "14-tägig am Montag"}},
       {"recurrence 2026-04-06T09:00 FREQ=MONTHLY;BYDAY=1MO assumption_minor Q2", {"jeden Monat am ersten Montag"}},
       {"recurrence 2026-03-31T09:00 FREQ=MONTHLY;BYMONTHDAY=-1 assumption_minor Q2", {"jeden Monat am letzten Tag"}},
       {"recurrence 2026-04-01T09:00 FREQ=MONTHLY;INTERVAL=3;BYMONTHDAY=1 assumption_minor Q2",
        {"alle drei Monate am 1.", "am 1. alle drei Monate"}},
       {"recurrence 2026-03-16T09:00 FREQ=WEEKLY;BYDAY=MO assumption_minor Q1",
        {"jede Woche am Montag", "am Montag jede Woche"}},
       {"ambiguous | recurrence 2026-03-13T09:00 FREQ=MONTHLY;INTERVAL=3 assumption_minor Q2 -- Datum nicht eindeutig",
        {"alle drei Monate am Freitag"}},
       {"ambiguous | recurrence 2026-04-01T09:00 FREQ=YEARLY;BYMONTH=4;BYMONTHDAY=1 assumption_minor Q2"
        " -- Datum nicht eindeutig",
        {"jeden April", "jedes Jahr im April"}},
       {"ambiguous | recurrence 2026-04-01T09:00 FREQ=MONTHLY;INTERVAL=3;BYMONTHDAY=1 assumption_minor Q2"
        " -- Datum nicht eindeutig",
        {"jedes Quartal"}},
       {"recurrence 2026-04-14T09:00 FREQ=MONTHLY;BYDAY=2TU assumption_minor Q2", {"jeden zweiten Dienstag"}},
       {"recurrence 2026-03-27T09:00 FREQ=MONTHLY;BYDAY=-1FR assumption_minor Q2", {"jeden letzten Freitag im Monat"}},
       {"recurrence 2026-03-31T09:00 FREQ=MONTHLY;BYMONTHDAY=-1 assumption_minor Q2", {"jeden Monatsletzten"}},
       {"recurrence 2026-10-03T09:00 FREQ=YEARLY;BYMONTH=10;BYMONTHDAY=3 assumption_minor Q2",
        {"jedes Jahr am 3. Oktober", "jeden 3. Oktober", "jährlich am 3. Oktober"}},
       {"recurrence 2028-02-29T09:00 FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=29 assumption_minor Q2",
        {"jedes Jahr am 29. Februar"}}});
  // April has no 31st, so the series starts on 31 May instead of moving to the last day of April.
  Expect(kGerman, TimeKind::kReminder, "2026-04-30T10:00:00+02:00",
         {{"recurrence 2026-05-31T09:00 FREQ=MONTHLY;BYMONTHDAY=31 assumption_minor Q2", {"jeden Monat am 31."}}});
  // The next 29 February is almost three years away here and counts as no occurrence, whereas the
  // one just under two years away in the cases above is found.
  Expect(kGerman, TimeKind::kReminder, "2025-03-11T10:00:00+01:00",
         {{"not_understood Q2 -- Serie ohne Vorkommen", {"jedes Jahr am 29. Februar"}}});
  // The first Monday of March was the 2nd, so the third one, on the 16th, starts the series.
  Expect(kEnglish, TimeKind::kReminder, "2026-03-11T10:00:00-04:00",
         {{"recurrence 2026-03-16T09:00 FREQ=MONTHLY;BYDAY=1MO,3MO assumption_minor Q2", {"jeden 1. und 3. montag"}}});
}

// Bounds may stand before or after the rest of the phrase and may be days, weekdays, holidays or
// periods.
TEST(Series, BeginAndEndAsSaid) {
  // UNTIL is the last second of the final day, written in UTC: 22:59:59 in winter, and 21:59:59
  // from 29 March on. "Bis Weihnachten" ends on 24 December. An end is looked for after the start,
  // so a series from 1 December to 10 January ends in 2027. "Jeden Montag bis Freitag" is a series
  // of Mondays that ends on Friday the 13th, before the next Monday, and so has no occurrence.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"recurrence 2026-03-16T09:00 FREQ=DAILY assumption_minor Q1",
           {"täglich ab Montag", "ab Montag täglich", "täglich ab nächster Woche"}},
          {"recurrence 2026-04-06T19:00 FREQ=WEEKLY;BYDAY=MO sure Q1", {"jeden Montag ab 1. April um 19 Uhr"}},
          {"recurrence 2026-03-16T09:00 FREQ=DAILY;UNTIL=20260320T225959Z assumption_minor Q1 Q3",
           {"täglich ab Montag bis Freitag", "täglich von Montag bis Freitag", "von Montag bis Freitag täglich"}},
          {"recurrence 2026-12-01T09:00 FREQ=DAILY;UNTIL=20270110T225959Z assumption_minor Q1 Q3",
           {"täglich ab 1. Dezember bis 10. Januar"}},
          {"recurrence 2026-03-12T09:00 FREQ=DAILY;UNTIL=20261224T225959Z assumption_minor Q1 Q3",
           {"täglich bis Weihnachten", "täglich bis Heiligabend"}},
          {"recurrence 2026-03-12T09:00 FREQ=DAILY;UNTIL=20260313T225959Z;COUNT=10 assumption_minor Q1 Q3 Q3",
           {"täglich zehnmal bis Freitag"}},
          {"recurrence 2026-03-12T09:00 FREQ=DAILY;UNTIL=20260313T225959Z assumption_minor Q1 Q3",
           {"täglich bis Freitag", "bis Freitag täglich"}},
          {"recurrence 2026-03-12T09:00 FREQ=DAILY;UNTIL=20260331T215959Z assumption_minor Q1 Q3",
           {"täglich bis Ende des Monats", "jeden Tag im März"}},
          {"recurrence 2026-03-16T09:00 FREQ=DAILY;UNTIL=20260331T215959Z assumption_minor Q1 Q3",
           {"täglich ab Montag bis Ende des Monats"}},
          {"recurrence 2026-03-16T09:00 FREQ=DAILY;UNTIL=20260322T225959Z assumption_minor Q1 Q3",
           {"jeden Tag nächste Woche"}},
          // A period shorter than a step of the series is no bound.
          {"recurrence 2026-03-12T09:00 FREQ=WEEKLY;INTERVAL=2 assumption_minor Q1", {"alle 2 Wochen am Wochenende"}},
          {"recurrence 2026-05-12T09:00 FREQ=MONTHLY;BYDAY=2TU;UNTIL=20260531T215959Z assumption_minor Q2 Q3",
           {"jeden zweiten Dienstag im Mai"}},
          {"not_understood Q1 Q3 -- Serie ohne Vorkommen", {"jeden Montag bis Freitag um 8 Uhr 30"}},
          {"ambiguous W4 | date 2026-03-16 -- Datum nicht eindeutig", {"täglich bis diesen Montag"}}});
  // The end is again 24 December. Its last second in New York's winter time, five hours behind
  // UTC, already falls on the 25th in UTC.
  Expect(kEnglish, TimeKind::kReminder, "2026-03-11T10:00:00-04:00",
         {{"recurrence 2026-03-12T09:00 FREQ=DAILY;UNTIL=20261225T045959Z assumption_minor Q1 Q3",
           {"täglich bis christmas"}}});
}

// Appointments are stricter than reminders about an open hour, and each occurrence has an end too.
TEST(Series, TakeTheHoursOfAppointments) {
  // "Um 7" gives no preferred answer but offers 7:00 and 19:00, where a reminder would choose the
  // morning. The length comes from the phrase, whether as "bis 12" or as "für zwei Stunden", and
  // is one hour otherwise. A series without an hour gets 9:00 as a proposal and asks back.
  Expect(kGerman, TimeKind::kAppointment, kWednesday,
         {{"ambiguous Q1 U4 F3 | recurrence 2026-03-16T07:00 -2026-03-16T08:00 FREQ=WEEKLY;BYDAY=MO"
           " | recurrence 2026-03-16T19:00 -2026-03-16T20:00 FREQ=WEEKLY;BYDAY=MO -- Uhrzeit der Serie mehrdeutig",
           {"jeden Montag um 7", "montags um 7"}},
          {"recurrence 2026-03-16T15:30 -2026-03-16T16:30 FREQ=WEEKLY;BYDAY=MO assumption_minor Q1 U5 U4",
           {"jeden Montag um halb vier"}},
          {"recurrence 2026-03-16T10:00 -2026-03-16T12:00 FREQ=WEEKLY;BYDAY=MO assumption_minor Q1 U4",
           {"jeden Montag von 10 bis 12", "jeden Montag um 10 für zwei Stunden"}},
          {"recurrence 2026-03-16T09:00 -2026-03-16T10:00 FREQ=WEEKLY;BYDAY=MO ambiguous Q1 T4", {"jeden Montag"}}});
}

// Words that give no date of their own, and those that depend on the end of the working day.
TEST(SpecialWords, MeanWhatTheHourAllows) {
  // Three outcomes are kept apart: words that need a question, times in the past, and wishes that
  // are understood but have no due date.
  const std::vector<core::Case> vague = {
      {"ambiguous V3 -- unbestimmt", {"bald", "gleich"}},
      {"ambiguous V1 -- liegt in der Vergangenheit", {"gestern", "vorhin", "letzten Freitag um 10", "letzte Woche"}},
      {"no_due high assumption_minor X4", {"zeitnah"}},
      {"no_due assumption_minor X4", {"demnächst"}},
      {"no_due sure X4", {"irgendwann"}}};
  Expect(kGerman, TimeKind::kReminder, kWednesday, vague);
  // One minute before the end of work at 18:00, "eod" and "asap" still mean this Friday. A day
  // that is named stays as it is, even a Saturday for "morgen eod". Beside a period "irgendwann"
  // has no effect, and the period is the answer.
  Expect(kGerman, TimeKind::kDeadline, "2026-03-13T17:59:00+01:00",
         {{"deadline 2026-03-13 2026-03-13T18:00 sure X1", {"eod", "bis eod", "cob"}},
          {"date 2026-03-13 high sure X2", {"asap"}},
          {"point 2026-03-13T21:00 ambiguous V3", {"später"}},
          {"deadline 2026-03-14 2026-03-14T18:00 sure X1", {"morgen eod"}},
          {"range 2026-03-16 2026-03-16..2026-03-22 assumption_minor D6", {"irgendwann nächste Woche"}},
          {"range 2026-03-14 2026-03-14..2026-03-15 assumption_minor W8", {"irgendwann kommendes Wochenende"}}});
  // At 18:00 sharp the working day is over, so both move past the weekend to Monday. As "eod" may
  // no longer mean an hour, the bare day is offered as the alternative.
  Expect(kGerman, TimeKind::kDeadline, "2026-03-13T18:00:00+01:00",
         {{"deadline 2026-03-16 2026-03-16T18:00 assumption_relevant X1 | deadline 2026-03-16", {"eod"}},
          {"date 2026-03-16 high assumption_minor X2", {"asap"}}});
  // For English, work ends at 17:00. The day is a Thursday, and 4 July 2026 falls on a Saturday
  // and is observed on Friday the 3rd, so the next workday is Monday the 6th.
  Expect(kEnglish, TimeKind::kDeadline, "2026-07-02T17:00:00-04:00",
         {{"deadline 2026-07-06 2026-07-06T17:00 assumption_relevant X1 | deadline 2026-07-06", {"eod"}},
          {"date 2026-07-06 high assumption_minor X2", {"asap"}}});
  // Late in the evening "später" moves to the next morning, here across the turn of the year and
  // onto a holiday.
  Expect(kGerman, TimeKind::kReminder, "2026-12-31T21:00:00+01:00",
         {{"point 2027-01-01T09:00 ambiguous V3 | point 2027-01-01T12:00", {"später"}}});
}

// Hours and minutes are added as elapsed time, not on the face of the clock, and the seconds of
// the start are kept.
TEST(Spans, CountFromNow) {
  const char* const now = "2026-03-29T01:30:17+01:00";  // clocks go forward in half an hour
  // One hour after 1:30:17 the clocks have just jumped from 2:00 to 3:00, so they show 3:30:17.
  Expect(kGerman, TimeKind::kReminder, now, {{"point 2026-03-29T03:30:17 sure R1", {"in einer Stunde"}}});
  // The start still lies before the jump and the end after it: the appointment lasts one hour
  // although the readings differ by two.
  Expect(kGerman, TimeKind::kAppointment, now,
         {{"point 2026-03-29T01:50:17 -2026-03-29T03:50:17 sure R1", {"in 20 Minuten"}}});
  // After 24 elapsed hours the clock shows an hour more than it did the day before.
  Expect(kGerman, TimeKind::kDeadline, now, {{"deadline 2026-03-30 2026-03-30T02:30:17 sure R1", {"in 24 Stunden"}}});
}

// Phrases may count from events that the caller passes in, or from daily routines such as lunch
// that need no entry.
TEST(Events, AreFoundByTheirTitle) {
  // The result is used unchecked, so every time given here has to be valid RFC 3339.
  const auto at = [](const char* time) { return *ParseRfc3339(time); };
  // The first event starts at 16:00 in Germany. The third begins exactly at the time of the
  // question.
  const Options options = {
      .events = {{"Zahnarzt", at("2026-03-11T15:00:00Z"), Time()},  // in another zone and without an end
                 {"Meeting Budget", at("2026-03-11T11:00:00+01:00"), at("2026-03-11T11:45:00+01:00")},
                 {"Meeting Ärzte", at("2026-03-11T10:00:00+01:00"), at("2026-03-11T11:00:00+01:00")}}};
  // Case does not matter for a title, and "Call" finds a "Meeting". Without a distance, "vor"
  // means 15 minutes earlier. The dentist has no end and is taken to last an hour, until 17:00, so
  // ten minutes after it is 17:10. "Meeting Ärzte" has already begun and is not found, which
  // leaves two events for a plain "nach dem Termin".
  Expect(
      kGerman, TimeKind::kReminder, kWednesday,
      {{"point 2026-03-11T10:45 assumption_minor E2", {"vor dem Meeting Budget", "vor dem Call mit BUDGET"}},
       {"point 2026-03-11T10:30 sure E2", {"eine halbe Stunde vor dem Meeting Budget"}},
       {"point 2026-03-11T11:45 sure E1", {"nach dem Meeting Budget"}},
       {"point 2026-03-11T17:10 sure E1", {"10 Minuten nach dem Termin Zahnarzt"}},
       {"ambiguous E3 | point 2026-03-11T11:45 | point 2026-03-11T17:00 -- mehrere passende Termine",
        {"nach dem Termin"}},
       {"not_understood E3 -- kein passender Termin im Kalender", {"nach dem Meeting Ärzte", "vor dem Call morgen"}}},
      options);
  // The end of a calendar event is known and gives a sure answer. The end of lunch is assumed to
  // be 13:00, with 14:00 as the alternative.
  Expect(kGerman, TimeKind::kAppointment, kWednesday,
         {{"point 2026-03-11T11:45 -2026-03-11T12:45 sure E1", {"nach dem Meeting Budget"}},
          {"point 2026-03-11T13:00 -2026-03-11T14:00 assumption_relevant E4"
           " | point 2026-03-11T14:00 -2026-03-11T15:00",
           {"nach dem Mittagessen"}}},
         options);
  // At 13:00 sharp today's lunch is over, so the next day's counts. With a weekday or a series,
  // lunch only supplies the hour, but a meeting belongs to its own day and cannot be moved to
  // Friday.
  Expect(kGerman, TimeKind::kReminder, "2026-03-11T13:00:00+01:00",
         {{"point 2026-03-12T13:00 assumption_relevant E4 | point 2026-03-12T14:00", {"nach dem Mittagessen"}},
          {"point 2026-03-13T13:00 approx assumption_minor E4 W1 U7", {"Freitag nach dem Mittagessen"}},
          {"recurrence 2026-03-12T13:00 FREQ=DAILY sure Q1", {"jeden Tag nach dem Mittagessen"}},
          {"not_understood -- Termin an einem anderen Tag", {"Freitag nach dem Meeting"}}});
}

TEST(Holidays, AreCountedFromInGermany) {
  // Easter Sunday is 5 April. "Vor Ostern" counts from Good Friday and gives the 2nd, and "nach
  // Ostern" comes after Easter Monday and gives the 7th, with the Monday of the next week as the
  // alternative. A stated distance counts from the Sunday itself: two days before is the 3rd. An
  // hour in the phrase removes the alternative.
  Expect(kGerman, TimeKind::kReminder, kWednesday,
         {{"point 2026-12-23T09:00 assumption_relevant H2 | point 2026-12-18T09:00",
           {"vor Weihnachten", "vor den Feiertagen", "vor Heiligabend"}},
          {"point 2026-04-02T09:00 assumption_relevant H2 | point 2026-04-03T09:00", {"vor Ostern"}},
          {"point 2026-04-07T09:00 assumption_relevant H2 | point 2026-04-13T09:00", {"nach Ostern"}},
          {"point 2026-04-07T10:00 assumption_relevant U3 H2", {"nach Ostern um 10"}},
          {"point 2026-04-03T09:00 assumption_minor H1 T2", {"zwei Tage vor Ostern"}},
          {"point 2026-12-24T10:00 assumption_minor U3 H1", {"am Tag vor Weihnachten um 10"}},
          {"point 2027-01-08T09:00 assumption_minor H1 T2", {"eine Woche nach Neujahr"}},
          {"point 2026-04-06T09:00 assumption_minor H1 T2", {"Montag nach Ostern"}},
          {"point 2026-05-26T09:00 assumption_relevant H2 | point 2026-06-01T09:00", {"nach Pfingsten"}},
          {"point 2026-12-28T09:00 assumption_relevant H2 | point 2027-01-04T09:00", {"nach Weihnachten"}},
          {"point 2027-01-04T09:00 assumption_minor H2", {"nach Silvester", "nach Neujahr"}},
          {"range 2026-04-03 2026-04-03..2026-04-06 assumption_minor H3", {"über Ostern"}},
          {"range 2026-05-23 2026-05-23..2026-05-25 assumption_minor H3", {"über Pfingsten"}},
          {"range 2026-12-24 2026-12-24..2026-12-26 assumption_minor H3", {"über Weihnachten"}},
          {"range 2027-01-01 2027-01-01..2027-01-01 assumption_minor H3", {"über Neujahr"}},
          {"range 2026-12-28 2026-12-28..2026-12-30 assumption_minor H3", {"zwischen den Jahren"}}});
  // 23 December 2022 is itself a Friday, so the day before Christmas Eve and the last Friday
  // before the holidays are the same and no alternative remains. The 27th is a Tuesday, which
  // leaves the following Monday as another reading.
  Expect(kGerman, TimeKind::kDeadline, "2022-12-01T10:00:00+01:00",
         {{"deadline 2022-12-23 assumption_minor H2", {"vor Weihnachten"}},
          {"date 2022-12-27 assumption_relevant H2 | date 2023-01-02", {"nach Weihnachten"}}});
  // The same days as for a reminder, but without an hour the appointment asks back.
  Expect(kGerman, TimeKind::kAppointment, kWednesday,
         {{"date 2026-04-07 ambiguous H2 | date 2026-04-13", {"nach Ostern"}}});
  // "Nach" still counts from the Easter that has just passed, so Friday is the 10th. "Vor" looks
  // ahead to the next one, on 28 March 2027.
  Expect(kGerman, TimeKind::kReminder, "2026-04-08T10:00:00+02:00",  // three days after Easter
         {{"point 2026-04-10T09:00 assumption_minor H1 T2", {"am Freitag nach Ostern"}},
          {"point 2027-03-26T09:00 assumption_minor H1 T2", {"am Freitag vor Ostern"}}});
  // The day before Christmas Eve is over, so the reminder is proposed in ten minutes and asks
  // back.
  Expect(kGerman, TimeKind::kReminder, "2026-12-24T10:00:00+01:00",
         {{"point 2026-12-24T10:10 ambiguous T3 | point 2026-12-25T09:00", {"vor Weihnachten"}}});
  // This year's days ended yesterday. In 2027 they begin on the 27th, a Monday; in 2026 the 27th
  // is a Sunday and they begin on the 28th.
  Expect(kGerman, TimeKind::kDeadline, "2026-12-31T10:00:00+01:00",
         {{"range 2027-12-27 2027-12-27..2027-12-30 assumption_minor H3", {"zwischen den Jahren"}}});
}

// The same wording with American holidays, whose days off differ: Christmas ends on the 25th,
// while in Germany it lasts until the 26th.
TEST(Holidays, AreCountedFromInTheUnitedStates) {
  // Labor Day is Monday, 7 September, so the day before it is Friday the 4th. Independence Day is
  // observed on Friday, 3 July, which makes Thursday the 2nd the likelier answer and the 3rd the
  // alternative. Thanksgiving runs from its Thursday to Sunday.
  Expect(kEnglish, TimeKind::kDeadline, "2026-03-11T10:00:00-04:00",
         {{"deadline 2026-12-23 assumption_relevant H2 | deadline 2026-12-18", {"vor christmas", "vor den feiertagen"}},
          {"deadline 2026-09-04 assumption_minor H2", {"vor laborday"}},
          {"deadline 2026-07-02 assumption_relevant H2 | deadline 2026-07-03", {"vor independenceday"}},
          {"date 2026-12-28 assumption_relevant H2 | date 2027-01-04", {"nach christmas"}},
          {"range 2026-11-26 2026-11-26..2026-11-29 assumption_minor H3", {"über thanksgiving"}},
          {"range 2026-04-03 2026-04-03..2026-04-06 assumption_minor H3", {"über easter"}},
          {"range 2026-12-24 2026-12-24..2026-12-25 assumption_minor H3", {"über christmas"}}});
  // On Christmas Day itself the answer is that of the next year. 25 December 2027 is a Saturday,
  // so the first workday after it is Monday the 27th.
  Expect(kEnglish, TimeKind::kDeadline, "2026-12-25T10:00:00-05:00",
         {{"date 2027-12-27 assumption_relevant H2 | date 2028-01-03", {"nach christmas"}}});
}

}  // namespace
}  // namespace kesp::lang::time
