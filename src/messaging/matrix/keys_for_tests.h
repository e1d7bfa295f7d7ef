// The keys that people's devices keep at the small homeserver for tests.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/http/message.h"
#include "base/json.h"
#include "base/text.h"

namespace kesp::messaging::matrix {

// An answer of a homeserver, and one that refuses.
inline http::Response AnswerWith(json::Object answer, int status = 200) {
  return {.status = status,
          .headers = {{"Content-Type", "application/json"}},
          .body = json::Write(json::Value(std::move(answer)))};
}
inline http::Response RefuseWith(int status, std::string_view code, std::string_view why) {
  return AnswerWith({{"errcode", code}, {"error", why}}, status);
}

// One thread at a time.
class TestKeys final {
 public:
  explicit TestKeys(std::string password) : password_(std::move(password)) {}

  // Answers "/_matrix/client/v3/keys/…" to a device of the user, when changes have this position.
  http::Response Answer(std::string_view what, const std::string& user, const std::string& device,
                        const json::Value& body, int64_t position) {
    // Query and Claim get no position because neither moves a user's changed; the uploads pass it
    // on to be stored there.
    if (what == "upload") return Upload(user, device, body, position);
    if (what == "query") return Query(user, body);
    if (what == "claim") return Claim(body);
    if (what == "device_signing/upload") return UploadCrossSigning(user, body, position);
    if (what == "signatures/upload") return UploadSignatures(body, position);
    return RefuseWith(404, "M_UNRECOGNIZED", "Unrecognized request");
  }

  // Creates the user and the device when they are new. Such a device has a name but null keys, so
  // Query leaves it out until Upload brings them. A new name does not move changed.
  void Name(const std::string& user, const std::string& device, std::string name) {
    users_[user].devices[device].name = std::move(name);
  }

  // One-time and fallback keys go with the device, and the signatures stored under its id go too,
  // so that a later device of the same id does not inherit them. The user's cross-signing keys
  // stay.
  void Forget(const std::string& user, const std::string& device, int64_t position) {
    users_[user].devices.erase(device);
    users_[user].signatures.erase(device);
    users_[user].changed = position;
  }

  // When the user's devices or keys last became others.
  int64_t ChangedAt(const std::string& user) { return users_[user].changed; }

  // Counts what Claim has left over; fallback keys are not in it. Asking for an unknown device
  // creates an empty one, which Query skips.
  size_t OneTimeKeys(const std::string& user, const std::string& device) {
    return users_[user].devices[device].one_time_keys.size();
  }

 private:
  // Keys is null until the device uploads its own. The two maps are sorted by key name, so Claim
  // hands out the smallest name first.
  struct Device {
    std::string name;
    json::Value keys;
    std::map<std::string, json::Value> one_time_keys;
    std::map<std::string, json::Value> fallback_keys;
  };

  struct User {
    std::map<std::string, Device> devices;
    std::map<std::string, json::Value> cross_signing;  // by its name, such as "master_key"
    std::map<std::string, json::Value> signatures;     // that came later, by the device or key that was signed
    // Position of the last change, as the caller counts them; 0 for a user without any.
    int64_t changed = 0;
  };

  // The object with the signatures of the other one, too.
  static json::Value Signed(const json::Value& object, const json::Value& other) {
    // Every other field comes from the first object; of the second only the signatures count. With
    // {"@a": {"A": 1}} here and {"@a": {"B": 2}} there, "@a" ends up with both A and B. Where both
    // have the same key, the second wins. A null object gives one that holds nothing but
    // signatures.
    json::Object all = object.ObjectOrEmpty();
    json::Object signatures = all["signatures"].ObjectOrEmpty();
    for (const auto& [user, more] : other["signatures"].ObjectOrEmpty()) {
      json::Object of_user = signatures[user].ObjectOrEmpty();
      for (const auto& [key, signature] : more.ObjectOrEmpty()) of_user.Set(key, signature);
      signatures.Set(user, std::move(of_user));
    }
    all.Set("signatures", std::move(signatures));
    return all;
  }

  http::Response Upload(const std::string& user, const std::string& id, const json::Value& body, int64_t position) {
    Device& device = users_[user].devices[id];
    // An upload without device keys leaves the old ones, and sending the same ones again does not
    // move changed. Clients can thus refill one-time keys without their user seeming to have
    // changed.
    if (!body["device_keys"].IsNull() && device.keys != body["device_keys"]) {
      device.keys = body["device_keys"];
      users_[user].changed = position;
    }
    const json::Object keys = body["one_time_keys"].ObjectOrEmpty();
    // All names are checked before the insert below, so a clash stores none of the batch. The same
    // name with the same "key" passes as a repetition, even if its signatures differ, and insert
    // then keeps the old entry.
    for (const auto& [name, key] : keys) {
      const auto old = device.one_time_keys.find(name);
      if (old == device.one_time_keys.end() || old->second["key"] == key["key"]) continue;
      return RefuseWith(400, "M_UNKNOWN", Format("One time key {} already exists.", name));
    }
    device.one_time_keys.insert(keys.begin(), keys.end());
    // Unlike one-time keys, a fallback key of the same name is replaced without complaint.
    for (const auto& [name, key] : body["fallback_keys"].ObjectOrEmpty())
      device.fallback_keys.insert_or_assign(name, key);
    return AnswerWith({{"one_time_key_counts", json::Object{{"signed_curve25519", device.one_time_keys.size()}}}});
  }

  http::Response Query(const std::string& asker, const json::Value& body) {
    std::map<std::string, json::Object> kinds;
    for (const auto& [name, wanted] : body["device_keys"].ObjectOrEmpty()) {
      // An empty list asks for all devices, and so does anything that is not a list.
      const bool all = wanted.List() == nullptr || wanted.List()->empty();
      User& user = users_[name];
      json::Object devices;
      for (const auto& [id, device] : user.devices) {
        // Devices that were only named, or only looked up by Claim or OneTimeKeys, have no keys to
        // show.
        if (device.keys.IsNull() || !(all || Contains(*wanted.List(), json::Value(id)))) continue;
        // Signatures that came later are joined to a copy here, so the stored keys stay as
        // uploaded and Upload can compare them with the next ones.
        json::Object keys = Signed(device.keys, user.signatures[id]).ObjectOrEmpty();
        keys.Set("unsigned", json::Object{{"device_display_name", device.name}});
        devices.Set(id, std::move(keys));
      }
      kinds["device_keys"].Set(name, std::move(devices));
      for (const auto& [kind, key] : user.cross_signing) {
        // UploadSignatures files signatures of a cross-signing key under the key itself, which is
        // the value of the entry in "keys", not under its kind.
        const std::string id = key["keys"].ObjectOrEmpty().begin()->second.TextOrEmpty();
        // The answer names the kinds in the plural: "master_key" goes under "master_keys". The
        // user-signing key is shown to its owner alone.
        if (kind != "user_signing_key" || name == asker) kinds[kind + "s"].Set(name, Signed(key, user.signatures[id]));
      }
    }
    json::Object answer = {{"failures", json::Object()}};
    for (auto& [kind, keys] : kinds) answer.Set(kind, std::move(keys));
    return AnswerWith(std::move(answer));
  }

  http::Response Claim(const json::Value& body) {
    json::Object claimed;
    for (const auto& [user, devices] : body["one_time_keys"].ObjectOrEmpty()) {
      json::Object of_user;
      for (const auto& [id, algorithm] : devices.ObjectOrEmpty()) {
        Device& device = users_[user].devices[id];
        // Decided before anything is taken: fallback keys serve only while no one-time key is
        // left.
        const bool spent = device.one_time_keys.empty();
        std::map<std::string, json::Value>& keys = spent ? device.fallback_keys : device.one_time_keys;
        if (keys.empty()) continue;
        // The entry is copied into the answer before the erase below destroys it. A one-time key
        // is given out once; a fallback key stays and can be given out again. A device with
        // neither is missing from the answer.
        of_user.Set(id, json::Object{*keys.begin()});
        if (!spent) keys.erase(keys.begin());
      }
      claimed.Set(user, std::move(of_user));
    }
    return AnswerWith({{"one_time_keys", std::move(claimed)}, {"failures", json::Object()}});
  }

  // The first keys are taken as they come; new ones want the password.
  http::Response UploadCrossSigning(const std::string& name, const json::Value& body, int64_t position) {
    User& user = users_[name];
    // With keys in place, a request without the right password gets a 401 that lists the password
    // stage; the client repeats it with "auth" filled in. Nothing is stored before that.
    if (!user.cross_signing.empty() && body["auth"]["password"] != password_) {
      const json::Object flow = {{"stages", json::Array{"m.login.password"}}};
      return AnswerWith({{"flows", json::Array{flow}}, {"params", json::Object()}, {"session", "confirm"}}, 401);
    }
    // The password travels in the same object as the keys, so "auth" must be skipped or Query
    // would show it as a kind of key. Kinds that the body does not mention keep their old key.
    for (const auto& [kind, key] : body.ObjectOrEmpty()) {
      if (kind != "auth") user.cross_signing.insert_or_assign(kind, key);
    }
    user.changed = position;
    return AnswerWith({});
  }

  // Signatures are kept apart from what they sign and gathered by Signed, so a second upload adds
  // to the first. Query joins them in.
  http::Response UploadSignatures(const json::Value& body, int64_t position) {
    for (const auto& [name, objects] : body.ObjectOrEmpty()) {
      User& user = users_[name];
      for (const auto& [id, object] : objects.ObjectOrEmpty())
        user.signatures[id] = Signed(user.signatures[id], object);
      user.changed = position;
    }
    return AnswerWith({{"failures", json::Object()}});
  }

  const std::string password_;
  std::map<std::string, User> users_;
};

}  // namespace kesp::messaging::matrix
