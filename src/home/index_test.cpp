/*
 * Builds small homes in memory and checks what the index makes of them: lamps and the reasons
 * against them, main lights, openings, names and floors. Small helpers make entities and can be
 * nested, and Home puts the result into a house with the areas "bath" and "hall". Many checks turn
 * the outcome into one line of text, so that a value and its reason are compared together.
 */
#include "home/index.h"

#include <gmock/gmock.h>

#include "base/duration.h"
#include "base/text.h"
#include "home/words_for_tests.h"

namespace kesp::home {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Everything is in the bath unless In moves it.
Entity Thing(std::string id, std::string name, json::Object attributes = {}) {
  return {.id = std::move(id), .name = std::move(name), .area = "bath", .attributes = std::move(attributes)};
}

// A group is an entity whose "entity_id" attribute lists its members.
json::Object Group(json::Array members) { return {{"entity_id", std::move(members)}}; }
json::Object Class(std::string_view device_class) { return {{"device_class", device_class}}; }

// Works on a copy, so the same entity can be visible in one case and hidden in the next.
Entity Hidden(Entity entity) {
  entity.hidden = true;
  return entity;
}

// An empty area, or one that Home does not have, makes the entity loose.
Entity In(std::string_view area, Entity entity) {
  entity.area = area;
  return entity;
}

std::unique_ptr<Index> Home(std::vector<Entity> entities, const Settings& settings = {}) {
  return std::make_unique<Index>(settings, SomeWords(),
                                 Snapshot{.entities = std::move(entities),
                                          .areas = {{.id = "bath", .name = "Bad"}, {.id = "hall", .name = "Flur"}}});
}

TEST(Index, SaysWhyALightIsNoLamp) {
  Entity satellite = Thing("light.satellite", "LED");
  satellite.satellite = true;
  Entity diagnostic = Thing("light.status", "Status");
  diagnostic.category = "diagnostic";
  // Nearly every entity here stands for one branch of the decision. "Lampe Automatik" has a lamp
  // word but is a helper, the fan is a lamp because the settings list it, and "light.left_out" is
  // both listed and excluded, where the exclusion wins. The sensor called "Licht" must appear in
  // neither list.
  const auto home = Home(
      {
          Thing("light.a", "A"),
          Thing("switch.lamp", "Stehlampe"),
          Thing("switch.auto", "Lampe Automatik"),
          Thing("switch.lock", "Licht Child Lock"),
          Thing("switch.tv", "TV"),
          Thing("sensor.a", "Licht"),
          Thing("fan.listed", "Lüfter"),
          Thing("light.left_out", "B"),
          Hidden(Thing("light.hidden", "C")),
          satellite,
          diagnostic,
          In("", Thing("light.loose", "D")),
          In("gone", Thing("light.lost", "E")),
          In("", Thing("switch.loose", "Radio")),
          In("", Thing("light.never", "F")),
      },
      {.areas = {{"bath", {.lights = {"fan.listed", "light.left_out"}, .exclude = {"light.left_*"}}}},
       .exclude = {"light.never"}});
  const auto reasons = [](const Room& room) {
    std::vector<std::string> lines;
    for (const Exclusion& each : room.excluded) lines.push_back(each.entity + ": " + each.reason);
    return lines;
  };
  const Room& bath = *home->FindRoom("bath");
  EXPECT_THAT(bath.lamps, ElementsAre("light.a", "switch.lamp", "fan.listed"));
  // The reasons come in the order of the entities, not of the checks.
  EXPECT_THAT(
      reasons(bath),
      ElementsAre("switch.auto: helper or automation switch", "switch.lock: helper or automation switch",
                  "switch.tv: switch without a lamp name", "light.left_out: excluded in the settings (areas.exclude)",
                  "light.hidden: hidden in Home Assistant", "light.satellite: part of a voice satellite",
                  "light.status: diagnostic entity of a device"));
  // "light.lost" names an area that does not exist and is treated like one without an area.
  EXPECT_THAT(home->loose().lamps, ElementsAre("light.loose", "light.lost"));
  // The radio is missing here, since a loose switch is listed only if its name sounds like a
  // light. The excluded light is listed although the index no longer has it as a thing.
  EXPECT_THAT(reasons(home->loose()), ElementsAre("light.never: excluded in the settings (exclude)"));
  EXPECT_TRUE(home->Find("switch.lamp")->lamp);
  EXPECT_FALSE(home->Find("switch.tv")->lamp);
  EXPECT_EQ(home->Find("light.never"), nullptr);
}

TEST(Index, ChoosesTheMainLight) {
  // The room is taken off the label, which leaves "Deckenlampe", and that is compared with the
  // ceiling words.
  const Entity a = Thing("light.a", "A"), b = Thing("light.b", "B"), ceiling = Thing("light.c", "Bad Deckenlampe");
  const Entity far = In("hall", Thing("light.far", "Far"));
  const auto group = [](std::string id, json::Array members) {
    return Thing("light." + id, id, Group(std::move(members)));
  };
  const Settings chosen = {.areas = {{"bath", {.main_light = "light.b"}}}};
  const Settings left_out = {.areas = {{"bath", {.exclude = {"light.a", "light.b"}}}}};
  // `main` holds the id and the reason, so a case without a main light begins with ": ".
  struct Case {
    std::string_view main;
    std::string_view lamps;
    std::vector<Entity> entities;
    Settings settings = {};
  };
  // "part" lacks the ceiling light and "wide" reaches into the hall, so neither is the main light
  // and the ceiling name decides. "x" and "y" both hold all lights, and of two such groups none is
  // chosen. Where the members are hidden, excluded or unknown, the group itself becomes the lamp.
  for (const auto& [main, lamps, entities, settings] : std::vector<Case>{
           {"light.b: settings (main_light)", "light.a light.b light.c", {a, b, ceiling}, chosen},
           {"light.a: the only lamp", "light.a", {a}, chosen},
           {"light.all: light group of the room",
            "light.a light.c",
            {a, ceiling, group("all", {"light.a", "light.c"})}},
           {"light.c: named like a ceiling light", "light.a light.c", {a, ceiling, group("part", {"light.a"})}},
           {"light.c: named like a ceiling light",
            "light.a light.c",
            {a, ceiling, far, group("wide", {"light.a", "light.c", "light.far"})}},
           {": no clear main light: all lamps",
            "light.a light.b",
            {a, b, group("x", {"light.a", "light.b"}), group("y", {"light.a", "light.b"})}},
           {": several ceiling lights: all lamps", "light.c light.d", {ceiling, Thing("light.d", "Ceiling Light")}},
           {": no lamp", "", {far}},
           // The home system shows the group in place of its members.
           {"light.both: the only lamp", "light.both", {Hidden(a), Hidden(b), group("both", {"light.a", "light.b"})}},
           {"light.both: the only lamp", "light.both", {a, b, group("both", {"light.a", "light.b"})}, left_out},
           {"light.new: the only lamp", "light.new", {group("new", {"light.gone"})}},
       }) {
    const auto home = Home(entities, settings);
    const Room& bath = *home->FindRoom("bath");
    EXPECT_EQ(bath.main_light + ": " + bath.main_from, main);
    EXPECT_EQ(text::Join(bath.lamps, " "), lamps) << main;
  }
}

TEST(Index, KnowsDoorsWindowsAndGates) {
  const auto opening = [](Entity entity) -> std::string {
    const auto home = Home({std::move(entity)});
    // A reference into the home, which ends with this lambda, so the result is built as a string
    // of its own.
    const std::optional<Opening>& found = home->things().front().opening;
    // Without a noun the text ends in a space, as in "window ".
    return found ? found->kind + " " + found->noun : "none";
  };
  const auto sensor = [](std::string name, json::Object attributes = {}) {
    return Thing("binary_sensor.x", std::move(name), std::move(attributes));
  };
  const auto cover = [](std::string name, std::string_view kind) {
    return Thing("cover.x", std::move(name), Class(kind));
  };
  EXPECT_EQ(opening(sensor("Bad Fenster", Class("window"))), "window ");
  // The class says only "opening"; the noun in the name makes it a door.
  EXPECT_EQ(opening(sensor("(Terrassentür) Kontakt", Class("opening"))), "door Terrassentür");
  // Without a class the name alone decides.
  EXPECT_EQ(opening(sensor("Garagentor")), "gate Garagentor");
  EXPECT_EQ(opening(sensor("Kontakt 7", Class("opening"))), "opening ");
  // A class that is about something else outweighs the word "Tür".
  EXPECT_EQ(opening(sensor("Tür Bewegung", Class("motion"))), "none");
  // The word ends in "tor", which must not make it a gate.
  EXPECT_EQ(opening(sensor("Ventilator")), "none");
  EXPECT_EQ(opening(Hidden(sensor("Fenster", Class("window")))), "none");
  // Near a satellite the class is needed: with "door" it counts, and with the name alone it does
  // not.
  Entity near_satellite = sensor("Tür", Class("door"));
  near_satellite.satellite = true;
  EXPECT_EQ(opening(near_satellite), "door ");
  near_satellite.attributes = {};
  EXPECT_EQ(opening(near_satellite), "none");
  EXPECT_EQ(opening(cover("Einfahrt", "garage")), "gate ");
  // For a cover, neither a window in its name nor the class "opening" is enough.
  EXPECT_EQ(opening(cover("Fenster Rollo", "shutter")), "none");
  EXPECT_EQ(opening(cover("Lüftung", "opening")), "none");

  const Entity left = Thing("binary_sensor.left", "Links", Class("window"));
  json::Object both = Class("window");
  // The group needs a class of its own besides its members to count as a window.
  both.Set("entity_id", json::Array{"binary_sensor.left", "binary_sensor.right"});
  const Entity right = Hidden(Thing("binary_sensor.right", "Rechts", Class("window")));
  const Entity group = Thing("binary_sensor.all", "Alle", both);
  // The right window is not in this home at all, so the group adds nothing to the left one and is
  // left out.
  EXPECT_THAT(Home({group, left})->FindRoom("bath")->openings, ElementsAre("binary_sensor.left"));
  EXPECT_THAT(Home({group, left, right})->FindRoom("bath")->openings,
              ElementsAre("binary_sensor.all", "binary_sensor.left"))
      << "only the group tells of the right one";
  // With its visible member gone, the group is all that is left to ask.
  EXPECT_THAT(Home({group, Hidden(left)})->FindRoom("bath")->openings, ElementsAre("binary_sensor.all"));
  EXPECT_THAT(Home({In("", left)})->loose().openings, ElementsAre("binary_sensor.left"));
}

TEST(Index, TakesNamesOfAnyLength) {
  // Six bytes a round, so the name ends at 8004, with the room word in it 1334 times.
  std::string name;
  while (name.size() < 8000) name += "x Bad ";
  // The limit is generous; it is there to catch work that grows steeply with the length of a name.
  const Monotonic::time_point start = Monotonic::now();
  const Index home({}, SomeWords(), {.entities = {Thing("light.a", name)}, .areas = {{.id = "bath", .name = name}}});
  EXPECT_THAT(home.FindRoom("bath")->lamps, ElementsAre("light.a"));
  EXPECT_LT(Monotonic::now() - start, std::chrono::seconds(5));
}

TEST(Index, ThingsHaveTheNamesThatPeopleCallThemBy) {
  const auto home =
      Home({Thing("light.spot_3", "OG Bad Spiegel"), Thing("sensor.t", "Temperatur"), Thing("light.x", "Bad")},
           {.aliases = {{"Schminklicht", "light.spot_3"}}});
  // The namespace is needed because the function Thing above hides the type of that name.
  const home::Thing& mirror = *home->Find("light.spot_3");
  EXPECT_EQ(mirror.label, "Spiegel");
  // These are the full name, the label, the id with its number spoken, and the alias; each must
  // fit fully.
  for (const std::string_view name : {"OG Bad Spiegel", "Spiegel", "spot drei", "Schminklicht"}) {
    EXPECT_EQ(Score(Name(name, home->words()), mirror.names), 1) << name;
  }
  EXPECT_THAT(home->Find("sensor.t")->names, IsEmpty());
  // Taking the room off would leave nothing, so the label keeps the whole name.
  EXPECT_EQ(home->Find("light.x")->label, "Bad");
}

// Without floors in the home system, names tell them: of the rooms, or of most that is in them.
TEST(Index, FindsFloorsInNames) {
  // Gives "core|floor|floor_name|floor_from" for a home with a single room. The names of the
  // things also serve as their ids.
  const auto floor = [](std::string_view area, std::vector<std::string> things, std::vector<Floor> floors = {}) {
    Snapshot home = {.areas = {{.id = "x", .name = std::string(area)}}, .floors = std::move(floors)};
    for (const std::string& name : things) home.entities.push_back({.id = "light." + name, .name = name, .area = "x"});
    const Index index({}, SomeWords(), std::move(home));
    const Room& room = index.rooms().front();
    return Format("{}|{}|{}|{}", room.core, room.floor, room.floor_name, room.floor_from);
  };
  // The home has no floors, so the id is made from the name and marked with "~".
  EXPECT_EQ(floor("OG Bad", {}), "Bad|~og|OG|name prefix");
  // The number must count too, or the first floor called OG would be taken.
  EXPECT_EQ(floor("2. OG Bad", {}, {{.id = "a", .name = "1. OG"}, {.id = "b", .name = "2. OG"}}),
            "Bad|b|2. OG|name prefix");
  EXPECT_EQ(floor("Oben Bad", {}, {{.id = "up", .name = "OG"}}), "Bad|up|OG|name prefix");
  // Two of three things name the floor, which is enough; in the next case a single one is not.
  EXPECT_EQ(floor("Bad", {"OG Lampe", "OG Spot", "Lampe"}), "Bad|~og|OG|entity names");
  EXPECT_EQ(floor("Bad", {"OG Lampe"}), "Bad|||");
  // A name that is nothing but a floor stays the core, and tells of no floor.
  EXPECT_EQ(floor("Oben", {}), "Oben|||");
}

}  // namespace
}  // namespace kesp::home
