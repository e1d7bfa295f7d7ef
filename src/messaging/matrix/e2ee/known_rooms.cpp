/*
 * Keeps one row a room with its encryption settings and its bridge bot, both learnt from state
 * events. Rows are added or replaced but not deleted, so a room once encrypted stays so. The calls
 * run in the caller's Store::Change and need MakeTables first.
 */
#include "messaging/matrix/e2ee/known_rooms.h"

#include <utility>

namespace kesp::messaging::matrix::e2ee {

void KnownRooms::MakeTables(Store::Change& change) {
  change.Run(
      "CREATE TABLE IF NOT EXISTS rooms ("
      "room TEXT PRIMARY KEY, encryption TEXT NOT NULL DEFAULT '', bridge_bot TEXT NOT NULL DEFAULT '')");
}

void KnownRooms::Learn(Store::Change& change, const std::string& room, const Event& event) {
  if (!event.state_key) return;
  // An event without an algorithm is passed over, so it cannot turn encryption off.
  if (event.type == "m.room.encryption" && event.state_key->empty() &&
      !event.content["algorithm"].TextOrEmpty().empty()) {
    change.Run(
        "INSERT INTO rooms (room, encryption) VALUES (?, ?) ON CONFLICT DO UPDATE SET encryption = excluded.encryption "
        "WHERE encryption != excluded.encryption",
        room, json::Write(event.content));
  }
  const std::string& bot = event.content["bridgebot"].TextOrEmpty();
  if ((event.type == "m.bridge" || event.type == "uk.half-shot.bridge") && !bot.empty()) {
    // Either insert touches just its own column, and the WHERE saves the write when nothing has
    // changed.
    change.Run(
        "INSERT INTO rooms (room, bridge_bot) VALUES (?, ?) ON CONFLICT DO UPDATE SET bridge_bot = excluded.bridge_bot "
        "WHERE bridge_bot != excluded.bridge_bot",
        room, bot);
  }
}

KnownRoom KnownRooms::Find(Store::Change& change, const std::string& room) {
  for (auto& [encryption, bridge_bot] :
       change.Rows<std::string, std::string>("SELECT encryption, bridge_bot FROM rooms WHERE room = ?", room)) {
    // A row made for a bridge alone has '' as its encryption, which does not parse and becomes
    // null.
    return {json::Parse(encryption).value_or(json::Value()), std::move(bridge_bot)};
  }
  return {};
}

std::set<std::string> KnownRooms::Encrypted(Store::Change& change) {
  std::set<std::string> rooms;
  for (auto& [room] : change.Rows<std::string>("SELECT room FROM rooms WHERE encryption != ''")) {
    rooms.insert(std::move(room));
  }
  return rooms;
}

}  // namespace kesp::messaging::matrix::e2ee
