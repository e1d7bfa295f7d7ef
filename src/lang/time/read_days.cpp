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

}  // namespace

bool IsPlainWeekday(const DaySpec& day) { return day.kind == Kind::kWeekday && day.modifier == Modifier::kNone; }

bool Reader::ReadDay() {
  const size_t lead = Is(0, "am", "an", "den", "der", "zum") ? 1 : 0;
  for (const auto& [word, days] : kNear) {
    if (Is(lead, word)) return TakeDay(lead + 1, {.rel = days});
  }
  const Modifier modifier = ModifierAt(lead);
  const size_t k = modifier == Modifier::kNone ? lead : lead + 1;
  if (Is(k, Word::kWeekday)) {
    return TakeDay(k + 1, {.kind = Kind::kWeekday, .weekday = static_cast<Weekday>(At(k).value), .modifier = modifier});
  }
  if (modifier != Modifier::kNone) return false;
  if (Is(k, Word::kHoliday)) return TakeDay(k + 1, {.kind = Kind::kHoliday, .holiday = At(k).text});

  const Said<DaySpec> date = DateAt(k);
  if (!date || (date.value.month == 0 && lead == 0 && !until_ && !phrase_.day)) return false;
  return TakeDay(k + date.length, date.value);
}

Said<DaySpec> Reader::DateAt(size_t k) const {
  if (const auto date = Written(At(k).text)) return {*date, 1};
  const Token& day = At(k);
  if (day.word != Word::kOrdinal || day.value < 1 || day.value > 31) return {};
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
    (phrase_.rec ? phrase_.until : first ? phrase_.day_end : first) = day;
  } else if (!first) {
    first = day;
  } else if (IsPlainWeekday(*first) && IsPlainDate(day)) {
    // "Montag, den 3. März"
    const auto weekday = first->weekday;
    first = day;
    first->weekday = weekday;
  } else if (IsPlainDate(*first) && IsPlainWeekday(day)) {
    first->weekday = day.weekday;
  } else {
    return false;
  }
  return Take(tokens);
}

}  // namespace kesp::lang::time
