#include <algorithm>
#include <chrono>
#include <utility>

#include "lang/time/answers.h"
#include "lang/time/calendar.h"
#include "lang/time/clock.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;
using namespace std::chrono_literals;

constexpr ClockTime kMorning = {.h = 9};  // of a day without a time

// When a daypart is under way, in minutes of the day; in the order of Daypart.
struct Window {
  int from;
  int to;
};
constexpr Window kWindows[] = {
    {0, 0},        // none
    {300, 540},    // früh
    {360, 600},    // morgens
    {540, 720},    // vormittags
    {690, 840},    // mittags
    {780, 1080},   // nachmittags
    {1080, 1440},  // abends
    {1320, 1740},  // nachts, until 05:00
};

bool IsUnderWay(Daypart daypart, const Time& now) {
  const auto [from, to] = kWindows[std::to_underlying(daypart)];
  const CivilSecond reading = now.Reading();
  const int minute = 60 * reading.hour() + reading.minute();
  return (minute >= from && minute < to) || minute + 1440 < to;
}

// A time that nobody said.
Result AtUsualTime(const Resolver& resolver, const ResolvedDay& day, const ClockTime& time) {
  Result result = PointRes(resolver.At(day.date, time.h, time.m));
  result.certainty = core::Worst(day.certainty, kMinor);
  AddRules(result, day.rules);
  AddRules(result, {"T2"});
  for (const CivilDay& other : day.alternatives) {
    result.alternatives.push_back(PointRes(resolver.At(other, time.h, time.m)));
  }
  return result;
}

Result InDaypart(const Resolver& resolver, Daypart daypart, const std::optional<ResolvedDay>& named) {
  const ClockTime time = DaypartTime(daypart);
  ResolvedDay day = named.value_or(ResolvedDay{.date = resolver.today});
  if (day.is_today && resolver.small_hours) day = {.date = day.date, .rules = {"M3"}};
  const bool has_come = day.date == resolver.today && resolver.At(day.date, time.h, time.m) <= resolver.now;
  if (!has_come) return AtUsualTime(resolver, day, time);

  const CivilDay tomorrow = resolver.today + 1;
  if (IsUnderWay(daypart, resolver.now)) {
    Result result = Graded(PointRes(CeilMinutes(resolver.now + 10min, 5)), kRelevant, {"T3"});
    const ClockTime next = DaypartTime(daypart == Daypart::kNacht ? Daypart::kFrueh : daypart);
    result.alternatives.push_back(PointRes(resolver.At(tomorrow, next.h, next.m)));
    return result;
  }
  if (named) return Graded(PointRes(resolver.At(tomorrow, time.h, time.m)), kAmbiguous, {"T3"});
  return AtUsualTime(resolver, {.date = tomorrow}, time);
}

// A clock time with the hours that it may mean.
struct Said {
  std::vector<ClockTime> times;
  std::vector<std::string_view> rules;
  bool either = false;      // morning or evening
  std::optional<int> hour;  // of an alarm: the likelier of the two; without it the next one is
};

Said Read(const Resolver& resolver, const ClockSpec& clock, Daypart daypart, const std::optional<ResolvedDay>& day) {
  const auto only = [&](int hour) { return std::vector{OfNight(resolver, day, {.h = hour, .m = clock.m})}; };
  if (!clock.bare) return {.times = only(clock.h), .rules = {clock.rule}};
  if (daypart != Daypart::kNone) return {.times = only(ApplyDaypart(daypart, clock.h)), .rules = {"T1", "U2"}};
  const int morning = clock.h % 12;
  Said said = {
      .times = {{morning, clock.m}, {morning + 12, clock.m}},
      .rules = {clock.rule, "U3"},
      .either = true,
  };
  // By day people also nap, in the evening they think of the next morning.
  const bool is_evening = resolver.now.Reading().hour() >= 17;
  const bool may_end_nap = !day && morning >= 1 && 60 * morning + clock.m <= (is_evening ? 3 * 60 + 59 : 6 * 60);
  if (resolver.kind == core::TimeKind::kAlarm && !may_end_nap) said.hour = AlarmHour(clock);
  return said;
}

// Nobody who may mean the afternoon means the night, but for those who are up in it or set an alarm.
bool IsLikely(const Resolver& resolver, const Said& said, const Time& time) {
  if (!said.either || resolver.kind == core::TimeKind::kAlarm || time.Reading().hour() >= 6) return true;
  return resolver.small_hours && time > resolver.now && time - resolver.now <= 3h;
}

// What a clock time may mean, the likeliest first and then the earliest.
struct Reading {
  Time at;
  ClockTime time;
};
struct Readings {
  std::vector<Reading> ahead;
  bool just_missed = false;
};

Readings Weigh(const Resolver& resolver, const Said& said, const std::optional<ResolvedDay>& day) {
  Readings readings;
  for (const ClockTime& time : said.times) {
    Time at = resolver.At(day ? day->date : resolver.today, time.h, time.m);
    if (!day && at <= resolver.now) at = resolver.At(resolver.today + 1, time.h, time.m);
    if (!IsLikely(resolver, said, at)) continue;
    if (at > resolver.now) {
      readings.ahead.push_back({at, time});
    } else {
      readings.just_missed |= resolver.now - at <= 15min;
    }
  }
  std::ranges::sort(readings.ahead, {}, &Reading::at);
  if (said.hour) {
    std::ranges::stable_partition(readings.ahead, [&said](const Reading& one) { return one.time.h == *said.hour; });
  }
  return readings;
}

// The same clock time a day later than it was said for.
Result DayAfter(const Resolver& resolver, const Said& said, ResolvedDay day) {
  day.date += 1;
  const std::vector<Reading> ahead = Weigh(resolver, said, day).ahead;
  if (ahead.empty()) return AmbiguousOf("Uhrzeit liegt in der Vergangenheit", "V2");
  Result result = Graded(PointRes(ahead.front().at), kAmbiguous, {"V2"});
  for (size_t i = 1; i < ahead.size(); ++i) result.alternatives.push_back(PointRes(ahead[i].at));
  return result;
}

// Morning or evening: the reading that was not taken is offered while it is near.
void AddOtherHalf(const Resolver& resolver, const Readings& readings, Result& result) {
  result.certainty = kMinor;
  for (size_t i = 1; i < readings.ahead.size(); ++i) {
    const Time& at = readings.ahead[i].at;
    if (at - resolver.now <= 24h) result.alternatives.push_back(PointRes(at));
  }
  if (readings.just_missed) result.alternatives.push_back(PointRes(CeilMinutes(resolver.now + 5min, 5)));
  if (!result.alternatives.empty() && !resolver.options.bare_hour_reminder_silent) result.certainty = kRelevant;
}

Result AtClock(const Resolver& resolver, const ClockSpec& clock, Daypart daypart,
               const std::optional<ResolvedDay>& day) {
  const Said said = Read(resolver, clock, daypart, day);
  const Readings readings = Weigh(resolver, said, day);
  if (readings.ahead.empty()) {
    return day ? DayAfter(resolver, said, *day) : NotUnderstood("keine zulässige Lesart der Uhrzeit");
  }

  const auto& [start, time] = readings.ahead.front();
  Result result = PointRes(start);
  result.certainty = kSure;
  AddRules(result, said.rules);
  if (said.either) AddOtherHalf(resolver, readings, result);
  if (day && !clock.midnight) AddDay(resolver, *day, time, {}, result);
  // A time that clocks skip is no trouble here: the reminder comes when they have.
  const CivilSecond shown = start.Reading();
  AddSummerTime(resolver, CivilDay(shown), {.h = shown.hour(), .m = shown.minute()}, {}, result);
  AddModifiers(clock, {}, result);
  return result;
}

}  // namespace

Result ReminderOn(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day) {
  const auto& clock = phrase.clock ? phrase.clock : phrase.only_end;
  if (clock) return AtClock(resolver, *clock, phrase.daypart, day);
  if (phrase.daypart != Daypart::kNone) return InDaypart(resolver, phrase.daypart, day);
  return AtUsualTime(resolver, *day, kMorning);
}

Result Reminder(const Resolver& resolver, const Phrase& phrase) {
  if (!phrase.day) return ReminderOn(resolver, phrase, {});
  const ResolvedDay day = Day(resolver, *phrase.day);
  return day.undecided ? NoneDay(day) : ReminderOn(resolver, phrase, day);
}

}  // namespace kesp::lang::time
