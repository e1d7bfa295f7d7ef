/*
 * Turns what a homeserver tells of a person's keys into a record, and rates devices by that
 * record. Learn goes down a chain: the master key first, then the keys it has signed, then the
 * devices signed by one of these, so each link is checked with a key accepted before it. TrustOf
 * checks no signatures again; it compares the keys that Learn has stored, which is why a change in
 * the account's own record shows at once in the trust of others.
 */
#include "messaging/matrix/e2ee/trust.h"

#include <algorithm>
#include <optional>

#include "base/contains.h"
#include "base/crypto.h"
#include "base/hash.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr std::string_view kKeyKind = "ed25519:";

// Whether this is a key in the one way to write it, so that two keys are the same when their texts are.
bool IsKey(const std::string& text) {
  constexpr size_t kSize = 32;
  const std::optional<std::string> bytes = FromBase64(text);
  // Writing the bytes again and comparing leaves one spelling for each key. 32 bytes make 43
  // characters and one "=", which the texts here go without.
  return bytes && bytes->size() == kSize && Base64(*bytes) == text + "=";
}

// A device as it describes and signs itself.
std::optional<Person::Device> ReadDevice(const std::string& user, const std::string& id, const json::Value& told) {
  Person::Device device = {.id = id,
                           .curve25519 = told["keys"]["curve25519:" + id].TextOrEmpty(),
                           .ed25519 = told["keys"][std::string(kKeyKind) + id].TextOrEmpty()};
  // The device must name itself as it is listed, or one device could be passed off as another.
  const bool is_theirs = told["user_id"] == user && told["device_id"] == id;
  if (!is_theirs || !IsKey(device.curve25519) || !IsKey(device.ed25519)) return std::nullopt;
  // The signature by its own key ties the curve25519 key and both ids to whoever holds that key.
  if (!IsSignedBy(told, user, id, device.ed25519)) return std::nullopt;
  return device;
}

// The key that a person has for this use; empty when there is none.
std::string ReadKey(const std::string& user, std::string_view usage, const json::Value& told) {
  const json::Object& keys = told["keys"].ObjectOrEmpty();
  const bool has_usage = Contains(told["usage"].ListOrEmpty(), json::Value(usage));
  // With two keys it would be open which one is meant, so there must be exactly one.
  if (told["user_id"] != user || !has_usage || keys.size() != 1) return "";
  const auto& [id, key] = *keys.begin();
  return IsKey(key.TextOrEmpty()) && id == std::string(kKeyKind) + key.TextOrEmpty() ? key.TextOrEmpty() : "";
}

// The same for a key that counts only when the master has signed it.
std::string ReadKey(const std::string& user, std::string_view usage, const json::Value& told,
                    const std::string& master) {
  // The master signs under its own text as the name. Without a master no other key counts.
  return !master.empty() && IsSignedBy(told, user, master, master) ? ReadKey(user, usage, told) : "";
}

// The pointer leads into the list of devices and holds only while that list is unchanged.
const Person::Device* Find(const Person& person, const std::string& id) {
  const auto device = std::ranges::find(person.devices, id, &Person::Device::id);
  return device == person.devices.end() ? nullptr : &*device;
}

}  // namespace

// Works on its own copy, so the caller's object keeps its signatures. Fails when the object cannot
// be written as canonical JSON.
Result<std::string> SignedText(json::Object object) {
  object.Remove("signatures");
  object.Remove("unsigned");
  return json::WriteCanonical(object);
}

bool IsSignedBy(const json::Value& object, const std::string& user, const std::string& name, std::string_view ed25519) {
  const std::string& text = object["signatures"][user][std::string(kKeyKind) + name].TextOrEmpty();
  const std::optional<std::string> signature = FromBase64(text);
  const std::optional<std::string> key = FromBase64(ed25519);
  if (text.empty() || !signature || !key) return false;
  // A signature was found in it, so this is an object and the pointer is not null.
  const Result<std::string> signed_text = SignedText(*object.Object());
  return signed_text && VerifyEd25519(*key, *signed_text, *signature);
}

// An unknown word is an error and not a default, so a misspelt policy cannot loosen the trust.
Result<Trust> LeastTrust(std::string_view policy) {
  if (policy.empty() || policy == "cross_signed") return Trust::kOwner;
  if (policy == "verified") return Trust::kKnownOwner;
  if (policy == "all") return Trust::kNone;
  return Error(Format("e2ee: unknown trust policy {} (cross_signed, verified, all)", text::Quote(policy)));
}

// Builds the record anew: the current keys and signatures come from this answer alone, while the
// first master and the compared one are carried over. A device that is no longer told is dropped,
// together with its comparison.
Person Learn(const Person& known, const Told& told, const Person& self) {
  Person person = {.user = known.user,
                   .master = ReadKey(known.user, "master", told.master),
                   .first_master = known.first_master,
                   .compared_master = known.compared_master};
  // Set once and then kept. After the masters A, none and B it is still A, and TrustOf sees that B
  // is another.
  if (person.first_master.empty()) person.first_master = person.master;
  const std::string self_signing = ReadKey(person.user, "self_signing", told.self_signing, person.master);
  if (person.user == self.user) {
    person.user_signing = ReadKey(person.user, "user_signing", told.user_signing, person.master);
  } else if (!person.master.empty() && IsSignedBy(told.master, self.user, self.user_signing, self.user_signing)) {
    // The key is stored instead of a flag, so the voucher lapses when the account gets another key
    // for vouching.
    person.vouched_by = self.user_signing;
  }

  for (const auto& [id, value] : told.devices) {
    const Person::Device* const before = Find(known, id);
    std::optional<Person::Device> device = ReadDevice(person.user, id, value);
    // The first ed25519 key seen for an id stays. The curve25519 key may change, since the same
    // device has signed the new one.
    if (device && (before == nullptr || before->ed25519 == device->ed25519)) {
      device->is_signed = !self_signing.empty() && IsSignedBy(value, person.user, self_signing, self_signing);
      device->is_compared = before != nullptr && before->is_compared;
      person.devices.push_back(*std::move(device));
    } else if (before != nullptr) {
      person.devices.push_back(*before);
      // An unreadable answer or another key leaves the old device in place without its owner's
      // signature. A comparison made by the user stays, and still counts in TrustOf.
      person.devices.back().is_signed = false;
    }
  }
  return person;
}

Trust TrustOf(const Person& person, const Person::Device& device, const Person& self) {
  if (device.is_compared) return Trust::kCompared;
  if (!device.is_signed) return Trust::kNone;
  // A new master differs from the compared one, so this ends until the user compares again.
  const bool is_self_known = !self.master.empty() && self.master == self.compared_master;
  const bool is_vouched_for = !person.vouched_by.empty() && person.vouched_by == self.user_signing;
  if (is_self_known && (is_vouched_for || person.user == self.user)) return Trust::kKnownOwner;
  return person.master == person.first_master ? Trust::kOwner : Trust::kOtherOwner;
}

JSON_FIELDS(Person::Device,
            Field("id", &Person::Device::id),
            Field("curve25519", &Person::Device::curve25519),
            Field("ed25519", &Person::Device::ed25519),
            Field("signed", &Person::Device::is_signed, kOmitEmpty),
            Field("compared", &Person::Device::is_compared, kOmitEmpty))

JSON_FIELDS(Person,
            Field("user", &Person::user),
            Field("devices", &Person::devices),
            Field("master", &Person::master, kOmitEmpty),
            Field("first_master", &Person::first_master, kOmitEmpty),
            Field("vouched_by", &Person::vouched_by, kOmitEmpty),
            Field("compared_master", &Person::compared_master, kOmitEmpty),
            Field("user_signing", &Person::user_signing, kOmitEmpty))

}  // namespace kesp::messaging::matrix::e2ee
