// A large home, for measuring.
#pragma once

#include <string_view>

#include "base/text.h"
#include "home/snapshot.h"

namespace kesp::home {

// Forty rooms on two floors. Of ten entities six are sensors, as home systems have them.
inline Snapshot LargeHouse(size_t entities) {
  // Each name is used twice below, once for each floor, so these twenty make forty rooms.
  constexpr std::string_view kRooms[] = {"Küche",        "Bad",    "Flur",     "Wohnzimmer", "Schlafzimmer",
                                         "Kinderzimmer", "Büro",   "Keller",   "Werkstatt",  "Esszimmer",
                                         "Gästezimmer",  "Garage", "Diele",    "Terrasse",   "Balkon",
                                         "Waschküche",   "Garten", "Toilette", "Lager",      "Dachboden"};
  constexpr struct {
    std::string_view domain;
    std::string_view name;
    std::string_view device_class;
  } kThings[] = {
      {"light", "Deckenlampe", ""},
      {"light", "Stehlampe", ""},
      {"switch", "Steckdose", "outlet"},
      {"binary_sensor", "Fenster", "window"},
      {"sensor", "Temperatur", "temperature"},
      {"sensor", "Luftfeuchte", "humidity"},
      {"sensor", "Leistung", "power"},
      {"sensor", "Energie", "energy"},
      {"sensor", "Batterie", "battery"},
      {"sensor", "Signal", "signal_strength"},
  };
  Snapshot home = {.floors = {{.id = "eg", .name = "Erdgeschoss"}, {.id = "og", .name = "Obergeschoss"}}};
  // The remainder of i picks both the number and the floor: i = 0 gives "Küche 1" on "eg", i = 1
  // gives "Küche 2" on "og".
  for (size_t i = 0; i < 2 * std::size(kRooms); ++i) {
    home.areas.push_back({.id = Format("room_{}", i),
                          .name = Format("{} {}", kRooms[i / 2], i % 2 + 1),
                          .floor = home.floors[i % 2].id});
  }
  // Entities refer to areas by reference and by id, so all areas must be in place before this
  // loop.
  for (size_t i = 0; i < entities; ++i) {
    const auto& [domain, name, device_class] = kThings[i % std::size(kThings)];
    // Ten entities in a row share a room: 0 to 9 go to room_0, 10 to 19 to room_1, and 400 starts
    // again at room_0.
    const Area& area = home.areas[i / std::size(kThings) % home.areas.size()];
    // The running i keeps ids apart. 400 is ten things times forty rooms, so it must change with
    // the tables: entity 400 is "light.room_0_400", called "Küche 1 Deckenlampe 2".
    home.entities.push_back({.id = Format("{}.{}_{}", domain, area.id, i),
                             .name = Format("{} {} {}", area.name, name, i / 400 + 1),
                             .area = area.id,
                             .state = "off",
                             .attributes = {{"device_class", device_class},
                                            {"friendly_name", Format("{} {}", area.name, name)},
                                            {"icon", "mdi:home-automation"},
                                            {"last_changed", "2026-01-10T07:42:00.123456+00:00"},
                                            {"supported_features", 44}}});
  }
  return home;
}

}  // namespace kesp::home
