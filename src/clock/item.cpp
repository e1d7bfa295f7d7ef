/*
 * Works out how long an item still runs, reads the repeat rules that alarms may have, and maps an
 * item to JSON. The reader takes a rule apart at its semicolons and looks up each day in a table;
 * a part it does not know refuses the whole rule instead of being skipped.
 */
#include "clock/item.h"

#include <algorithm>
#include <array>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::clock {
namespace {

constexpr std::array<std::pair<std::string_view, Weekday>, 7> kDays = {{
    {"MO", Weekday::monday},
    {"TU", Weekday::tuesday},
    {"WE", Weekday::wednesday},
    {"TH", Weekday::thursday},
    {"FR", Weekday::friday},
    {"SA", Weekday::saturday},
    {"SU", Weekday::sunday},
}};

constexpr std::string_view kWeekly = "FREQ=WEEKLY";
constexpr std::string_view kByDay = "BYDAY=";

}  // namespace

Duration Left(const Item& item, const Time& now) {
  // An end that has passed gives 0, not a negative length.
  if (item.state == state::kRunning) return std::max(item.end - now, Duration(0));
  return item.state == state::kPaused ? item.remaining : Duration(0);
}

std::optional<std::set<Weekday>> Weekdays(std::string_view rrule) {
  std::set<Weekday> days;
  if (text::EqualIgnoringCase(rrule, "FREQ=DAILY")) {
    for (const auto& [code, day] : kDays) days.insert(day);
    return days;
  }
  bool weekly = false;
  for (const std::string_view part : text::Split(rrule, ";")) {
    if (text::EqualIgnoringCase(part, kWeekly)) {
      weekly = true;
    } else if (text::EqualIgnoringCase(part.substr(0, kByDay.size()), kByDay)) {
      for (const std::string_view code : text::Split(part.substr(kByDay.size()), ",")) {
        // The whole code has to match, so "1MO", with a number in front, refuses the rule.
        const auto* const day = std::ranges::find_if(
            kDays, [code](const auto& known) { return text::EqualIgnoringCase(known.first, code); });
        if (day == kDays.end()) return std::nullopt;
        days.insert(day->second);
      }
    } else {
      return std::nullopt;
    }
  }
  // Decided last, as BYDAY may come before FREQ. "FREQ=WEEKLY" alone gives an empty set,
  // "BYDAY=MO" alone gives nothing.
  return weekly ? std::optional(days) : std::nullopt;
}

// These names stand in the saved lines: after renaming one, lines saved before no longer match it.
JSON_FIELDS(Item,
            Field("id", &Item::id),
            Field("key", &Item::key, kOmitEmpty),
            Field("kind", &Item::kind),
            Field("name", &Item::name, kOmitEmpty),
            Field("duration", &Item::duration, kOmitEmpty),
            Field("end", &Item::end),
            Field("remaining", &Item::remaining, kOmitEmpty),
            Field("at", &Item::at),
            Field("rrule", &Item::rrule, kOmitEmpty),
            Field("state", &Item::state),
            Field("snoozed", &Item::snoozed, kOmitEmpty),
            Field("rings", &Item::rings, kOmitEmpty),
            Field("next_ring", &Item::next_ring),
            Field("device", &Item::device),
            Field("device_name", &Item::device_name, kOmitEmpty),
            Field("area", &Item::area, kOmitEmpty),
            Field("lang", &Item::language, kOmitEmpty),
            Field("created", &Item::created),
            Field("updated", &Item::updated))

}  // namespace kesp::clock
