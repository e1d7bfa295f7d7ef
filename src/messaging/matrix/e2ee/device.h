// A device of the user's account in encrypted rooms: it has keys of its own, reads what others write, and writes so
// that those whom it trusts can read it.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/time.h"
#include "messaging/config.h"
#include "messaging/matrix/answer.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/audience.h"
#include "messaging/matrix/e2ee/verification.h"

namespace kesp::messaging::matrix::e2ee {

// What people are told of a device.
struct Status {
  std::string account;
  std::string user_id;
  std::string device_id;
  std::string fingerprint;
  bool verified_by_owner = false;
  bool trusts_account = false;
  bool cross_signing = false;
  int64_t encrypted_rooms = 0;
  std::map<std::string, int64_t> undecryptable;  // since the start, by the reason
  std::string send_trust;
  std::string store;
  std::string state;  // "ok", or what is wrong
};
const json::Table& JsonTable(const Status*);

// All operations may run at once from any thread, but Take and Reply come from one at a time.
class Device final {
 public:
  struct Options {
    messaging::Account account;  // with its section "e2ee"
    std::string store;           // the path of its store
    Client client;

    // Whether a room is one that kesp sees; none while that is not known yet.
    std::function<std::optional<bool>(const std::string& room)> in_scope = {};

    // Whether somebody is in one of these rooms.
    std::function<bool(const std::string& user)> knows = {};
    Now now = SystemNow;
  };

  // Errors of the kind "relogin" stay until somebody logs in anew; after others it may be tried again.
  static Result<std::shared_ptr<Device>> Open(const Context& ctx, Options options);
  ~Device();

  Device(const Device&) = delete;
  Device& operator=(const Device&) = delete;

  // Takes an answer's keys in and opens its encrypted events in place. All of it is on the disk when this returns, or
  // nothing has changed. Gives the room sessions whose keys have come: what waited for them can be opened now.
  Result<std::vector<std::string>> Take(Answer& answer);

  // Sends what the answers so far ask for in return, such as new one-time keys. What fails is due again the next time.
  Result<> Reply(const Context& ctx);

  // Opens one event again that had stayed closed; it says why when it still does.
  bool Unseal(const std::string& room, Event& event);

  // The content of an event of the type "m.room.encrypted" that holds this one. Its key has gone out by then.
  Result<json::Value> Seal(const Context& ctx, const Audience& audience, const std::string& type,
                           const json::Value& content);

  // Whether the room has ever been encrypted, whatever the homeserver says now.
  bool IsEncrypted(const std::string& room) const;

  // The error of the kind "relogin" once the device is of no use any more.
  Result<> Works() const;

  const std::string& device_id() const;
  std::string Fingerprint() const;
  Status GetStatus(const Context& ctx);

  // Lets the owner compare emoji with another session of theirs: one that asks for it or, with `request`, that accepts
  // to. One at a time.
  Result<> Verify(const Context& ctx, Prompt& prompt, bool request);

  // Signs the device out and deletes its store. Nothing works from then on.
  Result<> Reset(const Context& ctx);

 private:
  struct Parts;
  explicit Device(std::unique_ptr<Parts> parts);

  const std::unique_ptr<Parts> parts_;
};

}  // namespace kesp::messaging::matrix::e2ee
