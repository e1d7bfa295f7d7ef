/*
 * Joins the parts of end-to-end encryption into one device. Open checks the configuration, the
 * token and the store, and builds the Parts through which the other methods work. Take writes what
 * an answer brings to the store in one change and opens its events; Reply then does what needs the
 * homeserver, from what Take left behind. A mutex guards the state in memory and is not held
 * during calls to the homeserver. Once `broken` is set it stays: Take then only marks sealed
 * events, Reply does nothing, and Seal and Verify give an error.
 */
#include "messaging/matrix/e2ee/device.h"

#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <mutex>
#include <set>
#include <utility>

#include "base/file.h"
#include "base/hash.h"
#include "base/http/url.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"
#include "messaging/matrix/e2ee/channels.h"
#include "messaging/matrix/e2ee/known_rooms.h"
#include "messaging/matrix/e2ee/own_keys.h"
#include "messaging/matrix/e2ee/people.h"
#include "messaging/matrix/e2ee/pickle_key.h"
#include "messaging/matrix/e2ee/room_keys.h"
#include "messaging/matrix/e2ee/sealing.h"
#include "messaging/matrix/e2ee/store.h"
#include "messaging/matrix/e2ee/store_lock.h"
#include "messaging/matrix/e2ee/trust.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr Duration kBetweenCleanings = std::chrono::minutes(5);
constexpr size_t kMostNotes = 100;  // of a verification, that wait to be read

// The error with the payload Lost, whatever caused it.
template <class T>
Result<T> Final(Result<T> result) {
  if (result) return result;
  return Error(result.error().text(), Lost());
}

// What came out of an answer, beside what it changed in the store.
struct Harvest {
  std::vector<std::string> sessions;  // whose keys came
  std::vector<Note> notes;
  std::map<std::string, int64_t> undecryptable;
};

// State events are not encrypted in Matrix, so one that claims this type is not treated as
// something to open.
bool IsSealed(const Event& event) { return event.type == "m.room.encrypted" && !event.state_key; }

// Leaves a mark beside a store that is an older copy, so that no later start uses it.
Error Refuse(const StoreLock& lock, Error error) {
  // Only RolledBack condemns the store. Other errors pass through unchanged and leave no mark, so
  // a later start may use the store again.
  if (!error.Is<RolledBack>()) return error;
  constexpr std::string_view kMark =
      "the crypto store was restored from an older copy; run `kesp matrix reset`, then log in again\n";
  const Result<> marked = file::Replace(lock.Mark(), kMark);
  // A mark that cannot be written is only logged. The caller gets the same error either way, but a
  // later start will not find the mark.
  if (!marked) log::Warn("matrix e2ee mark", {{"error", marked.error()}});
  return IsOlderCopy();
}

}  // namespace

JSON_FIELDS(Status,
            Field("account", &Status::account),
            Field("user_id", &Status::user_id),
            Field("device_id", &Status::device_id, kOmitEmpty),
            Field("fingerprint", &Status::fingerprint, kOmitEmpty),
            Field("verified_by_owner", &Status::verified_by_owner),
            Field("trusts_account", &Status::trusts_account),
            Field("cross_signing", &Status::cross_signing),
            Field("encrypted_rooms", &Status::encrypted_rooms),
            Field("undecryptable", &Status::undecryptable, kOmitEmpty),
            Field("send_trust", &Status::send_trust),
            Field("store", &Status::store),
            Field("state", &Status::state))

struct Device::Parts final : Owner {
  // Members are built in the order in which they are declared below, not in that of this list. The
  // later ones take references to *store, *own, people, channels and room_keys, so these must
  // stand before them. `options` comes first because `given` is empty after the move, and the
  // others read the client and the clock from the member.
  Parts(Options given, StoreLock held, std::unique_ptr<Store> opened, std::unique_ptr<OwnKeys> keys,
        const Time& created, Trust least)
      : options(std::move(given)),
        lock(std::move(held)),
        store(std::move(opened)),
        own(std::move(keys)),
        channels(*store, *own, options.client, options.now),
        people(*store, *own, options.client),
        room_keys(*own, people, created, options.now),
        sealing(*store, *own, people, channels, room_keys, least, options.now) {}

  // For verifications.
  const std::string& user_id() const override { return own->identity().user; }
  const std::string& device_id() const override { return own->identity().device; }
  const std::string& key() const override { return own->identity().ed25519; }
  Time Now() const override { return options.now(); }
  Result<OwnerKeys> Keys(const Context& ctx) override;
  Result<> Send(const Context& ctx, const std::string& type,
                const std::map<std::string, json::Value>& contents) override;
  Result<> Believe(const Context& ctx, const std::string& id, const std::string& ed25519,
                   const std::string& master) override {
    return people.Believe(ctx, id, ed25519, master);
  }

  // Only a definite no counts. While in_scope gives none, or is not set, the room is not outside,
  // so its keys are not forgotten and Seal does not refuse it.
  bool IsOutside(const std::string& room) const { return options.in_scope && options.in_scope(room) == false; }

  Result<> Take(Answer& answer, Harvest& harvest);
  void Receive(Store::Change& change, const json::Value& message, Harvest& harvest) const;
  void Open(Store::Change& change, RoomKeys::Sessions& sessions, RoomNews& news, Harvest& harvest) const;
  Result<> Refill(const Context& ctx);
  Result<> Renew(const Context& ctx);
  Result<> Clean();

  const Options options;
  const StoreLock lock;  // ends after the store
  const std::unique_ptr<Store> store;
  const std::unique_ptr<OwnKeys> own;
  Channels channels;
  People people;
  RoomKeys room_keys;
  Sealing sealing;

  mutable std::mutex mutex;  // guards what stands below
  // Set by Refill when the store proves to be an older copy, and by Reset. Nothing clears it; a
  // new Device is needed.
  std::optional<Error> broken;
  std::set<std::string> encrypted;  // rooms
  std::map<std::string, int64_t> undecryptable;
  // Has a value only while Verify runs, which is also how a second Verify knows that it must not
  // start.
  std::optional<Queue<Note>> notes;  // for the verification that runs
  // Zero until the first answer was taken, so a Reply before that reports to OwnKeys that none are
  // left.
  int64_t one_time_keys = 0;         // that were left
  Time cleaned;
};

// The steps go from what touches nothing to what changes things: configuration, lock, mark, owner
// of the token, store, and last the keys on the homeserver. The store is opened only under its
// lock, and only when the token belongs to the configured user and device, so a wrong token cannot
// mix its keys into another device's store.
Result<std::shared_ptr<Device>> Device::Open(const Context& ctx, Options options) {
  const messaging::Account& account = options.account;
  if (!account.e2ee) return Error("e2ee: not configured for this account", Lost());
  const Trust least = TRY(Final(LeastTrust(account.e2ee->send_trust)));
  std::string pickle_key = TRY(Final(ReadPickleKey(account.e2ee->pickle_key_file)));
  StoreLock lock = TRY(StoreLock::Take(options.store));
  // Checked under the lock and before the store is opened. A marked store is turned away at every
  // start while the mark is there.
  if (::access(lock.Mark().c_str(), F_OK) == 0) return IsOlderCopy();

  const Result<Client::Login> owner = options.client.WhoAmI(ctx);
  if (!owner) {
    const Refused* const refused = owner.error().As<Refused>();
    // Only this code means that the token is gone for good. No connection, where `refused` is
    // null, or another refusal may pass, so that error is returned as it is and the caller can try
    // again.
    if (refused == nullptr || refused->code != "M_UNKNOWN_TOKEN") return owner.error();
    return Error("e2ee: the access token was rejected (the device was signed out): " + owner.error().text(), Lost());
  }
  const auto& [user, device, token] = *owner;
  if (user != account.user_id) return Foreign(Format("the token belongs to {}, not {}", user, account.user_id));
  // Without a device_id in the configuration, whichever device the token belongs to is accepted.
  if (!account.device_id.empty() && device != account.device_id) {
    return Foreign(Format("the token is for device {}, the config names {}", device, account.device_id));
  }

  std::unique_ptr<Store> store = TRY(Store::Open(options.store));
  std::unique_ptr<OwnKeys> own = TRY(OwnKeys::Load(*store, std::move(pickle_key), options.client, user, device));
  std::set<std::string> encrypted;
  {
    // The tables must exist before KnownRooms reads from one of them. The braces end this change
    // before Publish, so that none stays open while the homeserver is asked.
    Store::Change change = store->Begin();
    Channels::MakeTables(change);
    People::MakeTables(change);
    RoomKeys::MakeTables(change);
    KnownRooms::MakeTables(change);
    encrypted = KnownRooms::Encrypted(change);
    TRY(change.Commit());
  }
  const Result<Time> created = own->Publish(ctx, options.now());
  // Publishing can reveal that the store is an older copy. The lock is still held here, so the
  // mark is written before another process can take the store.
  if (!created) return Refuse(lock, created.error());

  auto parts =
      std::make_unique<Parts>(std::move(options), std::move(lock), std::move(store), std::move(own), *created, least);
  // Nobody else can reach the parts yet, so this needs no mutex.
  parts->encrypted = std::move(encrypted);
  // The constructor is private, so std::make_shared could not call it.
  return std::shared_ptr<Device>(new Device(std::move(parts)));
}

Device::Device(std::unique_ptr<Parts> parts) : parts_(std::move(parts)) {}
// Defined here because the unique_ptr must see the whole of Parts to delete it, and the header
// only declares it.
Device::~Device() = default;

const std::string& Device::device_id() const { return parts_->own->identity().device; }

std::string Device::Fingerprint() const {
  std::string groups;
  for (const char digit : parts_->own->identity().ed25519) {
    // With the space, each group takes five characters, so a remainder of 4 means that one is
    // full. The space comes only before a further character: "abcdefgh" becomes "abcd efgh", with
    // none at the end.
    if (groups.size() % 5 == 4) groups += ' ';
    groups += digit;
  }
  return groups;
}

Result<> Device::Works() const {
  const std::unique_lock lock(parts_->mutex);
  if (parts_->broken) return *parts_->broken;
  return {};
}

bool Device::IsEncrypted(const std::string& room) const {
  const std::unique_lock lock(parts_->mutex);
  return parts_->encrypted.contains(room);
}

Result<std::vector<std::string>> Device::Take(Answer& answer) {
  Harvest harvest;
  if (Works()) {
    TRY(parts_->Take(answer, harvest));
  } else {
    // A device of no use still lets the answer through, so that everything that is not encrypted
    // goes on. Its sealed events get a reason, and nothing goes to the store.
    for (RoomNews& news : answer.rooms) {
      for (Event& event : news.timeline) {
        if (!IsSealed(event)) continue;
        event.unreadable = "reset";
        ++harvest.undecryptable["reset"];
      }
    }
  }
  // Reached only after the store has taken the answer. If that fails, TRY has returned already, so
  // an answer that is taken again is not counted twice and its notes are not given twice.
  const std::unique_lock lock(parts_->mutex);
  for (const auto& [reason, count] : harvest.undecryptable) parts_->undecryptable[reason] += count;
  for (Note& note : harvest.notes) {
    // Notes that come while no verification runs are dropped.
    if (parts_->notes) parts_->notes->TryPush(std::move(note));
  }
  return std::move(harvest.sessions);
}

Result<> Device::Parts::Take(Answer& answer, Harvest& harvest) {
  // An answer that does not continue an earlier one cannot tell whose devices changed in between,
  // so everybody's count as changed.
  if (answer.whole) people.Changed();
  people.Changed(answer.changed);
  people.Changed(answer.parted);

  Store::Change change = store->Begin();
  // A homeserver drops these messages once it is asked for what follows them, so an answer that
  // continues proves that the earlier ones are gone. This must come before Receive, or the
  // messages of this answer would count as dropped too.
  if (!answer.whole) channels.Dropped(change);  // it goes on where the last one ended
  // These come before the rooms, since the key for an event may arrive in the same answer as the
  // event.
  for (const json::Value& message : answer.to_device) Receive(change, message, harvest);
  own->CaughtUp(change);
  RoomKeys::Sessions sessions;
  for (RoomNews& news : answer.rooms) Open(change, sessions, news, harvest);
  std::set<std::string> rooms = KnownRooms::Encrypted(change);
  TRY(change.Commit());

  // Memory follows only after the commit. When that fails, these members still agree with what is
  // on the disk.
  const std::unique_lock guard(mutex);
  encrypted = std::move(rooms);
  one_time_keys = answer.one_time_keys;
  return {};
}

void Device::Parts::Receive(Store::Change& change, const json::Value& message, Harvest& harvest) const {
  // Must come first. The key of an encrypted message is used up when it is opened, so a repeated
  // one would fail, look like a broken session and make Renew begin a new one for nothing.
  if (!channels.IsNew(change, message)) return;
  const std::string& type = message["type"].TextOrEmpty();
  if (type == "m.room_key.withheld") room_keys.Withhold(change, message);
  // A verification here is between sessions of one user, so those of other people are ignored.
  if (type.starts_with("m.key.verification.") && message["sender"] == user_id()) {
    harvest.notes.push_back({type, message["content"]});
  }
  const std::optional<Letter> letter = type == "m.room.encrypted" ? channels.Open(change, message) : std::nullopt;
  // Letters of other types end here. Opening them was still needed, as it moves their session on.
  if (!letter || letter->type != "m.room_key") return;
  if (std::optional<std::string> session = room_keys.Receive(change, *letter)) {
    harvest.sessions.push_back(*std::move(session));
  }
}

void Device::Parts::Open(Store::Change& change, RoomKeys::Sessions& sessions, RoomNews& news, Harvest& harvest) const {
  // State comes before the timeline, and each event is learned before the next is looked at, so a
  // room that turns encryption on within this answer is known from then on.
  for (const Event& event : news.state) KnownRooms::Learn(change, news.room, event);
  for (Event& event : news.timeline) {
    KnownRooms::Learn(change, news.room, event);
    // An event is counted only when it is sealed, room_keys.Open returns true and it is closed all
    // the same; `unreadable` then holds the reason.
    if (!IsSealed(event) || !room_keys.Open(change, sessions, news.room, event) || event.opened) continue;
    ++harvest.undecryptable[event.unreadable];
  }
}

bool Device::Unseal(const std::string& room, Event& event) {
  Store::Change change = parts_->store->Begin();
  RoomKeys::Sessions sessions;
  parts_->room_keys.Open(change, sessions, room, event);
  // The commit comes first and must succeed too: otherwise the result is false, even if the event
  // was opened in place. A failure is not added to the counts, as Take counts events when they
  // arrive.
  return change.Commit() && event.opened;
}

Result<> Device::Reply(const Context& ctx) {
  if (!Works()) return {};
  std::vector<Error> errors;
  // All three run, in this order, before the loop looks at the first result. So a failed refill
  // keeps neither the new sessions nor the cleaning from being tried.
  for (const Result<>& done : {parts_->Refill(ctx), parts_->Renew(ctx), parts_->Clean()}) {
    if (!done) errors.push_back(done.error());
  }
  return Combine(std::move(errors));
}

Result<> Device::Parts::Refill(const Context& ctx) {
  int64_t left = 0;
  {
    // The number is copied so that the mutex is free while OwnKeys talks to the homeserver.
    const std::unique_lock guard(mutex);
    left = one_time_keys;
  }
  const Result<> filled = own->Refill(ctx, left);
  if (filled || !filled.error().Is<RolledBack>()) return filled;
  const std::unique_lock guard(mutex);
  // The device stops at once and not only at the next start: from here on Works gives this error,
  // and the mark keeps the store from being opened again.
  broken = Refuse(lock, filled.error());
  return *broken;
}

// Fetches the devices of people who wrote, and begins new sessions with those that could not be read.
Result<> Device::Parts::Renew(const Context& ctx) {
  using Broken = Channels::Broken;
  const std::vector<Broken> broken = TRY(store->Do([&](Store::Change& change) { return channels.FindBroken(change); }));
  std::vector<Broken> known;
  // People who share no room with kesp cause no requests for their devices and get no new
  // sessions. Without `knows` everybody counts as known.
  std::ranges::copy_if(broken, std::back_inserter(known),
                       [&](const Broken& one) { return !options.knows || options.knows(one.user); });
  const auto find = [&](Store::Change& change) {
    std::vector<Identity> devices;
    for (const Broken& one : known) {
      std::optional<Identity> device = people.Find(change, one.user, one.curve25519);
      if (device) devices.push_back(*std::move(device));
    }
    return devices;
  };
  // The result is not used. This pass only lets People note whose devices it lacks, so that
  // Refresh fetches them and the second pass can find them.
  TRY(store->Do(find));  // those that are missing are fetched now
  TRY(people.Refresh(ctx));
  const std::vector<Identity> devices = TRY(store->Do(find));
  TRY(channels.Renew(ctx, devices));
  return store->Do([&](Store::Change& change) {
    // This goes through `broken`, not `known` or `devices`, so strangers and devices that no list
    // has also rest for an hour instead of coming up at each Reply. An error above returns before
    // this, and then all of them are due again.
    for (const Broken& one : broken) channels.Answered(change, one);
  });
}

// Drops the keys of rooms that kesp does not see, and what others could fill the disk with. A new room's key may come
// before the room does.
Result<> Device::Parts::Clean() {
  const Time now = options.now();
  {
    const std::unique_lock guard(mutex);
    // The absolute value matters when the clock is set back. After an hour back the difference is
    // -60 minutes, which counts as 60 and cleans; without it, cleaning would stop for over an
    // hour.
    if (std::chrono::abs(now - cleaned) < kBetweenCleanings) return {};
    cleaned = now;
  }
  std::vector<std::string> rooms = TRY(store->Do([&](Store::Change& change) { return room_keys.Rooms(change); }));
  // What remains is the list to forget. The caller's in_scope is asked here, between two changes,
  // so that none is open while foreign code runs.
  std::erase_if(rooms, [&](const std::string& room) { return !IsOutside(room); });
  return store->Do([&](Store::Change& change) {
    for (const std::string& room : rooms) room_keys.Forget(change, room);
    room_keys.Shorten(change);
    channels.Shorten(change);
  });
}

Result<json::Value> Device::Seal(const Context& ctx, const Audience& audience, const std::string& type,
                                 const json::Value& content) {
  if (const Result<> works = Works(); !works) return Failed("relogin", works.error().text());
  if (parts_->IsOutside(audience.room)) return Failed("forbidden", "room outside the scope");
  // The settings come from what the store has learned of the room, so sealing does not ask the
  // homeserver for them.
  const KnownRoom room =
      TRY(parts_->store->Do([&](Store::Change& change) { return KnownRooms::Find(change, audience.room); }));
  return parts_->sealing.Seal(ctx, audience, Lifetime::Read(room.encryption), type, content);
}

Status Device::GetStatus(const Context& ctx) {
  Parts& parts = *parts_;
  const Identity& own = parts.own->identity();
  Status status = {.account = parts.options.account.name,
                   .user_id = own.user,
                   .device_id = own.device,
                   .fingerprint = Fingerprint(),
                   .send_trust = parts.options.account.e2ee->send_trust,
                   .store = parts.options.store,
                   .state = "ok"};
  if (const Result<> works = Works(); !works) {
    // The three flags about signing stay false here, which then means "not looked up" and not
    // "no". The state tells the two apart.
    status.state = "relogin: " + works.error().text();
    return status;
  }

  const Result<Person> told = parts.people.Own(ctx);
  if (!told) status.state = "error: " + told.error().text();
  // When the homeserver cannot be asked, the flags show what was known last, and the state carries
  // the error beside them.
  const Person person = told ? *told : parts.people.LastOwn();
  const auto device = std::ranges::find(person.devices, own.device, &Person::Device::id);
  status.cross_signing = !person.master.empty();
  // The check against end() must stand before is_signed is read, since the own device may be
  // missing from the list.
  status.verified_by_owner = status.cross_signing && device != person.devices.end() && device->is_signed;
  // True only while the master key is the one that was compared. When the account gets a new one
  // this turns false until the next comparison. Without the test of cross_signing, two empty keys
  // would count as equal.
  status.trusts_account = status.cross_signing && person.compared_master == person.master;

  std::set<std::string> rooms;
  {
    // Copied so that in_scope, which is the caller's code, does not run under the mutex below.
    const std::unique_lock lock(parts.mutex);
    rooms = parts.encrypted;
    status.undecryptable = parts.undecryptable;
  }
  status.encrypted_rooms =
      std::ranges::count_if(rooms, [&](const std::string& room) { return !parts.IsOutside(room); });
  return status;
}

Result<> Device::Verify(const Context& ctx, Prompt& prompt, bool request) {
  TRY(Works());
  Queue<Note> notes(kMostNotes);
  {
    const std::unique_lock lock(parts_->mutex);
    if (parts_->notes) return Error("e2ee: a verification is already running");
    // Set before the verification sends anything, so that Take cannot miss a quick reply.
    parts_->notes = notes;
  }
  // The result is kept instead of passed to TRY, because the queue must be given back after an
  // error too; otherwise each later call would hear that one is running. The mutex is free
  // meanwhile, so Take can add notes. The name needs its namespace, as the member of the same name
  // hides the function.
  const Result<> verified = e2ee::Verify(ctx, *parts_, notes, prompt, request);
  const std::unique_lock lock(parts_->mutex);
  parts_->notes.reset();
  return verified;
}

Result<OwnerKeys> Device::Parts::Keys(const Context& ctx) {
  const Person person = TRY(people.Own(ctx));
  OwnerKeys keys = {.master = person.master};
  // By the device's id, so that a verification can look up the key of the session that it talks
  // to.
  for (const Person::Device& device : person.devices) keys.devices[device.id] = device.ed25519;
  return keys;
}

Result<> Device::Parts::Send(const Context& ctx, const std::string& type,
                             const std::map<std::string, json::Value>& contents) {
  // Contents are given by device id, and all go to the user's own devices: {"messages": {user:
  // {device: content}}}. The new id in the path is what a homeserver tells repeated requests by,
  // so calling this twice sends two messages.
  const json::Object devices(std::vector<json::Member>(contents.begin(), contents.end()));
  const json::Object body = {{"messages", json::Object{{user_id(), devices}}}};
  const std::string path = Format("/_matrix/client/v3/sendToDevice/{}/{}", http::EncodeSegment(type), NewId());
  TRY(options.client.Call(ctx, "PUT", path, body));
  return {};
}

// The order matters. `broken` comes first, so that new calls which ask Works turn back before the
// store closes; the store is closed before Discard removes it. If signing out fails, the device
// stays unusable all the same.
Result<> Device::Reset(const Context& ctx) {
  {
    const std::unique_lock lock(parts_->mutex);
    parts_->broken = Error("e2ee: the device was reset; log in again", Lost());
  }
  parts_->store->Close();
  return parts_->lock.Discard(ctx, parts_->options.client);
}

}  // namespace kesp::messaging::matrix::e2ee
