// The owner makes sure that two sessions of theirs talk to each other: both show the same emoji.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/queue.h"
#include "base/time.h"

namespace kesp::messaging::matrix::e2ee {

// What both sides show.
struct Emojis {
  std::vector<std::string> signs;  // a character each
  std::vector<std::string> names;
  std::vector<int64_t> numbers;  // three, for those who would rather compare these
};

// Who compares. Called from the thread that verifies.
class Prompt {
 public:
  virtual ~Prompt() = default;
  virtual bool Accept(const std::string& device) = 0;  // asks for the verification
  virtual bool Matches(const Context& ctx, const Emojis& emojis) = 0;
};

// The keys of the account, as its homeserver has them now.
struct OwnerKeys {
  std::map<std::string, std::string> devices;  // ed25519 keys by device
  std::string master;                          // empty when there is none
};

// What a verification needs of the device.
class Owner {
 public:
  virtual ~Owner() = default;
  virtual const std::string& user_id() const = 0;
  virtual const std::string& device_id() const = 0;
  virtual const std::string& key() const = 0;  // this device's ed25519 key, as it stands in its own store
  virtual Time Now() const = 0;
  virtual Result<OwnerKeys> Keys(const Context& ctx) = 0;

  // To other devices of the account, each its own content.
  virtual Result<> Send(const Context& ctx, const std::string& type,
                        const std::map<std::string, json::Value>& contents) = 0;

  // These were compared: a device with its key, and the master key, which is empty when the other side did not vouch
  // for it.
  virtual Result<> Believe(const Context& ctx, const std::string& device, const std::string& key,
                           const std::string& master) = 0;
};

// A message "m.key.verification.…" of the account's own devices.
struct Note {
  std::string type;
  json::Value content;
};

// Verifies one other session: that which asks for it, or which accepts a `request`. `notes` are those that come in
// from now on. Errors are texts for people; the other side has been told by then, if it knew of the verification.
Result<> Verify(const Context& ctx, Owner& owner, Queue<Note>& notes, Prompt& prompt, bool request);

}  // namespace kesp::messaging::matrix::e2ee
