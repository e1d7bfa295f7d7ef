// The keys with which people sign their devices and each other, for tests.
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "base/json.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/trust.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix::e2ee {

// Somebody with a key to sign with.
class Signer final {
 public:
  const std::string& key() const { return account_->ed25519(); }

  // The object, signed in the name of a user and one of their keys.
  json::Value Sign(const json::Value& value, const std::string& user, const std::string& name) const {
    json::Object object = *value.Object();
    json::Object all = object["signatures"].ObjectOrEmpty();
    json::Object own = all[user].ObjectOrEmpty();
    own.Set("ed25519:" + name, account_->Sign(*SignedText(object)));
    all.Set(user, own);
    object.Set("signatures", all);
    return object;
  }
  json::Value Sign(const json::Value& value, const std::string& user) const { return Sign(value, user, key()); }

 private:
  std::shared_ptr<const olm::Account> account_ = std::make_shared<const olm::Account>(olm::Account::New());
};

// A person's own keys, for whoever has them.
struct CrossSigning {
  explicit CrossSigning(std::string id) : user(std::move(id)) {}

  static json::Value Describe(const std::string& user, const std::string& usage, const std::string& key) {
    return json::Object{
        {"user_id", user}, {"usage", json::Array{usage}}, {"keys", json::Object{{"ed25519:" + key, key}}}};
  }
  json::Value Master() const { return Describe(user, "master", master.key()); }
  json::Value SelfSigning() const { return master.Sign(Describe(user, "self_signing", self_signing.key()), user); }
  json::Value UserSigning() const { return master.Sign(Describe(user, "user_signing", user_signing.key()), user); }

  // Gives the homeserver all three, in place of those that it had.
  void Publish(TestHomeserver& home) const {
    const json::Object keys = {{"master_key", Master()},
                               {"self_signing_key", SelfSigning()},
                               {"user_signing_key", UserSigning()},
                               {"auth", json::Object{{"password", TestHomeserver::kPassword}}}};
    Call(home, "keys/device_signing/upload", keys);
  }

  // Signs a device of this person, as the homeserver has it.
  void SignDevice(TestHomeserver& home, const std::string& device) const {
    const json::Value all = Call(home, "keys/query", {{"device_keys", json::Object{{user, json::Array()}}}});
    const json::Value signed_device = self_signing.Sign(all["device_keys"][user][device], user);
    Call(home, "keys/signatures/upload", {{user, json::Object{{device, signed_device}}}});
  }

  // Vouches for somebody else.
  void Vouch(TestHomeserver& home, const CrossSigning& other) const {
    const json::Value signed_master = user_signing.Sign(other.Master(), user);
    Call(home, "keys/signatures/upload", {{other.user, json::Object{{other.master.key(), signed_master}}}});
  }

  const std::string user;
  const Signer master, self_signing, user_signing;

 private:
  json::Value Call(TestHomeserver& home, const std::string& path, const json::Object& body) const {
    const Client client(home.url(), home.LogIn(user, "SIGNER"));
    return client.Call({}, "POST", "/_matrix/client/v3/" + path, body).value();
  }
};

}  // namespace kesp::messaging::matrix::e2ee
