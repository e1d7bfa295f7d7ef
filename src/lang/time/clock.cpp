#include <chrono>
#include <utility>

#include "lang/time/calendar.h"
#include "lang/time/resolve_days.h"

namespace kesp::lang::time {
namespace {

using namespace core::certainty;
using namespace std::chrono_literals;

// In the order of Daypart.
struct DaypartHours {
  int usual;  // the hour when none is said
  int first;  // of the twelve that a bare hour may mean
};
constexpr DaypartHours kDayparts[] = {
    {0, 0},    // none
    {7, 0},    // früh
    {8, 0},    // morgens
    {10, 1},   // vormittags
    {12, 5},   // mittags
    {15, 12},  // nachmittags
    {19, 13},  // abends
    {22, 18},  // nachts
};

struct BareHour {
  int hour;
  const char* certainty;
  std::string_view rule = {};
  bool six_seven = false;
};

// People meet and finish by day.
BareHour ByDay(int hour) {
  if (hour == 12) return {12, kSure};
  if (hour < 6) return {hour + 12, kMinor};
  if (hour < 8) return {hour, kRelevant, "F3", true};
  return {hour, kMinor};
}

// Another reading in the shape of the answer.
Result Like(const Result& result, const Time& start, Duration length) {
  Result other = result.end ? ApptRes(start, length) : PointRes(start);
  other.type = result.type;
  other.date = result.date;
  return other;
}

}  // namespace

ClockTime DaypartTime(Daypart daypart) { return {.h = kDayparts[std::to_underlying(daypart)].usual}; }

int ApplyDaypart(Daypart daypart, int hour) {
  if (daypart == Daypart::kNone) return hour;
  const int first = kDayparts[std::to_underlying(daypart)].first;
  const int meant = first + (hour % 12 - first % 12 + 12) % 12;
  return meant > 24 ? meant - 24 : meant;  // "Freitag nachts um 2" is no Saturday
}

ApptHour ReadApptHour(Daypart daypart, const ClockSpec& clock) {
  if (clock.midnight) return {.hour = 24 + clock.h, .certainty = kSure, .rules = {clock.rule}};
  if (!clock.bare) return {.hour = clock.h, .certainty = kSure, .rules = {clock.rule}};
  if (daypart != Daypart::kNone) {
    return {.hour = ApplyDaypart(daypart, clock.h), .certainty = kSure, .rules = {"T1", "U2"}};
  }
  const BareHour bare = ByDay(clock.h);
  return {.hour = bare.hour,
          .certainty = bare.certainty,
          .rules = {clock.rule, "U4", bare.rule},
          .six_seven = bare.six_seven};
}

ClockTime OfNight(const Resolver& resolver, const std::optional<ResolvedDay>& day, const ClockTime& time) {
  const bool has_own_night = day && !(day->is_today && resolver.small_hours);
  if (time.h < 24 || has_own_night) return time;
  const bool is_ahead = resolver.At(resolver.today, time.h - 24, time.m) > resolver.now;
  return {.h = is_ahead ? time.h - 24 : time.h, .m = time.m};
}

void AddDay(const Resolver& resolver, const ResolvedDay& day, const ClockTime& time, Duration length, Result& result) {
  Worsen(result, day.certainty);
  AddRules(result, day.rules);
  for (const CivilDay& other : day.alternatives) {
    result.alternatives.push_back(Like(result, resolver.At(other, time.h, time.m), length));
  }
  if (!day.same_weekday) return;
  const Time today = resolver.At(resolver.today, time.h, time.m);
  if (today <= resolver.now) return;
  Worsen(result, kRelevant);
  result.alternatives.push_back(Like(result, today, length));
}

void AddSummerTime(const Resolver& resolver, const CivilDay& day, const ClockTime& time, Duration length,
                   Result& result) {
  const WallTime wall = Wall(day, time.h, time.m, resolver.now.zone());
  if (wall.kind == WallTime::Kind::kOnce) return;
  Worsen(result, kRelevant);
  AddRules(result, {wall.kind == WallTime::Kind::kSkipped ? "S2" : "S3"});
  result.alternatives.push_back(Like(result, wall.other, length));
}

void AddModifiers(const ClockSpec& clock, Duration length, Result& result) {
  if (clock.viertel_x) {
    Worsen(result, kRelevant);
    AddRules(result, {"U5"});
  }
  if (clock.approx) {
    result.approx = true;
    Worsen(result, kMinor);
    AddRules(result, {"U7"});
  }
  if (clock.short_of == 0) return;
  const Time said = *result.start;
  result.start = said + clock.short_of * 5min;
  if (result.end) result.end = *result.start + length;
  result.alternatives.push_back(Like(result, said + clock.short_of * 10min, length));
  Worsen(result, kRelevant);
  AddRules(result, {"U7"});
}

}  // namespace kesp::lang::time
