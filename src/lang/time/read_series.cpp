#include "base/contains.h"
#include "lang/time/reader.h"

namespace kesp::lang::time {
namespace {

using enum RecSpec::Freq;

enum class Tells : uint8_t { kNothing, kWorkdays, kWeekend, kInterval, kWhichWeekday, kDayOfMonth, kDate };

// The first that fits wins.
constexpr struct SeriesForm {
  Form words;
  RecSpec::Freq freq;
  Tells tells = Tells::kNothing;
  int number = 0;  // when the words have no other
} kForms[] = {
    {"täglich|taeglich", kDaily},
    {"werktags|wochentags", kWeekly, Tells::kWorkdays},
    {"unter der woche", kWeekly, Tells::kWorkdays},
    {"E wochenende", kWeekly, Tells::kWeekend},
    {"A", kWeekly},
    {"alle N tag|tage", kDaily, Tells::kInterval},
    {"alle N woche|wochen", kWeekly, Tells::kInterval},
    {"alle N monate", kMonthly, Tells::kInterval},
    {"E woche", kWeekly},
    {"E tag", kDaily},
    {"E D", kDaily},
    {"E W", kWeekly},
    {"E O tag", kDaily, Tells::kInterval},
    {"E O woche", kWeekly, Tells::kInterval},
    {"E O W", kMonthly, Tells::kWhichWeekday},
    {"E O und P W", kMonthly, Tells::kWhichWeekday},
    {"E letzten W", kMonthly, Tells::kWhichWeekday, -1},
    {"E letzten tag", kMonthly, Tells::kDayOfMonth, -1},
    {"E monatsletzten", kMonthly, Tells::kDayOfMonth, -1},
    {"E monatsersten", kMonthly, Tells::kDayOfMonth, 1},
    {"E monat", kMonthly},
    {"E jahr am?", kYearly, Tells::kDate},
    {"E", kYearly, Tells::kDate},
    {"E O", kMonthly, Tells::kDayOfMonth},
};

// The day of a series that did not name it: "alle zwei Wochen am Montag", "jeden Monat am ersten Montag".
constexpr SeriesForm kDays[] = {
    {"am? W", kWeekly},
    {"A", kWeekly},
    {"am|den O W", kMonthly, Tells::kWhichWeekday},
    {"am|den? letzten W", kMonthly, Tells::kWhichWeekday, -1},
    {"am|den? letzten tag", kMonthly, Tells::kDayOfMonth, -1},
    {"am|den O", kMonthly, Tells::kDayOfMonth},
};

// "montags, mittwochs und freitags", "jeden Montag und jeden Mittwoch"
constexpr Form kOtherDays[] = {",|und und? E? W", ",|und und? A"};

// "am 1. und 15."
constexpr Form kOtherDate = ",|und und? am|den? O";

int LongestInterval(RecSpec::Freq freq) {
  if (freq == kMonthly) return kLongestMonths;
  return freq == kWeekly ? kLongestDays / 7 : kLongestDays;
}

// False when the number makes no sense.
bool Note(const SeriesForm& form, const Match& match, RecSpec& rec) {
  const int number = form.number != 0 ? form.number : match.number;
  switch (form.tells) {
    case Tells::kInterval: rec.interval = number; return number >= 1 && number <= LongestInterval(rec.freq);
    case Tells::kWhichWeekday:
      rec.nths = {number};
      if (match.second != 0) rec.nths.push_back(match.second);
      return number <= 5 && match.second <= 5 && number != match.second;
    case Tells::kDayOfMonth: rec.by_month_days = {number}; return number <= 31;
    case Tells::kWorkdays:
      rec.by_day = {Weekday::monday, Weekday::tuesday, Weekday::wednesday, Weekday::thursday, Weekday::friday};
      return true;
    case Tells::kWeekend: rec.by_day = {Weekday::saturday, Weekday::sunday}; return true;
    default: return true;
  }
}

bool NamesDay(const RecSpec& rec) { return !rec.by_day.empty() || !rec.by_month_days.empty(); }

}  // namespace

// Gives the place behind the day.
size_t Reader::ReadDayOfSeries(size_t k, RecSpec& rec) const {
  if (NamesDay(rec)) return k;
  for (const SeriesForm& form : kDays) {
    const Match match = form.freq == rec.freq ? Find(form.words, k) : Match();
    RecSpec with_day = rec;
    if (!match || !Note(form, match, with_day)) continue;
    if (match.weekday) with_day.by_day = {*match.weekday};
    rec = std::move(with_day);
    return k + match.length;
  }
  return k;
}

size_t Reader::ReadOtherDays(size_t k, std::vector<Weekday>& days) const {
  for (const Form& form : kOtherDays) {
    const Match match = Find(form, k);
    if (!match || Contains(days, *match.weekday)) continue;
    days.push_back(*match.weekday);
    return ReadOtherDays(k + match.length, days);
  }
  return k;
}

size_t Reader::ReadOtherDates(size_t k, std::vector<int>& days) const {
  const Match match = Find(kOtherDate, k);
  const bool is_date = match && match.number <= 31 && !Contains(days, match.number);
  if (!is_date || Is(k + match.length, Word::kMonth) || Is(k + match.length, Word::kWeekday)) return k;
  days.push_back(match.number);
  return ReadOtherDates(k + match.length, days);
}

// "Am 1. und 15." is said of every month.
bool Reader::ReadDates() {
  const Match first = Find("am|den O");
  if (!first || first.number > 31) return false;
  std::vector<int> days = {first.number};
  const size_t length = ReadOtherDates(first.length, days);
  if (days.size() == 1) return false;
  phrase_.rec = RecSpec{.freq = kMonthly, .by_month_days = std::move(days)};
  return Take(length);
}

// "jeden April", "jedes Jahr im April", "jedes Quartal": on which day?
bool Reader::ReadUndecidedSeries() {
  const Match yearly = Find("E jahr im");
  const size_t k = yearly ? yearly.length : Find("E").length;
  if (k == 0 || (!Is(k, Word::kMonth) && !Is(k, "quartal"))) return false;
  phrase_.undecided = true;
  phrase_.rec = Is(k, "quartal") ? RecSpec{.freq = kMonthly, .interval = 3, .by_month_days = {1}}
                                 : RecSpec{.freq = kYearly, .by_month_days = {1}, .by_month = At(k).value};
  return Take(k + 1);
}

bool Reader::ReadSeries() {
  if (phrase_.rec) return false;
  if (ReadUndecidedSeries() || ReadDates()) return true;
  for (const SeriesForm& form : kForms) {
    const Match match = Find(form.words);
    if (!match || (match.second != 0 && !language_.two_ordinals)) continue;
    RecSpec rec = {.freq = form.freq, .daypart = match.daypart};
    if (match.weekday) rec.by_day = {*match.weekday};
    if (!Note(form, match, rec)) continue;

    if (rec.freq == kDaily && rec.interval % 7 == 0) {  // "alle 14 Tage am Montag"
      rec.freq = kWeekly;
      rec.interval /= 7;
    }
    size_t length = ReadDayOfSeries(match.length, rec);
    if (rec.freq == kWeekly && !rec.by_day.empty()) length = ReadOtherDays(length, rec.by_day);
    if (!rec.by_month_days.empty()) length = ReadOtherDates(length, rec.by_month_days);
    if (form.tells == Tells::kDate) {
      const Said<DaySpec> date = DateAt(length);
      if (!date || date.value.month == 0) continue;
      rec.by_month = date.value.month;
      rec.by_month_days = {date.value.day};
      length += date.length;
    }
    if (Is(length, Word::kWeekday)) continue;  // "jeden 6. Montag"
    // "jeden ersten Montag im Monat"
    if (form.freq == kMonthly && Is(length, "im") && Is(length + 1, "monat")) length += 2;
    phrase_.rec = std::move(rec);
    return Take(length);
  }
  return false;
}

}  // namespace kesp::lang::time
