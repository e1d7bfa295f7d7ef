/*
 * Runs the client against a test server that plays a small house, over real requests. The tests
 * queue failures at the server, each for one request whose address matches, then compare what the
 * client returns with how many requests arrived. That count is what tells a retry, a simpler
 * template or a joint request from the plain case. The last test drives the client through Act, so
 * the time limits and fallbacks there are covered too.
 */
#include "home/assistant/client.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "core/action.h"
#include "home/act.h"
#include "home/assistant/server_for_tests.h"

namespace kesp::home::assistant {
namespace {

using std::chrono::milliseconds;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Both satellites stand in the living room, so their object ids share "living_room_", which is
// also how the ceiling lamp begins. The signal sensor belongs to the device "network" and can be
// told as part of a satellite just by its beginning "living_room_voice_".
constexpr char kHouse[] = R"({
  "settings": {"verify_ms": -1},
  "home": {
    "floors": [{"id": "eg", "name": "Erdgeschoss"}],
    "areas": [{"id": "living_room", "name": "Wohnzimmer", "floor": "eg"}, {"id": "garden", "name": "Garten"}],
    "entities": [
      {"entity_id": "light.living_room_ceiling", "name": "Decke \"<1>\"", "area": "living_room", "state": "off",
       "attributes": {"brightness": 120, "supported_color_modes": ["xy"]}},
      {"entity_id": "light.living_room_moods", "area": "living_room", "state": "on", "hidden": true},
      {"entity_id": "switch.pump", "name": "Pumpe", "area": "garden", "state": "off"},
      {"entity_id": "assist_satellite.living_room_voice_assist", "device": "voice"},
      {"entity_id": "light.living_room_voice_led", "device": "voice"},
      {"entity_id": "assist_satellite.living_room_tablet_assist", "device": "tablet"},
      {"entity_id": "sensor.living_room_tablet_battery", "device": "tablet"},
      {"entity_id": "sensor.living_room_voice_signal", "device": "network"}
    ]
  }
})";

class ClientTest : public testing::Test {
 protected:
  // The address gets two slashes at its end, which the client has to drop before it appends a
  // path.
  Client Connect(Duration limit = std::chrono::seconds(10)) const {
    return Client({.url = server_.url() + "//", .token = TestServer::kToken, .limit = limit});
  }

  // Has to stay above the server: members are built in the order of their declaration, and the
  // server is built from this one.
  const Fixture house_ = json::Read<Fixture>(kHouse).value();
  TestServer server_{house_};
};

// Takes a pointer to the flag, so that one helper serves both "hidden" and "satellite". The ids
// keep the order of the snapshot, on which ElementsAre relies.
std::vector<std::string> Ids(const Snapshot& home, bool Entity::* is) {
  std::vector<std::string> ids;
  for (const Entity& entity : home.entities) {
    if (entity.*is) ids.push_back(entity.id);
  }
  return ids;
}

// The template engine is that of Home Assistant.
TEST(Client, LoadsTheHomeFromServersOfAnyAge) {
  const TempFolder folder;
  ASSERT_TRUE(file::Replace(folder.Path("home"), kHouse));
  for (const std::string age : {"new", "floors", "old"}) {
    SCOPED_TRACE(age);
    // Renders by a script that reads the template from one file and writes the answer to another.
    // A script that fails becomes HTTP 400, the refusal upon which the client tries again with one
    // part of the template less.
    TestServer server(json::Read<Fixture>(kHouse).value(), [&](const std::string& text) -> http::Response {
      const std::string paths = folder.Path("template") + " > " + folder.Path("answer");
      const std::string command = "/usr/bin/python3 src/home/assistant/render_for_tests.py " + folder.Path("home") +
                                  " " + age + " 2> " + folder.Path("errors") + " < " + paths;
      if (!file::Replace(folder.Path("template"), text) || std::system(command.c_str()) != 0) return {.status = 400};
      return {.body = file::Read(folder.Path("answer")).value()};
    });
    const Result<Snapshot> home = Client({.url = server.url(), .token = TestServer::kToken}).Load({});
    ASSERT_TRUE(home) << home.error().text() << file::Read(folder.Path("errors")).value();

    // The oldest server gets by with the first part alone, where an area's floor is none if
    // floor_id is not defined. Hence neither the area nor the list of floors has one.
    const std::string floor = age == "old" ? "" : "eg";
    ASSERT_EQ(home->areas.size(), 2U);
    EXPECT_EQ(home->areas[0].name, "Wohnzimmer");
    EXPECT_EQ(home->areas[0].floor, floor);
    EXPECT_EQ(home->areas[1].floor, "");
    EXPECT_EQ(home->floors.size(), floor.empty() ? 0U : 1U);

    ASSERT_EQ(home->entities.size(), 8U);
    // The brightness of 120 is gone because a loaded home keeps only attributes that tell what an
    // entity is.
    EXPECT_EQ(json::Write(home->entities[0]),
              R"({"entity_id":"light.living_room_ceiling","name":"Decke \"\u003c1\u003e\"","area":"living_room",)"
              R"("state":"off","attributes":{"supported_color_modes":["xy"]},"hidden":false,"satellite":false,)"
              R"("category":"","area_from":""})");
    EXPECT_EQ(home->entities[1].name, "light.living_room_moods");
    EXPECT_EQ(home->entities[2].area, "garden");
    // Hidden entities and satellites come from the last part of the template, so servers that
    // refuse it leave both flags false everywhere.
    if (age != "new") {
      EXPECT_THAT(Ids(*home, &Entity::hidden), IsEmpty());
      EXPECT_THAT(Ids(*home, &Entity::satellite), IsEmpty());
      continue;
    }
    EXPECT_THAT(Ids(*home, &Entity::hidden), ElementsAre("light.living_room_moods"));
    // The two voice entities share "living_room_voice_", which catches the signal sensor as well.
    // Across the two satellites just "living_room_" is shared; without its last "_" that is the id
    // of an area, so it is no beginning and the ceiling lamp stays out.
    EXPECT_THAT(Ids(*home, &Entity::satellite),
                ElementsAre("assist_satellite.living_room_voice_assist", "light.living_room_voice_led",
                            "assist_satellite.living_room_tablet_assist", "sensor.living_room_tablet_battery",
                            "sensor.living_room_voice_signal"))
        << "two satellites in a room do not make its lamps a part of them";
  }
}

TEST_F(ClientTest, AsksForASimplerTemplateOnlyWhenRefused) {
  const auto refuse = [this] { server_.service().Fail("/api/template", http::Refusal(400)); };
  refuse();
  refuse();
  EXPECT_TRUE(Connect().Load({}));
  // Three parts, then two, then one: the third request is the first that is not refused.
  EXPECT_EQ(server_.service().Count("/api/template"), 3);

  refuse();
  refuse();
  refuse();
  // With a single part left there is nothing to drop, so the third refusal is returned as the
  // error.
  EXPECT_EQ(Connect().Load({}).error().text(), "homeassistant areas: homeassistant POST /api/template: HTTP 400");

  server_.service().Fail("/api/template", http::kCut);
  const long before = server_.service().Count("/api/template");
  EXPECT_FALSE(Connect().Load({}));
  // A connection that breaks is no refusal, and a shorter template would not help: one request and
  // no more.
  EXPECT_EQ(server_.service().Count("/api/template"), before + 1);

  server_.service().Fail("/api/template", {.instead = http::Response{.body = "<html>"}});
  EXPECT_THAT(Connect().Load({}).error().text(), HasSubstr("homeassistant areas: "));
  server_.service().Fail("/api/states", {.instead = http::Response{.body = "{}"}});
  // States are loaded before the registry, so this error comes first. The body is valid JSON, but
  // an object where a list is needed.
  EXPECT_EQ(Connect().Load({}).error().text(), "homeassistant states: no list of states");
}

TEST_F(ClientTest, GivesAStateForEachId) {
  std::vector<std::string> ids = {"switch.pump", "light.404", "light.living_room_ceiling"};
  // Three ids are taken as they are; for eight and nine the list is filled up with "switch.pump".
  for (const size_t count : {3, 8, 9}) {  // of more than eight all come in one answer
    SCOPED_TRACE(count);
    ids.resize(count, "switch.pump");
    const long before = server_.service().Count();
    const std::vector<Result<Entity>> states = Connect().States({}, ids);
    // Ids that repeat are not merged: eight ids make eight requests though six of them are the
    // same.
    EXPECT_EQ(server_.service().Count() - before, count > 8 ? 1 : static_cast<long>(count));
    ASSERT_EQ(states.size(), count);
    EXPECT_EQ(states.front()->id, "switch.pump");
    EXPECT_EQ(states.back()->id, ids.back());
    // Must hold on both ways: asked for alone, the entity is unknown by HTTP 404; among all
    // states, by its absence from the list.
    EXPECT_TRUE(states[1].error().Is<UnknownEntity>());
    EXPECT_EQ(states[2]->attributes["brightness"], json::Value(120));
    EXPECT_EQ(states[2]->attributes["last_changed"].TextOrEmpty(), "2026-01-10T07:42:00.123456+00:00");
  }
  EXPECT_THAT(Connect().States({}, {}), IsEmpty());

  Client stranger({.url = server_.url(), .token = "guess"});
  // Three ids are refused one by one, while nine share the error of the one request for all
  // states. The error text may contain "404" through the address, so an unknown entity has to be
  // told by the status and not by the text.
  for (const size_t count : {3, 9}) {
    ids.resize(count, "light.404");
    for (const Result<Entity>& state : stranger.States({}, ids)) {
      ASSERT_FALSE(state);
      EXPECT_FALSE(state.error().Is<UnknownEntity>()) << "the id alone holds 404";
      EXPECT_THAT(state.error().text(), Not(HasSubstr("guess")));
    }
  }
}

TEST_F(ClientTest, NeverSendsAnOrderTwice) {
  Client client = Connect();
  const Call call = {.domain = "switch", .service = "turn_on", .data = {{"entity_id", json::Array{"switch.pump"}}}};
  EXPECT_EQ(client.Send({}, call).value().front().state, "on");

  const std::string body = R"({"entity_id":["switch.pump"]})";
  EXPECT_EQ(server_.service().Requests().back().body, body);
  server_.service().Fail("turn_on", http::kHangUp);
  EXPECT_FALSE(client.Send({}, call));
  // The first call and the one that was hung up on make two; a third would be a repetition.
  EXPECT_EQ(server_.service().Count("turn_on"), 2);

  // Both have been carried out.
  server_.service().Fail("turn_on", http::kCut);
  // An answer that breaks off still counts as success, since the order may already have had its
  // effect. What cannot be read as a list of states becomes an empty one.
  EXPECT_THAT(client.Send({}, call).value(), IsEmpty());
  server_.service().Fail("turn_on", {.instead = http::Response{.body = R"({"changed_states":[]})"}});
  EXPECT_THAT(client.Send({}, call).value(), IsEmpty());
}

TEST_F(ClientTest, FollowsOrdersAgainOnceTheServerIsBack) {
  const auto order = [this](Client& client, std::string capability) {
    const core::Action action = {.capability = std::move(capability),
                                 .params = {{"entities", json::Array{"switch.pump", "light.living_room_ceiling"}}}};
    const Monotonic::time_point start = Monotonic::now();
    // Checking only refers to the settings, which live as long as the test does.
    const bool is_done = Act({}, client, action, {.settings = house_.settings}).has_value();
    EXPECT_LT(Monotonic::now() - start, std::chrono::seconds(5));
    return is_done;
  };
  Client client = Connect();
  EXPECT_TRUE(order(client, "device.on"));
  EXPECT_EQ(server_.StateOf("switch.pump"), "on");
  server_.Stop();
  // Unreadable states alone do not stop an order, as it is sent all the same. It fails here
  // because the call fails too.
  EXPECT_FALSE(order(client, "device.off"));
  server_.Start();
  // The same client as before the stop, so it must not hold on to a dead connection.
  EXPECT_TRUE(order(client, "device.off"));
  EXPECT_EQ(server_.StateOf("switch.pump"), "off");

  // The second round of states has to be silent as well: a single state told after the unanswered
  // call would let the order go on.
  for (int i = 0; i < 5; ++i) server_.service().Fail("", http::kSilence);  // two states, a call, and both states again
  Client hasty = Connect(milliseconds(100));
  EXPECT_FALSE(order(hasty, "device.on"));
}

}  // namespace
}  // namespace kesp::home::assistant
