/*
 * Turns a list of entities into the JSON values for one question. Without a property the entities
 * are counted by state, for "opening" their ids are sorted into lists, and any other property is
 * averaged as a measurement. No path filters by area or kind, so the caller has to pass just the
 * entities that the question means.
 */
#include "home/answer.h"

#include <cmath>
#include <optional>

#include "base/contains.h"
#include "base/number.h"

namespace kesp::home {
namespace {

// Whatever is at work, ready to go off or open is on.
constexpr std::string_view kOn[] = {"on",       "open", "opening", "heat",   "cool",     "heat_cool", "auto",
                                    "fan_only", "dry",  "playing", "paused", "cleaning", "triggered"};
// Matched as a beginning, so "disarmed" does not count as on.
constexpr std::string_view kArmed = "armed_";  // and how: "armed_away"

constexpr std::string_view kUnavailable[] = {"", "unavailable", "unknown"};

constexpr double kNoReading = 1e6;  // no room is that warm; a broken sensor may say anything

constexpr std::string_view kOpen[] = {"on", "open", "opening"};
constexpr std::string_view kClosed[] = {"off", "closed", "closing"};

// Each id lands in exactly one of the three lists, so their sizes add up to "total". A state that
// is neither open nor closed, such as "unavailable", goes to "unknown".
json::Object Openings(std::span<const Entity> entities) {
  json::Array open;
  json::Array closed;
  json::Array unknown;
  json::Object since;
  for (const Entity& entity : entities) {
    const bool is_open = Contains(kOpen, entity.state);
    (is_open ? open : Contains(kClosed, entity.state) ? closed : unknown).emplace_back(entity.id);
    const std::string& changed = entity.attributes["last_changed"].TextOrEmpty();
    if (is_open && !changed.empty()) since.Set(entity.id, changed);
  }
  return {{"open", std::move(open)},
          {"closed", std::move(closed)},
          {"unknown", std::move(unknown)},
          {"since", std::move(since)},
          {"total", entities.size()}};
}

// The state of a thermostat is its mode; what it measures is an attribute.
std::optional<double> Reading(const Entity& entity, const std::string& property) {
  // For the property "temperature" a thermostat is read from "current_temperature"; a sensor's
  // state is the reading itself, whatever the property.
  const json::Value value =
      entity.Domain() == "climate" ? entity.attributes["current_" + property] : json::Value(entity.state);
  if (value.Int() != nullptr) return static_cast<double>(*value.Int());
  if (value.Float() != nullptr) return *value.Float();
  return ParseNumber<double>(value.TextOrEmpty());
}

json::Object Mean(std::span<const Entity> entities, const std::string& property) {
  json::Object answer;
  double sum = 0;
  int count = 0;
  for (const Entity& entity : entities) {
    const std::optional<double> reading = Reading(entity, property);
    // Written as a negated "less than" because comparisons with NaN are false: one such reading
    // would otherwise spoil the whole sum.
    if (!reading || !(std::abs(*reading) < kNoReading)) continue;  // nor is "nan" one
    sum += *reading;
    ++count;
    const std::string& unit = entity.attributes["unit_of_measurement"].TextOrEmpty();
    if (!unit.empty()) answer.Set("unit", unit);
  }
  // Readings of 20.25 and 21 have the mean 20.625, which gives floor(206.75) / 10 = 20.6. Halves
  // go up, also below zero: -0.25 becomes -0.2. Without a reading there is no division and no
  // "value".
  if (count > 0) answer.Set("value", std::floor(sum / count * 10 + 0.5) / 10);
  return answer;
}

// `names_them` for "Welche Lampen sind an?"
json::Object Switched(std::span<const Entity> entities, bool names_them) {
  json::Array on;
  int unavailable = 0;
  for (const Entity& entity : entities) {
    if (Contains(kOn, entity.state) || entity.state.starts_with(kArmed)) on.emplace_back(entity.id);
    if (Contains(kUnavailable, entity.state)) ++unavailable;
  }
  // The size has to be taken before the list is moved into "which_on".
  json::Object answer = {{"on", on.size()}, {"unavailable", unavailable}, {"total", entities.size()}};
  if (names_them) answer.Set("which_on", std::move(on));
  return answer;
}

}  // namespace

json::Object Answer(std::span<const Entity> entities, const core::Action& question) {
  const std::string property = question.params.Text("property");
  if (property.empty()) return Switched(entities, question.params.Has("spoken_which"));
  return property == "opening" ? Openings(entities) : Mean(entities, property);
}

}  // namespace kesp::home
