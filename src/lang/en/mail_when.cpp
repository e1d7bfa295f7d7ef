#include "lang/en/mail_when.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "lang/en/words.h"

namespace kesp::lang::en {
namespace {

using core::Window;
using requests::MailCalendar;
using requests::Since;

constexpr std::string_view kLeads[] = {"during", "from", "in", "over", "the", "within"};

struct Period {
  std::string_view phrase;
  Window (MailCalendar::*window)(int64_t back) const;
  int back;
};

constexpr Period kPeriods[] = {
    {"today", &MailCalendar::Day, 0},        {"yesterday", &MailCalendar::Day, 1},
    {"this week", &MailCalendar::Week, 0},   {"last week", &MailCalendar::Week, 1},
    {"this month", &MailCalendar::Month, 0}, {"last month", &MailCalendar::Month, 1},
    {"this year", &MailCalendar::Year, 0},   {"last year", &MailCalendar::Year, 1},
};

// Behind "since" only these and a weekday are understood.
constexpr std::string_view kStarts[] = {"yesterday", "last week"};

constexpr time::ValueWord kMonths[] = {
    {"january", 1}, {"february", 2}, {"march", 3},     {"april", 4},    {"may", 5},       {"june", 6},
    {"july", 7},    {"august", 8},   {"september", 9}, {"october", 10}, {"november", 11}, {"december", 12},
};

constexpr time::ValueWord kNumbers[] = {
    {"two", 2},   {"three", 3}, {"four", 4}, {"five", 5},      {"six", 6},     {"seven", 7},
    {"eight", 8}, {"nine", 9},  {"ten", 10}, {"fourteen", 14}, {"thirty", 30},
};

constexpr time::ValueWord kUnits[] = {{"days", 1}, {"weeks", 7}};

std::optional<Window> FindPeriod(std::string_view phrase, const MailCalendar& calendar) {
  const auto* const period = std::ranges::find(kPeriods, phrase, &Period::phrase);
  if (period == std::end(kPeriods)) return std::nullopt;
  return (calendar.*period->window)(period->back);
}

std::optional<Window> SinceWhen(std::string_view start, const MailCalendar& calendar) {
  if (const auto* const weekday = std::ranges::find(kWeekdays, start); weekday != kWeekdays.end()) {
    return Since(calendar.LastWeekday(static_cast<Weekday>(weekday - kWeekdays.begin())));
  }
  if (!Contains(kStarts, start)) return std::nullopt;
  return FindPeriod(start, calendar).transform(requests::Since);
}

}  // namespace

std::optional<Window> MailWhen(std::string_view phrase, const Time& now) {
  const MailCalendar calendar(now);
  const std::string lower = text::Lower(text::Trim(phrase));
  std::string_view rest = requests::WithoutLeads(lower, kLeads);
  if (time::Take(rest, "since")) return SinceWhen(rest, calendar);
  if (const auto period = FindPeriod(rest, calendar)) return period;
  if (const auto month = NamedMonth(rest, kMonths, calendar)) return month;

  if (!time::Take(rest, "last") && !time::Take(rest, "past")) return std::nullopt;
  if (const auto* const weekday = std::ranges::find(kWeekdays, rest); weekday != kWeekdays.end()) {
    return calendar.WeekdayBefore(static_cast<Weekday>(weekday - kWeekdays.begin()));
  }
  const std::optional<int64_t> days = requests::CountDays(rest, kNumbers, kUnits);
  if (!days) return std::nullopt;
  return Since(calendar.Day(*days - 1));  // today is one of them
}

}  // namespace kesp::lang::en
