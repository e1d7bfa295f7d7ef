// What the device remembers of rooms, whatever their homeserver says later.
#pragma once

#include <set>
#include <string>

#include "base/json.h"
#include "messaging/matrix/answer.h"
#include "messaging/matrix/e2ee/store.h"

namespace kesp::messaging::matrix::e2ee {

struct KnownRoom {
  json::Value encryption;  // as its members agreed on it; null when they never did
  std::string bridge_bot;  // writes for everybody there; empty for none
};

class KnownRooms final {
 public:
  static void MakeTables(Store::Change& change);

  // Learns from the room's state.
  static void Learn(Store::Change& change, const std::string& room, const Event& event);

  static KnownRoom Find(Store::Change& change, const std::string& room);
  static std::set<std::string> Encrypted(Store::Change& change);
};

}  // namespace kesp::messaging::matrix::e2ee
