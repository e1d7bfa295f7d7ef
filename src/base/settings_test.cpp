/*
 * Parses JSON settings into structs and checks which parts of a text lead to a warning and which
 * mistakes make the parse fail, with the exact words of each. JSON_FIELDS ties the names in the
 * text to the members of Room and House, which nest rooms in a list and in a map beside a free
 * object. A captured log hands over its records once, so each look at the warnings covers what was
 * parsed since the last one.
 */
#include "base/settings.h"

#include <gmock/gmock.h>

#include <map>

#include "base/file.h"
#include "base/json_fields.h"
#include "base/temp_folder_for_tests.h"

namespace kesp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Room {
  std::string name;
  bool lit = false;
};
JSON_FIELDS(Room, Field("name", &Room::name), Field("lit", &Room::lit))

struct House {
  std::vector<Room> rooms;
  std::map<std::string, Room> floors;
  json::Object any;
};
JSON_FIELDS(House, Field("rooms", &House::rooms), Field("floors", &House::floors), Field("any", &House::any))

TEST(Settings, TellWhatStandsThereForNothing) {
  log::Capture log;
  // Relies on the order of a record's fields: the place in the settings comes first, the file
  // last.
  const auto warnings = [&log] {
    std::vector<std::string> warnings;
    for (const log::Record& record : log.Take()) {
      EXPECT_EQ(record.fields.back(), log::Field("file", "house.json"));
      warnings.push_back(record.fields.front().value);
    }
    return warnings;
  };
  // Each oddity stands here once: "nmae" and "lift" are unknown to a Room, "room" to a House, and
  // "any" comes twice. "Name" still fills `name` and "thing" lies in a free object, so neither is
  // reported.
  const std::string_view text = R"({"rooms": [{"name": "hall"}, {"nmae": "x", "lit": true}], "any": {"thing": 1},
                                    "floors": {"up": {"Name": "y", "lift": {"a": 1}}}, "room": [], "any": {}})";
  const Result<House> house = ParseSettings<House>(text, "house.json");
  ASSERT_TRUE(house) << house.error().text();
  EXPECT_TRUE(house->rooms.at(1).lit);
  EXPECT_EQ(house->floors.at("up").name, "y");
  EXPECT_THAT(warnings(), ElementsAre("rooms[1].nmae", "floors.up.lift", "room", "any"));
  EXPECT_TRUE(ParseSettings<House>(text, "house.json"));
  EXPECT_THAT(warnings(), IsEmpty()) << "the test mode reads the same files";

  // A second value after the first is an error unless the caller ignores the rest. Both calls
  // together leave one record, and its first field is the file, as there is no place to name.
  EXPECT_FALSE(ParseSettings<House>("{} {}", "house.json"));
  EXPECT_TRUE(ParseSettings<House>("{} {}", "house.json", json::Rest::kIgnored));
  EXPECT_THAT(warnings(), ElementsAre("house.json"));
}

TEST(Settings, TellWhatIsWrongWithTheFile) {
  const std::pair<std::string_view, std::string_view> texts[] = {
      {"", "invalid JSON: the text is empty"},
      {R"({"rooms": [{"name": 7}]})", "rooms[0].name: expected a string, found a number"},
      {"{\n \"any\": {\"a\": [1, 2], }\n}", "invalid JSON in line 2: the last comma is one too many"},
      {"{\n \"any\": {\"a\": [1],\n \"b\": 2,\n\n}}", "invalid JSON in line 3: the last comma is one too many"},
      {"{\n \"any\": {\"a\": true\n \"b\": 2}}", "invalid JSON in line 2: a comma is missing"},
      {"{\n // rooms\n \"any\": {}}", "invalid JSON in line 2: there are no comments"},
      {"{\"any\": {\"a\": “b”}}", "invalid JSON in line 1: texts stand between \" and \""},
      {"{\n any: {}}", "invalid JSON in line 2: texts stand between \" and \""},
      {"{\"any\": {\"a\": \"b},\n \"rooms\": []}", "invalid JSON in line 1: a text does not end"},
      {R"({"any": {"//": "a, ]\", ", "b": "#"}, "rooms": 1})", "rooms: expected an array, found a number"},
  };
  for (const auto& [text, error] : texts) {
    const Result<House> house = ParseSettings<House>(text, "house.json");
    ASSERT_FALSE(house) << text;
    EXPECT_EQ(house.error().text(), error) << text;
  }

  // The system's errors come through unchanged, so a caller can tell a missing file from one that
  // cannot be read.
  const TempFolder folder;
  EXPECT_EQ(ReadSettings<House>(folder.path()).error().text(), "Is a directory");
  const Error missing = ReadSettings<House>(folder.Path("house.json")).error();
  EXPECT_EQ(missing.text(), "No such file or directory");
  EXPECT_TRUE(file::IsMissing(missing));
}

}  // namespace
}  // namespace kesp
