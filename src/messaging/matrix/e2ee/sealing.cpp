/*
 * Encrypts an event for a room with the session its readers share, after sending them the
 * session's key. Seal holds the room's lock while it settles the readers, takes the session out of
 * `sessions_`, shares the key, encrypts and puts the session back. A failure while sharing
 * therefore drops the session, and the next message begins another.
 */
#include "messaging/matrix/e2ee/sealing.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr char kAlgorithm[] = "m.megolm.v1.aes-sha2";
constexpr char kFailed[] = "e2ee: share room key";

}  // namespace

// Absent, zero or negative values keep the defaults. A time of INT64_MAX becomes 365 days, which
// is 31,536,000,000 ms.
Lifetime Lifetime::Read(const json::Value& content) {
  constexpr int64_t kMostTime = 365LL * 24 * 60 * 60 * 1000;  // in milliseconds; more would not fit a Duration
  Lifetime lifetime;
  const int64_t* const messages = content["rotation_period_msgs"].Int();
  const int64_t* const time = content["rotation_period_ms"].Int();
  if (messages != nullptr && *messages > 0) lifetime.messages = *messages;
  if (time != nullptr && *time > 0) lifetime.time = std::chrono::milliseconds(std::min(*time, kMostTime));
  return lifetime;
}

Sealing::Sealing(Store& store, const OwnKeys& own, People& people, const Channels& channels, const RoomKeys& room_keys,
                 Trust least, Now now)
    : store_(store),
      own_(own),
      people_(people),
      channels_(channels),
      room_keys_(room_keys),
      least_(least),
      now_(std::move(now)) {}

Result<json::Value> Sealing::Seal(const Context& ctx, const Audience& audience, const Lifetime& lifetime,
                                  const std::string& type, const json::Value& content) {
  // While a session is out of the map, a second caller for the same room would find none and begin
  // another. Other rooms are not held up by the requests, as `mutex_` is held only around the map.
  const KeyedMutex::Hold hold = TRY(busy_.Lock(ctx, audience.room));
  const std::set<Identity> readers = TRY(ReadersOf(ctx, audience));
  Session session = TRY(TakeSession(audience.room, lifetime, readers));
  TRY(Wrap(kFailed, Share(ctx, audience.room, readers, session)));  // or nobody knows who has the key: it has ended

  // The whole content goes in, so a relation that is copied outside below also stays inside.
  const json::Object inside = {{"type", type}, {"content", content}, {"room_id", audience.room}};
  json::Object sealed = {{"algorithm", kAlgorithm},
                         {"ciphertext", session.sender.Encrypt(json::Write(inside))},
                         {"session_id", session.sender.Id()},
                         {"sender_key", own_.identity().curve25519},
                         {"device_id", own_.identity().device}};
  const json::Value& relation = content["m.relates_to"];  // homeservers put threads and reactions together
  if (!relation.IsNull()) sealed.Set("m.relates_to", relation);
  ++session.messages;
  const std::unique_lock lock(mutex_);
  sessions_.insert_or_assign(audience.room, std::move(session));
  return sealed;
}

// The devices that may read what is written now.
Result<std::set<Identity>> Sealing::ReadersOf(const Context& ctx, const Audience& audience) {
  const auto& [room, members, bridge_bot] = audience;
  const auto devices = TRY(Wrap(kFailed, people_.DevicesOf(ctx, members)));
  std::set<Identity> readers;
  std::vector<std::string> without;
  for (const auto& member : members) {
    // The own user needs no further device, as this one belongs to them.
    bool is_reached = member == own_.identity().user;
    for (const KnownDevice& device : devices.at(member)) {
      if (device.trust < least_) continue;
      is_reached = true;
      readers.insert(device.identity);
    }
    // Behind a bridge, a member with no devices at all is skipped. One who has devices, but none
    // trusted enough, still stops the message, and so does a bot without a device.
    const bool is_passed_over = !bridge_bot.empty() && member != bridge_bot && devices.at(member).empty();
    if (!is_reached && !is_passed_over) without.push_back(member);
  }
  if (!bridge_bot.empty() && !Contains(members, bridge_bot)) without.push_back(bridge_bot);
  if (!without.empty()) {
    return Failed("untrusted", "e2ee: no device the trust policy allows for " + text::Join(without, ", "));
  }
  // This device keeps the key through TakeSession, so none is sent to it.
  std::erase_if(readers, [this](const Identity& device) {
    return device.user == own_.identity().user && device.device == own_.identity().device;
  });
  return readers;
}

Result<Sealing::Session> Sealing::TakeSession(const std::string& room, const Lifetime& lifetime,
                                              const std::set<Identity>& readers) {
  {
    const std::unique_lock lock(mutex_);
    auto known = sessions_.extract(room);
    if (!known.empty()) {
      Session& session = known.mapped();
      // With a limit of 3 the counts 0, 1 and 2 pass; the fourth message finds 3 and gets a new
      // session.
      const bool is_young = session.messages < lifetime.messages && now_() - session.began < lifetime.time;
      // A holder who is no longer a reader could go on reading, so the session ends. A reader who
      // is not yet a holder is fine, as Share sends them the key. Both sets have the same order,
      // which std::ranges::includes needs.
      if (is_young && std::ranges::includes(readers, session.holders)) return std::move(session);
    }
  }
  Session session = {.sender = {}, .began = now_()};
  // Stored before the key is sent to anybody; when the store fails, the message fails too.
  TRY(store_.Do([&](Store::Change& change) { room_keys_.Keep(change, room, session.sender); }));
  return session;
}

// Sends the key to those who do not have it yet.
Result<> Sealing::Share(const Context& ctx, const std::string& room, const std::set<Identity>& readers,
                        Session& session) {
  std::vector<Identity> strangers;
  std::ranges::set_difference(readers, session.holders, std::back_inserter(strangers));
  if (strangers.empty()) return {};
  const json::Object key = {{"algorithm", kAlgorithm},
                            {"room_id", room},
                            {"session_id", session.sender.Id()},
                            {"session_key", session.sender.Key()}};
  const std::vector<Identity> unreachable = TRY(channels_.Send(ctx, strangers, "m.room_key", key));
  // Unreachable devices do not count as holders, so the next message in this session tries them
  // again.
  session.holders = readers;
  for (const Identity& device : unreachable) session.holders.erase(device);

  const auto is_other = [this](const Identity& device) { return device.user != own_.identity().user; };
  // One device of another user is enough. If Anna's phone is the only such reader and cannot be
  // reached, this fails even when the own second phone got the key. A room where only the own user
  // has devices passes.
  if (std::ranges::any_of(readers, is_other) && std::ranges::none_of(session.holders, is_other)) {
    return Error("no device of the others can be written to, as their one-time keys are used up");
  }
  return {};
}

}  // namespace kesp::messaging::matrix::e2ee
