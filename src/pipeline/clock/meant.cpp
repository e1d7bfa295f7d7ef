/*
 * Narrows a list of timers and alarms to those that somebody's words mean. ReadWhenSet turns a
 * spoken time into days, a time of day, a series or a mix of these, and Meant::Fits holds an item
 * against that and against its own fields. Find applies this test before it looks at the device,
 * so items of other devices come back only when nothing on this one fits.
 */
#include "pipeline/clock/meant.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/road/todos.h"

namespace kesp::pipeline {
namespace {

using clock::Item;
using namespace std::chrono_literals;

// "Pizza" is also "pizzas", and "Nudel" is "Nudeln".
bool IsSameName(std::string_view a, std::string_view b) {
  constexpr size_t kShortest = 3;  // of names that may have another ending
  constexpr size_t kEnding = 2;
  std::string longer = text::Lower(text::Trim(a));
  std::string shorter = text::Lower(text::Trim(b));
  if (longer == shorter) return true;
  if (text::CountCharacters(longer) < text::CountCharacters(shorter)) std::swap(longer, shorter);
  const size_t count = text::CountCharacters(shorter);
  // "Pizza" has 5 characters and "pizzas" 6, which is within 5 + 2; a name of two characters
  // matches only itself. Counting characters and not bytes lets an umlaut weigh as much as any
  // other letter.
  return count >= kShortest && longer.starts_with(shorter) && text::CountCharacters(longer) <= count + kEnding;
}

// What a reminder is about may be named by a word or two of it.
bool IsCalled(const Item& item, std::string_view name) {
  return item.kind == clock::kind::kReminder ? !Mentioning({item.name}, name).empty() : IsSameName(item.name, name);
}

int MinuteOfDay(const Time& time, const Zone& zone) {
  const CivilSecond reading = time.In(zone).Reading();
  return 60 * reading.hour() + reading.minute();
}

}  // namespace

// By the codes with which a resolver says how it read a phrase.
bool NamesDay(const core::TimeValue& time) {
  return std::ranges::any_of(time.rules, [](std::string_view rule) {
    return rule == "R1" || rule == "R2" || rule.find_first_of("DHMVW") == 0;
  });
}

bool WhenSet::Fits(const Item& item) const {
  const Zone& zone = clock ? clock->zone() : days ? days->from.zone() : Zone();
  if (!rrule.empty() && clock::Weekdays(item.rrule) != clock::Weekdays(rrule)) return false;
  // With days named, the search for a ring starts at their beginning and must end before `to`: an
  // alarm at midnight belongs to the day that begins then.
  const std::optional<Time> ring = clock::RingFrom(item, days ? days->from : Time().In(zone));
  if (!ring || (days && *ring >= days->to)) return false;
  if (!clock) return true;
  const int dial = either_half ? 12 * 60 : 24 * 60;
  const auto shows = [&](const Time& time) {
    // On the half-day dial 19:00 and 7:00 are 1140 and 420 minutes, 720 apart, and match; on the
    // full one only the same minute does.
    return time.IsSet() && (MinuteOfDay(time, zone) - MinuteOfDay(*clock, zone)) % dial == 0;
  };
  return shows(*ring) || shows(item.at);
}

std::optional<WhenSet> ReadWhenSet(const Command& command, std::string_view phrase) {
  const core::TimeResolver& times = *command.language.times;
  const Time now = command.request().recorded_at.In(command.language.zone);
  const core::TimeValue value = times.Resolve(phrase, now, core::TimeKind::kAlarm);
  const std::optional<core::Window> window = times.WindowOf(phrase, now);
  if (!window || !window->from.IsSet() || !window->to.IsSet()) return std::nullopt;

  WhenSet when{.rrule = value.rrule};
  // A span of an hour or less is read as a time of day, a wider one as days.
  const bool names_clock = window->to - window->from <= 1h;  // the hour that follows it
  if (names_clock) {
    when.clock = value.start.value_or(window->from).In(now.zone());
    when.either_half = Contains(value.rules, "U3") || Contains(value.rules, "V2");
  }
  if (!names_clock && when.rrule.empty()) {
    when.days = window;
  } else if (NamesDay(value)) {
    // "Freitag um 7" gives only the hour from seven, so the day is rebuilt from midnight to
    // midnight. Counting in civil days keeps it right where a clock change makes it 23 or 25 hours
    // long.
    const CivilDay day(window->from.In(now.zone()).Reading());
    when.days = {Time::At(CivilSecond(day), now.zone()), Time::At(CivilSecond(day + 1), now.zone())};
  }
  return when;
}

bool Meant::Fits(const Item& item) const {
  return (id.empty() || item.id == id) && (kind.empty() || item.kind == kind) &&
         (name.empty() || IsCalled(item, name)) && (state.empty() || item.state == state) &&
         (!length || item.duration == *length) && (!when || when->Fits(item));
}

std::vector<Item> OnDevice(const std::vector<Item>& items, std::string_view device) {
  std::vector<Item> own;
  std::ranges::copy_if(items, std::back_inserter(own), [device](const Item& item) { return item.device == device; });
  return own;
}

std::vector<Item> Find(std::vector<Item> items, const Meant& meant, std::string_view device) {
  std::erase_if(items, [&meant](const Item& item) { return !meant.Fits(item); });
  std::vector<Item> own = OnDevice(items, device);
  return own.empty() ? items : own;
}

}  // namespace kesp::pipeline
