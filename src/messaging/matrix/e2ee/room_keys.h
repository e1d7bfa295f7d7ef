// The keys that encrypted rooms are read with.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "messaging/matrix/answer.h"
#include "messaging/matrix/e2ee/channels.h"
#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/own_keys.h"
#include "messaging/matrix/e2ee/people.h"
#include "messaging/matrix/e2ee/store.h"

namespace kesp::messaging::matrix::e2ee {

// A session is known by its id and by whose it is: it speaks for its owner, and that of a bridge's bot for everybody in
// the bridge's rooms. All operations may run at once from any thread.
class RoomKeys final {
 public:
  // `created` is when this device first gave its keys out: nobody can have sent it the keys of older messages.
  RoomKeys(const OwnKeys& own, People& people, const Time& created, Now now);  // keys and people outlive it
  static void MakeTables(Store::Change& change);

  // Takes the key in that a letter of the type "m.room_key" brings. Gives the id of its session when that opens more
  // messages now than before.
  std::optional<std::string> Receive(Store::Change& change, const Letter& letter) const;

  // Lets this device read what it writes itself.
  void Keep(Store::Change& change, const std::string& room, const olm::RoomSender& sender) const;

  // Takes note that somebody keeps a key back: a message of the type "m.room_key.withheld".
  void Withhold(Store::Change& change, const json::Value& message) const;

  // Sessions that were used to open events, for the next ones of the same change.
  struct Session {
    int64_t number = 0;
    std::string room;
    bool is_genuine = false;  // as far as the user's list of devices says
    olm::RoomReader reader;
  };
  using Sessions = std::map<std::pair<std::string, std::string>, Session>;  // by their ids and owners

  // Puts what is inside an event of the type "m.room.encrypted" in its place, or the reason why it stays closed. False
  // for one that was never encrypted.
  bool Open(Store::Change& change, Sessions& sessions, const std::string& room, Event& event) const;

  // The rooms of keys that came more than ten minutes ago. Forget drops such keys of one room.
  std::vector<std::string> Rooms(Store::Change& change) const;
  void Forget(Store::Change& change, const std::string& room) const;

  // Drops the oldest of very many keys that have not opened anything: everybody can send as many as they like.
  void Shorten(Store::Change& change) const;

 private:
  void Save(Store::Change& change, const std::string& room, const Identity& owner, const olm::RoomReader& reader) const;
  Session* Find(Store::Change& change, Sessions& sessions, const std::string& id, const std::string& user) const;
  std::string Read(Store::Change& change, Sessions& sessions, const std::string& room, Event& event) const;
  std::string WhyMissing(Store::Change& change, const std::string& room, const Event& event) const;

  const OwnKeys& own_;
  People& people_;
  const Time created_;
  const Now now_;
};

}  // namespace kesp::messaging::matrix::e2ee
