/*
 * Stores the keys of Megolm sessions with their owners and opens room events with them. Receive
 * takes keys from letters and Keep takes the device's own; both end in Save. Open hands a sealed
 * event to Read, which finds the session of the sender or of the room's bridge bot, decrypts, and
 * notes which event used which place of the session. WhyMissing gives the reason when a key is
 * lacking, and Forget and Shorten drop old keys. The work runs inside the caller's Store::Change,
 * after MakeTables.
 */
#include "messaging/matrix/e2ee/room_keys.h"

#include <cstring>
#include <utility>

#include "base/hash.h"
#include "messaging/matrix/e2ee/known_rooms.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr std::string_view kAlgorithm = "m.megolm.v1.aes-sha2";
constexpr int64_t kApart = 2 * 60 * 1000;  // milliseconds that two clocks may differ
constexpr int64_t kNew = 10 * 60;          // seconds that a key waits for its room to become known
constexpr int64_t kMostWithheld = 1000;    // notices, as anybody can send them
constexpr int64_t kMostUnused = 20'000;    // keys that have not opened anything

// An event's id in eight bytes.
int64_t Short(const std::string& id) {
  // The first eight bytes of the hash, in the machine's byte order. They are stored in `opened`,
  // so another way to shorten would make events that were opened before look like copies.
  int64_t number = 0;
  std::memcpy(&number, Sha256(id).data(), sizeof number);
  return number;
}

}  // namespace

RoomKeys::RoomKeys(const OwnKeys& own, People& people, const Time& created, Now now)
    : own_(own), people_(people), created_(created), now_(std::move(now)) {}

void RoomKeys::MakeTables(Store::Change& change) {
  // UNIQUE (id, user) lets several users hold a session of the same id and is the conflict that
  // Save resolves. `number` is what `opened` refers to; SQLite follows ON DELETE CASCADE only
  // where foreign keys are switched on.
  change.Run(
      "CREATE TABLE IF NOT EXISTS room_sessions ("
      "number INTEGER PRIMARY KEY, id TEXT NOT NULL, room TEXT NOT NULL, "
      "user TEXT NOT NULL, curve25519 TEXT NOT NULL, ed25519 TEXT NOT NULL, "
      "first INTEGER NOT NULL, came INTEGER NOT NULL, pickle TEXT NOT NULL, UNIQUE (id, user))");
  change.Run("CREATE INDEX IF NOT EXISTS room_sessions_by_room ON room_sessions (room, came)");
  change.Run(
      "CREATE TABLE IF NOT EXISTS opened ("
      "session INTEGER NOT NULL REFERENCES room_sessions ON DELETE CASCADE, place INTEGER NOT NULL, "
      "event INTEGER NOT NULL, PRIMARY KEY (session, place)) WITHOUT ROWID");
  // Has to stay a table with a rowid, as Withhold tells old notices from new ones by it.
  change.Run(
      "CREATE TABLE IF NOT EXISTS withheld ("
      "room TEXT NOT NULL, session TEXT NOT NULL, code TEXT NOT NULL, PRIMARY KEY (room, session))");
}

std::optional<std::string> RoomKeys::Receive(Store::Change& change, const Letter& letter) const {
  const json::Value& content = letter.content;
  const std::string& id = content["session_id"].TextOrEmpty();
  const std::string& room = content["room_id"].TextOrEmpty();
  const Result<olm::RoomReader> reader = olm::RoomReader::FromKey(content["session_key"].TextOrEmpty());
  // The id is worked out from the key itself and must equal the claimed one, or a letter could
  // file its key under a foreign session.
  if (content["algorithm"] != kAlgorithm || room.empty() || !reader || reader->Id() != id) return std::nullopt;

  // Others who have this key may send it as theirs: it opens nothing of its owner then. Nor can a key take back what an
  // earlier one opens.
  for (const auto& [known_room, curve25519, first] : change.Rows<std::string, std::string, uint32_t>(
           "SELECT room, curve25519, first FROM room_sessions WHERE id = ? AND user = ?", id, letter.user)) {
    // With a known key that starts at 3, one that starts at 1 replaces it, while 3 or 5 brings
    // nothing new.
    if (known_room != room || curve25519 != letter.curve25519 || first <= reader->First()) return std::nullopt;
  }
  Save(change, room, {.user = letter.user, .curve25519 = letter.curve25519, .ed25519 = letter.ed25519}, *reader);
  return id;
}

// Has to run before the first message is sealed with the session: the key opens messages from the
// sender's present place on, none before.
void RoomKeys::Keep(Store::Change& change, const std::string& room, const olm::RoomSender& sender) const {
  const Result<olm::RoomReader> reader = olm::RoomReader::FromKey(sender.Key());
  if (reader) Save(change, room, own_.identity(), *reader);
}

void RoomKeys::Save(Store::Change& change, const std::string& room, const Identity& owner,
                    const olm::RoomReader& reader) const {
  // On conflict only the start and the pickle change. The row keeps its number, and so its records
  // in `opened`, and also its time, so a better key does not begin a new wait in Rooms.
  change.Run(
      "INSERT INTO room_sessions (id, room, user, curve25519, ed25519, first, came, pickle) "
      "VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET first = excluded.first, pickle = excluded.pickle",
      reader.Id(), room, owner.user, owner.curve25519, owner.ed25519, reader.First(), now_().seconds(),
      reader.ToPickle(own_.pickle_key()));
}

void RoomKeys::Withhold(Store::Change& change, const json::Value& message) const {
  const json::Value& content = message["content"];
  change.Run("INSERT OR REPLACE INTO withheld VALUES (?, ?, ?)", content["room_id"].TextOrEmpty(),
             content["session_id"].TextOrEmpty(), content["code"].TextOrEmpty());
  // With 1500 as the highest rowid, those up to 500 go, which leaves at most 1000.
  change.Run("DELETE FROM withheld WHERE rowid <= (SELECT MAX(rowid) FROM withheld) - ?", kMostWithheld);
}

bool RoomKeys::Open(Store::Change& change, Sessions& sessions, const std::string& room, Event& event) const {
  const bool is_sealed = event.content["algorithm"] == kAlgorithm && event.content["ciphertext"].Text() != nullptr;
  event.unreadable = is_sealed ? Read(change, sessions, room, event) : "invalid";
  // The session is named where a key is lacking, not where the event is invalid. Its id can still
  // be read here, as Read replaces the content only when it succeeds.
  event.session =
      event.unreadable.empty() || event.unreadable == "invalid" ? "" : event.content["session_id"].TextOrEmpty();
  return is_sealed;
}

// Null when the user has no such session, or one that cannot be used.
RoomKeys::Session* RoomKeys::Find(Store::Change& change, Sessions& sessions, const std::string& id,
                                  const std::string& user) const {
  if (const auto known = sessions.find({id, user}); known != sessions.end()) return &known->second;
  for (auto& [number, room, curve25519, ed25519, pickle] :
       change.Rows<int64_t, std::string, std::string, std::string, std::string>(
           "SELECT number, room, curve25519, ed25519, pickle FROM room_sessions WHERE id = ? AND user = ?", id, user)) {
    Result<olm::RoomReader> reader = olm::RoomReader::FromPickle(std::move(pickle), own_.pickle_key());
    if (!reader) continue;
    const std::optional<Identity> device = people_.Find(change, user, curve25519);
    // A device that is not known yet gets the benefit of the doubt, and the lookup marks a stale
    // list for the next Refresh. A known one must have the ed25519 key that came with the letter.
    const bool is_genuine = !device || device->ed25519 == ed25519;
    return &sessions.emplace(std::pair(id, user), Session{number, std::move(room), is_genuine, *std::move(reader)})
                .first->second;
  }
  return nullptr;
}

// Puts what is inside in the event's place, or gives the reason why that cannot be done.
std::string RoomKeys::Read(Store::Change& change, Sessions& sessions, const std::string& room, Event& event) const {
  const std::string& id = event.content["session_id"].TextOrEmpty();
  Session* session = Find(change, sessions, id, event.sender);
  const std::string bot = session == nullptr ? KnownRooms::Find(change, room).bridge_bot : "";
  // Without a known bot the name is empty, and a session might be stored under an empty user; it
  // must not speak for everybody.
  if (!bot.empty()) session = Find(change, sessions, id, bot);
  if (session == nullptr) return WhyMissing(change, room, event);
  if (session->room != room || !session->is_genuine) return "invalid";

  const Result<olm::RoomReader::Opened> opened = session->reader.Decrypt(event.content["ciphertext"].TextOrEmpty());
  // The key starts after this message, so one that reaches further back could still open it: that
  // counts as a missing key.
  if (!opened) return opened.error().Is<olm::TooOld>() ? WhyMissing(change, room, event) : "invalid";

  // The same message under another id would be one that nobody wrote.
  const int64_t short_id = Short(event.id);
  const auto earlier =
      change.Rows<int64_t>("SELECT event FROM opened WHERE session = ? AND place = ?", session->number, opened->index);
  if (!earlier.empty() && std::get<0>(earlier.front()) != short_id) return "invalid";
  const Result<json::Value> inside = json::Parse(opened->text);
  if (!inside || (*inside)["room_id"] != room || (*inside)["content"].Object() == nullptr) return "invalid";
  // Noted only after all checks, so an event that fails them does not take the place from the real
  // one. The same event may be opened again.
  if (earlier.empty()) change.Run("INSERT INTO opened VALUES (?, ?, ?)", session->number, opened->index, short_id);

  json::Object content = *(*inside)["content"].Object();
  const json::Value& relation = event.content["m.relates_to"];  // stands outside, where the homeserver reads it
  // `relation` points into the event's content, so it has to be copied before that is replaced
  // below.
  if (!relation.IsNull()) content.Set("m.relates_to", relation);
  event.type = (*inside)["type"].TextOrEmpty();
  event.content = std::move(content);
  event.opened = true;
  return "";
}

std::string RoomKeys::WhyMissing(Store::Change& change, const std::string& room, const Event& event) const {
  for (const auto& [code] : change.Rows<std::string>("SELECT code FROM withheld WHERE room = ? AND session = ?", room,
                                                     event.content["session_id"].TextOrEmpty())) {
    return code == "m.unverified" ? "unverified" : "withheld";
  }
  // In milliseconds: for a device made at second 1000, events before 880,000 are too old to have a
  // key.
  return event.at < created_.seconds() * 1000 - kApart ? "before_device" : "no_key";
}

std::vector<std::string> RoomKeys::Rooms(Store::Change& change) const {
  std::vector<std::string> rooms;
  // A key that came at second 1000 is listed from 1600 on. Forget uses the same limit, so newer
  // keys of a listed room stay.
  for (auto& [room] :
       change.Rows<std::string>("SELECT DISTINCT room FROM room_sessions WHERE came <= ?", now_().seconds() - kNew)) {
    rooms.push_back(std::move(room));
  }
  return rooms;
}

void RoomKeys::Forget(Store::Change& change, const std::string& room) const {
  change.Run("DELETE FROM room_sessions WHERE room = ? AND came <= ?", room, now_().seconds() - kNew);
}

void RoomKeys::Shorten(Store::Change& change) const {
  // Lists unused keys from the newest, skips 20,000 and deletes the rest; LIMIT -1 means no limit.
  // Of 20,001, the one with the lowest number goes. Keys that have opened something are not
  // counted.
  change.Run(
      "DELETE FROM room_sessions WHERE number IN (SELECT number FROM room_sessions WHERE NOT EXISTS "
      "(SELECT 1 FROM opened WHERE session = number) ORDER BY number DESC LIMIT -1 OFFSET ?)",
      kMostUnused);
}

}  // namespace kesp::messaging::matrix::e2ee
