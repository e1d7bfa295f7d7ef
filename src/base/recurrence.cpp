#include "base/recurrence.h"

#include <libical/ical.h>

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"

namespace kesp {
namespace {

struct Free {
  void operator()(icalrecur_iterator* iterator) const { icalrecur_iterator_free(iterator); }
};
using Iterator = std::unique_ptr<icalrecur_iterator, Free>;

// Rules and iterators work on readings of a clock; which instants these are, the clock says.
icaltimetype ToLibrary(const CivilSecond& reading) {
  icaltimetype time = icaltime_null_time();
  time.year = static_cast<int>(reading.year());
  time.month = reading.month();
  time.day = reading.day();
  time.hour = reading.hour();
  time.minute = reading.minute();
  time.second = reading.second();
  return time;
}

CivilSecond ReadingOf(const icaltimetype& time) {
  return CivilSecond(time.year, time.month, time.day, time.hour, time.minute, time.second);
}

// The last time that a rule allows; a date alone allows its whole day.
Time EndOf(const icaltimetype& until, const Clock& clock) {
  if (icaltime_is_null_time(until)) return Time(INT64_MAX);
  if (icaltime_is_utc(until)) return Time::At(ReadingOf(until), Zone());
  return until.is_date ? clock(CivilSecond(CivilDay(ReadingOf(until)) + 1)) - Duration(1) : clock(ReadingOf(until));
}

// The library refuses a whole rule for one member that it does not know or that is 0: such members are left out. So is
// RSCALE, which asks for another calendar than the usual one, since the library would lose the memory of its value.
icalrecurrencetype Parse(std::string_view rule) {
  constexpr size_t kLongest = 2000;
  icalrecurrencetype parsed;
  icalrecurrencetype_clear(&parsed);
  if (rule.size() > kLongest) return parsed;

  const auto is = [](std::string_view member, std::string_view name) {
    return text::EqualIgnoringCase(member.substr(0, name.size()), name);
  };
  std::vector<std::string_view> members = text::Split(rule, ";");
  std::ranges::stable_partition(members, [&is](std::string_view member) { return is(member, "FREQ="); });
  std::string kept;
  for (const std::string_view member : members) {
    if (is(member, "RSCALE")) continue;
    std::string longer = Format("{}{}{}", kept, kept.empty() ? "" : ";", member);
    const icalrecurrencetype read = icalrecurrencetype_from_string(longer.c_str());
    if (read.freq == ICAL_NO_RECURRENCE) continue;
    parsed = read;
    kept = std::move(longer);
  }
  return parsed;
}

// How many times a day the rule names.
size_t TimesADay(const icalrecurrencetype& rule) {
  const auto count = [](const auto& members) {
    const auto* const end = std::ranges::find(members, ICAL_RECURRENCE_ARRAY_MAX);
    return std::max<size_t>(static_cast<size_t>(end - std::begin(members)), 1);
  };
  return count(rule.by_hour) * count(rule.by_minute) * count(rule.by_second);
}

// Whether the library may search for hours: it tries every time of every day until one fits, and nothing stops it.
bool MayTakeHours(const icalrecurrencetype& rule) {
  constexpr size_t kMostTimes = 24;
  const bool is_of_hours = rule.freq == ICAL_SECONDLY_RECURRENCE || rule.freq == ICAL_MINUTELY_RECURRENCE ||
                           rule.freq == ICAL_HOURLY_RECURRENCE;
  const size_t times = TimesADay(rule);
  return is_of_hours || times > kMostTimes || (times > 1 && rule.by_set_pos[0] != ICAL_RECURRENCE_ARRAY_MAX);
}

// Whether there is any day that fits a rule with several times on each: 30 February is soon looked for once.
bool HasDays(icalrecurrencetype rule, const CivilSecond& first) {
  if (TimesADay(rule) == 1) return true;
  for (const std::span<short> members : {std::span<short>(rule.by_hour), {rule.by_minute}, {rule.by_second}}) {
    std::ranges::fill(members, ICAL_RECURRENCE_ARRAY_MAX);  // the library puts one time in front of what is there
  }
  const Iterator iterator(icalrecur_iterator_new(rule, ToLibrary(first)));
  return iterator && !icaltime_is_null_time(icalrecur_iterator_next(iterator.get()));
}

// The library takes a lone Sunday for the first day of its week, which begins on Monday. From a Sunday on it is right.
CivilSecond Begin(const icalrecurrencetype& rule, const CivilSecond& first) {
  const bool is_lone_sunday = rule.freq == ICAL_WEEKLY_RECURRENCE && rule.week_start == ICAL_MONDAY_WEEKDAY &&
                              rule.by_day[0] == ICAL_SUNDAY_WEEKDAY && rule.by_day[1] == ICAL_RECURRENCE_ARRAY_MAX;
  if (!is_lone_sunday) return first;
  const int days_left = 6 - static_cast<int>(cctz::get_weekday(CivilDay(first)));
  return first + int64_t{days_left} * 24 * 3600;
}

}  // namespace

std::optional<Time> NextOccurrence(std::string_view rule, const Time& first, const Time& after) {
  const auto clock = [&first](const CivilSecond& reading) { return Time::At(reading, first.zone()); };
  std::optional<Time> next;
  EachOccurrence(rule, first.Reading(), clock, after, [&next, &after](const Time& time) {
    if (time > after) next = time;
    return !next;
  });
  return next;
}

bool EachOccurrence(std::string_view rule, const CivilSecond& first, const Clock& clock, const Time& from,
                    const std::function<bool(const Time&)>& take) {
  icalrecurrencetype parsed = Parse(rule);
  if (parsed.freq == ICAL_NO_RECURRENCE || MayTakeHours(parsed)) return false;
  if (!HasDays(parsed, first)) return true;
  const Time end = EndOf(std::exchange(parsed.until, icaltime_null_time()), clock);

  const Iterator iterator(icalrecur_iterator_new(parsed, ToLibrary(Begin(parsed, first))));
  if (!iterator) return false;
  // Two days earlier, since clocks are up to 14 hours off and a skipped hour moves times behind their reading.
  const CivilSecond start = (from - std::chrono::days(2)).In(Zone()).Reading();
  if (parsed.count == 0 && first < start) {  // what is counted must be gone through
    icalrecur_iterator_set_start(iterator.get(), ToLibrary(start));
  }
  while (true) {
    const icaltimetype next = icalrecur_iterator_next(iterator.get());
    if (icaltime_is_null_time(next)) return true;
    const Time time = clock(ReadingOf(next));
    if (time > end || !take(time)) return true;
  }
}

}  // namespace kesp
