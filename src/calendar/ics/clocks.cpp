/*
 * Tells by which clock a date or time in calendar data goes. The constructor walks through the
 * text once and keeps the changes of each described time zone. Read then turns a value into a
 * reading and picks its clock, and Named builds the clock of a zone when it is first needed and
 * keeps it. A zone that the system knows by name goes before its description in the text, and the
 * local clock stands in where neither helps. A description becomes a sorted list of steps, in
 * which each reading looks up its offset.
 */
#include "calendar/ics/clocks.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

#include "base/text.h"

namespace kesp::calendar::ics {
namespace {

using std::chrono::seconds;

constexpr size_t kMostTimes = 1000;  // of one change: it comes once a year
constexpr int kLastYear = 2100;      // in which it is followed

// How far clocks are ahead of UTC before a reading, and from it on.
struct Step {
  CivilSecond reading;
  seconds before;
  seconds ahead;
};

// The zone is copied into the clock, which may outlive the argument.
Clock ClockOf(const Zone& zone) {
  return [zone](const CivilSecond& reading) { return Time::At(reading, zone); };
}

// Reads "20260504" and "20260504T090000".
std::optional<CivilSecond> ReadReading(std::string_view text) {
  const bool is_day = text.size() == 8;
  if (!is_day && (text.size() != 15 || text[8] != 'T')) return std::nullopt;
  const std::string_view clock = is_day ? "000000" : text.substr(9);
  // The parser checks the ranges of month, day and clock. The "Z" only makes the reading come out
  // as it went in; it does not say that the value is in UTC.
  const Result<Time> time =
      ParseRfc3339(Format("{}-{}-{}T{}:{}:{}Z", text.substr(0, 4), text.substr(4, 2), text.substr(6, 2),
                          clock.substr(0, 2), clock.substr(2, 2), clock.substr(4)));
  return time ? std::optional(time->Reading()) : std::nullopt;
}

// Reads "+0100" and "-033000"; zero for what is no offset.
seconds ReadOffset(std::string_view text) {
  text = text::Trim(text);
  const bool is_negative = text.starts_with('-');
  if (is_negative || text.starts_with('+')) text.remove_prefix(1);
  // Borrows the reader of times by filling up to six digits: "0100" becomes "010000", one hour
  // after midnight, so 3600 seconds.
  const std::optional<CivilSecond> clock = ReadReading(Format("20000101T{:0<6}", text));
  if (!clock) return seconds(0);
  const seconds offset(*clock - CivilSecond(2000, 1, 1));
  return is_negative ? -offset : offset;
}

}  // namespace

Clocks::Clocks(const Context& ctx, std::string_view unfolded, const Zone& local)
    : ctx_(ctx), utc_(ClockOf(Zone())), local_(ClockOf(local)) {
  static constexpr std::pair<std::string_view, Property Change::*> kMembers[] = {
      {"DTSTART", &Change::start},
      {"RRULE", &Change::rule},
      {"TZOFFSETFROM", &Change::offset_before},
      {"TZOFFSETTO", &Change::offset},
  };
  std::string_view zone;
  std::vector<Change> changes;
  for (Lines lines(unfolded); lines.Next();) {
    const Property& property = lines.property();
    if (lines.In("STANDARD") || lines.In("DAYLIGHT")) {
      // The check for an empty list also keeps `back()` valid below.
      if (Is(property.name, "BEGIN") || changes.empty()) changes.emplace_back();  // a zone may end inside
      if (Is(property.name, "RDATE")) changes.back().further.push_back(property);
      for (const auto& [name, member] : kMembers) {
        if (Is(property.name, name)) changes.back().*member = property;
      }
    } else if (lines.In("VTIMEZONE")) {
      if (Is(property.name, "BEGIN")) changes.clear();
      if (Is(property.name, "TZID")) zone = text::Trim(property.value);
      // Stored only at the end, because the name may come after the changes. A later description
      // of the same name replaces the earlier one.
      if (Is(property.name, "END")) described_.insert_or_assign(zone, std::exchange(changes, {}));
    }
  }
}

std::optional<Moment> Clocks::Read(const Property& property, std::string_view value) {
  value = text::Trim(value);
  const bool is_day = value.size() == 8;
  const bool is_utc = value.ends_with('Z');
  if (is_utc) value.remove_suffix(1);
  const std::optional<CivilSecond> reading = ReadReading(value);
  if (!reading || (!is_day && Is(property.Parameter("VALUE"), "DATE"))) return std::nullopt;
  // A whole day goes by the local clock even if it names a zone, and a "Z" counts more than a
  // TZID.
  const Clock& clock = is_day ? local_ : is_utc ? utc_ : Named(property.Parameter("TZID"));
  // The moment points to a clock kept in this object and must not outlive it.
  return Moment{.reading = *reading, .clock = &clock, .all_day = is_day};
}

const Clock& Clocks::Named(std::string_view zone) {
  if (zone.empty()) return local_;
  // Each name is resolved once, also one that ends up with the local clock.
  const auto [place, is_new] = named_.try_emplace(zone);
  if (is_new) {
    const Result<Zone> known = Zone::Load(zone);
    const auto described = described_.find(zone);
    place->second = known ? ClockOf(*known) : described != described_.end() ? Described(described->second) : local_;
  }
  return place->second;
}

Clock Clocks::Described(const std::vector<Change>& changes) {
  std::vector<Step> steps;
  for (const Change& change : changes) {
    const std::optional<CivilSecond> start = ReadReading(text::Trim(change.start.value));
    // A change without a readable start is left out; once the context has ended, so are all that
    // remain.
    if (!start || !ctx_.Alive()) continue;
    const seconds before = ReadOffset(change.offset_before.value);
    const seconds ahead = ReadOffset(change.offset.value);
    // In spring, from +0100 to +0200 at 02:00, this is an hour and the step moves to 03:00, so
    // 02:30, which no clock shows, is read with +0100. In autumn the difference is negative and
    // becomes zero: with a change at 03:00, 02:30 comes twice and is taken as the first one.
    const seconds skipped = std::max(seconds(0), ahead - before);  // these readings go by the offset before
    const auto add = [&](const CivilSecond& reading) { steps.push_back({reading + skipped.count(), before, ahead}); };

    // The start counts even without a rule. Should the rule yield it again, the two steps are
    // equal and do no harm.
    add(*start);
    // Many begin in 1601. What still goes on need not be followed from there; of what has ended, the last time counts.
    const Time from = change.rule.value.contains("UNTIL") ? Time() : Time(0);
    size_t times = 0;
    // The rule runs on a clock fixed to the offset before the change, since that is the one its
    // readings are given in.
    EachOccurrence(change.rule.value, *start, ClockOf(Zone::Fixed(before)), from, [&](const Time& time) {
      add(time.Reading());
      return ++times < kMostTimes && time.Reading().year() < kLastYear;
    });
    for (const Property& further : change.further) {
      for (const std::string_view value : text::Split(further.value, ",")) {
        if (const std::optional<CivilSecond> reading = ReadReading(text::Trim(value))) add(*reading);
      }
    }
  }
  if (steps.empty()) return local_;

  // Of steps with the same reading the last one in the text wins, as the search below takes the
  // last that fits.
  std::ranges::stable_sort(steps, {}, &Step::reading);
  // Copies of the clock share this list, which no longer changes.
  const auto shared = std::make_shared<const std::vector<Step>>(std::move(steps));
  return [shared](const CivilSecond& reading) {
    // Finds the first step after the reading; the one before it is in force, so a reading right at
    // a step already has the new offset. Before the first step its old offset applies, for which
    // the list must not be empty.
    const auto next = std::ranges::upper_bound(*shared, reading, {}, &Step::reading);
    return Time::At(reading, Zone::Fixed(next != shared->begin() ? std::prev(next)->ahead : next->before));
  };
}

}  // namespace kesp::calendar::ics
