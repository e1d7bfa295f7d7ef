/*
 * Holds the field tables that read settings from JSON, the usual values for numbers left at zero,
 * and the step that merges settings into a reported home. Apply works on its own copy in a fixed
 * order: it drops excluded entities, corrects floors and areas, moves the listed lights, and last
 * takes the areas still missing from entity names. Changing that order changes which names and
 * entities the later steps see.
 */
#include "home/settings.h"

#include <fnmatch.h>

#include <algorithm>
#include <limits>

#include "base/contains.h"
#include "base/json_fields.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using people::Normalize;

constexpr size_t kConfirmAbove = 10;
constexpr int64_t kStep = 20;
constexpr Duration kVerifyWait = std::chrono::milliseconds(1500);

// Shorter names of areas, such as "Bad", begin too many other words.
constexpr size_t kTellingName = 4;

// The area or floor of this id, added when it is missing.
template <class T>
T& Get(std::vector<T>& list, const std::string& id) {
  // The reference holds only until the list grows again, so Apply is done with one entry before it
  // gets the next. A new entry is named by its id until a name replaces it.
  const auto found = std::ranges::find(list, id, &T::id);
  return found != list.end() ? *found : list.emplace_back(T{.id = id, .name = id});
}

void Replace(std::string& text, const std::string& other) {
  if (!other.empty()) text = other;
}

void Append(std::vector<std::string>& list, const std::vector<std::string>& more) {
  list.insert(list.end(), more.begin(), more.end());
}

// The space added to each name makes it match whole words only: "Wohnzimmerlampe" does not go to
// "Wohnzimmer". Longer beginnings come first, so "Wohnzimmer Oben Stehlampe" goes to "Wohnzimmer
// Oben".
void TakeAreasFromNames(Snapshot& home) {
  std::vector<std::pair<std::string, std::string>> beginnings;  // with the id of the area, the longest first
  for (const Area& area : home.areas) {
    std::string name = Normalize(area.name);
    if (name.size() >= kTellingName) beginnings.emplace_back(std::move(name) + " ", area.id);
  }
  std::ranges::stable_sort(beginnings, std::ranges::greater(), [](const auto& each) { return each.first.size(); });

  for (Entity& entity : home.entities) {
    if (!entity.area.empty()) continue;
    const std::string name = Normalize(entity.name);
    const auto found = std::ranges::find_if(beginnings, [&](const auto& each) { return name.starts_with(each.first); });
    if (found == beginnings.end()) continue;
    entity.area = found->second;
    entity.area_from = "name";
  }
}

}  // namespace

JSON_FIELDS(AreaSettings,
            Field("name", &AreaSettings::name),
            Field("floor", &AreaSettings::floor),
            Field("aliases", &AreaSettings::aliases),
            Field("main_light", &AreaSettings::main_light),
            Field("lights", &AreaSettings::lights),
            Field("exclude", &AreaSettings::exclude))

JSON_FIELDS(FloorSettings,
            Field("name", &FloorSettings::name),
            Field("aliases", &FloorSettings::aliases))

JSON_FIELDS(Mode,
            Field("entity", &Mode::entity),
            Field("light", &Mode::light),
            Field("kelvin", &Mode::kelvin),
            Field("brightness", &Mode::brightness))

JSON_FIELDS(Settings,
            Field("default_light", &Settings::default_light),
            Field("aliases", &Settings::aliases),
            Field("areas", &Settings::areas),
            Field("floors", &Settings::floors),
            Field("modes", &Settings::modes),
            Field("confirm_above", &Settings::confirm_above),
            Field("brightness_step", &Settings::brightness_step),
            Field("exclude", &Settings::exclude),
            Field("verify_ms", &Settings::verify_ms),
            Field("assume_state", &Settings::assume_state))

Result<> ReadJson(json::Reader& reader, Mode& mode) {
  // The value is read whole first, because only then is it known whether it is a bare id or an
  // object. A failure leaves `mode` as it was.
  json::Value value;
  TRY(ReadJson(reader, value));
  if (value.Text() != nullptr) {
    mode = {.entity = *value.Text()};
    return {};
  }
  Mode whole = TRY(json::FromValue<Mode>(value));
  mode = std::move(whole);
  return {};
}

bool Settings::Assumes(std::string_view id) const {
  // "cover" does not match "cover.gate" as a pattern, but it equals the domain, so both notations
  // work in one list.
  return Matches(assume_state, id) || Contains(assume_state, DomainOf(id));
}

size_t Settings::ConfirmAbove() const {
  // No count exceeds the largest size_t, so no order can pass this limit.
  if (confirm_above < 0) return std::numeric_limits<size_t>::max();
  return confirm_above == 0 ? kConfirmAbove : static_cast<size_t>(confirm_above);
}

int64_t Settings::Step() const { return brightness_step > 0 ? brightness_step : kStep; }

Duration Settings::VerifyWait() const {
  if (verify_ms == 0) return kVerifyWait;
  return Times(std::chrono::milliseconds(1), std::max<int64_t>(verify_ms, 0));
}

bool Matches(std::span<const std::string> patterns, std::string_view id) {
  // fnmatch wants text that ends in a null character, which a string_view does not promise, hence
  // the copy. Any result but 0, an error included, counts as no match.
  return std::ranges::any_of(patterns, [text = std::string(id)](const std::string& pattern) {
    return ::fnmatch(pattern.c_str(), text.c_str(), FNM_PATHNAME) == 0;
  });
}

Snapshot Apply(const Settings& settings, Snapshot home) {
  std::erase_if(home.entities, [&](const Entity& entity) { return Matches(settings.exclude, entity.id); });
  for (const auto& [id, wanted] : settings.floors) {
    Floor& floor = Get(home.floors, id);
    Replace(floor.name, wanted.name);
    Append(floor.aliases, wanted.aliases);
  }
  for (const auto& [id, wanted] : settings.areas) {
    Area& area = Get(home.areas, id);
    Replace(area.name, wanted.name);
    Replace(area.floor, wanted.floor);
    Replace(area.main_light, wanted.main_light);
    Append(area.aliases, wanted.aliases);
    for (Entity& entity : home.entities) {
      // An entity that two areas list ends in the one with the greater id, since the map is walked
      // in order of ids.
      if (entity.area == id || !Contains(wanted.lights, entity.id)) continue;
      entity.area = id;
      entity.area_from = "config";
    }
  }
  // Runs after the renaming, so names given in the settings count: "Diele Lampe" finds the area
  // renamed to "Diele".
  TakeAreasFromNames(home);
  return home;
}

}  // namespace kesp::home
