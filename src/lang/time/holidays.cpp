/*
 * Computes the dates of holidays from their rules and answers which days are public holidays or
 * workdays. DateIn gives the date of one rule in one year; NextDate and FallsOn build on it, and
 * IsPublic asks FallsOn for each holiday of the table. The search for workdays steps day by day
 * through IsWorkday. Nothing here changes state after the start.
 */
#include "lang/time/holidays.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "lang/time/calendar.h"

namespace kesp::lang::time {
namespace {

constexpr int kLastYear = 9999;

// Days from 22 March, the earliest date there is, to Easter Sunday: the Gregorian computus of Meeus, Jones and Butcher.
constexpr int EasterAfterMarch22(int year) {
  // For 2024: a = 10, b = 20, c = 24, g = 6, h = 214 % 30 = 4, l = 40 % 7 = 5, m = 0. That makes 9
  // days, so 31 March.
  const int a = year % 19;
  const int b = year / 100;
  const int c = year % 100;
  const int g = (b - (b + 8) / 25 + 1) / 3;
  const int h = (19 * a + b - b / 4 - g + 15) % 30;
  const int l = (32 + 2 * (b % 4) + 2 * (c / 4) - h - c % 4) % 7;
  const int m = (a + 11 * h + 22 * l) / 451;
  return h + l - 7 * m;
}

// Filled at compile time. The largest value is 34, for 25 April, so a byte is enough.
constexpr auto kEaster = [] {
  std::array<uint8_t, kLastYear + 1> days{};
  for (int year = 0; year <= kLastYear; ++year) days[year] = EasterAfterMarch22(year);
  return days;
}();

// The clamp keeps the index within the table for years outside it.
CivilDay Easter(int64_t year) { return CivilDay(year, 3, 22) + kEaster[std::clamp<int64_t>(year, 1, kLastYear)]; }

CivilDay DateIn(int64_t year, const Holiday& holiday) {
  if (holiday.month == 0) return Easter(year) + holiday.day;
  const CivilDay date(year, holiday.month, holiday.day);
  return holiday.weekday ? OnOrAfterWeekday(date, *holiday.weekday) : date;
}

bool FallsOn(const CivilDay& day, const Holiday& holiday) {
  // Spares most dates the computation. It relies on the weekday rules never leaving their month.
  if (holiday.month != 0 && holiday.month != day.month()) return false;
  return DateIn(day.year(), holiday) == day;
}

}  // namespace

CivilDay NextDate(const Holiday& holiday, const CivilDay& from) {
  const CivilDay date = DateIn(from.year(), holiday);
  // One year ahead is enough, since each rule has a date in every year.
  return date < from ? DateIn(from.year() + 1, holiday) : date;
}

CivilDay Holidays::Next(std::string_view name, const CivilDay& from) const {
  return NextDate(*std::ranges::find(days_, name, &Holiday::name), from);
}

bool Holidays::IsPublic(const CivilDay& day) const {
  const auto is_one = [this](const CivilDay& date) {
    return std::ranges::any_of(days_,
                               [&](const Holiday& holiday) { return holiday.is_public && FallsOn(date, holiday); });
  };
  if (is_one(day)) return true;
  if (!observed_) return false;
  const Weekday weekday = WeekdayOf(day);
  // Looking at the neighbouring day also works across the year: 1 January 2022 was a Saturday, so
  // 31 December 2021 counts.
  return (weekday == Weekday::friday && is_one(day + 1)) || (weekday == Weekday::monday && is_one(day - 1));
}

bool Holidays::IsWorkday(const CivilDay& day) const { return !IsWeekend(day) && !IsPublic(day); }

CivilDay Holidays::NextWorkdayAfter(const CivilDay& day) const {
  // Starts behind `day`, which never counts itself. FirstWorkdayFrom passes day - 1 to include it.
  CivilDay next = day + 1;
  while (!IsWorkday(next)) ++next;
  return next;
}

CivilDay Holidays::LastWorkdayBefore(const CivilDay& day) const {
  CivilDay last = day - 1;
  while (!IsWorkday(last)) --last;
  return last;
}

}  // namespace kesp::lang::time
