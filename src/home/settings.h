// What people correct and add to what their home system reports.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration.h"
#include "home/snapshot.h"

namespace kesp::home {

// Texts that are not empty replace those of the area; aliases are added to its own.
struct AreaSettings {
  std::string name;
  std::string floor;
  std::vector<std::string> aliases;
  std::string main_light;
  std::vector<std::string> lights;   // ids of what belongs to this area and to its lamps, whatever else says otherwise
  std::vector<std::string> exclude;  // patterns of what does not go on and off with the room
};
const json::Table& JsonTable(const AreaSettings*);

struct FloorSettings {
  std::string name;
  std::vector<std::string> aliases;
};
const json::Table& JsonTable(const FloorSettings*);

// What a spoken mode does: it activates a scene or script, or it sets a light. A file may give the first as a bare id.
struct Mode {
  std::string entity;
  std::string light;
  int64_t kelvin = 0;      // 0 leaves the colour
  int64_t brightness = 0;  // in percent; 0 leaves it
};
const json::Table& JsonTable(const Mode*);
Result<> ReadJson(json::Reader& reader, Mode& mode);

// Patterns are those of a shell and stand for whole ids: "sensor.*". Any thread may ask the questions at any time.
struct Settings {
  std::string default_light;                   // for "Licht an" where no room is known
  std::map<std::string, std::string> aliases;  // spoken names, each with the id of an entity, an area or a floor
  std::map<std::string, AreaSettings> areas;   // by id; one that the home lacks is made
  std::map<std::string, FloorSettings> floors;
  std::map<std::string, Mode> modes;      // by spoken name
  int64_t confirm_above = 0;              // 0 for the usual number, less for never
  int64_t brightness_step = 0;            // likewise
  std::vector<std::string> exclude;       // patterns of what this home does not have
  int64_t verify_ms = 0;                  // 0 for the usual time, less for not at all
  std::vector<std::string> assume_state;  // patterns and domains of what cannot tell its state

  bool Assumes(std::string_view id) const;  // rather than reads its state

  size_t ConfirmAbove() const;  // an order to more entities than that needs a yes
  int64_t Step() const;         // of "brighter" and "darker", in percent
  Duration VerifyWait() const;  // how long the effect of an order is waited for; zero for not at all
};
const json::Table& JsonTable(const Settings*);

// Whether one of the patterns stands for this id.
bool Matches(std::span<const std::string> patterns, std::string_view id);

// The home as the settings want it. Entities without an area get the one that their name begins with.
Snapshot Apply(const Settings& settings, Snapshot loaded);

}  // namespace kesp::home
