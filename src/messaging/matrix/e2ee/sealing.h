// Messages to encrypted rooms.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <string>

#include "base/context.h"
#include "base/duration.h"
#include "base/json.h"
#include "base/keyed_mutex.h"
#include "base/time.h"
#include "messaging/matrix/e2ee/audience.h"
#include "messaging/matrix/e2ee/channels.h"
#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/own_keys.h"
#include "messaging/matrix/e2ee/people.h"
#include "messaging/matrix/e2ee/room_keys.h"
#include "messaging/matrix/e2ee/store.h"
#include "messaging/matrix/e2ee/trust.h"

namespace kesp::messaging::matrix::e2ee {

// How long a room session lasts, whichever ends first.
struct Lifetime {
  int64_t messages = 100;
  Duration time = std::chrono::days(7);

  // As the room's state "m.room.encryption" says.
  static Lifetime Read(const json::Value& content);
};

// All operations may run at once from any thread. Room sessions live in memory alone, so every start begins new ones.
class Sealing final {
 public:
  // Devices below the `least` trust are given no keys. All that is handed in by reference outlives this.
  Sealing(Store& store, const OwnKeys& own, People& people, const Channels& channels, const RoomKeys& room_keys,
          Trust least, Now now);

  // The content of an event "m.room.encrypted" that holds this one. The key has gone out by then to all who may read
  // it. Somebody without a device of the least trust makes it an error of the kind "untrusted".
  Result<json::Value> Seal(const Context& ctx, const Audience& audience, const Lifetime& lifetime,
                           const std::string& type, const json::Value& content);

 private:
  struct Session {
    olm::RoomSender sender;
    Time began;
    int64_t messages = 0;
    std::set<Identity> holders;  // of its key, which the homeserver has taken for them
  };

  Result<std::set<Identity>> ReadersOf(const Context& ctx, const Audience& audience);

  // Takes the room's session out, or begins a new one when that has ended.
  Result<Session> TakeSession(const std::string& room, const Lifetime& lifetime, const std::set<Identity>& readers);
  Result<> Share(const Context& ctx, const std::string& room, const std::set<Identity>& readers, Session& session);

  Store& store_;
  const OwnKeys& own_;
  People& people_;
  const Channels& channels_;
  const RoomKeys& room_keys_;
  const Trust least_;
  const Now now_;

  KeyedMutex busy_;   // rooms, each held by whoever seals a message to it
  std::mutex mutex_;  // guards `sessions_`
  std::map<std::string, Session> sessions_;
};

}  // namespace kesp::messaging::matrix::e2ee
