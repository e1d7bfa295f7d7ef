// Somebody else's device for tests. It has keys of its own, and says what it is told to, also what no honest one would.
#pragma once

#include <memory>
#include <string>

#include "base/context.h"
#include "base/json.h"
#include "base/temp_folder_for_tests.h"
#include "base/time.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/channels.h"
#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/own_keys.h"
#include "messaging/matrix/e2ee/store.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix::e2ee {

// Owns a real store, account and Olm channels in a folder of its own, logs in to the test
// homeserver and publishes its keys when made. To write to a room, call Share for each reader and
// then Say.
class Friend final {
 public:
  Friend(TestHomeserver& home, const std::string& user, const std::string& device)
      : home_(home), client_(home.url(), home.LogIn(user, device)), own_(Load(user, device)) {
    own_->Publish({}, SystemNow()).value();
  }

  const Identity& identity() const { return own_->identity(); }
  const Channels& channels() const { return channels_; }
  Store& store() { return *store_; }

  // Another device, as the homeserver tells of it.
  Identity Find(const std::string& user, const std::string& device) const {
    // An empty list asks for every device of the user. A device that the homeserver does not name
    // gives an Identity with empty keys, not an error.
    const json::Object asked = {{"device_keys", json::Object{{user, json::Array()}}}};
    const json::Value told = client_.Call({}, "POST", "/_matrix/client/v3/keys/query", asked).value();
    const json::Value& keys = told["device_keys"][user][device]["keys"];
    return {user, device, keys["curve25519:" + device].TextOrEmpty(), keys["ed25519:" + device].TextOrEmpty()};
  }

  // What brings another device the key of a room session.
  static json::Object Key(const std::string& room, const olm::RoomSender& session) {
    // The key stands at the session's present index, so whoever gets it can read from the next
    // message on, not the ones before.
    return {{"algorithm", "m.megolm.v1.aes-sha2"},
            {"room_id", room},
            {"session_id", session.Id()},
            {"session_key", session.Key()}};
  }

  void Share(const Identity& to, const std::string& room, const olm::RoomSender& session) {
    channels_.Send({}, {to}, "m.room_key", Key(room, session)).value();
  }

  // The content of an encrypted event.
  static json::Object Seal(const std::string& room, olm::RoomSender& session, const std::string& text) {
    // The room is named inside the ciphertext too, so a reader can notice an event that was moved
    // to another room.
    const json::Object inside = {{"type", "m.room.message"},
                                 {"room_id", room},
                                 {"content", json::Object{{"msgtype", "m.text"}, {"body", text}}}};
    // Encrypting moves the session on, so each call uses the next message index.
    return {{"algorithm", "m.megolm.v1.aes-sha2"},
            {"session_id", session.Id()},
            {"ciphertext", session.Encrypt(json::Write(inside))}};
  }

  std::string Say(const std::string& room, olm::RoomSender& session, const std::string& text) {
    return home_.Post(room, identity().user, "m.room.encrypted", Seal(room, session, text));
  }

 private:
  std::unique_ptr<OwnKeys> Load(const std::string& user, const std::string& device) {
    // The order is fixed: Load fills store_, makes the tables of the channels and then reads or
    // makes the keys there. It runs while own_ is initialised, so folder_, client_ and store_ have
    // to be declared before own_, and channels_, which is built from them, after it.
    store_ = Store::Open(folder_.Path("store")).value();
    store_->Do(Channels::MakeTables).value();
    return OwnKeys::Load(*store_, "key", client_, user, device).value();
  }

  TestHomeserver& home_;
  const TempFolder folder_;
  const Client client_;
  std::unique_ptr<Store> store_;
  const std::unique_ptr<OwnKeys> own_;
  const Channels channels_{*store_, *own_, client_, SystemNow};
};

}  // namespace kesp::messaging::matrix::e2ee
