/*
 * Checks what Scope makes of answers, without a homeserver. Small helpers build events and rooms
 * with only the fields that a case needs; the tests pass them to Learn and look at what Rooms and
 * bots give back. The first test puts many kinds of room into one answer, the others send several
 * in turn to see what stays between them.
 */
#include "messaging/matrix/scope.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kesp::messaging::matrix {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Event State(const std::string& type, json::Object content, const std::string& key = "",
            const std::string& sender = "@whatsappbot:home") {
  return {.type = type, .state_key = key, .sender = sender, .content = std::move(content)};
}

json::Object Protocol(const std::string& id) { return {{"protocol", json::Object{{"id", id}}}}; }

RoomNews Room(const std::string& id, std::vector<Event> state) { return {.room = id, .state = std::move(state)}; }

Event Direct(json::Object chats) { return {.type = "m.direct", .content = std::move(chats)}; }

// Sees WhatsApp, one room by its id, and the direct chats with Anna.
class ScopeTest : public testing::Test {
 protected:
  // Has to stand before the scope, which keeps a reference to it: members are made in this order
  // and destroyed in reverse.
  Bridges bridges_{Config()};
  Scope scope_{{"whatsapp"}, {"!named:home"}, {"@anna:home"}, bridges_};
};

TEST_F(ScopeTest, HoldsWhatItsPartsName) {
  // All cases go into one answer and one scope, so each needs an id of its own.
  const struct {
    RoomNews room;
    bool seen;
  } cases[] = {
      {Room("!plain:home", {State("m.room.create", {})}), false},
      {Room("!whatsapp:home", {State("m.bridge", Protocol("whatsapp"))}), true},
      {Room("!old bridge:home", {State("uk.half-shot.bridge", Protocol("whatsapp"))}), true},
      {Room("!by its key:home", {State("m.bridge", {{"bridgebot", "@whatsappbot:home"}}, "x://whatsapp/1")}), true},
      {Room("!telegram:home", {State("m.bridge", Protocol("telegram"))}), false},
      {Room("!gone bridge:home", {State("m.bridge", {})}), false},
      {Room("!space:home", {State("m.bridge", Protocol("whatsapp")), State("m.room.create", {{"type", "m.space"}})}),
       false},
      {Room("!named:home", {State("m.room.create", {})}), true},
      {Room("!with anna:home", {State("m.room.create", {})}), true},
      {Room("!with ben:home", {State("m.room.create", {})}), false},
      {Room("!space with anna:home", {State("m.room.create", {{"type", "m.space"}})}), false},
  };
  // The 7 is no text and must not disturb the ids beside it.
  Answer answer{.whole = true,
                .account_data = {Direct({{"@anna:home", json::Array{"!with anna:home", "!space with anna:home", 7}},
                                         {"@ben:home", json::Array{"!with ben:home"}}})}};
  for (const auto& one : cases) answer.rooms.push_back(one.room);
  scope_.Learn(answer);
  const std::set<std::string> rooms = scope_.Rooms();
  for (const auto& [room, seen] : cases) EXPECT_EQ(rooms.contains(room.room), seen) << room.room;
}

TEST_F(ScopeTest, FollowsWhatHappens) {
  EXPECT_THAT(scope_.Rooms(), ElementsAre("!named:home"));
  scope_.Learn({.rooms = {Room("!a:home", {State("m.bridge", Protocol("whatsapp"))})}});
  // No answer lists this room among its rooms; the mark as a direct chat is enough.
  scope_.Learn({.account_data = {Direct({{"@anna:home", json::Array{"!b:home"}}})}});
  EXPECT_THAT(scope_.Rooms(), ElementsAre("!a:home", "!b:home", "!named:home"));
  // The empty list takes back the direct chat, and leaving removes the bridged room.
  scope_.Learn({.account_data = {Direct({})}, .left = {"!a:home"}});
  EXPECT_THAT(scope_.Rooms(), ElementsAre("!named:home"));
  // Seen again first, so that it is the whole answer that removes it and not the leaving above.
  scope_.Learn({.rooms = {Room("!a:home", {State("m.bridge", Protocol("whatsapp"))})}});
  scope_.Learn({.whole = true});
  EXPECT_THAT(scope_.Rooms(), ElementsAre("!named:home")) << "rooms that a whole answer does not name are gone";
}

TEST_F(ScopeTest, BelievesOnlyBotsThemselves) {
  const json::Object content = {{"bridgebot", "@anna:home"}};
  // The event names a bot, but somebody else sent it. Below, the same content comes from that bot
  // itself and counts.
  scope_.Learn({.rooms = {Room("!a:home", {State("m.bridge", content, "", "@mallory:home")})}});
  EXPECT_THAT(scope_.bots(), IsEmpty());
  scope_.Learn({.rooms = {Room("!a:home", {State("m.bridge", content, "", "@anna:home")})}});
  EXPECT_THAT(scope_.bots(), ElementsAre("@anna:home"));
}

}  // namespace
}  // namespace kesp::messaging::matrix
