// A time phrase as it was said, before anybody asks what day it is. The grammar fills it, resolvers only read it. Its
// texts are names of the language's table, so a phrase outlives the tokens it was read from.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration.h"
#include "base/zone.h"
#include "lang/time/language.h"

namespace kesp::lang::time {

enum class Daypart : uint8_t {
  kNone,
  kFrueh,  // "früh", earlier than "morgens"
  kMorgens,
  kVormittag,
  kMittag,
  kNachmittag,
  kAbend,
  kNacht,
};

enum class Special : uint8_t {
  kNone,
  kEod,      // by the end of work
  kAsap,     // as soon as possible
  kSoon,     // "bald"
  kPast,     // "gestern"
  kLater,    // "später"
  kTimely,   // "zeitnah"
  kSomeday,  // "irgendwann"
  kSoonish,  // "demnächst"
};

// "diesen", "kommenden", "nächsten", "übernächsten", and a weekday "nächste Woche".
enum class Modifier : uint8_t { kNone, kThis, kComing, kNext, kAfterNext, kNextWeek };

struct DaySpec {
  enum class Kind : uint8_t { kRel, kWeekday, kNthWeekday, kDate, kHoliday, kOffset };

  Kind kind = Kind::kRel;
  int rel = 0;                     // kRel: days after today
  std::optional<Weekday> weekday;  // kWeekday, kNthWeekday; kDate and kHoliday when one was said beside it
  Modifier modifier = Modifier::kNone;
  int plus_weeks = 0;  // of kWeekday and of today: "Montag in zwei Wochen"
  int day = 0;         // kDate; of kNthWeekday which one in the month, -1 for the last
  int month = 0;       // kNthWeekday, kDate; 0 when none was said
  int year = 0;        // kDate; 0 when none was said
  std::string_view holiday;
  int off_days = 0;  // kOffset, after the months; kDate, after it; kHoliday, after it and before the weekday
  int off_months = 0;
  bool off_rounded = false;  // kOffset: "in acht Tagen" is a week

  // A weekday that no word such as "nächsten" settles.
  bool IsPlainWeekday() const { return kind == Kind::kWeekday && modifier == Modifier::kNone; }
};

struct ClockSpec {
  int h = 0;  // 24 after the midnight that ends the day: "Mitternacht", "24 Uhr", "24:30"
  int m = 0;
  bool bare = false;       // may be morning or evening; h is 0 to 12
  bool midnight = false;   // said by its name
  bool viertel_x = false;  // "viertel acht", which not everybody understands alike
  bool approx = false;
  int short_of = 0;       // 1 for "kurz nach", -1 for "kurz vor"
  std::string_view rule;  // the code of the form that was read, or none
};

struct PeriodSpec {
  enum class Kind : uint8_t {
    kWeek,
    kWeekend,
    kWeekPart,
    kKw,
    kMonth,
    kMonthPart,
    kQuarter,
    kQuarterPart,
    kYear,
    kYearPart
  };
  enum class Part : uint8_t { kNone, kAnfang, kMitte, kEnde };

  Kind kind = Kind::kWeek;
  int rel = 0;          // 0 this one, 1 the next, 2 the one after
  bool coming = false;  // "kommendes Wochenende" leaves no doubt which one
  Part part = Part::kNone;
  int month = 0;  // a named one
  int n = 0;      // the number of the calendar week or quarter
};

struct RecSpec {
  enum class Freq : uint8_t { kDaily, kWeekly, kMonthly, kYearly };

  Freq freq = Freq::kDaily;
  int interval = 1;
  std::vector<Weekday> by_day;
  std::vector<int> nths;           // which ones of that weekday in the month; -1 for the last
  std::vector<int> by_month_days;  // -1 for the last
  int by_month = 0;
  Daypart daypart = Daypart::kNone;  // "jeden Abend"
};

struct EventSpec {
  bool before = false;
  std::optional<Duration> offset;
  std::string name;  // said words, in lower case; may be empty
  int routine = 0;   // the hour of a daily routine in place of an event
};

struct HolRelSpec {
  Relation rel = Relation::kBefore;
  std::string_view holiday;  // none between the years
};

struct Phrase {
  bool unsupported = false;  // bound to a place or a state: "wenn ich zuhause bin"
  bool undecided = false;    // names no day that everybody would take: "jeden April", "Freitag in einem Monat"
  Special special = Special::kNone;
  std::optional<DaySpec> day;
  std::optional<DaySpec> day_end;
  std::optional<PeriodSpec> period;
  bool to_period = false;  // from the day to the period: "Montag bis Ende März"; else the day is one of it
  Daypart daypart = Daypart::kNone;
  std::optional<ClockSpec> clock;
  std::optional<ClockSpec> clock_end;
  std::optional<ClockSpec> only_end;  // "bis 17 Uhr" without a start
  bool ab = false;                    // "ab" was said
  Duration dur{};                     // of an appointment
  bool all_day = false;
  Duration span{};        // from now
  bool deadline = false;  // "bis" led to the day, the period or the end of work
  std::optional<RecSpec> rec;
  std::optional<DaySpec> until;  // the last day of the series
  int count = 0;                 // of its occurrences
  std::optional<EventSpec> event;
  std::optional<HolRelSpec> hol_rel;
  bool in_weeks = false;  // the day was said in weeks from today: "in zwei Wochen"
};

}  // namespace kesp::lang::time
