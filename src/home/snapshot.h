// A home at one time, as its home system reports it: plain records, which many threads share once nobody changes them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace kesp::home {

// A light, a sensor, a door, a scene, or whatever else the home system knows.
struct Entity {
  std::string id;  // its domain, a dot and a name: "light.hall"
  std::string name;
  std::string area;   // id; empty for none
  std::string state;  // "on", "open", "21.5"
  json::Object attributes;
  bool hidden = false;
  bool satellite = false;  // a part of a voice satellite
  std::string category;    // empty unless it serves the device itself, such as "diagnostic"
  std::string area_from;   // empty when the home system names the area, else what does: "config" or "name"

  std::string_view Domain() const;
  std::string_view DeviceClass() const;  // "window", "temperature"; empty for none
  std::vector<std::string> ColorModes() const;

  // A group stands for its members, which are other entities.
  bool IsGroup() const;
  std::vector<std::string> Members() const;
};
const json::Table& JsonTable(const Entity*);

struct Area {
  std::string id;
  std::string name;
  std::string floor;  // id; empty when unknown
  std::vector<std::string> aliases;
  std::string main_light;  // id of an entity; empty when none was chosen
};
const json::Table& JsonTable(const Area*);

struct Floor {
  std::string id;
  std::string name;
  std::vector<std::string> aliases;
};
const json::Table& JsonTable(const Floor*);

struct Snapshot {
  std::vector<Entity> entities;
  std::vector<Area> areas;
  std::vector<Floor> floors;
};
const json::Table& JsonTable(const Snapshot*);

// The part of an entity's id before the dot; all of it without one.
std::string_view DomainOf(std::string_view id);

}  // namespace kesp::home
