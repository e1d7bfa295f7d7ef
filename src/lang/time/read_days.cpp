#include <utility>

#include "lang/time/reader.h"
#include "lang/time/words.h"

namespace kesp::lang::time {
namespace {

using Kind = DaySpec::Kind;

constexpr int kLastYear = 9999;

constexpr struct {
  std::string_view word;
  int days;
} kNear[] = {
    {"heute", 0},
    {"morgen", 1},
    {"übermorgen", 2},
    {"uebermorgen", 2},
};

constexpr struct {
  Form words;
  int days;
} kFromHoliday[] = {
    {"am? tag vor|nach", 1},
    {"N tag|tage|tagen vor|nach", 1},
    {"N woche|wochen vor|nach", 7},
};

// "3.5." and "24.12.25".
std::optional<DaySpec> Written(std::string_view text) {
  if (text.ends_with('.')) text.remove_suffix(1);
  const size_t end = text.find('.');
  if (end == std::string_view::npos) return std::nullopt;
  const std::string_view rest = text.substr(end + 1);
  const size_t border = rest.find('.');
  const std::optional<int> day = Digits(text.substr(0, end));
  const std::optional<int> month = Digits(rest.substr(0, border));
  if (!day || *day < 1 || *day > 31 || !month || *month < 1 || *month > 12) return std::nullopt;
  DaySpec date = {.kind = Kind::kDate, .day = *day, .month = *month};
  if (border == std::string_view::npos) return date;
  const std::optional<int> year = Digits(rest.substr(border + 1));
  if (!year || *year > kLastYear) return std::nullopt;
  date.year = *year < 100 ? 2000 + *year : *year;
  return date;
}

bool IsPlainDate(const DaySpec& day) { return day.kind == Kind::kDate && !day.weekday; }

// "Vom 3. bis 5. Mai" says the month once, "vom 14.7. bis zum 28.7.2014" the year: the latest such date before the
// last.
void CompleteDate(DaySpec& first, const DaySpec& last) {
  if (first.kind != Kind::kDate || last.kind != Kind::kDate || last.month == 0) return;
  if (first.month == 0) first.month = first.day <= last.day ? last.month : (last.month + 10) % 12 + 1;
  if (first.year != 0 || last.year == 0) return;
  first.year = last.year - (std::pair(first.month, first.day) > std::pair(last.month, last.day) ? 1 : 0);
}

}  // namespace

bool Reader::ReadDay() {
  const size_t lead = Is(0, "am", "an", "dem", "den", "der", "zum") ? 1 : 0;
  for (const auto& [word, days] : kNear) {
    if (Is(lead, word)) return TakeDay(lead + 1, {.rel = days});
  }
  const Modifier modifier = ModifierAt(lead);
  const size_t k = modifier == Modifier::kNone ? lead : lead + 1;
  if (Is(k, Word::kWeekday)) {
    return TakeDay(k + 1, {.kind = Kind::kWeekday, .weekday = static_cast<Weekday>(At(k).value), .modifier = modifier});
  }
  if (modifier != Modifier::kNone) return false;
  if (const Said<DaySpec> day = NthWeekdayAt(k)) return TakeDay(k + day.length, day.value);
  if (Is(k, Word::kHoliday)) return TakeDay(k + 1, {.kind = Kind::kHoliday, .holiday = At(k).text});
  if (ReadDayFromHoliday()) return true;

  const Said<DaySpec> date = DateAt(k);
  const bool begins_range = InRange() && Is(k + date.length, "bis");
  if (!date || (date.value.month == 0 && lead == 0 && !until_ && !phrase_.day && !begins_range)) return false;
  return TakeDay(k + date.length, date.value);
}

// "zwei Tage vor Ostern"
bool Reader::ReadDayFromHoliday() {
  for (const auto& [words, days] : kFromHoliday) {
    const Match match = Find(words);
    if (!match || !Is(match.length, Word::kHoliday) || match.number > kLongestDays) continue;
    const int after = Is(match.length - 1, "vor") ? -match.number * days : match.number * days;
    return TakeDay(match.length + 1, {.kind = Kind::kHoliday, .holiday = At(match.length).text, .off_days = after});
  }
  return false;
}

// "am ersten Montag im März"
Said<DaySpec> Reader::NthWeekdayAt(size_t k) const {
  if (!Is(k + 1, Word::kWeekday)) return {};
  const int nth = Is(k, Word::kOrdinal) ? At(k).value : Is(k, "letzten") ? -1 : 0;
  const size_t month = k + (Is(k + 2, "im") ? 3 : 2);
  if (nth == 0 || nth > 5 || !Is(month, Word::kMonth)) return {};
  const auto weekday = static_cast<Weekday>(At(k + 1).value);
  return {{.kind = Kind::kNthWeekday, .weekday = weekday, .day = nth, .month = At(month).value}, month + 1 - k};
}

// Whether the number is a day of the month without its dot: "15 März", "von 13 bis 15. Juli", "3. Mai bis 5".
bool Reader::IsDayNumber(size_t k) const {
  if (!Is(k, Word::kNumber) || At(k).article || Is(k + 1, "uhr")) return false;
  if (Is(k + 1, Word::kMonth)) return true;
  const bool ends_date = until_ && !phrase_.clock && phrase_.day && phrase_.day->kind == Kind::kDate;
  if (ends_date && At(k).value > phrase_.day->day) return true;
  const Match match = Find("bis zum|den? O", k + 1);
  return match && Is(k + 1 + match.length, Word::kMonth);
}

Said<DaySpec> Reader::DateAt(size_t k) const {
  if (const auto date = Written(At(k).text)) return {*date, 1};
  const Token& day = At(k);
  if ((day.word != Word::kOrdinal && !IsDayNumber(k)) || day.value < 1 || day.value > 31) return {};
  DaySpec date = {.kind = Kind::kDate, .day = day.value};
  const Token& month = At(k + 1);
  if (month.word == Word::kMonth) {
    date.month = month.value;
    const Token& year = At(k + 2);
    if (year.word != Word::kNumber || year.value <= 1900 || year.value > kLastYear) return {date, 2};
    date.year = year.value;
    return {date, 3};
  }
  if (month.word != Word::kOrdinal || month.value < 1 || month.value > 12) return {date, 1};
  date.month = month.value;
  return {date, 2};
}

bool Reader::TakeDay(size_t tokens, const DaySpec& day) {
  std::optional<DaySpec>& first = phrase_.day;
  if (until_) {
    until_ = false;
    if (!phrase_.rec && !first) phrase_.deadline = true;
    if (first) CompleteDate(*first, day);
    (phrase_.rec ? phrase_.until : first ? phrase_.day_end : first) = day;
  } else if (!first) {
    first = day;
  } else if (phrase_.in_weeks && first->off_days > 0 && day.IsPlainWeekday()) {
    // "in zwei Wochen am Freitag"
    const int weeks = first->off_days / 7;
    first = {.kind = Kind::kWeekday, .weekday = day.weekday, .modifier = Modifier::kNextWeek, .plus_weeks = weeks - 1};
    phrase_.in_weeks = false;
  } else if (first->kind == Kind::kOffset && day.IsPlainWeekday()) {  // "in einem Monat am Freitag"
    phrase_.undecided = true;
  } else if (first->IsPlainWeekday() && IsPlainDate(day)) {
    // "Montag, den 3. März"
    const auto weekday = first->weekday;
    first = day;
    first->weekday = weekday;
  } else if (IsPlainDate(*first) && day.IsPlainWeekday()) {
    first->weekday = day.weekday;
  } else {
    return false;
  }
  return Take(tokens);
}

}  // namespace kesp::lang::time
