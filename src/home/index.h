// The rooms of a home and all that is in them, worked out once for each snapshot.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "home/name.h"
#include "home/room_words.h"
#include "home/settings.h"
#include "home/snapshot.h"
#include "home/vocabulary.h"

namespace kesp::home {

// What might be taken for a light of its room, and is not switched with it.
struct Exclusion {
  std::string entity;  // id
  std::string name;
  std::string reason;
};
const json::Table& JsonTable(const Exclusion*);

struct Room {
  // A way to call the room. `signs` are its words (RoomWords::Signs).
  struct Form {
    std::string text;  // normalized
    std::vector<std::string> signs;
    Name name;
    bool alias = false;
  };

  std::string id;  // of the area
  std::string name;
  std::string core;               // the name without the floor that it begins with: "Bad" for "OG Bad"
  bool shares_core = false;       // with another room
  std::string floor;              // id; empty when unknown, and "~og" for a floor that the home system lacks
  std::string floor_name;         // empty when unknown
  std::string floor_from;         // "home assistant", "name prefix" or "entity names"
  std::vector<std::string> says;  // how it may be called, the core first
  std::string main_light;         // which "Licht an" switches; empty for all lamps
  std::string main_from;          // why it is that one
  std::vector<std::string> lamps;
  std::vector<Exclusion> excluded;
  std::vector<std::string> openings;

  std::vector<Form> forms;          // the full name, the core, the id, and the aliases
  std::vector<std::string> floors;  // the normalized names of its floor, and what they have in common with others

  // How answers call it.
  const std::string& Display() const { return shares_core ? name : core; }
};
const json::Table& JsonTable(const Room*);

// A door, a window or a gate whose state can be asked for.
struct Opening {
  std::string kind;  // "window", "door", "gate" or "opening"
  std::string noun;  // the word of its name that says more, such as "Terrassentür"; empty for none
};

// An entity, and what the index knows of it.
struct Thing {
  const Entity* entity;
  const Room* room = nullptr;    // null for none
  std::string label;             // its name without its floor and room: "Deckenlampe" for "OG Bad Deckenlampe"
  std::vector<Name> names = {};  // its full name, its label, its id and its aliases, each once; none for what nobody
                                 // calls by name: sensors and what is hidden
  bool lamp = false;             // of a room, or of none
  bool helper = false;           // a switch of an automation, a child lock and the like
  std::optional<Opening> opening = {};
};

struct RoomMatch {
  const Room* room;
  double score;  // 1 for the very name, and a little more for the speaker's own room
};

// Never changes once built, so any thread may use it at any time. What it hands out lives as long as it does.
class Index final {
 public:
  // Applies the settings to a home as it was loaded. The vocabulary must outlive the index.
  Index(const Settings& settings, const Vocabulary& vocabulary, Snapshot loaded);

  Index(const Index&) = delete;
  Index& operator=(const Index&) = delete;

  const Snapshot& snapshot() const { return snapshot_; }
  const RoomWords& words() const { return words_; }

  const std::vector<Room>& rooms() const { return rooms_; }     // one for each area, in their order
  const std::vector<Thing>& things() const { return things_; }  // one for each entity, in their order

  // The lamps, exclusions and openings that are in no room.
  const Room& loose() const { return loose_; }

  // Null when there is none of this id.
  const Thing* Find(std::string_view entity) const;
  const Room* FindRoom(std::string_view area) const;

  // The rooms that a phrase such as "im großen Bad" may mean, those with a score of 0.6 and more, best first. `floors`
  // name the floor on which they must be; `owner` holds the names of the speaker who says "mein Zimmer".
  std::vector<RoomMatch> Match(std::string_view phrase, std::span<const std::string> floors = {},
                               std::span<const std::string> owner = {}) const;

  // The rooms that have just this alias.
  std::vector<const Room*> WithAlias(std::string_view phrase) const;

  // Takes what names a floor out of the phrase, which is then bare and normalized: "1 og" out of "Bad im 1. OG".
  std::vector<std::string> TakeFloors(std::string& phrase) const;

  // The rooms on the floor that has all these names.
  std::vector<const Room*> OnFloor(std::span<const std::string> floors) const;

 private:
  // rooms.cpp
  void AddRooms();
  Room MakeRoom(const Area& area, std::string_view floor_of_things) const;
  void AddFloor(Room& room, const Area& area, std::string_view prefix, std::string_view floor_of_things) const;
  std::vector<std::string> Says(const Room& room, const Area& area) const;
  size_t FloorCalled(const std::string& name) const;
  size_t FloorAt(std::span<const std::string> words, bool begins) const;
  bool IsOn(const Room& room, std::span<const std::string> floors) const;

  void AddThings(const Settings& settings);
  std::string Label(const Entity& entity, const Room* room) const;

  // lamps.cpp
  void AddLamps(const Settings& settings);
  void AddLamps(Room& room, const AreaSettings& wanted);
  void AddGroups(Room& room, const Room* here, std::span<Thing* const> groups);
  void ChooseMainLight(Room& room) const;
  std::vector<const Thing*> VisibleMembers(const Thing& group) const;

  // openings.cpp
  void AddOpenings();

  Room loose_;
  const Snapshot snapshot_;
  const RoomWords words_;
  // All names of each floor, normalized: those of the snapshot in its order, then those that only rooms tell of.
  std::vector<std::vector<std::string>> floors_;
  std::vector<Room> rooms_;
  std::vector<Thing> things_;
  std::unordered_map<std::string_view, size_t> places_;  // in `things_`, by id
};

}  // namespace kesp::home
