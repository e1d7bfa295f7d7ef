// The keys of this device, in its store and on the homeserver.
#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/context.h"
#include "base/json.h"
#include "base/time.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/store.h"

namespace kesp::messaging::matrix::e2ee {

// A device as it signed for itself.
struct Identity {
  std::string user;
  std::string device;
  std::string curve25519;  // what others write to it with
  std::string ed25519;     // what it signs with

  auto operator<=>(const Identity& other) const = default;
};

// The payload of an error when the store is an older copy, whose ratchets would encrypt twice with one key.
struct RolledBack : Lost {};
Error IsOlderCopy();

// The error of a store that belongs to another device, user or session than the account.
Error Foreign(std::string_view why);

// All operations may run at once from any thread, but Publish and Refill one at a time.
class OwnKeys final {
 public:
  // Those in the store, or new ones. `pickle_key` seals what is secret there. The store outlives them.
  static Result<std::unique_ptr<OwnKeys>> Load(Store& store, std::string pickle_key, const Client& client,
                                               const std::string& user, const std::string& device);

  const Identity& identity() const { return identity_; }
  const std::string& pickle_key() const { return pickle_key_; }

  // The object with this device's signature beside those that it has.
  Result<json::Object> Sign(json::Object object) const;

  // The account as it stands in the store, with its one-time keys. Whoever changes it saves it in the same change.
  Result<olm::Account> Account(Store::Change& change) const;
  void Save(Store::Change& change, const olm::Account& account) const;

  // Makes sure that the homeserver has these keys, and none that the store does not know. Gives when they first went
  // out, which is `now` for a new device.
  Result<Time> Publish(const Context& ctx, const Time& now);

  // The messages that waited for this device have been read.
  void CaughtUp(Store::Change& change) const;

  // Gives out new one-time keys when too few are left, as many as the homeserver told.
  Result<> Refill(const Context& ctx, int64_t told);

 private:
  OwnKeys(Store& store, std::string pickle_key, const Client& client, olm::Account signer, Identity identity);

  // Gives how many one-time keys are there afterwards.
  Result<int64_t> Upload(const Context& ctx, const json::Object& body) const;

  // Uploads so many new one-time keys, beside what `body` has.
  Result<> GiveOut(const Context& ctx, size_t count, json::Object body);

  Store& store_;
  const std::string pickle_key_;
  const Client client_;
  const olm::Account signer_;  // as it was when loaded: what signs never changes
  const Identity identity_;
  bool is_unsure_ = false;  // whether the one-time keys of the last refill may be lost
};

}  // namespace kesp::messaging::matrix::e2ee
