/*
 * Checks the two ends of a device request: the calls that Plan makes of an order, and the answer
 * that Answer makes of entity states. Helpers turn either result into text, so that a whole
 * outcome is compared at once, including the order of calls and keys. The cases fix the grouping
 * by domain, the refusal of whole orders, and how states, readings and openings are counted,
 * averaged and sorted.
 */
#include "home/plan.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "capability/target.h"
#include "home/answer.h"

namespace kesp::home {
namespace {

using Ids = std::vector<std::string>;

// The calls a line each, or the error.
std::string Planned(std::string_view capability, const Ids& entities, json::Object data = {}) {
  // "data" is set even when empty, so this also covers orders whose light data holds nothing.
  core::Action action = {.capability = std::string(capability)};
  action.params.Set("data", std::move(data));
  const Result<std::vector<Call>> calls = Plan(action, entities);
  if (!calls) return calls.error().text();
  std::string lines;
  for (const Call& call : *calls) lines += Format("{}.{} {}\n", call.domain, call.service, json::Write(call.data));
  return lines;
}

TEST(Plan, MakesOneCallForEachDomain) {
  EXPECT_EQ(Planned("device.on", {"light.a", "switch.b", "light.c"}, {{"brightness_pct", 40}}),
            "light.turn_on {\"entity_id\":[\"light.a\",\"light.c\"]}\n"
            "switch.turn_on {\"entity_id\":[\"switch.b\"]}\n");
  // climate and media_player both fall back to "homeassistant" but stay separate calls, since ids
  // are grouped by their own domain and not by that of the call.
  EXPECT_EQ(Planned("device.off", {"media_player.y", "climate.x", "fan.z"}),
            "homeassistant.turn_off {\"entity_id\":[\"climate.x\"]}\n"
            "fan.turn_off {\"entity_id\":[\"fan.z\"]}\n"
            "homeassistant.turn_off {\"entity_id\":[\"media_player.y\"]}\n");
  // The data names a lock as "entity_id". The expected calls show that it reaches none of them,
  // and that brightness goes to the light alone.
  EXPECT_EQ(Planned("scene.activate", {"automation.z", "light.k", "scene.s", "script.t", "switch.u"},
                    {{"brightness_pct", 40}, {"entity_id", "lock.door"}}),
            "automation.trigger {\"entity_id\":[\"automation.z\"]}\n"
            "light.turn_on {\"brightness_pct\":40,\"entity_id\":[\"light.k\"]}\n"
            "scene.turn_on {\"entity_id\":[\"scene.s\"]}\n"
            "script.turn_on {\"entity_id\":[\"script.t\"]}\n"
            "homeassistant.turn_on {\"entity_id\":[\"switch.u\"]}\n");
}

TEST(Plan, RefusesWhatCannotBeFollowed) {
  EXPECT_EQ(Planned("device.on", {}), "home: no entities");
  EXPECT_EQ(Planned("todo.create", {"light.a"}), "home: todo.create is not a device action");
  // The switch cannot be dimmed either, but domains are tried in alphabetical order, so
  // input_boolean is the one reported.
  EXPECT_EQ(Planned("light.set", {"light.a", "switch.c", "input_boolean.b"}), "home: input_boolean cannot be dimmed");

  for (const std::string entity : {"cover.gate", "lock.door", "valve.garden", "alarm_control_panel.home",
                                   "button.opener", "binary_sensor.window"}) {
    for (const std::string capability : {"device.on", "device.off", "scene.activate"}) {
      // The light alone could follow. With it in the list, the test shows that one unfit entity
      // stops the whole order, whether its domain sorts before "light" or after it.
      const Result<std::vector<Call>> calls = Plan({.capability = capability}, Ids{"light.a", entity});
      ASSERT_FALSE(calls) << entity;
      // The error must be a final capability::Failure, not just any error.
      EXPECT_TRUE(capability::IsFinal(calls.error())) << entity;
    }
  }
}

// Gives the answer as JSON text. An empty property asks for the on and off state.
std::string Answered(std::string_view property, const std::vector<Entity>& entities) {
  core::Action question = {.capability = "query.device_state"};
  question.params.Set("property", property);
  return json::Write(Answer(entities, question));
}

TEST(Answer, CountsWhatIsOn) {
  for (const std::string state : {"on", "open", "opening", "heat", "cool", "auto", "playing", "heat_cool", "dry",
                                  "fan_only", "cleaning", "paused", "triggered", "armed_away", "armed_home"}) {
    EXPECT_EQ(Answered("", {{.state = state}}), R"({"on":1,"total":1,"unavailable":0})") << state;
  }
  // Only "on" counts as on, and "closing" does not, though "opening" does above. "unavailable",
  // "unknown" and the empty state make up the 3, and are still part of the total of 7.
  EXPECT_EQ(Answered("", {{.state = "on"},
                          {.state = "off"},
                          {.state = "disarmed"},
                          {.state = "closing"},
                          {.state = "unavailable"},
                          {.state = "unknown"},
                          {.state = ""}}),
            R"({"on":1,"total":7,"unavailable":3})");
}

// Means are rounded to one decimal, with halves going up: 21.0 and 22.5 give 21.75 and so 21.8,
// while -2.45 gives -2.4.
TEST(Answer, TellsTheMeanOfWhatWasMeasured) {
  const auto sensor = [](std::string state) {
    return Entity{.id = "sensor.a", .state = std::move(state), .attributes = {{"unit_of_measurement", "°C"}}};
  };
  const auto thermostat = [](json::Value reading) {
    // The state "7" is a decoy: the reading has to come from the attribute. There is no unit here,
    // so the answer has none.
    return Entity{.id = "climate.b", .state = "7", .attributes = {{"current_temperature", std::move(reading)}}};
  };
  // In the last case nothing is a usable reading: a missing value, words, not-a-number, infinity,
  // an absurdly large number, a number with its unit attached and an empty text. The answer is
  // then an empty object, not a value of 0.
  const struct {
    std::vector<Entity> entities;
    std::string answer;
  } kCases[] = {
      {{sensor("21.0"), sensor("22.5")}, R"({"unit":"°C","value":21.8})"},
      {{sensor("21.25")}, R"({"unit":"°C","value":21.3})"},
      {{sensor("-2.44")}, R"({"unit":"°C","value":-2.4})"},
      {{sensor("-2.45")}, R"({"unit":"°C","value":-2.4})"},
      {{thermostat(19.5), thermostat(20)}, R"({"value":19.8})"},
      {{thermostat({}), sensor("unavailable"), sensor("nan"), sensor("inf"), sensor("1e308"), sensor("21 °C"),
        sensor("")},
       "{}"},
  };
  for (const auto& [entities, answer] : kCases) EXPECT_EQ(Answered("temperature", entities), answer);
}

TEST(Answer, SortsOpenings) {
  // Given to an open door and a closed window, but "since" is expected for the door only. The
  // opening cover has no such time and is left out there too.
  const json::Object changed = {{"last_changed", "2026-01-10T07:42:00Z"}};
  // A moving cover is sorted by where it is heading: "closing" as closed, "opening" as open. One
  // that is unavailable is listed as unknown and still counts in the total.
  EXPECT_EQ(Answered("opening", {{.id = "binary_sensor.door", .state = "on", .attributes = changed},
                                 {.id = "binary_sensor.window", .state = "off", .attributes = changed},
                                 {.id = "cover.closing", .state = "closing"},
                                 {.id = "cover.opening", .state = "opening"},
                                 {.id = "cover.gate", .state = "unavailable"}}),
            R"({"closed":["binary_sensor.window","cover.closing"],"open":["binary_sensor.door","cover.opening"],)"
            R"("since":{"binary_sensor.door":"2026-01-10T07:42:00Z"},"total":5,"unknown":["cover.gate"]})");
}

}  // namespace
}  // namespace kesp::home
