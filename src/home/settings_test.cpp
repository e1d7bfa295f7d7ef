/*
 * Checks how settings are read from a home file and applied to a home, and what their numbers mean
 * when left out or negative. Read writes the JSON to a real file and loads it through LoadFixture,
 * so the parsing is tested along with Apply. The last test covers LoadFixture itself, with a
 * missing file and with broken ones.
 */
#include "home/settings.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "home/fixture.h"

namespace kesp::home {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

Fixture Read(std::string_view text) {
  const TempFolder folder;
  EXPECT_TRUE(file::Replace(folder.Path("home.json"), text));
  return LoadFixture(folder.Path("home.json")).value();
}

// One home holds the cases for many rules, so an entry added here can shift the lists and indexes
// expected below.
TEST(Settings, CorrectTheHome) {
  Fixture fixture = Read(R"({
    "settings": {
      "exclude": ["sensor.*", "light.old", "["],
      "floors": {"up": {"name": "Oben", "aliases": ["OG"]}, "attic": {}},
      "areas": {
        "hall": {"name": "Diele", "floor": "up", "aliases": ["Eingang"], "lights": ["light.a", "light.b"]},
        "sauna": {"main_light": "light.stove"}
      }
    },
    "home": {
      "floors": [{"id": "up", "name": "1", "aliases": ["Oberstock"]}],
      "areas": [{"id": "hall", "name": "Flur", "aliases": ["Gang"]}, {"id": "living", "name": "Wohnzimmer"},
                {"id": "living_up", "name": "Wohnzimmer Oben"}, {"id": "bath", "name": "Bad"}],
      "entities": [
        {"entity_id": "light.a", "name": "A", "area": "hall"},
        {"entity_id": "light.b", "name": "B", "area": "living"},
        {"entity_id": "light.c", "name": "Wohnzimmer Oben Stehlampe"},
        {"entity_id": "light.d", "name": "Wohnzimmer: Stehlampe"},
        {"entity_id": "light.e", "name": "Wohnzimmerlampe"},
        {"entity_id": "light.f", "name": "Bad Lampe"},
        {"entity_id": "light.g", "name": "Diele Lampe", "attributes": {"entity_id": ["light.a", 7, "light.b"]}},
        {"entity_id": "light.old", "name": "Alt"},
        {"entity_id": "sensor.x", "name": "X"}
      ]
    }
  })");
  const Snapshot home = Apply(fixture.settings, std::move(fixture.home));

  std::vector<std::string> entities;
  for (const Entity& entity : home.entities) entities.push_back(entity.id + " " + entity.area + " " + entity.area_from);
  // light.a was in the hall already and keeps an empty area_from, while light.b is moved there
  // from the living room. light.e only shares letters with an area, and the "Bad" of light.f is
  // under the four letters that a telling name needs. light.old and sensor.x are excluded, and the
  // lone "[" excludes nothing.
  EXPECT_THAT(entities, ElementsAre("light.a hall ", "light.b hall config", "light.c living_up name",
                                    "light.d living name", "light.e  ", "light.f  ", "light.g hall name"));
  // The 7 among the members is no text and is left out.
  EXPECT_THAT(home.entities.back().Members(), ElementsAre("light.a", "light.b"));

  // Four areas are reported, and the sauna is added at the end, named by its id.
  ASSERT_EQ(home.areas.size(), 5u);
  EXPECT_EQ(home.areas[0].name + " " + home.areas[0].floor, "Diele up");
  EXPECT_THAT(home.areas[0].aliases, ElementsAre("Gang", "Eingang"));
  EXPECT_EQ(home.areas[4].name + " " + home.areas[4].main_light, "sauna light.stove");
  // The empty entry for the attic is enough to make the floor.
  ASSERT_EQ(home.floors.size(), 2u);
  EXPECT_EQ(home.floors[0].name, "Oben");
  EXPECT_THAT(home.floors[0].aliases, ElementsAre("Oberstock", "OG"));
  EXPECT_EQ(home.floors[1].name, "attic");
}

TEST(Settings, NumbersHaveUsualValues) {
  const Settings usual;
  EXPECT_EQ(usual.ConfirmAbove(), 10u);
  EXPECT_EQ(usual.Step(), 20);
  EXPECT_EQ(usual.VerifyWait(), std::chrono::milliseconds(1500));

  // Below zero means no limit and no waiting, but for the step it means the usual 20, as a step
  // has to be positive.
  const Settings never = {.confirm_above = -5, .brightness_step = -1, .verify_ms = -1};
  EXPECT_GT(never.ConfirmAbove(), 1'000'000u);
  EXPECT_EQ(never.Step(), 20);
  EXPECT_EQ(never.VerifyWait(), Duration());

  const Settings assuming = {.assume_state = {"cover", "light.old_*"}};
  EXPECT_TRUE(assuming.Assumes("cover.gate"));
  EXPECT_TRUE(assuming.Assumes("light.old_lamp"));
  EXPECT_FALSE(assuming.Assumes("light.new"));
}

TEST(Settings, ModesAreScenesOrLights) {
  const Settings settings =
      Read(R"({"settings": {"modes": {"film": "scene.film", "lesen": {"light": "light.sofa", "kelvin": 2700}}}})")
          .settings;
  EXPECT_EQ(settings.modes.at("film").entity, "scene.film");
  EXPECT_EQ(settings.modes.at("lesen").light, "light.sofa");
  EXPECT_EQ(settings.modes.at("lesen").kelvin, 2700);
}

TEST(Fixture, ErrorsNameTheFile) {
  const TempFolder folder;
  const std::string path = folder.Path("home.json");
  EXPECT_TRUE(file::IsMissing(LoadFixture(path).error()));
  // Broken in turn: JSON that stops early, an id that is a number, and a mode that is neither text
  // nor object.
  for (const std::string_view wrong :
       {"{", R"({"home": {"areas": [{"id": 3}]}})", R"({"settings": {"modes": {"a": 1}}})"}) {
    ASSERT_TRUE(file::Replace(path, wrong));
    const Result<Fixture> fixture = LoadFixture(path);
    ASSERT_FALSE(fixture) << wrong;
    EXPECT_THAT(fixture.error().text(), StartsWith("home fixture " + path + ": "));
  }
}

}  // namespace
}  // namespace kesp::home
