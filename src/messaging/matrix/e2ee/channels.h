// Messages between two devices, which nobody else can read.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/time.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/own_keys.h"
#include "messaging/matrix/e2ee/store.h"

namespace kesp::messaging::matrix::e2ee {

// What another device wrote to this one alone. It named both of them inside.
struct Letter {
  std::string type;
  json::Value content;
  std::string user;
  std::string curve25519;  // of the device that wrote it, which has proved that …
  std::string ed25519;     // … but not this: the user's list of devices must have both as those of one device
};

// All operations may run at once from any thread.
class Channels final {
 public:
  Channels(Store& store, const OwnKeys& own, Client client, Now now);  // store and keys outlive it
  static void MakeTables(Store::Change& change);

  // Whether a message comes for the first time. After a start the homeserver gives those again that it has not dropped
  // yet, or an answer out of its cache. `Dropped` says that it drops all those taken so far.
  bool IsNew(Store::Change& change, const json::Value& message) const;
  void Dropped(Store::Change& change) const;

  // Opens a message of the type "m.room.encrypted". None when that cannot be done or it is not meant for this device.
  std::optional<Letter> Open(Store::Change& change, const json::Value& message) const;

  // Writes the same to each of these devices, and begins sessions with those that have none. Gives the devices that
  // none can be begun with, as they have no one-time key left; the homeserver has taken the messages for all others.
  // After an error some may have got theirs, and may get it twice.
  Result<std::vector<Identity>> Send(const Context& ctx, const std::vector<Identity>& devices, const std::string& type,
                                     const json::Value& content) const;

  // The devices that this one could not read, but for those that were `Answered` in the last hour. `Renew` begins new
  // sessions with devices and lets them know.
  struct Broken {
    std::string user;
    std::string curve25519;
  };
  std::vector<Broken> FindBroken(Store::Change& change) const;
  Result<> Renew(const Context& ctx, const std::vector<Identity>& devices) const;
  void Answered(Store::Change& change, const Broken& broken) const;

  // Drops the sessions of very many that were not used for the longest time.
  void Shorten(Store::Change& change) const;

 private:
  std::optional<std::string> Decrypt(Store::Change& change, const std::string& user, const std::string& curve25519,
                                     const olm::Message& message) const;

  // As Send does, with new sessions for the `strangers` among the devices.
  Result<std::vector<Identity>> Deliver(const Context& ctx, const std::vector<Identity>& devices,
                                        const std::vector<Identity>& strangers, const std::string& type,
                                        const json::Value& content) const;

  // The sessions with a user's device, newest first. Others could say that its key is theirs.
  std::vector<olm::Session> Find(Store::Change& change, const std::string& user, const std::string& curve25519) const;
  void Save(Store::Change& change, const std::string& user, const std::string& curve25519,
            const olm::Session& session) const;

  Store& store_;
  const OwnKeys& own_;
  const Client client_;
  const Now now_;
};

}  // namespace kesp::messaging::matrix::e2ee
