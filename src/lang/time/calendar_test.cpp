/*
 * Pins down calendar arithmetic, the instants behind clock readings when summer time starts or
 * ends, and the holiday tables of German and English. Expected values are mostly literals; the
 * loop over ISO weeks instead checks functions against each other. Days enter as text through Day,
 * and instants are compared as RFC 3339 text, which shows the offset as well. Holidays are looked
 * up by table key through German() and English(), and by spoken name through NamedDay, which is
 * told no language.
 */
#include "lang/time/calendar.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "lang/time/language.h"
#include "lang/time/named_days.h"

namespace kesp::lang::time {
namespace {

using enum Weekday;

// The text becomes midnight in UTC and is read back in that same zone, so no offset can move it to
// a neighbouring day. It must be a full date such as "2026-03-11", because the parsed time is used
// without a check.
CivilDay Day(std::string_view text) { return DayOf(*ParseRfc3339(std::string(text) + "T00:00:00Z")); }

TEST(Calendar, MonthsKeepTheDayOrEndEarlier) {
  // February has no 31st, so the day is cut to the 28th, or to the 29th in the leap year 2028, and
  // does not spill into March.
  EXPECT_EQ(AddMonths(CivilDay(2026, 1, 31), 1), CivilDay(2026, 2, 28));
  EXPECT_EQ(AddMonths(CivilDay(2028, 1, 31), 1), CivilDay(2028, 2, 29));
  EXPECT_EQ(AddMonths(CivilDay(2026, 1, 15), -1), CivilDay(2025, 12, 15));
  // More than a year back: twelve of the 14 months lead to March 2025, the other two to January.
  EXPECT_EQ(AddMonths(CivilDay(2026, 3, 15), -14), CivilDay(2025, 1, 15));
  EXPECT_EQ(LastOfMonth(CivilDay(2026, 12, 1)), CivilDay(2026, 12, 31));

  EXPECT_TRUE(Exists(2028, 2, 29));
  EXPECT_FALSE(Exists(2027, 2, 29));
  // Month 13 and day 0 must be refused too, not carried into a neighbouring year or month.
  EXPECT_FALSE(Exists(2027, 13, 1));
  EXPECT_FALSE(Exists(2027, 1, 0));
}

TEST(Calendar, WeeksStartOnMonday) {
  // A Sunday is the last day of its week, so its Monday lies six days back and not one day ahead.
  const CivilDay sunday(2026, 3, 8);
  EXPECT_EQ(MondayOf(sunday), CivilDay(2026, 3, 2));
  EXPECT_EQ(MondayOf(CivilDay(2026, 3, 2)), CivilDay(2026, 3, 2));
  // Asked on a Sunday for a Sunday, the strict form goes a full week on, while the other below
  // returns the day itself.
  EXPECT_EQ(NextWeekday(sunday, Weekday::sunday), CivilDay(2026, 3, 15));
  EXPECT_EQ(OnOrAfterWeekday(sunday, Weekday::sunday), sunday);
  EXPECT_EQ(OnOrAfterWeekday(sunday, saturday), CivilDay(2026, 3, 14));
}

TEST(Calendar, IsoWeeksCrossTheNewYear) {
  // 1 January 2026 is a Thursday. ISO week 1 is the one that holds the year's first Thursday, so
  // it starts in December 2025, and a year that begins on a Thursday has 53 weeks.
  EXPECT_EQ(IsoWeekMonday({2026, 1}), CivilDay(2025, 12, 29));
  EXPECT_EQ(IsoWeeksInYear(2026), 53);
  EXPECT_EQ(IsoWeeksInYear(2027), 52);
  // Goes through the Mondays from week 1 of 2020 up to 31 December 2029. Each week is looked up by
  // its Sunday, which may already lie in the next year, and must lead back to the Monday it came
  // from.
  for (CivilDay monday(2019, 12, 30); monday.year() < 2030; monday += 7) {
    const IsoWeek week = IsoWeekOf(monday + 6);
    EXPECT_EQ(IsoWeekMonday(week), monday) << monday;
    EXPECT_LE(week.number, IsoWeeksInYear(week.year)) << monday;
  }
}

TEST(Calendar, SummerTimeSkipsAndRepeatsReadings) {
  struct Case {
    const char* zone;
    std::string_view day;
    int hour;
    int minute;
    WallTime::Kind kind;
    const char* time;
    const char* other;
  };
  using enum WallTime::Kind;
  // What a default Time looks like as text; a reading that exists once must leave `other` like
  // this.
  const char* const unset = "0001-01-01T00:00:00Z";
  // In Berlin clocks jump from 2:00 to 3:00 on 29 March 2026. 2:30 lies half an hour behind the
  // start of the gap, so `time` is 3:30 and `other` 1:30. Hour 26 on 24 October is 2:00 on the
  // 25th and falls into the repeated hour. Lord Howe shifts by only half an hour, so 1:45 comes
  // twice but 1:15 once.
  const Case cases[] = {
      {"Europe/Berlin", "2026-03-29", 2, 30, kSkipped, "2026-03-29T03:30:00+02:00", "2026-03-29T01:30:00+01:00"},
      {"Europe/Berlin", "2026-03-29", 1, 59, kOnce, "2026-03-29T01:59:00+01:00", unset},
      {"Europe/Berlin", "2026-03-29", 3, 0, kOnce, "2026-03-29T03:00:00+02:00", unset},
      {"Europe/Berlin", "2026-10-25", 2, 0, kTwice, "2026-10-25T02:00:00+02:00", "2026-10-25T02:00:00+01:00"},
      {"Europe/Berlin", "2026-10-25", 2, 59, kTwice, "2026-10-25T02:59:00+02:00", "2026-10-25T02:59:00+01:00"},
      {"Europe/Berlin", "2026-10-25", 3, 0, kOnce, "2026-10-25T03:00:00+01:00", unset},
      {"Europe/Berlin", "2026-10-25", 1, 59, kOnce, "2026-10-25T01:59:00+02:00", unset},
      {"Europe/Berlin", "2026-10-24", 26, 30, kTwice, "2026-10-25T02:30:00+02:00", "2026-10-25T02:30:00+01:00"},
      {"Europe/Berlin", "2026-12-31", 24, 0, kOnce, "2027-01-01T00:00:00+01:00", unset},
      {"America/New_York", "2026-03-08", 2, 30, kSkipped, "2026-03-08T03:30:00-04:00", "2026-03-08T01:30:00-05:00"},
      {"America/New_York", "2026-11-01", 1, 30, kTwice, "2026-11-01T01:30:00-04:00", "2026-11-01T01:30:00-05:00"},
      {"Australia/Lord_Howe", "2026-04-05", 1, 45, kTwice, "2026-04-05T01:45:00+11:00", "2026-04-05T01:45:00+10:30"},
      {"Australia/Lord_Howe", "2026-04-05", 1, 15, kOnce, "2026-04-05T01:15:00+11:00", unset},
      {"UTC", "2026-03-29", 2, 30, kOnce, "2026-03-29T02:30:00Z", unset},
  };
  for (const auto& [zone, day, hour, minute, kind, time, other] : cases) {
    const WallTime wall = Wall(Day(day), hour, minute, *Zone::Load(zone));
    EXPECT_EQ(wall.kind, kind) << zone << " " << time;
    // The offset in the text is what tells the first 2:00 of a night from the second, as both show
    // the same clock time.
    EXPECT_EQ(Rfc3339(wall.time), time);
    EXPECT_EQ(Rfc3339(wall.other), other) << time;
  }
}

TEST(Calendar, RoundsUpToTheNextStepOfTheHour) {
  // Seconds are dropped before rounding: 10:05:59.9 counts as 10:05, which 5 divides, and stays
  // there, while 10:07:30 moves on to 10:10. The last case carries through hour, day and year.
  for (const auto& [time, rounded] : std::vector<std::pair<const char*, const char*>>{
           {"2026-03-11T10:07:30+01:00", "2026-03-11T10:10:00+01:00"},
           {"2026-03-11T10:05:59.9+01:00", "2026-03-11T10:05:00+01:00"},
           {"2026-12-31T23:58:00+01:00", "2027-01-01T00:00:00+01:00"},
       }) {
    EXPECT_EQ(Rfc3339(CeilMinutes(*ParseRfc3339(time), 5)), rounded);
  }
}

TEST(Holidays, EasterSundays) {
  // 22 March and 25 April are the earliest and the latest date that Easter can have.
  for (const CivilDay& easter : {CivilDay(1818, 3, 22), CivilDay(1943, 4, 25), CivilDay(2024, 3, 31),
                                 CivilDay(2025, 4, 20), CivilDay(2026, 4, 5), CivilDay(2027, 3, 28)}) {
    EXPECT_EQ(German().holidays.Next("ostern", CivilDay(easter.year(), 1, 1)), easter);
  }
}

struct Date {
  std::string_view name;
  std::string_view from;
  std::string_view date;
};

void ExpectNext(const Holidays& holidays, std::span<const Date> dates) {
  // The start day itself counts: from 25 December Christmas is that day, from the 26th it is a
  // year later.
  for (const auto& [name, from, date] : dates)
    EXPECT_EQ(ToText(holidays.Next(name, Day(from))), date) << name << " from " << from;
}

TEST(Holidays, NextDatesInGermany) {
  // Good Friday of 2026 is 3 April, so a search from the 4th must work out Easter of 2027 anew.
  // Bußtag is the Wednesday before 23 November: the 22nd in 2023, the 19th in 2025.
  ExpectNext(German().holidays, std::vector<Date>{
                                    {"weihnachten", "2026-12-25", "2026-12-25"},
                                    {"weihnachten", "2026-12-26", "2027-12-25"},
                                    {"karfreitag", "2026-04-04", "2027-03-26"},
                                    {"himmelfahrt", "2026-03-11", "2026-05-14"},
                                    {"pfingstmontag", "2026-03-11", "2026-05-25"},
                                    {"bussundbettag", "2023-01-01", "2023-11-22"},
                                    {"bussundbettag", "2025-01-01", "2025-11-19"},
                                });
}

TEST(Holidays, NextDatesInTheUnitedStates) {
  const std::string_view start = "2026-01-01";
  // Memorial Day is the last Monday of May, not the fourth: in 2027 that is the fifth, on the
  // 31st. The day after Thanksgiving hangs on the fourth Thursday, which is why it can be a fifth
  // Friday.
  ExpectNext(English().holidays, std::vector<Date>{
                                     {"newyear", start, start},
                                     {"mlkday", start, "2026-01-19"},
                                     {"presidentsday", start, "2026-02-16"},
                                     {"mothersday", start, "2026-05-10"},
                                     {"memorialday", start, "2026-05-25"},
                                     {"memorialday", "2027-01-01", "2027-05-31"},
                                     {"fathersday", start, "2026-06-21"},
                                     {"laborday", start, "2026-09-07"},
                                     {"columbusday", start, "2026-10-12"},
                                     {"thanksgiving", start, "2026-11-26"},
                                     {"dayafterthanksgiving", start, "2026-11-27"},
                                     {"dayafterthanksgiving", "2024-01-01", "2024-11-29"},  // the fifth Friday
                                     {"eastermonday", "2026-04-07", "2027-03-29"},
                                 });
}

// A name that the table lacks would be read as a date of nothing.
TEST(Holidays, LanguagesNameTheirOwnHolidays) {
  for (const Language* language : {&German(), &English()}) {
    const auto known = [&](std::string_view name) {
      // Exactly one entry is wanted, so a name listed twice fails like one that is absent.
      return std::ranges::count(language->holidays.days(), name, &Holiday::name) == 1;
    };
    EXPECT_TRUE(known(language->christmas));
    EXPECT_TRUE(known(language->christmas_eve));
    for (const HolidayRelation& relation : language->relations) {
      EXPECT_TRUE(known(relation.holiday)) << relation.holiday;
      EXPECT_TRUE(known(relation.counted_from)) << relation.counted_from;
    }
  }
}

TEST(Holidays, AreAskedForByName) {
  const struct {
    std::string_view date;
    std::vector<std::string_view> names;
  } days[] = {
      {"2026-12-25", {"Weihnachten", "christmas day", " zu Weihnachten?"}},
      {"2027-01-01", {"Neujahr", "New Year’s Day"}},
      {"2026-05-10", {"zum Muttertag?", "Mother's Day"}},
      {"2026-07-04", {"the fourth of July"}},
      {"2026-04-05", {"Ostern", "Easter Sunday"}},
      {"2026-04-03", {"Karfreitag", "Good Friday"}},
      {"2026-05-14", {"Vatertag", "Christi Himmelfahrt"}},
      {"2026-06-04", {"Fronleichnam"}},
      {"2026-06-21", {"father's day"}},
      {"2026-05-25", {"Memorial Day", "Pfingstmontag"}},
      {"2026-09-07", {"Labor Day"}},
      {"2026-11-18", {"Buß- und Bettag"}},
      {"2026-11-26", {"Thanksgiving"}},
  };
  for (const auto& [date, names] : days) {
    for (const std::string_view name : names) {
      // Asked on 11 March 2026, so New Year's Day is that of 2027 while the later holidays are
      // still those of 2026.
      const auto day = NamedDay(name, Day("2026-03-11"));
      EXPECT_EQ(day ? ToText(*day) : "", date) << name;
      EXPECT_EQ(NamedDay(name, *day), day) << name << " is asked for on the day itself";
      // One day too late leads to the following year. Movable feasts shift by some weeks, hence a
      // lower bound of 300 days instead of an exact distance.
      EXPECT_GT(NamedDay(name, *day + 1), *day + 300) << name;
    }
  }
  // The whole text must be a name: an article alone or a name followed by a year is none.
  for (const std::string_view other : {"", "?", "the ", "Urlaub", "Ostern 2030"}) {
    EXPECT_FALSE(NamedDay(other, Day("2026-03-11"))) << other;
  }
}

TEST(Holidays, PublicOnesAreNoWorkdays) {
  const Holidays& berlin = German().holidays;
  EXPECT_TRUE(berlin.IsPublic(CivilDay(2026, 12, 26)));
  EXPECT_FALSE(berlin.IsWorkday(CivilDay(2027, 3, 8)));   // Women's Day, a Monday
  EXPECT_TRUE(berlin.IsWorkday(CivilDay(2026, 12, 24)));  // a Thursday
  EXPECT_TRUE(berlin.IsWorkday(CivilDay(2026, 11, 18)));  // Day of Repentance
  EXPECT_TRUE(berlin.IsWorkday(CivilDay(2021, 12, 27)));  // nothing moves to the Monday
  // From Maundy Thursday the search passes Good Friday, the weekend and Easter Monday, and ends on
  // Tuesday.
  EXPECT_EQ(berlin.NextWorkdayAfter(CivilDay(2026, 4, 2)), CivilDay(2026, 4, 7));
  EXPECT_EQ(berlin.LastWorkdayUpTo(CivilDay(2026, 4, 6)), CivilDay(2026, 4, 2));

  const Holidays& us = English().holidays;
  // A holiday on a Saturday is also kept on the Friday before, one on a Sunday on the Monday
  // after. 4 July 2026 is a Saturday, so both the 3rd and the 4th are public. 31 December 2027
  // stands in for New Year's Day of 2028, so the table has to look into the next year.
  for (const CivilDay& day : {CivilDay(2026, 7, 3), CivilDay(2026, 7, 4), CivilDay(2027, 6, 18), CivilDay(2027, 12, 24),
                              CivilDay(2027, 12, 31), CivilDay(2029, 11, 12), CivilDay(2023, 1, 2)}) {
    EXPECT_TRUE(us.IsPublic(day)) << day;
  }
  // The day after Thanksgiving has a name in the table but is a workday. 6 July 2026 is one as
  // well, since the Saturday holiday moved back and not forward.
  for (const CivilDay& day : {CivilDay(2026, 12, 24), CivilDay(2026, 11, 27), CivilDay(2026, 7, 6)}) {
    EXPECT_TRUE(us.IsWorkday(day)) << day;
  }
  EXPECT_EQ(us.NextWorkdayAfter(CivilDay(2026, 7, 2)), CivilDay(2026, 7, 6));
  EXPECT_EQ(us.LastWorkdayBefore(CivilDay(2026, 7, 6)), CivilDay(2026, 7, 2));
  EXPECT_EQ(us.FirstWorkdayFrom(CivilDay(2026, 12, 27)), CivilDay(2026, 12, 28));
  // "Up to" includes the day itself, a Wednesday here.
  EXPECT_EQ(us.LastWorkdayUpTo(CivilDay(2026, 12, 30)), CivilDay(2026, 12, 30));
}

}  // namespace
}  // namespace kesp::lang::time
