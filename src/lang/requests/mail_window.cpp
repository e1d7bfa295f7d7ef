/*
 * Works out the time windows in which a mail must have come, and reads counts of days and names of
 * months from text. MailCalendar fixes today and the zone when it is built; its methods reckon in
 * whole civil days, months or years, and Between alone turns the two ends into moments.
 */
#include "lang/requests/mail_window.h"

#include <algorithm>
#include <vector>

#include "base/expression.h"
#include "base/number.h"
#include "base/text.h"
#include "lang/time/calendar.h"

namespace kesp::lang::requests {
namespace {

const Expression kMonth(R"(^(\p{L}+)(?:\s+(\d{4}))?$)");

}  // namespace

MailCalendar::MailCalendar(const Time& now) : today_(time::DayOf(now)), zone_(now.zone()) {}

core::Window MailCalendar::Day(int64_t back) const { return Between(today_ - back, today_ - back + 1); }

core::Window MailCalendar::Week(int64_t back) const {
  const CivilDay monday = time::MondayOf(today_) - 7 * back;
  return Between(monday, monday + 7);
}

core::Window MailCalendar::Month(int64_t back) const {
  const CivilMonth month = CivilMonth(today_) - back;
  return Between(CivilDay(month), CivilDay(month + 1));
}

core::Window MailCalendar::Year(int64_t back) const {
  const int64_t year = today_.year() - back;
  return Between(CivilDay(year), CivilDay(year + 1));
}

core::Window MailCalendar::LastWeekday(Weekday weekday) const {
  // NextWeekday gives a day after today, at most a week ahead. On Wednesday 12 June, asking for
  // Wednesday finds the 19th, and seven days back is today.
  const CivilDay day = time::NextWeekday(today_, weekday) - 7;
  return Between(day, day + 1);
}

core::Window MailCalendar::WeekdayBefore(Weekday weekday) const {
  // Starting from yesterday keeps today out: on Wednesday 12 June, Wednesday gives 12 - 7, the
  // 5th, and Monday gives 17 - 7, the 10th.
  const CivilDay day = time::NextWeekday(today_ - 1, weekday) - 7;
  return Between(day, day + 1);
}

core::Window MailCalendar::MonthOfYear(int month, std::optional<int> year) const {
  // In June, March and June are of this year, but October is of the last one. A given year is
  // taken as it is, even if it lies ahead.
  const int64_t latest = month > today_.month() ? today_.year() - 1 : today_.year();
  const CivilMonth first(year ? *year : latest, month);
  return Between(CivilDay(first), CivilDay(first + 1));
}

core::Window MailCalendar::DayOfYear(int month, int day, std::optional<int> year) const {
  CivilDay found(year ? *year : today_.year(), month, day);
  // Built anew from month and day, since `found` may have rolled over: in January 2025, 29
  // February becomes 1 March 2025, and then 29 February 2024.
  if (!year && found > today_) found = CivilDay(today_.year() - 1, month, day);
  return Between(found, found + 1);
}

core::Window MailCalendar::Between(const CivilDay& from, const CivilDay& to) const {
  return {.from = Time::At(CivilSecond(from), zone_), .to = Time::At(CivilSecond(to), zone_)};
}

std::string_view WithoutLeads(std::string_view phrase, std::span<const std::string_view> leads) {
  // Take shortens the phrase when it succeeds, and the search then starts again with the first
  // lead, so leads may follow each other in any order.
  while (std::ranges::any_of(leads, [&phrase](std::string_view lead) { return time::Take(phrase, lead); })) {
  }
  return phrase;
}

std::optional<int64_t> CountDays(std::string_view text, std::span<const time::ValueWord> numbers,
                                 std::span<const time::ValueWord> units) {
  const std::vector<std::string_view> words = text::Words(text);
  if (words.size() != 2) return std::nullopt;
  std::optional<int> number = time::Find(numbers, words[0]);
  if (!number) number = ParseNumber<int>(words[0]);
  const std::optional<int> unit = time::Find(units, words[1]);
  if (!unit || !number || *number <= 0) return std::nullopt;
  // Widened before multiplying, so that a large number cannot overflow an int.
  return int64_t{*number} * *unit;
}

std::optional<core::Window> NamedMonth(std::string_view text, std::span<const time::ValueWord> months,
                                       const MailCalendar& calendar) {
  const std::optional<Match> match = kMonth.Find(text);
  const std::optional<int> month = match ? time::Find(months, (*match)[1]) : std::nullopt;
  if (!month) return std::nullopt;
  return calendar.MonthOfYear(*month, ParseNumber<int>((*match)[2]));
}

}  // namespace kesp::lang::requests
