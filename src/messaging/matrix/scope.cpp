/*
 * Keeps track of which rooms of an account count as seen. Learn folds each answer to the filter
 * into what is known of rooms, direct chats and bots, and Rooms works out the set from that
 * whenever asked. Answers build on one another, so they must be learned in the order in which they
 * came.
 */
#include "messaging/matrix/scope.h"

#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/json.h"

namespace kesp::messaging::matrix {
namespace {

// The rooms that the event "m.direct" marks as direct chats with these people.
std::set<std::string> DirectChats(const json::Value& marked, const std::vector<std::string>& people) {
  std::set<std::string> chats;
  for (const std::string& person : people) {
    for (const json::Value& room : marked[person].ListOrEmpty()) chats.insert(room.TextOrEmpty());
  }
  // An entry that is no text is read as an empty id and dropped here.
  chats.erase("");
  return chats;
}

}  // namespace

std::string Scope::Filter(bool is_first) {
  const json::Object none = {{"types", json::Array()}};
  const json::Object some = {{"types", json::Array{"m.bridge", "uk.half-shot.bridge", "m.room.create"}}};
  // State that is new stands in the timeline, and only the rest of it apart. At first the last event will do, whatever
  // it is: for one of these types the homeserver would search each room's history.
  const json::Object any = {{"limit", 1}};
  const json::Object room = {
      {"timeline", is_first ? any : some}, {"state", some}, {"ephemeral", none}, {"account_data", none}};
  // The homeserver trims room events to these fields, so one that Learn newly reads must be added
  // here. Dots part nested keys; the backslashes keep those within a key.
  const json::Array fields = {"type",
                              "state_key",
                              "sender",
                              "content.protocol.id",
                              "content.bridgebot",
                              R"(content.com\.beeper\.room_type)",
                              "content.type"};
  return json::Write(json::Object{{"room", room},
                                  {"account_data", json::Object{{"types", json::Array{"m.direct"}}}},
                                  {"presence", none},
                                  {"event_fields", fields}});
}

Scope::Scope(std::vector<std::string> networks, std::set<std::string> rooms, std::vector<std::string> contacts,
             const Bridges& bridges)
    : networks_(std::move(networks)), named_(std::move(rooms)), contacts_(std::move(contacts)), bridges_(bridges) {}

void Scope::Learn(const Answer& answer) {
  // The order matters: a room that one answer both counts as left and names anew stays. Direct
  // chats and bots outlast a whole answer.
  if (answer.whole) rooms_.clear();
  for (const std::string& room : answer.left) rooms_.erase(room);
  for (const Event& event : answer.account_data) {
    // Such an event brings the full list, so it replaces the old one.
    if (event.type == "m.direct") direct_ = DirectChats(event.content, contacts_);
  }
  for (const RoomNews& news : answer.rooms) {
    Room& room = rooms_[news.room];
    for (const std::vector<Event>* events : {&news.state, &news.timeline}) {
      for (const Event& event : *events) {
        if (event.type == "m.room.create" && event.content["type"].TextOrEmpty() == "m.space") room.space = true;
        const std::optional<Bridge> bridge = bridges_.Read(event);
        if (!bridge) continue;
        room.network = bridge->network;
        if (bridge->type == "space") room.space = true;
        if (bridge->own_word) bots_.insert(bridge->bot);
      }
    }
  }
}

std::set<std::string> Scope::Rooms() const {
  std::set<std::string> seen = named_;
  seen.insert(direct_.begin(), direct_.end());
  for (const auto& [id, room] : rooms_) {
    if (room.space) {
      // A space goes even if it is named by its id or marked as a direct chat, so both sets must
      // be in before this loop.
      seen.erase(id);
    } else if (Contains(networks_, room.network)) {
      seen.insert(id);
    }
  }
  return seen;
}

}  // namespace kesp::messaging::matrix
