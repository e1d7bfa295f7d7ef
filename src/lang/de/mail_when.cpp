/*
 * Turns a German phrase of time into the window of mail to search, or into nothing when the phrase
 * is not understood. The phrase is trimmed and lowered once; after that, words are taken off the
 * front of a view until a table, a date or a period matches the remainder. "seit" leaves the
 * window open at its end and "vor dem" at its start, and both return early, so the plain forms
 * further down see neither.
 */
#include "lang/de/mail_when.h"

#include <algorithm>
#include <string>

#include "base/expression.h"
#include "base/number.h"
#include "base/text.h"
#include "lang/de/words.h"

namespace kesp::lang::de {
namespace {

using core::Window;
using requests::MailCalendar;
using requests::Since;

// Of "Anfang Mai" all of May is searched.
constexpr std::string_view kLeads[] = {"am", "aus", "dem", "den",     "der",    "die",   "im",
                                       "in", "vom", "von", "während", "anfang", "mitte", "ende"};

constexpr time::ValueWord kDays[] = {{"heute", 0}, {"gestern", 1}, {"vorgestern", 2}};

constexpr time::ValueWord kMonths[] = {
    {"januar", 1}, {"februar", 2}, {"märz", 3},      {"maerz", 3},    {"april", 4},     {"mai", 5},       {"juni", 6},
    {"juli", 7},   {"august", 8},  {"september", 9}, {"oktober", 10}, {"november", 11}, {"dezember", 12},
};

// Number words outside this table are not understood, so "fünfzehn Tagen" gives no window; digits
// are read without it.
constexpr time::ValueWord kNumbers[] = {
    {"zwei", 2}, {"drei", 3}, {"vier", 4},  {"fünf", 5},      {"sechs", 6},    {"sieben", 7},
    {"acht", 8}, {"neun", 9}, {"zehn", 10}, {"vierzehn", 14}, {"dreißig", 30},
};

constexpr time::ValueWord kUnits[] = {{"tage", 1}, {"tagen", 1}, {"wochen", 7}};

const Expression kDate(R"(^(\d{1,2})\.\s*(?:(\d{1,2})\.|(\p{L}+))\s*(\d{4}|\d{2})?$)");
// A weekend counts as its whole week, and without an adjective the period is the current one.
const Expression kPeriod(R"(^(?:(?:(?P<past>letzte|vergangene|vorige)|diese|aktuelle|laufende)[mnrs]?\s+)?)"
                         R"((?:(?P<week>woche(?:nende)?)|(?P<month>monate?s?)|jahre?s?)$)");

// "3.5.", "3. Mai 2024".
std::optional<Window> FindDate(std::string_view phrase, const MailCalendar& calendar) {
  const std::optional<Match> match = kDate.Find(phrase);
  if (!match) return std::nullopt;
  const auto number = [&match](size_t group) { return ParseNumber<int>((*match)[group]).value_or(0); };
  const int day = number(1);
  // An unknown word becomes month 0, which the range check turns away.
  const int month = match->Has(2) ? number(2) : time::Find(kMonths, (*match)[3]).value_or(0);
  // Checks the outer bounds only: "31.4." passes, and DayOfYear carries it over to 1 May.
  if (month < 1 || month > 12 || day < 1 || day > 31) return std::nullopt;
  if (!match->Has(4)) return calendar.DayOfYear(month, day, std::nullopt);
  return calendar.DayOfYear(month, day, number(4) < 100 ? 2000 + number(4) : number(4));
}

std::optional<Window> FindPeriod(std::string_view phrase, const MailCalendar& calendar) {
  const std::optional<Match> match = kPeriod.Find(phrase);
  if (!match) return std::nullopt;
  const int back = match->Has("past") ? 1 : 0;
  if (match->Has("week")) return calendar.Week(back);
  return match->Has("month") ? calendar.Month(back) : calendar.Year(back);
}

// The start that follows "seit".
std::optional<Window> FindStart(std::string_view phrase, const MailCalendar& calendar) {
  // Has to stand before the look into kDays, where "heute" is 0 and would give a window.
  if (phrase == "heute") return std::nullopt;
  if (phrase == "letzter woche") return calendar.Week(1);
  if (phrase == "letztem monat") return calendar.Month(1);
  if (const std::optional<int> back = time::Find(kDays, phrase)) return calendar.Day(*back);
  if (const auto* const weekday = std::ranges::find(kWeekdays, phrase); weekday != kWeekdays.end()) {
    return calendar.LastWeekday(static_cast<Weekday>(weekday - kWeekdays.begin()));
  }
  // Counted back in full, so on 12 June "seit 3 Tagen" starts on 9 June; MailWhen subtracts one
  // from its own count.
  if (const std::optional<int64_t> days = requests::CountDays(phrase, kNumbers, kUnits)) return calendar.Day(*days);
  return FindDate(requests::WithoutLeads(phrase, kLeads), calendar);
}

}  // namespace

std::optional<Window> MailWhen(std::string_view phrase, const Time& now) {
  const MailCalendar calendar(now);
  const std::string lower = text::Lower(text::Trim(phrase));
  // rest only looks into lower, so lower must live and stay unchanged for as long as rest is used.
  std::string_view rest = lower;
  if (time::Take(rest, "seit")) return FindStart(rest, calendar).transform(requests::Since);

  const bool before = time::Take(rest, "vor dem");
  if (!before) rest = requests::WithoutLeads(rest, kLeads);
  std::optional<Window> window = FindDate(rest, calendar);
  if (!window) window = NamedMonth(rest, kMonths, calendar);
  if (before) return window.transform(requests::Before);
  if (window) return window;

  if (const std::optional<int> back = time::Find(kDays, rest)) return calendar.Day(*back);
  // Tried before "letzten" is taken off below, because FindPeriod reads that word itself: "letzten
  // monat" needs it to go one month back.
  if (const auto period = FindPeriod(rest, calendar)) return period;
  if (!time::Take(rest, "letzten") && !time::Take(rest, "vergangenen")) return std::nullopt;
  // On a Wednesday "letzten Mittwoch" is a week back, while LastWeekday after "seit" gives today.
  if (const auto* const weekday = std::ranges::find(kWeekdays, rest); weekday != kWeekdays.end()) {
    return calendar.WeekdayBefore(static_cast<Weekday>(weekday - kWeekdays.begin()));
  }
  const std::optional<int64_t> days = requests::CountDays(rest, kNumbers, kUnits);
  if (!days) return std::nullopt;
  return Since(calendar.Day(*days - 1));  // today is one of them
}

}  // namespace kesp::lang::de
