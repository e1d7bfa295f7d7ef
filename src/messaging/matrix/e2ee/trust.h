// What is believed of others' keys, which their homeservers tell. Keys and signatures are texts in Base64 without "=".
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/json.h"

namespace kesp::messaging::matrix::e2ee {

// The text that signatures of the object are made over. Neither they nor what a homeserver adds are part of it.
Result<std::string> SignedText(json::Object object);

// Whether the object carries a valid signature "ed25519:<name>" of the user by this key. A device signs under its id, a
// person's other keys under themselves.
bool IsSignedBy(const json::Value& object, const std::string& user, const std::string& name, std::string_view ed25519);

// How well a device is known, in rising order.
enum class Trust {
  kNone,        // nobody vouches for it
  kOtherOwner,  // its owner does, with another identity than the first that was seen
  kOwner,       // its owner does
  kKnownOwner,  // and the user has made sure who that is
  kCompared,    // the user has compared the device itself
};

// The least trust that a device needs to be given keys, by the word of the configuration.
Result<Trust> LeastTrust(std::string_view policy);

// What is known of a person's keys.
struct Person {
  struct Device {
    std::string id;
    std::string curve25519;
    std::string ed25519;
    bool is_signed = false;    // by the owner
    bool is_compared = false;  // by the user of the account
  };

  std::string user;
  std::vector<Device> devices;
  std::string master;        // the key that stands for the person; empty when there is none
  std::string first_master;  // the first that was seen
  std::string vouched_by;    // the account's key "user_signing" that has signed the master

  // Of the user of the account alone.
  std::string compared_master;  // the master that they have made sure of
  std::string user_signing;     // the key that vouches for others
};
const json::Table& JsonTable(const Person::Device*);
const json::Table& JsonTable(const Person*);

// What a homeserver tells of a person's keys.
struct Told {
  std::vector<std::pair<std::string, json::Value>> devices;  // by their ids
  json::Value master;
  json::Value self_signing;
  json::Value user_signing;
};

// What is known from now on. Keys that are not those of whom they are told for count as not told, and a device keeps
// the key that it signs with for as long as it is there. `self` is the user of the account.
Person Learn(const Person& known, const Told& told, const Person& self);

Trust TrustOf(const Person& person, const Person::Device& device, const Person& self);

}  // namespace kesp::messaging::matrix::e2ee
