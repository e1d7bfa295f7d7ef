// All in which the time grammar and its resolvers differ between the languages. Both read German words: English phrases
// reach the grammar translated.
#pragma once

#include <span>
#include <string_view>

#include "base/zone.h"
#include "lang/time/holidays.h"

namespace kesp::lang::time {

// Whole words that stand for others, in lower case.
struct Rewrite {
  std::string_view words;
  std::string_view replacement;
};

enum class Relation { kBefore, kAfter, kOver, kBetweenYears };

// How people count around one holiday. Without an entry they count from its next date, and "über" it is that day.
struct HolidayRelation {
  // What else "nach" may mean: the Monday of the next week, or the start of the new year.
  enum class Second { kNone, kWeekLater, kAfterNewYear };

  std::string_view holiday;
  Relation relation;
  std::string_view counted_from;  // the holiday whose next date counts
  int first = 0;                  // days from there to the base, or to the first day of "über"
  int last = 0;                   // to the last day of "über"
  Second second = Second::kNone;
};

struct Language {
  Zone zone;                          // of phrases for which the caller names none
  std::span<const Rewrite> rewrites;  // the first that fits wins
  std::string_view filler;            // a word without effect beside those of both languages
  Holidays holidays;
  std::string_view holiday_hint;
  std::string_view christmas;      // what "vor den Feiertagen" means
  std::string_view christmas_eve;  // where a series "bis Weihnachten" ends
  std::span<const HolidayRelation> relations;
  int end_of_work;    // the hour
  bool two_ordinals;  // "jeden 1. und 3. Montag"
  bool whole_months;  // "nächsten Monat"
};

const Language& German();
const Language& English();

}  // namespace kesp::lang::time
