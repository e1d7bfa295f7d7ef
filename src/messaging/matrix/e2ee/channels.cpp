/*
 * Keeps Olm sessions with other devices, and sends and opens messages over them. Open decrypts
 * with a stored session or begins one from the message. Send claims one-time keys only for devices
 * without a session, Renew for all that it is given, and both go on to Deliver, which stores the
 * sessions before anything leaves. A sender whose message cannot be decrypted is noted as broken;
 * FindBroken lists those whose turn it is, and Answered puts them off for an hour. Sessions are
 * read and written within a Store::Change, so that their state lasts together with what depends on
 * it.
 */
#include "messaging/matrix/e2ee/channels.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

#include "base/hash.h"
#include "base/json_fields.h"
#include "messaging/matrix/e2ee/trust.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr std::string_view kAlgorithm = "m.olm.v1.curve25519-aes-sha2";
constexpr int64_t kCached = 10 * 60;      // seconds that an answer may come out of a cache
constexpr int64_t kRenewedFor = 60 * 60;  // seconds in which a broken session is not replaced again
constexpr size_t kAtOnce = 200;           // devices whose messages go out in one request
// A key has 32 bytes, or 256 bits; at 6 bits a character, base64 without padding takes 43.
constexpr size_t kKeyLength = 43;         // of a key as text
constexpr int64_t kMostSessions = 20'000;

// One-time keys by user and device, as others wrote them.
struct Claimed {
  // Each user's part is a Result of its own, so KeyOf can take an unreadable one for no key and
  // still use the others.
  std::map<std::string, Result<json::Value>> one_time_keys;
};
const json::Table& JsonTable(const Claimed*);

JSON_FIELDS(Claimed, kExactKeys, Field("one_time_keys", &Claimed::one_time_keys))

json::Object ByUser(std::map<std::string, json::Object> devices) {
  json::Object all;
  for (auto& [user, of_user] : devices) all.Set(user, std::move(of_user));
  return all;
}

// The one-time key that was claimed of a device; empty when there is none that it has signed.
std::string KeyOf(const Claimed& claimed, const Identity& device) {
  const auto user = claimed.one_time_keys.find(device.user);
  if (user == claimed.one_time_keys.end() || !user->second) return "";
  for (const auto& [id, key] : (*user->second)[device.device].ObjectOrEmpty()) {
    // The signature is checked with the key that is already known of the device, so the homeserver
    // cannot put in a one-time key of its own.
    if (id.starts_with("signed_curve25519:") && IsSignedBy(key, device.user, device.device, device.ed25519)) {
      return key["key"].TextOrEmpty();
    }
  }
  return "";
}

Result<Claimed> Claim(const Context& ctx, const Client& client, const std::vector<Identity>& devices) {
  // Devices that all have sessions cost no request.
  if (devices.empty()) return Claimed();
  std::map<std::string, json::Object> wanted;
  for (const Identity& device : devices) wanted[device.user].Set(device.device, "signed_curve25519");
  const json::Object question = {{"one_time_keys", ByUser(std::move(wanted))}, {"timeout", 10'000}};
  const std::string answer = TRY(client.CallForText(ctx, "POST", "/_matrix/client/v3/keys/claim", question));
  return json::Read<Claimed>(answer);
}

// The message for one device, as the homeserver passes it on.
json::Object Seal(olm::Session& session, const Identity& from, const Identity& to, const std::string& type,
                  const json::Value& content) {
  // Both sides' names and keys go inside the encryption, where Open checks them on arrival.
  const json::Object inside = {{"type", type},         {"content", content},
                               {"sender", from.user},  {"keys", json::Object{{"ed25519", from.ed25519}}},
                               {"recipient", to.user}, {"recipient_keys", json::Object{{"ed25519", to.ed25519}}}};
  const olm::Message message = session.Encrypt(json::Write(inside));
  // 0 marks a message that can begin a session at the other end, and 1 one that needs a session
  // there. Open reads it the same way.
  const json::Object sealed = {{"type", message.first ? 0 : 1}, {"body", message.body}};
  return {{"algorithm", kAlgorithm},
          {"sender_key", from.curve25519},
          {"ciphertext", json::Object{{to.curve25519, sealed}}}};
}

}  // namespace

Channels::Channels(Store& store, const OwnKeys& own, Client client, Now now)
    : store_(store), own_(own), client_(std::move(client)), now_(std::move(now)) {}

// The sessions keep their rowid, unlike the other two tables, because Find, Save and Shorten take
// it for the order of last use.
void Channels::MakeTables(Store::Change& change) {
  change.Run(
      "CREATE TABLE IF NOT EXISTS sessions ("
      "user TEXT NOT NULL, curve25519 TEXT NOT NULL, id TEXT NOT NULL, pickle TEXT NOT NULL, "
      "PRIMARY KEY (user, curve25519, id))");
  // A digest has 0 in "dropped" until Dropped puts the time there.
  change.Run("CREATE TABLE IF NOT EXISTS seen (digest TEXT PRIMARY KEY, dropped INTEGER NOT NULL) WITHOUT ROWID");
  // "due" is 1 while the device waits for a new session; "answered" is when it last got one, in
  // seconds, or 0.
  change.Run(
      "CREATE TABLE IF NOT EXISTS broken ("
      "user TEXT NOT NULL, curve25519 TEXT NOT NULL, due INTEGER NOT NULL, answered INTEGER NOT NULL, "
      "PRIMARY KEY (user, curve25519)) WITHOUT ROWID");
}

// The digest is noted in the caller's change, so it lasts only if the rest of what the message
// caused does.
bool Channels::IsNew(Store::Change& change, const json::Value& message) const {
  const std::string digest = Base64(Sha256(json::Write(message)));
  if (!change.Rows<int64_t>("SELECT 1 FROM seen WHERE digest = ?", digest).empty()) return false;
  change.Run("INSERT INTO seen VALUES (?, 0)", digest);
  return true;
}

void Channels::Dropped(Store::Change& change) const {
  const int64_t now = now_().seconds();
  // With now at 10000, times from 9401 to 10000 stay and 9400 goes. A time after now comes from a
  // clock that was set back, and goes too.
  change.Run("DELETE FROM seen WHERE dropped != 0 AND dropped NOT BETWEEN ? AND ?", now - kCached + 1, now);
  // This stamps every digest that has no time yet, also those that IsNew added in this same
  // change.
  change.Run("UPDATE seen SET dropped = ? WHERE dropped = 0", now);
}

std::optional<Letter> Channels::Open(Store::Change& change, const json::Value& message) const {
  const Identity& own = own_.identity();
  const std::string& user = message["sender"].TextOrEmpty();
  const json::Value& content = message["content"];
  const json::Value& sealed = content["ciphertext"][own.curve25519];
  const int64_t* const type = sealed["type"].Int();
  if (content["algorithm"] != kAlgorithm || type == nullptr || *type < 0 || *type > 1) return std::nullopt;

  Letter letter = {.user = user, .curve25519 = content["sender_key"].TextOrEmpty()};
  // Checked before the key can get into a table, as both sessions and broken are filed under it.
  if (letter.curve25519.size() != kKeyLength) return std::nullopt;
  const std::optional<std::string> text =
      Decrypt(change, user, letter.curve25519, {.first = *type == 0, .body = sealed["body"].TextOrEmpty()});
  if (!text) {
    // Only "due" changes in a row that exists. The time of the last answer stays, so a sender who
    // keeps failing does not get new sessions faster.
    change.Run("INSERT INTO broken VALUES (?, ?, 1, 0) ON CONFLICT DO UPDATE SET due = 1", user, letter.curve25519);
    return std::nullopt;
  }

  // Whoever has the ciphertext could pass it on as their own, or to somebody else.
  const json::Value inside = json::Parse(*text).value_or(json::Value());
  // Text that was no JSON has become an empty value and fails here. The ed25519 key is what the
  // sender claims, and goes into the letter without being compared to a known device.
  const bool is_theirs = inside["sender"] == user && !inside["keys"]["ed25519"].TextOrEmpty().empty();
  const bool is_ours = inside["recipient"] == own.user && inside["recipient_keys"]["ed25519"] == own.ed25519;
  // The session is not marked as broken, since it did decrypt, and its progress is already saved.
  if (!is_theirs || !is_ours) return std::nullopt;
  letter.ed25519 = inside["keys"]["ed25519"].TextOrEmpty();
  letter.type = inside["type"].TextOrEmpty();
  letter.content = inside["content"];
  return letter;
}

// The text of a message, over the session that it belongs to or begins.
std::optional<std::string> Channels::Decrypt(Store::Change& change, const std::string& user,
                                             const std::string& curve25519, const olm::Message& message) const {
  for (olm::Session& session : Find(change, user, curve25519)) {
    // A message that can begin a session is tried only with the one that it began.
    if (message.first && !session.Has(curve25519, message)) continue;
    Result<std::string> text = session.Decrypt(message);
    if (text) {
      Save(change, user, curve25519, session);
      return *std::move(text);
    }
    // Its session is known but cannot read it, so no second one is made from the same message.
    if (message.first) return std::nullopt;
  }
  if (!message.first) return std::nullopt;

  Result<olm::Account> account = own_.Account(change);
  if (!account) return std::nullopt;
  Result<olm::Session::Begun> begun = olm::Session::From(*account, curve25519, message);
  if (!begun) return std::nullopt;
  // Beginning a session uses up a one-time key of the account, so both are saved in the same
  // change.
  own_.Save(change, *account);
  Save(change, user, curve25519, begun->session);
  return std::move(begun->text);
}

Result<std::vector<Identity>> Channels::Send(const Context& ctx, const std::vector<Identity>& devices,
                                             const std::string& type, const json::Value& content) const {
  std::vector<Identity> strangers;
  {
    // This change ends before Deliver asks the homeserver for keys, so none stays open during the
    // request.
    Store::Change change = store_.Begin();
    std::ranges::copy_if(devices, std::back_inserter(strangers), [&](const Identity& device) {
      return change
          .Rows<int64_t>("SELECT 1 FROM sessions WHERE user = ? AND curve25519 = ?", device.user, device.curve25519)
          .empty();
    });
    TRY(change.Commit());
  }
  return Deliver(ctx, devices, strangers, type, content);
}

Result<> Channels::Renew(const Context& ctx, const std::vector<Identity>& devices) const {
  // All devices are passed as strangers too, so keys are claimed even where sessions exist. The
  // empty message carries the new session to the other end.
  TRY(Deliver(ctx, devices, devices, "m.dummy", json::Object()));
  return {};
}

Result<std::vector<Identity>> Channels::Deliver(const Context& ctx, const std::vector<Identity>& devices,
                                                const std::vector<Identity>& strangers, const std::string& type,
                                                const json::Value& content) const {
  const Claimed claimed = TRY(Claim(ctx, client_, strangers));

  std::vector<Identity> unreachable;
  std::vector<std::map<std::string, json::Object>> packets;  // by user and device
  size_t count = 0;
  {
    Store::Change change = store_.Begin();
    const Result<olm::Account> account = own_.Account(change);
    if (!account) return account.error();
    for (const Identity& device : devices) {
      std::vector<olm::Session> sessions = Find(change, device.user, device.curve25519);
      Result<olm::Session> begun = olm::Session::To(*account, device.curve25519, KeyOf(claimed, device));
      // A new session goes to the front and is the one used. Without one it is the stored session
      // that was used last, as Find puts that first.
      if (begun) sessions.insert(sessions.begin(), *std::move(begun));
      if (sessions.empty()) {
        unreachable.push_back(device);
        continue;
      }
      // Only devices that can be reached count: 450 of them make packets of 200, 200 and 50.
      if (count++ % kAtOnce == 0) packets.emplace_back();
      packets.back()[device.user].Set(device.device, Seal(sessions.front(), own_.identity(), device, type, content));
      Save(change, device.user, device.curve25519, sessions.front());
    }
    TRY(change.Commit());  // a ratchet that went back would encrypt twice with one key
  }

  // Nothing is sent before the commit. If a request fails, the packets after it stay unsent,
  // though their sessions have moved on.
  for (std::map<std::string, json::Object>& packet : packets) {
    TRY(client_.Call(ctx, "PUT", "/_matrix/client/v3/sendToDevice/m.room.encrypted/" + NewId(),
                     json::Object{{"messages", ByUser(std::move(packet))}}));
  }
  return unreachable;
}

std::vector<Channels::Broken> Channels::FindBroken(Store::Change& change) const {
  const int64_t now = now_().seconds();
  const int64_t lately = now - kRenewedFor + 1;  // what was answered after now was so by a wrong clock
  // With now at 10000, lately is 6401: an answer at 6400 no longer holds anything back, so its row
  // can go unless it is due.
  change.Run("DELETE FROM broken WHERE NOT due AND answered NOT BETWEEN ? AND ?", lately, now);
  std::vector<Broken> all;
  // A device that is due but was answered within the hour stays in the table and is listed later.
  // One never answered has 0 and is listed at once.
  for (auto& [user, curve25519] : change.Rows<std::string, std::string>(
           "SELECT user, curve25519 FROM broken WHERE due AND answered NOT BETWEEN ? AND ?", lately, now)) {
    all.push_back({std::move(user), std::move(curve25519)});
  }
  return all;
}

void Channels::Answered(Store::Change& change, const Broken& broken) const {
  // The row stays, as its time is what holds back the next renewal.
  change.Run("UPDATE broken SET due = 0, answered = ? WHERE user = ? AND curve25519 = ?", now_().seconds(), broken.user,
             broken.curve25519);
}

void Channels::Shorten(Store::Change& change) const {
  // The limit is for all users together, and the sessions unused for longest go first. SQLite
  // takes OFFSET only after a LIMIT, and -1 means none.
  change.Run("DELETE FROM sessions WHERE rowid IN (SELECT rowid FROM sessions ORDER BY rowid DESC LIMIT -1 OFFSET ?)",
             kMostSessions);
}

std::vector<olm::Session> Channels::Find(Store::Change& change, const std::string& user,
                                         const std::string& curve25519) const {
  std::vector<olm::Session> sessions;
  for (auto& [pickle] : change.Rows<std::string>(
           "SELECT pickle FROM sessions WHERE user = ? AND curve25519 = ? ORDER BY rowid DESC", user, curve25519)) {
    Result<olm::Session> session = olm::Session::FromPickle(std::move(pickle), own_.pickle_key());
    // A pickle that does not open is passed over, as if there were no such session.
    if (session) sessions.push_back(*std::move(session));
  }
  return sessions;
}

void Channels::Save(Store::Change& change, const std::string& user, const std::string& curve25519,
                    const olm::Session& session) const {
  // Replacing deletes the old row and inserts one with the highest rowid, which makes this session
  // the last used.
  change.Run("INSERT OR REPLACE INTO sessions VALUES (?, ?, ?, ?)", user, curve25519, session.Id(),
             session.ToPickle(own_.pickle_key()));
  // Five sessions stay for each device, among them the one just saved.
  change.Run(
      "DELETE FROM sessions WHERE user = ?1 AND curve25519 = ?2 AND rowid NOT IN "
      "(SELECT rowid FROM sessions WHERE user = ?1 AND curve25519 = ?2 ORDER BY rowid DESC LIMIT 5)",
      user, curve25519);
}

}  // namespace kesp::messaging::matrix::e2ee
