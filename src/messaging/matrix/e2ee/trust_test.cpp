/*
 * Tests Learn and TrustOf with real signatures, and the words for policies. Keys holds the private
 * keys of a person and of a phone, and Tell gives their public side as a homeserver would. The
 * tests alter such an answer, learn it as one about kAnna, and look at which devices remain and
 * how far they are trusted. The account is that of kAlex: its record `self` is changed in between
 * to raise or lower the trust in others.
 */
#include "messaging/matrix/e2ee/trust.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <utility>

#include "messaging/matrix/e2ee/olm.h"
#include "messaging/matrix/e2ee/signer_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

const std::string kAnna = "@anna:home.example";
const std::string kAlex = "@alex:home.example";

// A person with all keys and the device "PHONE".
struct Keys : CrossSigning {
  using CrossSigning::CrossSigning;

  // The id goes into the content, the names of the keys and the signature alike, so a device with
  // another id is just as valid.
  json::Value Phone(const std::string& id = "PHONE") const {
    const json::Object described = {
        {"user_id", user},
        {"device_id", id},
        {"algorithms", json::Array{"m.olm.v1.curve25519-aes-sha2"}},
        {"keys", json::Object{{"curve25519:" + id, curve25519}, {"ed25519:" + id, phone.key()}}},
        {"unsigned", json::Object{{"device_display_name", "Phone"}}}};
    // Two signatures: the phone's own, without which Learn does not take the device, and the
    // owner's, which makes it a signed one. The part "unsigned" is covered by neither.
    return self_signing.Sign(phone.Sign(described, user, id), user);
  }

  Told Tell() const {
    return {.devices = {{"PHONE", Phone()}},
            .master = Master(),
            .self_signing = SelfSigning(),
            .user_signing = UserSigning()};
  }

  Signer phone;
  std::string curve25519 = olm::Account::New().curve25519();
};

// Changes a copy. Signatures made before stay in it and no longer fit, unless the caller signs
// again. The value must be an object.
json::Value With(const json::Value& object, std::string key, json::Value value) {
  json::Object changed = *object.Object();
  changed.Set(std::move(key), std::move(value));
  return changed;
}

class TrustTest : public testing::Test {
 protected:
  // Starts from an empty record, so there is no earlier key or device to fall back on.
  Person LearnAnna(const Told& told) const { return Learn({.user = kAnna}, told, self); }
  Trust TrustOfPhone(const Person& person) const { return TrustOf(person, person.devices.at(0), self); }

  const Keys anna{kAnna};
  const Keys alex{kAlex};
  // Declared after `alex`, which it is made from. For the account's own record Learn needs no more
  // of `self` than the user. No master is compared yet.
  Person self = Learn({.user = kAlex}, alex.Tell(), {.user = kAlex});
};

TEST_F(TrustTest, ADeviceIsTrustedAsFarAsSomebodyVouchesForIt) {
  Person person = LearnAnna(anna.Tell());
  ASSERT_EQ(person.devices.size(), 1);
  EXPECT_EQ(person.devices[0].ed25519, anna.phone.key());
  EXPECT_EQ(person.devices[0].curve25519, anna.curve25519);
  EXPECT_EQ(TrustOfPhone(person), Trust::kOwner);

  Told vouched = anna.Tell();
  // Signed under the name of the key itself, which is where Learn looks for a voucher.
  vouched.master = alex.user_signing.Sign(vouched.master, kAlex, alex.user_signing.key());
  person = LearnAnna(vouched);
  EXPECT_EQ(TrustOfPhone(person), Trust::kOwner) << "nobody has made sure whose this voucher is";
  // Nothing is learned anew for the other person: TrustOf reads `self` at each call.
  self.compared_master = self.master;
  EXPECT_EQ(TrustOfPhone(person), Trust::kKnownOwner);
  // The account's own devices need no voucher, only the compared master.
  EXPECT_EQ(TrustOfPhone(self), Trust::kKnownOwner);
  EXPECT_EQ(TrustOfPhone(LearnAnna(anna.Tell())), Trust::kOwner);

  // The new identity has another master and another key for vouching, while the compared master
  // stays the old one. Its phone has the old id with a new key, so the old device is kept,
  // unsigned.
  self = Learn(self, Keys(kAlex).Tell(), self);
  EXPECT_EQ(TrustOfPhone(person), Trust::kOwner) << "the account has a new identity, which nobody has compared";
  ASSERT_EQ(self.devices.size(), 1);
  // A comparison of the device itself counts even though its owner's signature is gone.
  self.devices[0].is_compared = true;
  EXPECT_EQ(TrustOfPhone(self), Trust::kCompared);
}

TEST_F(TrustTest, ANewIdentityIsNotTheFirst) {
  const Person before = LearnAnna(anna.Tell());
  Keys other(kAnna);
  other.phone = Signer();
  Told told = other.Tell();
  // A new id, because under "PHONE" the earlier key would be held on to. The phone is not told any
  // more, so one device is left.
  told.devices = {{"LAPTOP", other.Phone("LAPTOP")}};
  Person person = Learn(before, told, self);
  ASSERT_EQ(person.devices.size(), 1);
  EXPECT_EQ(TrustOfPhone(person), Trust::kOtherOwner);

  Told none;
  // The empty answer takes away the master but not the memory of the first one.
  person = Learn(Learn(before, none, self), told, self);
  EXPECT_EQ(TrustOfPhone(person), Trust::kOtherOwner) << "also when there was none in between";
  // When the first identity comes back, it counts as before.
  EXPECT_EQ(TrustOfPhone(Learn(person, anna.Tell(), self)), Trust::kOwner);
}

// What a homeserver may try. No device of these is believed at all, or nobody vouches for it.
TEST_F(TrustTest, ForeignKeysAreNotBelieved) {
  const Keys mallory("@mallory:home.example");
  const Signer& stranger = mallory.phone;
  // The phone's real signing key beside a foreign curve25519 key: only the signature over both
  // gives the swap away.
  const json::Value keys_of_mallory =
      json::Object{{"curve25519:PHONE", mallory.curve25519}, {"ed25519:PHONE", anna.phone.key()}};
  // Makes a change of the first device's value into a change of the whole answer.
  const auto device = [](auto change) {
    return [=](Told& told) { told.devices[0].second = change(told.devices[0].second); };
  };
  // Cases in which the device fails its own checks. Where the content is changed and signed again,
  // the signature is valid and the changed field alone is the reason.
  const std::pair<const char*, std::function<void(Told&)>> left_out[] = {
      {"another id", [](Told& told) { told.devices[0].first = "LAPTOP"; }},
      {"somebody else's device", [&](Told& told) { told.devices[0].second = mallory.Phone(); }},
      {"another user",
       device([&](auto& value) { return anna.phone.Sign(With(value, "user_id", mallory.user), kAnna, "PHONE"); })},
      {"another device",
       device([&](auto& value) { return anna.phone.Sign(With(value, "device_id", "X"), kAnna, "PHONE"); })},
      {"a swapped key", device([&](auto& value) { return With(value, "keys", keys_of_mallory); })},
      {"an altered text", device([](auto& value) { return With(value, "algorithms", json::Array{}); })},
      {"a fraction", device([](auto& value) { return With(value, "more", 1.5); })},
      {"no signature", device([](auto& value) { return With(value, "signatures", json::Value()); })},
      {"a signature of another", device([&](auto& value) { return stranger.Sign(value, kAnna, "PHONE"); })},
      {"a key with a wrong end", device([&](auto& value) {
         // Signed anew, so that nothing but the spelling of the key is wrong.
         const json::Object keys = {{"curve25519:PHONE", anna.curve25519 + "="}, {"ed25519:PHONE", anna.phone.key()}};
         return anna.phone.Sign(With(value, "keys", keys), kAnna, "PHONE");
       })},
      {"no object", device([](auto&) { return json::Value("PHONE"); })},
  };
  for (const auto& [name, change] : left_out) {
    Told told = anna.Tell();
    change(told);
    EXPECT_TRUE(LearnAnna(told).devices.empty()) << name;
  }

  // Here the device is sound and is learned, but the chain from the master down to it is broken
  // somewhere, so it counts as unsigned.
  const std::pair<const char*, std::function<void(Told&)>> unsigned_ones[] = {
      {"no master", [](Told& told) { told.master = {}; }},
      {"another master", [&](Told& told) { told.master = CrossSigning::Describe(kAnna, "master", stranger.key()); }},
      {"somebody else's keys",
       [&](Told& told) {
         // This chain is whole in itself. It fails because its keys name another user.
         const Told other = mallory.Tell();
         told.master = other.master;
         told.self_signing = other.self_signing;
         told.devices[0].second = mallory.self_signing.Sign(told.devices[0].second, kAnna, mallory.self_signing.key());
       }},
      {"a key that the master has not signed",
       [&](Told& told) {
         // The stranger signs under the name of the real master, which does not help: the
         // signature is checked with the master's key.
         told.self_signing =
             stranger.Sign(CrossSigning::Describe(kAnna, "self_signing", stranger.key()), kAnna, anna.master.key());
         told.devices[0].second = stranger.Sign(told.devices[0].second, kAnna, stranger.key());
       }},
      {"a key for another use",
       [&](Told& told) {
         // The master has really signed this key, so only its usage tells it apart.
         told.self_signing = told.user_signing;
         told.devices[0].second = anna.user_signing.Sign(told.devices[0].second, kAnna, anna.user_signing.key());
       }},
      {"a master of two keys",
       [&](Told& told) {
         // Two keys leave the person without a master, and so without any key that needs its
         // signature.
         told.master = With(told.master, "keys",
                            json::Object{{"ed25519:" + anna.master.key(), anna.master.key()},
                                         {"ed25519:" + stranger.key(), stranger.key()}});
       }},
      {"a signature under a name alone",
       [&](Told& told) {
         // The phone signs again, so that the device is still learned. The owner's signature has
         // the right name but was made with a foreign key.
         const json::Value naked = With(told.devices[0].second, "signatures", json::Value());
         told.devices[0].second = stranger.Sign(anna.phone.Sign(naked, kAnna, "PHONE"), kAnna, anna.self_signing.key());
       }},
  };
  for (const auto& [name, change] : unsigned_ones) {
    Told told = anna.Tell();
    change(told);
    const Person person = LearnAnna(told);
    ASSERT_EQ(person.devices.size(), 1) << name;
    EXPECT_EQ(TrustOfPhone(person), Trust::kNone) << name;
  }
}

TEST_F(TrustTest, ADeviceNeverSignsWithAnotherKey) {
  Person person = LearnAnna(anna.Tell());
  person.devices[0].is_compared = true;
  // Only the phone's key is replaced: the id is the same, and the owner has validly signed the new
  // key.
  Keys changed = anna;
  changed.phone = Signer();
  Told told = anna.Tell();
  told.devices[0].second = changed.Phone();
  // The second round comes after an unreadable answer, and shows that the first key was not
  // forgotten over it.
  for (int time = 0; time < 2; ++time) {
    person = Learn(person, told, self);
    ASSERT_EQ(person.devices.size(), 1);
    EXPECT_EQ(person.devices[0].ed25519, anna.phone.key());
    EXPECT_FALSE(person.devices[0].is_signed);
    told.devices[0].second = "broken";  // nor after an answer that nobody can read
    person = Learn(person, told, self);
    told.devices[0].second = changed.Phone();
  }
  // The real key is told again, and the comparison has outlasted all the answers in between.
  EXPECT_TRUE(Learn(person, anna.Tell(), self).devices.at(0).is_compared);

  Keys renewed = anna;  // while the key that others write with may change
  renewed.curve25519 = olm::Account::New().curve25519();
  EXPECT_EQ(Learn(person, renewed.Tell(), self).devices.at(0).curve25519, renewed.curve25519);
}

// An empty word means the same as "cross_signed". Any other unknown word fails, and the error
// lists those that exist.
TEST(Trust, PoliciesAreWords) {
  EXPECT_EQ(LeastTrust(""), Trust::kOwner);
  EXPECT_EQ(LeastTrust("cross_signed"), Trust::kOwner);
  EXPECT_EQ(LeastTrust("verified"), Trust::kKnownOwner);
  EXPECT_EQ(LeastTrust("all"), Trust::kNone);
  EXPECT_EQ(LeastTrust("some").error().text(), "e2ee: unknown trust policy \"some\" (cross_signed, verified, all)");
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
