#include <algorithm>
#include <expected>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/answers.h"
#include "lang/time/calendar.h"
#include "lang/time/clock.h"
#include "lang/time/periods.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;
using Freq = RecSpec::Freq;

constexpr std::string_view kFreqNames[] = {"DAILY", "WEEKLY", "MONTHLY", "YEARLY"};
constexpr std::string_view kWeekdayNames[] = {"MO", "TU", "WE", "TH", "FR", "SA", "SU"};

constexpr int kSearchedDays = 800;  // long enough for every series but some on 29 February

std::string RRule(const RecSpec& series, std::string_view until, int count) {
  std::vector<std::string> parts = {Format("FREQ={}", kFreqNames[std::to_underlying(series.freq)])};
  if (series.interval > 1) parts.push_back(Format("INTERVAL={}", series.interval));
  std::vector<std::string> days;
  for (const Weekday weekday : series.by_day) {
    const std::string_view name = kWeekdayNames[static_cast<int>(weekday)];
    if (series.nths.empty()) days.emplace_back(name);
    for (const int nth : series.nths) days.push_back(Format("{}{}", nth, name));
  }
  if (!days.empty()) parts.push_back("BYDAY=" + text::Join(days, ","));
  if (series.by_month != 0) parts.push_back(Format("BYMONTH={}", series.by_month));
  std::vector<std::string> dates;
  for (const int day : series.by_month_days) dates.push_back(std::to_string(day));
  if (!dates.empty()) parts.push_back("BYMONTHDAY=" + text::Join(dates, ","));
  if (!until.empty()) parts.push_back(Format("UNTIL={}", until));
  if (count > 0) parts.push_back(Format("COUNT={}", count));
  return text::Join(parts, ";");
}

// The form of RFC 5545 for an instant in UTC.
std::string UntilText(const Time& time) {
  const CivilSecond utc = time.In(Zone()).Reading();
  return Format("{:04}{:02}{:02}T{:02}{:02}{:02}Z", utc.year(), utc.month(), utc.day(), utc.hour(), utc.minute(),
                utc.second());
}

bool IsNthOfMonth(const CivilDay& day, int nth) {
  return nth < 0 ? (day + 7).month() != day.month() : (day.day() - 1) / 7 + 1 == nth;
}

bool IsInMonthlySeries(const RecSpec& series, const CivilDay& day) {
  if (!series.nths.empty() && !series.by_day.empty()) {
    const auto is_nth = [&day](int nth) { return IsNthOfMonth(day, nth); };
    return WeekdayOf(day) == series.by_day.front() && std::ranges::any_of(series.nths, is_nth);
  }
  const auto is_date = [&day](int date) { return date < 0 ? day == LastOfMonth(day) : day.day() == date; };
  return series.by_month_days.empty() || std::ranges::any_of(series.by_month_days, is_date);
}

// The interval is left to the rule's text: a series begins on the first day that fits.
bool IsInSeries(const RecSpec& series, const CivilDay& day) {
  switch (series.freq) {
    case Freq::kDaily: break;
    case Freq::kWeekly: return series.by_day.empty() || Contains(series.by_day, WeekdayOf(day));
    case Freq::kMonthly: return IsInMonthlySeries(series, day);
    case Freq::kYearly: return day.month() == series.by_month && Contains(series.by_month_days, day.day());
  }
  return true;
}

// The days between which a series runs.
struct Bounds {
  CivilDay first;
  core::Certainty certainty;  // of the first
  std::optional<Time> end;    // of the last
};

std::optional<Time> FirstOccurrence(const Resolver& resolver, const RecSpec& series, const Bounds& bounds, int hour,
                                    int minute) {
  const CivilDay beyond = bounds.first + kSearchedDays;
  for (CivilDay day = bounds.first; day < beyond; ++day) {
    if (!IsInSeries(series, day)) continue;
    const Time start = resolver.At(day, hour, minute);
    if (bounds.end && start > *bounds.end) return {};
    if (start > resolver.now) return start;
  }
  return {};
}

Time EndOfDay(const Resolver& resolver, const CivilDay& day) {
  return resolver.At(day, 23, 59) + std::chrono::seconds(59);
}

bool IsDayTheEnd(const Phrase& phrase) { return phrase.deadline && !phrase.period; }

// The last day may be said after the series or before it.
const std::optional<DaySpec>& SaidEnd(const Phrase& phrase) {
  if (phrase.until) return phrase.until;                     // "täglich bis Freitag"
  return IsDayTheEnd(phrase) ? phrase.day : phrase.day_end;  // "bis Freitag täglich", "Montag bis Freitag täglich"
}

// The least number of days from one time of a series to the next.
int DaysBetween(const RecSpec& series) {
  constexpr int kDays[] = {1, 7, 28, 365};
  return kDays[std::to_underlying(series.freq)] * series.interval;
}

// "Jeden Tag nächste Woche" has both ends, "ab nächster Woche" and "bis Ende März" have one.
std::expected<Bounds, Result> ReadPeriod(const Resolver& resolver, const Phrase& phrase) {
  const Bounds open = {resolver.today, kSure, {}};
  if (!phrase.period) return open;
  const ResolvedPeriod period = Days(resolver, *phrase.period);
  // "Alle zwei Wochen am Wochenende" goes on.
  if (!phrase.deadline && !phrase.ab && period.to - period.from + 1 < DaysBetween(*phrase.rec)) return open;
  if (period.undecided) return std::unexpected(NonePeriod(period));
  Bounds bounds = {phrase.deadline ? resolver.today : period.from, period.certainty, {}};
  if (phrase.deadline || !phrase.ab) bounds.end = EndOfDay(resolver, period.to);
  return bounds;
}

std::expected<Bounds, Result> ReadBounds(const Resolver& resolver, const Phrase& phrase) {
  auto bounds = ReadPeriod(resolver, phrase);
  if (!bounds) return bounds;
  const std::optional<DaySpec>& end = SaidEnd(phrase);
  if (phrase.day && !IsDayTheEnd(phrase) && (phrase.ab || end || bounds->end)) {
    const ResolvedDay first = Day(resolver, *phrase.day);
    if (first.undecided) return std::unexpected(NoneDay(first));
    bounds->first = first.date;
    bounds->certainty = core::Worst(bounds->certainty, first.certainty);
  }
  if (!end) return bounds;
  DaySpec spec = *end;
  // Nobody means the holiday itself by "bis Weihnachten".
  if (spec.holiday == resolver.language.christmas) spec.holiday = resolver.language.christmas_eve;
  const ResolvedDay last = LastDay(resolver, spec, bounds->first);
  if (last.undecided) return std::unexpected(NoneDay(last));
  bounds->end = EndOfDay(resolver, last.date);
  return bounds;
}

// "Am Montag jede zweite Woche" names the day of the series. False when the series has none such.
bool AddDay(const DaySpec& day, RecSpec& series) {
  if (!series.by_day.empty() || !series.by_month_days.empty()) return false;
  if (series.freq == Freq::kWeekly && day.IsPlainWeekday()) {
    series.by_day = {*day.weekday};
    return true;
  }
  if (series.freq != Freq::kMonthly || day.kind != DaySpec::Kind::kDate || day.month != 0 || day.weekday) return false;
  series.by_month_days = {day.day};
  return true;
}

// The time of day of a series: one hour, or two between which the phrase leaves the choice, the likelier first. It does
// not hang on the hour at which somebody speaks: "jeden Tag um 9" is the morning's also at ten.
struct Hours {
  std::vector<int> hours;
  int minute = 0;
  core::Certainty certainty;
  std::vector<std::string_view> rules = {};
  bool offers_other = false;  // of two hours
};

Hours ReadBareHour(const Resolver& resolver, const ClockSpec& clock) {
  if (!resolver.Rings()) {
    const ApptHour appt = ReadApptHour(Daypart::kNone, clock);
    if (appt.six_seven) return {{appt.hour, appt.hour + 12}, clock.m, kAmbiguous, appt.rules};
    return {{appt.hour}, clock.m, appt.certainty, appt.rules};
  }
  if (resolver.kind == core::TimeKind::kAlarm) return {{AlarmHour(clock)}, clock.m, kMinor, {"U3"}};
  std::vector<int> hours = {clock.h, clock.h + 12};
  if (clock.h == 12) hours = {12};
  if (clock.h < 6) hours = {clock.h + 12};
  return {std::move(hours), clock.m, kMinor, {"U3"}, true};
}

Hours ReadHours(const Resolver& resolver, const Phrase& phrase) {
  const Daypart daypart = phrase.rec->daypart != Daypart::kNone ? phrase.rec->daypart : phrase.daypart;
  const std::optional<ClockSpec>& clock = phrase.clock;
  if (clock && !clock->bare) return {{clock->h}, clock->m, kSure};
  if (clock && daypart != Daypart::kNone) return {{ApplyDaypart(daypart, clock->h)}, clock->m, kSure};
  if (clock) return ReadBareHour(resolver, *clock);
  if (daypart != Daypart::kNone) {
    const ClockTime time = DaypartTime(daypart);
    return {{time.h}, time.m, kMinor, {"T2"}};
  }
  if (resolver.kind == core::TimeKind::kAppointment) return {{9}, 0, kAmbiguous, {"T4"}};
  return {{9}, 0, kMinor};
}

// One answer for each hour at which the series happens at all.
std::vector<Result> ReadSeries(const Resolver& resolver, const Phrase& phrase, const Bounds& bounds,
                               const Hours& time) {
  const std::string rrule = RRule(*phrase.rec, bounds.end ? UntilText(*bounds.end) : "", phrase.count);
  std::vector<Result> found;
  for (const int hour : time.hours) {
    // Midnight belongs to the day that it begins: the rule's text names that day.
    const auto start = FirstOccurrence(resolver, *phrase.rec, bounds, hour % 24, time.minute);
    if (!start) continue;
    Result& result = found.emplace_back();
    result.type = type::kRecurrence;
    result.rrule = rrule;
    result.dtstart = start;
    if (resolver.kind == core::TimeKind::kAppointment) result.end = EndOf(resolver, phrase, *start);
  }
  return found;
}

Result Choose(const Resolver& resolver, std::vector<Result> found, const Hours& time) {
  if (found.empty()) return NotUnderstood("Serie ohne Vorkommen");
  if (found.size() > 1 && time.certainty == kAmbiguous) {
    return AmbiguousOf("Uhrzeit der Serie mehrdeutig", "", std::move(found));
  }
  Result result = std::move(found.front());
  result.certainty = time.certainty;
  for (Result& other : std::span(found).subspan(1)) {
    if (!time.offers_other || *other.dtstart - resolver.now > std::chrono::hours(24)) continue;
    result.alternatives.push_back(std::move(other));
    if (!resolver.options.bare_hour_reminder_silent) result.certainty = kRelevant;
  }
  return result;
}

}  // namespace

Result Recurrence(const Resolver& resolver, const Phrase& phrase) {
  const auto bounds = ReadBounds(resolver, phrase);
  if (!bounds) return bounds.error();
  if (phrase.day && !IsDayTheEnd(phrase) && !phrase.ab && !bounds->end) {
    Phrase completed = phrase;
    if (AddDay(*phrase.day, *completed.rec)) {
      completed.day.reset();
    } else {  // "alle drei Monate am Mittwoch"
      completed.ab = true;
      completed.undecided = true;
    }
    return resolver.Resolve(completed);
  }
  const Hours time = ReadHours(resolver, phrase);
  Result result = Choose(resolver, ReadSeries(resolver, phrase, *bounds, time), time);
  Worsen(result, bounds->certainty);

  const RecSpec& series = *phrase.rec;
  const bool is_plain = series.freq == Freq::kWeekly || (series.freq == Freq::kDaily && series.interval <= 1);
  result.rules = {is_plain ? "Q1" : "Q2"};
  if (bounds->end) result.rules.emplace_back("Q3");
  if (phrase.count > 0) result.rules.emplace_back("Q3");  // an end and a number of times are told apart
  AddRules(result, time.rules);
  return result;
}

}  // namespace kesp::lang::time
