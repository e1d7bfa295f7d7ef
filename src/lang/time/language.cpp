/*
 * Holds what differs between the two languages: holidays, phrases about holidays, words to rewrite
 * and a few switches. German() and English() each put their tables into one Language, built on the
 * first call and shared by all callers from then on. The tables are constants of the program, so
 * the views that a Language keeps of them stay valid. Loading the time zone is the one step that
 * can fail, and it ends the program.
 */
#include "lang/time/language.h"

#include <cstdio>
#include <cstdlib>

namespace kesp::lang::time {
namespace {

using enum Weekday;

// Without a month the day counts from Easter Sunday: Easter 2024 was 31 March, so "himmelfahrt",
// 39 days on, was 9 May. "bussundbettag" is the first Wednesday from 16 November on, which falls
// between the 16th and the 22nd. Two names may share a date, as "ostern" and "ostersonntag" do.
// Names must match the rewrites below, which join longer names into one word.
constexpr Holiday kBerlin[] = {
    {.name = "neujahr", .is_public = true, .month = 1, .day = 1},
    {.name = "frauentag", .is_public = true, .month = 3, .day = 8},
    {.name = "karfreitag", .is_public = true, .day = -2},
    {.name = "ostern", .day = 0},
    {.name = "ostersonntag", .day = 0},
    {.name = "ostermontag", .is_public = true, .day = 1},
    {.name = "maifeiertag", .is_public = true, .month = 5, .day = 1},
    {.name = "himmelfahrt", .is_public = true, .day = 39},
    {.name = "pfingsten", .day = 49},
    {.name = "pfingstsonntag", .day = 49},
    {.name = "pfingstmontag", .is_public = true, .day = 50},
    {.name = "tagdereinheit", .is_public = true, .month = 10, .day = 3},
    {.name = "bussundbettag", .month = 11, .day = 16, .weekday = wednesday},
    {.name = "heiligabend", .month = 12, .day = 24},
    {.name = "weihnachten", .is_public = true, .month = 12, .day = 25},
    {.name = "zweiter weihnachtstag", .is_public = true, .month = 12, .day = 26},
    {.name = "silvester", .month = 12, .day = 31},
};

// The nth weekday of a month is written as the first one on or after day 7 * (n - 1) + 1: 15 gives
// the third Monday, 22 the fourth Thursday. The last Monday of May starts at 25, as 31 - 6 = 25.
// "dayafterthanksgiving" starts at 23 and not at 22, or it could come before Thanksgiving: when
// the 22nd is a Friday, Thanksgiving is only on the 28th.
constexpr Holiday kUnitedStates[] = {
    {.name = "newyear", .is_public = true, .month = 1, .day = 1},
    {.name = "mlkday", .is_public = true, .month = 1, .day = 15, .weekday = monday},
    {.name = "presidentsday", .is_public = true, .month = 2, .day = 15, .weekday = monday},
    {.name = "valentinesday", .month = 2, .day = 14},
    {.name = "goodfriday", .day = -2},
    {.name = "easter", .day = 0},
    {.name = "eastermonday", .day = 1},
    {.name = "mothersday", .month = 5, .day = 8, .weekday = sunday},
    {.name = "memorialday", .is_public = true, .month = 5, .day = 25, .weekday = monday},
    {.name = "fathersday", .month = 6, .day = 15, .weekday = sunday},
    {.name = "juneteenth", .is_public = true, .month = 6, .day = 19},
    {.name = "independenceday", .is_public = true, .month = 7, .day = 4},
    {.name = "laborday", .is_public = true, .month = 9, .day = 1, .weekday = monday},
    {.name = "columbusday", .is_public = true, .month = 10, .day = 8, .weekday = monday},
    {.name = "halloween", .month = 10, .day = 31},
    {.name = "veteransday", .is_public = true, .month = 11, .day = 11},
    {.name = "thanksgiving", .is_public = true, .month = 11, .day = 22, .weekday = thursday},
    {.name = "dayafterthanksgiving", .month = 11, .day = 23, .weekday = friday},
    {.name = "christmaseve", .month = 12, .day = 24},
    {.name = "christmas", .is_public = true, .month = 12, .day = 25},
    {.name = "newyearseve", .month = 12, .day = 31},
};

using Second = HolidayRelation::Second;

// The third column is the holiday from which the numbers count. Over Easter is Easter Monday - 3
// to + 0, so Friday to Monday; over "pfingsten" is Saturday to Monday; over Christmas is 24 to 26
// December. After Christmas counts from the 24th plus 2, which is the 26th and still a public
// holiday here. Holidays named in the first and third columns must be in kBerlin.
constexpr HolidayRelation kGermanRelations[] = {
    {"weihnachten", Relation::kBefore, "heiligabend"},
    {"weihnachten", Relation::kAfter, "heiligabend", 2, 0, Second::kAfterNewYear},
    {"heiligabend", Relation::kAfter, "heiligabend", 0, 0, Second::kAfterNewYear},
    {"ostern", Relation::kAfter, "ostermontag", 0, 0, Second::kWeekLater},
    {"ostermontag", Relation::kAfter, "ostermontag", 0, 0, Second::kWeekLater},
    {"pfingsten", Relation::kAfter, "pfingstmontag", 0, 0, Second::kWeekLater},
    {"pfingstmontag", Relation::kAfter, "pfingstmontag", 0, 0, Second::kWeekLater},
    {"ostern", Relation::kOver, "ostermontag", -3, 0},
    {"pfingsten", Relation::kOver, "pfingsten", -1, 1},
    {"weihnachten", Relation::kOver, "heiligabend", 0, 2},
};

// Christmas is a day shorter than in the German table, as 26 December is no holiday in
// kUnitedStates: after it counts from the 25th, over it ends there. Over Thanksgiving is Thursday
// + 0 to + 3, so it runs to Sunday.
constexpr HolidayRelation kEnglishRelations[] = {
    {"christmas", Relation::kBefore, "christmaseve"},
    {"christmas", Relation::kAfter, "christmaseve", 1, 0, Second::kAfterNewYear},
    {"christmaseve", Relation::kAfter, "christmaseve", 0, 0, Second::kAfterNewYear},
    {"easter", Relation::kAfter, "eastermonday", 0, 0, Second::kWeekLater},
    {"easter", Relation::kOver, "eastermonday", -3, 0},
    {"thanksgiving", Relation::kOver, "thanksgiving", 0, 3},
    {"christmas", Relation::kOver, "christmaseve", 0, 1},
};

// German speakers mix in a few English words.
constexpr Rewrite kGermanRewrites[] = {
    {"end of next week", "bis ende nächster woche"},
    {"end of the week", "ende der woche"},
    {"next week", "nächste woche"},
    {"this week", "diese woche"},
    {"tomorrow", "morgen"},
    {"today", "heute"},
    {"tonight", "heute nacht"},
    {"morning", "früh"},
    {"evening", "abend"},
    {"afternoon", "nachmittag"},
    {"by", "bis"},
    {"at", "um"},
    {"monday", "montag"},
    {"tuesday", "dienstag"},
    {"wednesday", "mittwoch"},
    {"thursday", "donnerstag"},
    {"friday", "freitag"},
    {"saturday", "samstag"},
    {"sunday", "sonntag"},
    {"buß- und bettag", "bussundbettag"},
    {"buss- und bettag", "bussundbettag"},
    {"buß und bettag", "bussundbettag"},
    {"tag der deutschen einheit", "tagdereinheit"},
    {"tag der arbeit", "maifeiertag"},
    {"erster mai", "1. mai"},
    {"ersten mai", "1. mai"},
    {"heiliger abend", "heiligabend"},
    {"heiligen abend", "heiligabend"},
    {"internationaler frauentag", "frauentag"},
    {"christi himmelfahrt", "himmelfahrt"},
    {"monats letzten", "monatsletzten"},
};

// The grammar's own words are German for this Language too, so it needs this pair as well.
constexpr Rewrite kEnglishRewrites[] = {
    {"monats letzten", "monatsletzten"},
};

// The program holds the zone database, so a missing zone is a fault of the build.
Zone Load(const char* name) {
  // Runs while German() or English() builds its Language, so a missing zone shows at the first use
  // of that language and not at the start of the program.
  const auto zone = Zone::Load(name);
  if (zone) return *zone;
  std::fprintf(stderr, "timeparse: %s not available: %s\n", name, zone.error().text().c_str());
  std::abort();
}

}  // namespace

// The static is built once, even if several threads come first at the same time, and the reference
// stays good until the program ends. German() does not move public holidays that fall on a
// weekend.
const Language& German() {
  static const Language language = {
      .zone = Load("Europe/Berlin"),
      .rewrites = kGermanRewrites,
      .filler = "noch",
      .holidays = Holidays(kBerlin, false),
      .holiday_hint = "feiertag",
      .christmas = "weihnachten",
      .christmas_eve = "heiligabend",
      .relations = kGermanRelations,
      .end_of_work = 18,
      .two_ordinals = false,
      .whole_months = false,
  };
  return language;
}

// Unlike German(), this one gives a public holiday on a weekend its Friday or Monday, ends work an
// hour earlier, and accepts two ordinals in a series and whole months as periods.
const Language& English() {
  static const Language language = {
      .zone = Load("America/New_York"),
      .rewrites = kEnglishRewrites,
      .filler = "",
      .holidays = Holidays(kUnitedStates, true),
      .holiday_hint = "holiday",
      .christmas = "christmas",
      .christmas_eve = "christmaseve",
      .relations = kEnglishRelations,
      .end_of_work = 17,
      .two_ordinals = true,
      .whole_months = true,
  };
  return language;
}

}  // namespace kesp::lang::time
