/*
 * Checks the grammar by reading whole phrases and comparing a short text of the result. The
 * overloads of Told turn a Phrase and its parts into that text, and Expect runs a table of cases
 * through ReadPhrase and Told. A case is the expected text followed by the wordings that must all
 * give it. A refused phrase yields its error message instead, so both kinds stand in the same
 * tables. Most tables use German(); those with English() show what depends on the Language.
 */
#include "lang/time/grammar.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::time {
namespace {

// This table and those below are indexed by the value of an enumerator, so their order must follow
// the enums.
constexpr std::string_view kWeekdays[] = {"mon", "tue", "wed", "thu", "fri", "sat", "sun"};
// These end in a blank because the weekday follows directly. A plain weekday has no modifier and
// prints as "mon".
constexpr std::string_view kModifiers[] = {"", "this ", "coming ", "next ", "afternext ", "nextweek "};
constexpr std::string_view kDayparts[] = {"",       "frueh",      "morgens", "vormittag",
                                          "mittag", "nachmittag", "abend",   "nacht"};
constexpr std::string_view kPeriods[] = {"week",      "weekend", "weekpart",    "kw",   "month",
                                         "monthpart", "quarter", "quarterpart", "year", "yearpart"};
// The blank comes first here, since the part follows the kind: "monthpart end".
constexpr std::string_view kParts[] = {"", " start", " middle", " end"};
constexpr std::string_view kFrequencies[] = {"daily", "weekly", "monthly", "yearly"};
constexpr std::string_view kRelations[] = {"before", "after", "over", "between years"};

// Does not check the range, so a new enumerator needs its entry in the table before a case can
// print it.
auto Name(const auto& names, auto value) { return names[static_cast<size_t>(value)]; }

std::string Told(const DaySpec& day) {
  const std::string weekday = day.weekday ? std::string(Name(kWeekdays, *day.weekday)) : "";
  // Whole weeks on top of the day: "Montag in zwei Wochen" prints as "mon +2w".
  const std::string weeks = day.plus_weeks == 0 ? "" : Format(" +{}w", day.plus_weeks);
  switch (day.kind) {
    case DaySpec::Kind::kRel: return Format("+{}", day.rel) + weeks;
    case DaySpec::Kind::kWeekday: return std::string(Name(kModifiers, day.modifier)) + weekday + weeks;
    // A negative number counts from the end of the month: "am letzten Freitag im März" is "#-1 fri
    // 3.".
    case DaySpec::Kind::kNthWeekday: return Format("#{} {} {}.", day.day, weekday, day.month);
    // What was not said prints as 0, so "am 3." is "3.0.0". A weekday stands right before the
    // date, as in "mon3.3.0".
    case DaySpec::Kind::kDate: return weekday + Format("{}.{}.{}", day.day, day.month, day.year);
    // The name alone, without weekday or off_days.
    case DaySpec::Kind::kHoliday: return std::string(day.holiday);
    case DaySpec::Kind::kOffset: break;
  }
  // The plus is part of the text and not a sign, so one day less and one month more prints as
  // "+-1d1m". The "~" tells "in acht Tagen", rounded to a week as "+7d0m~", from "in 8 Tagen",
  // which is "+8d0m".
  return Format("+{}d{}m{}", day.off_days, day.off_months, day.off_rounded ? "~" : "");
}

std::string Told(const ClockSpec& clock) {
  // The marks come in a fixed order: "?" for bare, "x" for viertel_x, "~" for approx, "+" or "-"
  // for the sign of short_of, then the rule. "viertel 8" has three of them and prints as
  // "7:15?xU5".
  return Format("{}:{:02}{}{}{}{}{}", clock.h, clock.m, clock.bare ? "?" : "", clock.viertel_x ? "x" : "",
                clock.approx ? "~" : "",
                clock.short_of == 0  ? ""
                : clock.short_of > 0 ? "+"
                                     : "-",
                clock.rule);
}

std::string Told(const PeriodSpec& period) {
  // One number serves for the month and for n, which works as long as at most one of them is set:
  // "im März" is 3 + 0, "KW 12" is 0 + 12. The "!" sets "kommendes Wochenende" apart from other
  // periods that lie one ahead.
  return Format("{}{} {}{} {}", Name(kPeriods, period.kind), Name(kParts, period.part), period.rel,
                period.coming ? "!" : "", period.month + period.n);
}

std::string Told(const RecSpec& rec) {
  std::string told = Format("{} {}", Name(kFrequencies, rec.freq), rec.interval);
  for (const int nth : rec.nths) told += Format(" #{}", nth);
  for (const Weekday weekday : rec.by_day) told += Format(" {}", Name(kWeekdays, weekday));
  // by_month is repeated after each day, and 0 means that no month was named: "15.0" is the 15th
  // of every month, "3.10" the third of October, "-1.0" the last day of each month.
  for (const int day : rec.by_month_days) told += Format(" {}.{}", day, rec.by_month);
  // This is the part of the day that belongs to the series, as in "jeden Morgen", which prints
  // "rec=daily 1 morgens". In "jeden Montag morgen" it belongs to the phrase and follows after a
  // comma.
  if (rec.daypart != Daypart::kNone) told += Format(" {}", Name(kDayparts, rec.daypart));
  return told;
}

std::string Told(const EventSpec& event) {
  // Without an offset the text ends in a blank, which the expected texts must repeat: "event=after
  // '' 13 ".
  return Format("{} '{}' {} {}", event.before ? "before" : "after", event.name, event.routine,
                event.offset ? ToText(*event.offset) : "");
}

std::string Told(const HolRelSpec& relation) {
  // "zwischen den Jahren" names no holiday, so its text ends in a blank too.
  return Format("{} {}", Name(kRelations, relation.rel), relation.holiday);
}

// The parts that are there, each with its name.
std::string Told(const Phrase& phrase) {
  std::vector<std::string> parts;
  // For optional parts. The overloads of Told that it calls must stand above this function to be
  // found.
  const auto add = [&parts](std::string_view name, const auto& part) {
    if (part) parts.push_back(Format("{}={}", name, Told(*part)));
  };
  // The text is built even when `there` is false. So kDayparts needs an entry for Daypart::kNone,
  // although that entry is never shown here.
  const auto add_text = [&parts](bool there, const std::string& text) {
    if (there) parts.push_back(text);
  };
  // From here on the order of the calls is the order in the expected texts, whatever the order of
  // the words: "morgen 8" and "8 morgen" both give "day=+1, at=8:00?".
  add_text(phrase.unsupported, "unsupported");
  add_text(phrase.undecided, "undecided");
  // Printed as a number, so reordering the enumerators of Special changes the expected texts.
  add_text(phrase.special != Special::kNone, Format("special={}", static_cast<int>(phrase.special)));
  add_text(phrase.deadline, "due");
  add_text(phrase.ab, "ab");
  add("day", phrase.day);
  add("to", phrase.day_end);
  add("period", phrase.period);
  add("rec", phrase.rec);
  add("until", phrase.until);
  add_text(phrase.count != 0, Format("count={}", phrase.count));
  add("event", phrase.event);
  add("holiday", phrase.hol_rel);
  add_text(phrase.daypart != Daypart::kNone, std::string(Name(kDayparts, phrase.daypart)));
  add("at", phrase.clock);
  add("end", phrase.clock_end);
  // An end without a start, as in "bis 9". With a start, as in "von 7 bis 9", the end is in
  // clock_end.
  add("only end", phrase.only_end);
  // A duration of zero means that none was said. A span counts from now ("in 20 Minuten"), a dur
  // tells how long something takes ("für zwei Stunden").
  add_text(phrase.span != Duration(0), "in " + ToText(phrase.span));
  add_text(phrase.dur != Duration(0), "for " + ToText(phrase.dur));
  add_text(phrase.all_day, "all day");
  return text::Join(parts, ", ");
}

void Expect(const Language& language, const std::vector<core::Case>& cases) {
  const auto read = [&language](std::string_view words) {
    const auto phrase = ReadPhrase(Tokens(words, language), language);
    // The error takes the place of the result, so a case can also fix which word is quoted.
    return phrase ? Told(*phrase) : phrase.error();
  };
  core::Expect(read, cases);
}

// An hour on its own stays open and gets the "?", even with "Uhr" after it, while "19 Uhr" or "7
// Uhr 30" is settled. "halb" and "viertel" count towards the hour that is named: "halb 8" is 7:30,
// "viertel 8" is 7:15 and "5 nach halb 8" is 7:30 + 5 = 7:35. Twelve wraps to 0 here, so "viertel
// nach 12" is 0:15 and "halb eins" is 0:30.
TEST(Grammar, Clocks) {
  // The refusals at the end of the table quote the word where reading stopped. "um 25 Uhr" and "um
  // 7:60" quote "um", because a clock that does not fit as a whole gives up none of its words. In
  // "um 3 Tage" the 3 must not pass for an hour, and "um 7 um 8" shows that a second clock is
  // refused.
  Expect(German(), {
                       {"at=7:00?", {"um 7", "um sieben Uhr", "bitte um 7", "um Punkt sieben", "7", "sieben"}},
                       {"at=1:00?", {"um eins", "um ein Uhr", "um 1"}},
                       {"at=19:00U1", {"um 19 Uhr", "um 19", "19 h", "19:00", "19.00 Uhr"}},
                       {"at=7:30U1", {"um 7 Uhr 30", "7:30", "um 7.30 Uhr", "um 7 30", "um sieben dreißig"}},
                       {"at=7:30?U5", {"halb 8", "um halb acht Uhr"}},
                       {"at=0:30?U5", {"halb eins", "halb ein Uhr"}},
                       {"at=0:15?U5", {"viertel nach 12"}},
                       {"at=7:45?U5", {"viertel vor 8", "dreiviertel acht", "um fünfzehn vor acht"}},
                       {"at=7:15?xU5", {"viertel 8"}},
                       {"at=7:35?U5", {"5 nach halb 8"}},
                       {"at=7:25?U5", {"fünf vor halb acht"}},
                       {"at=8:20?U5", {"um 20 nach 8"}},
                       {"at=7:00?~", {"um ca. 7", "ca. um 7", "gegen 7 Uhr", "ungefaehr um 7"}},
                       {"at=7:00?+", {"kurz nach 7"}},
                       {"at=12:00U6", {"um Mittag"}},
                       {"mittag", {"Mittag", "am Mittag", "mittags"}},
                       // The midnight that ends the day is not the one that begins it.
                       {"at=24:00U1", {"24 Uhr", "um 24", "24:00"}},
                       {"at=24:30U1", {"24 Uhr 30", "24:30"}},
                       {"at=24:00U6", {"Mitternacht", "um Mitternacht"}},
                       {"at=0:00U1", {"0 Uhr", "um null Uhr", "0:00"}},
                       {"at=7:00?, end=9:00?", {"von 7 bis 9", "um 7 bis spätestens 9 Uhr", "von 7-9 Uhr"}},
                       {"only end=9:00?", {"bis 9", "spätestens um 9"}},
                       {"ab, at=8:00?", {"ab 8"}},
                       {"day=+1, at=8:00?", {"morgen 8", "morgen, 8 Uhr", "8 morgen"}},
                       {"day=fri, at=8:00?", {"acht am Freitag"}},
                       {"nicht verstanden: \"10\"", {"10 vor 8"}},
                       {"nicht verstanden: \"halb\"", {"halb 13"}},
                       {"nicht verstanden: \"um\"", {"um 3 Tage", "um 7 um 8", "um 25 Uhr", "um 7:60"}},
                   });
}

// "Morgen einen Kuchen backen" says nothing about one o'clock.
TEST(Grammar, ArticlesAreNoTimes) {
  // "um eins" and "um ein Uhr" are times, but an inflected "eine" or "einen" is not, and "halb
  // ein" needs its "Uhr". "in einer Stunde" makes sure that the article still counts as a number
  // in a length. In "morgen einen" the day has been read already, so the error quotes "einen".
  Expect(German(), {
                       {"nicht verstanden: \"einen\"", {"morgen einen", "morgen einen Kuchen", "morgen bis einen"}},
                       {"nicht verstanden: \"eine\"", {"um 16 Uhr eine", "morgen um 9 eine", "eine nach halb acht"}},
                       {"nicht verstanden: \"um\"", {"um eine", "um eine vor acht"}},
                       {"nicht verstanden: \"halb\"", {"halb ein"}},
                       {"in 1h0m0s", {"in einer Stunde"}},
                   });
}

// "morgen" is the day after today or a part of the day, depending on what stands around it. Alone,
// and even as "am Morgen", it is the day. Behind a day or a series it is the part of the day, so
// "morgen morgen" is "+1, morgens". After "ab" it is the day again: "jeden Montag ab morgen".
TEST(Grammar, Days) {
  // In a range the start borrows what it lacks from the end: "vom 13. bis zum 15. Juli" starts on
  // 13.7. "28.12. bis 3.1.2027" starts in 2026, since 28 December 2027 would lie after the end.
  // Nothing flows the other way, so "3. August bis 17" leaves the month of the end open. "Montag
  // in 3 Tagen" is read but undecided, because only whole weeks can be added to a weekday. A lone
  // "3." is refused, as it may belong to "3. Stock"; "am 3." is a date.
  Expect(German(),
         {
             {"day=+0", {"heute", "today"}},
             {"day=+1", {"morgen", "am Morgen", "noch morgen"}},
             {"day=+1, morgens", {"morgen morgen", "morgen am Morgen"}},
             {"rec=weekly 1 mon, morgens", {"jeden Montag morgen", "jeden Montag am Morgen"}},
             {"ab, day=+1, rec=weekly 1 mon", {"jeden Montag ab morgen"}},
             {"day=+2, abend", {"übermorgen Abend", "uebermorgen abends"}},
             {"day=sat", {"Samstag", "am Sonnabend"}},
             {"day=sat, nachmittag", {"Samstagnachmittag", "am Sonnabendnachmittag"}},
             {"day=mon, morgens", {"Montagmorgen", "am Montagmorgen"}},
             {"day=next mon", {"nächsten Montag", "am nächsten Montag"}},
             {"day=afternext fri", {"übernächsten Freitag"}},
             {"day=nextweek mon", {"nächste Woche Montag", "Montag nächste Woche", "kommende Woche am Montag"}},
             {"day=this thu", {"diesen Donnerstag", "diese Woche Donnerstag", "Donnerstag diese Woche"}},
             {"day=nextweek mon +1w", {"übernächste Woche Montag"}},
             {"day=mon +2w", {"Montag in zwei Wochen", "Montag in vierzehn Tagen", "Montag in 14 Tagen"}},
             {"day=this fri +2w", {"diesen Freitag in zwei Wochen"}},
             {"day=+0 +1w", {"heute in acht Tagen", "heute in einer Woche"}},
             {"day=+7d0m~", {"in acht Tagen"}},
             {"day=+8d0m", {"in 8 Tagen"}},
             {"day=+0d6m", {"in einem halben Jahr", "in sechs Monaten"}},
             {"day=3.5.0", {"3.5.", "am 3. Mai", "dritten Mai", "3. 5."}},
             {"day=24.12.2025", {"24.12.25", "am 24. Dezember 2025"}},
             {"day=mon3.3.0", {"Montag, den 3. März", "am 3. März, Montag"}},
             {"day=3.0.0", {"am 3.", "zum dritten", "auf den 3."}},
             {"day=15.3.0", {"am 15 März", "15 März"}},
             {"day=#1 mon 3.", {"am ersten Montag im März"}},
             {"day=#-1 fri 3.", {"am letzten Freitag im März"}},
             {"day=ostern", {"Ostern", "an Ostern"}},
             {"due, day=fri", {"bis Freitag", "bis spätestens zum Freitag", "spätestens Freitag"}},
             {"day=mon, to=fri", {"von Montag bis Freitag"}},
             {"day=13.7.0, to=15.7.0", {"vom 13. bis zum 15. Juli", "von 13 bis 15. Juli", "vom 13.-15. Juli"}},
             {"day=28.12.2026, to=3.1.2027", {"28.12. bis 3.1.2027", "vom 28. bis 3. Januar 2027"}},
             {"day=3.8.0, to=17.0.0", {"3. August bis 17"}},
             // After "bis" these count from today and do not belong to the day before them.
             {"day=+0, to=+1", {"heute bis morgen"}},
             {"day=mon, to=+14d0m", {"Montag bis in zwei Wochen"}},
             {"nicht verstanden: \"3.\"", {"3.", "3. Stock"}},
             {"day=+1 +1w", {"morgen in einer Woche"}},
             {"day=+1d1m", {"morgen in einem Monat"}},
             {"undecided, day=mon", {"Montag in 3 Tagen"}},
             {"nicht verstanden: \"dienstag\"", {"Montag Dienstag"}},
             {"nicht verstanden: \"3.13.\"", {"3.13."}},
             {"nicht verstanden: \"thanksgiving\"", {"Thanksgiving"}},
             {"„bis“ ohne Ziel", {"morgen bis", "spätestens", "bis später"}},
         });
  // The words of the grammar stay German with English(). What changes is the Language: its table
  // knows "thanksgiving", and "noch" is filler for German() alone.
  Expect(English(), {{"day=thanksgiving", {"thanksgiving"}}, {"nicht verstanden: \"noch\"", {"noch morgen"}}});
}

// An ordinal means different things by the word after it. Before a day or a week it is the
// interval: "jeden dritten Tag" is daily 3, "jede zweite Woche" is weekly 2. Before a weekday it
// picks one in each month: "jeden zweiten Dienstag" is monthly with #2. A sixth Monday is refused,
// since a month has five at most.
TEST(Grammar, Series) {
  // A length limits the series by a count where it can: a daily series for one week is 7 times,
  // Mondays for four weeks are 4. A month has no fixed number of Mondays, so it becomes an end
  // date, one month less a day; from 3 March that is 2 April. "am 1. und 15." is monthly without
  // saying so, but "am 1. und 2. Mai" is refused. "jedes Jahr am 24." lacks its month, while the
  // year in "jedes Jahr 3.10.2020" is dropped.
  Expect(German(),
         {
             {"rec=daily 1", {"täglich", "jeden Tag", "täglich einmal"}},
             {"rec=weekly 1 mon tue wed thu fri", {"werktags", "wochentags", "unter der Woche"}},
             {"rec=weekly 1 sat sun", {"jedes Wochenende", "samstags und sonntags"}},
             {"rec=weekly 1 mon wed fri",
              {"montags, mittwochs und freitags", "jeden Montag, Mittwoch und Freitag",
               "jeden Montag, jeden Mittwoch, und jeden Freitag"}},
             {"rec=weekly 1 sun", {"sonntags", "jeden Sonntag"}},
             {"rec=daily 3", {"alle drei Tage", "jeden dritten Tag"}},
             {"rec=weekly 2", {"alle 2 Wochen", "jede zweite Woche"}},
             {"rec=weekly 2 fri", {"alle 2 Wochen am Freitag", "alle 2 Wochen Freitag", "alle zwei Wochen freitags"}},
             {"rec=monthly 1 #2 tue", {"jeden zweiten Dienstag", "jeden zweiten Dienstag im Monat"}},
             {"rec=monthly 1 #-1 fri", {"jeden letzten Freitag im Monat"}},
             {"rec=monthly 1 -1.0", {"jeden Monatsletzten", "jeden letzten Tag im Monat"}},
             {"rec=monthly 1 15.0", {"jeden Monat am 15."}},
             {"rec=yearly 1 3.10", {"jedes Jahr am 3. Oktober", "jedes Jahr 3.10.2020"}},
             {"rec=daily 1 morgens", {"jeden Morgen"}},
             {"rec=weekly 1 fri, abend", {"freitagabends", "freitags abends"}},
             {"rec=weekly 1 mon, until=fri, at=8:30U1", {"jeden Montag bis Freitag um 8 Uhr 30"}},
             {"ab, day=mon, rec=daily 1, until=3.5.0", {"täglich ab Montag bis 3. Mai"}},
             {"rec=daily 1, count=10", {"täglich zehnmal", "täglich 10 mal"}},
             {"nicht verstanden: \"jeden\"", {"jeden 6. Montag", "jeden Montag jeden Dienstag"}},
             {"nicht verstanden: \"und\"", {"jeden 1. und 3. Montag", "am 1. und 2. Mai"}},
             {"rec=weekly 1", {"wöchentlich", "jede Woche"}},
             {"rec=monthly 1", {"monatlich", "jeden Monat"}},
             {"rec=monthly 1 1.0 15.0",
              {"am 1. und 15.", "monatlich am 1. und 15.", "jeden Monat am 1. und am 15.", "jeden 1. und 15."}},
             {"rec=daily 1, count=7", {"jeden Tag für eine Woche", "täglich für die nächsten 7 Tage"}},
             {"rec=weekly 1 mon, count=4", {"jeden Montag für vier Wochen"}},
             {"rec=weekly 1 mon, until=+-1d1m", {"jeden Montag für einen Monat"}},
             {"nicht verstanden: \"jedes\"", {"jedes Jahr am 24."}},
             {"nicht verstanden: \"alle\"", {"alle Tage", "alle 0 Tage"}},
         });
  // English() sets two_ordinals, which German() does not; there the same kind of phrase stops at
  // "und". Both ordinals must differ and lie within the five weeks of a month.
  Expect(English(), {
                        {"rec=monthly 1 #1 #3 mon", {"jeden 1. und 3. montag im monat"}},
                        {"nicht verstanden: \"und\"", {"jeden 1. und 1. montag", "jeden 1. und 6. montag"}},
                    });
}

// The first number is how far the period lies ahead, the second names it: "nächste Woche" is 1 0,
// "KW 12" is 0 12. Quarters go from 1 to 4, so "Ende 5. Quartal" fails.
TEST(Grammar, Periods) {
  // A phrase holds one period, so "im März im Mai" stops at the second "im". "Woche" alone says
  // nothing of when and is refused.
  Expect(German(), {
                       {"period=week 1 0", {"nächste Woche", "in der kommenden Woche", "next week"}},
                       {"period=weekend 0 0", {"am Wochenende", "übers Wochenende"}},
                       {"period=weekend 1! 0", {"kommendes Wochenende", "am kommenden Wochenende"}},
                       {"period=year 1 0", {"nächstes Jahr"}},
                       {"period=monthpart end 0 0", {"Ende des Monats", "am Monatsende", "Ende diesen Monats"}},
                       {"due, period=monthpart end 0 5", {"bis Ende Mai", "spätestens Ende Mai"}},
                       {"period=weekpart middle 1 0", {"Mitte nächster Woche", "Mitte der nächsten Woche"}},
                       {"period=yearpart start 1 0", {"Anfang nächsten Jahres", "Anfang nächstes Jahr"}},
                       {"period=quarterpart end 0 2", {"Ende Q2", "am Ende 2. Quartal"}},
                       {"period=quarter 0 3", {"im 3. Quartal", "Q3"}},
                       {"period=kw 0 12", {"KW 12", "kw12", "in der Kalenderwoche 12", "in der 12. KW"}},
                       {"period=month 0 3", {"im März"}},
                       {"nicht verstanden: \"ende\"", {"Ende 5. Quartal", "Ende des 2. Quartals"}},
                       {"nicht verstanden: \"im\"", {"im März im Mai"}},
                       {"nicht verstanden: \"woche\"", {"Woche"}},
                       {"nicht verstanden: \"dieses\"", {"dieses Jahr"}},
                   });
  // Whole months are checked with English(), which sets whole_months; German() does not.
  Expect(English(), {{"period=month 1 0", {"nächsten monat"}}, {"period=month 0 0", {"diesen monat"}}});
}

// "in" starts a span from now. A length without "in" needs something to belong to: "um 9 zwei
// Stunden" is fine, "2 Stunden" alone is not.
TEST(Grammar, SpansAndLengths) {
  // In "um 14 Uhr 2 Stunden" the 2 is already taken when reading stops, just as "um 7 30" is 7:30,
  // so the error quotes "stunden" and not "2".
  Expect(German(), {
                       {"in 20m0s", {"in 20 Minuten", "in zwanzig min"}},
                       {"in 30m0s", {"in einer halben Stunde"}},
                       {"in 1h30m0s", {"in anderthalb Stunden", "in einer Stunde 30 Minuten"}},
                       {"in 1h10m0s", {"in einer Stunde und zehn Minuten"}},
                       {"in 2h30m0s", {"in zweieinhalb Stunden"}},
                       {"at=9:00?, for 2h0m0s", {"um 9 zwei Stunden", "um 9 für zwei Stunden"}},
                       {"day=+1, all day", {"morgen ganztägig", "morgen den ganzen Tag"}},
                       {"nicht verstanden: \"2\"", {"2 Stunden"}},
                       {"nicht verstanden: \"stunden\"", {"um 14 Uhr 2 Stunden"}},
                   });
}

// The name of an event is open, but the word before it is not: "nach dem Essen" is neither a
// meeting nor a routine and is refused at "nach". Names come out in lower case, with "mit" left
// out.
TEST(Grammar, EventsHolidaysAndSpecialWords) {
  // Filler alone, as in "also, bitte", is an empty phrase and no error. " (!) " leaves no tokens
  // at all and is refused as empty.
  Expect(German(), {
                       {"event=before 'anna' 0 10m0s", {"10 Minuten vor dem Termin mit Anna"}},
                       {"event=before '' 0 30m0s", {"eine halbe Stunde vor dem Meeting"}},
                       {"event=before '' 0 15m0s", {"eine Viertelstunde vor dem Meeting"}},
                       {"event=after 'anna' 0 , at=5:00?", {"nach dem Meeting mit Anna, um 5"}},
                       {"event=after 'q3 planung' 0 ", {"nach dem Call Q3 Planung"}},
                       {"event=after '' 13 ", {"nach dem Mittagessen"}},
                       {"holiday=before weihnachten", {"vor Weihnachten", "vor den Feiertagen"}},
                       {"holiday=over pfingsten", {"über Pfingsten", "übers Pfingsten"}},
                       {"holiday=between years ", {"zwischen den Jahren"}},
                       {"special=1, due", {"bis eod", "spätestens eod"}},
                       {"unsupported", {"wenn ich zuhause bin, morgen", "bis wenn"}},
                       {"", {"also, bitte"}},
                       {"leerer Ausdruck", {"", " (!) "}},
                       {"nicht verstanden: \"nach\"", {"nach dem Essen"}},
                       {"nicht verstanden: \"bald\"", {"bald bald"}},
                   });
  // "den feiertagen" stands for the Christmas of the Language, so the name differs from the German
  // case above.
  Expect(English(), {{"holiday=after christmas", {"nach den feiertagen", "nach christmas"}}});
}

// Each would overflow a date, or keep a resolver busy for years.
TEST(Grammar, RefusesNumbersBeyondAnyCalendar) {
  // The limit is a hundred years, and several of these are one step beyond it: 36525 days are 100
  // * 365.25, 876600 hours are 36525 * 24, and 5218 weeks are 36526 days. The number with twenty
  // digits does not even fit into 64 bits.
  for (const std::string_view words :
       {"in 999999999 Minuten", "in 876601 Stunden", "in 99999999999999999999 Stunden", "in 36526 Tagen",
        "in 999999999 Wochen", "in 1201 Monaten", "in 101 Jahren", "alle 999999999 Tage", "alle 5218 Wochen",
        "jeden 999999999. Tag", "3.5.10000", "3. Mai 10000", "um 9 für 999999999 Stunden"}) {
    // Any error will do here. The words are printed on failure, since the loop would not tell
    // which one it was.
    EXPECT_FALSE(ReadPhrase(Tokens(words, German()), German())) << words;
  }
  // The last values that are still accepted.
  Expect(German(), {{"day=+36525d0m", {"in 36525 Tagen"}}, {"day=3.5.9999", {"3.5.9999"}}});
}

}  // namespace
}  // namespace kesp::lang::time
