/*
 * Keeps what homeservers tell of users' devices: one row per user in the store and, in memory, two
 * counters, `changes` and `fetched`. A list is up to date while the two are equal. Changed raises
 * the first; DevicesOf fetches the lists that differ and then answers from the store, while Find
 * reads the store alone and leaves its misses to Refresh. Every query for keys goes through Fetch
 * to FetchSome, which merges the answer into the rows. mutex_ guards the counters and misses, and
 * is held neither during a request nor while a store change is opened.
 */
#include "messaging/matrix/e2ee/people.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/json_fields.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr size_t kAtOnce = 250;  // people in one request

// What others wrote, each under a name.
template <class T>
using Named = std::map<std::string, Result<T>>;

// Each user and each device is a Result of its own, so a malformed entry does not cost the rest of
// the answer.
struct Keys {
  Named<Named<json::Value>> devices;
  Named<json::Value> masters;
  Named<json::Value> self_signing;
  Named<json::Value> user_signing;
  Named<json::Value> failures;  // by homeserver
};
const json::Table& JsonTable(const Keys*);

JSON_FIELDS(Keys,
            kExactKeys,
            Field("device_keys", &Keys::devices),
            Field("master_keys", &Keys::masters),
            Field("self_signing_keys", &Keys::self_signing),
            Field("user_signing_keys", &Keys::user_signing),
            Field("failures", &Keys::failures))

json::Value Take(Named<json::Value>& values, const std::string& name) {
  // A missing name and an unreadable value look the same to the caller. The value is moved out, so
  // a name can be taken only once.
  const auto value = values.find(name);
  return value != values.end() && value->second ? *std::move(value->second) : json::Value();
}

std::map<std::string, Told> ByUser(Keys keys) {
  std::map<std::string, Told> all;
  for (auto& [user, devices] : keys.devices) {
    // Without an entry here, FetchSome leaves the user's row as it is. An empty device list does
    // get an entry and reaches Learn.
    if (!devices) continue;
    Told& told = all[user];
    // An unreadable device keeps its id, beside an empty value.
    for (auto& [id, device] : *devices) told.devices.emplace_back(id, std::move(device).value_or(json::Value()));
    told.master = Take(keys.masters, user);
    told.self_signing = Take(keys.self_signing, user);
    told.user_signing = Take(keys.user_signing, user);
  }
  return all;
}

// In "@ann:example.org" the colon is at 4, so the server starts at 5. Without a colon the minimum
// is size - 1, which gives an empty text.
std::string ServerOf(const std::string& user) { return user.substr(std::min(user.find(':'), user.size() - 1) + 1); }

// Replaces the whole row, marks of comparison included, so `person` must come from a Read in the
// same change.
void Write(Store::Change& change, const Person& person) {
  change.Run("INSERT OR REPLACE INTO people VALUES (?, ?)", person.user, json::Write(person));
}

}  // namespace

People::People(Store& store, const OwnKeys& own, Client client)
    : store_(store), own_(own), client_(std::move(client)) {}

void People::MakeTables(Store::Change& change) {
  change.Run("CREATE TABLE IF NOT EXISTS people (user TEXT PRIMARY KEY, keys TEXT NOT NULL)");
}

void People::Changed(const std::vector<std::string>& users) {
  const std::unique_lock lock(mutex_);
  for (const std::string& user : users) {
    if (const auto list = lists_.find(user); list != lists_.end()) ++list->second.changes;
  }
}

void People::Changed() {
  const std::unique_lock lock(mutex_);
  for (auto& [user, list] : lists_) ++list.changes;
}

// A user without a row, or with one that cannot be parsed, comes back with the name alone.
Person People::Read(Store::Change& change, const std::string& user) const {
  for (const auto& [keys] : change.Rows<std::string>("SELECT keys FROM people WHERE user = ?", user)) {
    Result<Person> person = json::Read<Person>(keys);
    if (person) return *std::move(person);
  }
  return {.user = user};
}

std::optional<Identity> People::Find(Store::Change& change, const std::string& user, const std::string& curve25519) {
  const Person person = Read(change, user);
  const auto device = std::ranges::find(person.devices, curve25519, &Person::Device::curve25519);
  if (device != person.devices.end()) return Identity{user, device->id, device->curve25519, device->ed25519};
  const std::unique_lock lock(mutex_);
  const List& list = lists_[user];
  // Only an outdated list may lack the device for want of a query. With an up-to-date one, each
  // unknown key would cause a useless request.
  if (list.fetched != list.changes) missed_.insert(user);
  return std::nullopt;
}

Result<> People::Refresh(const Context& ctx) {
  std::vector<std::string> missed;
  {
    const std::unique_lock lock(mutex_);
    missed.assign(missed_.begin(), missed_.end());
  }
  // The names leave missed_ only after this succeeds, so a failure keeps them for the next call.
  TRY(Fetch(ctx, missed));
  const std::unique_lock lock(mutex_);
  for (const std::string& user : missed) missed_.erase(user);
  return {};
}

Result<std::map<std::string, std::vector<KnownDevice>>> People::DevicesOf(const Context& ctx,
                                                                          const std::vector<std::string>& users) {
  std::vector<std::string> outdated;
  {
    const std::unique_lock lock(mutex_);
    std::ranges::copy_if(users, std::back_inserter(outdated), [&](const std::string& user) {
      const List& list = lists_[user];
      return list.fetched != list.changes;
    });
  }
  TRY(Fetch(ctx, std::move(outdated)));

  return store_.Do([&](Store::Change& change) {
    // Trust is worked out from the rows at each call, not stored, so a new comparison counts at
    // once.
    const Person self = Read(change, own_.identity().user);
    std::map<std::string, std::vector<KnownDevice>> known;
    for (const std::string& user : users) {
      const Person person = Read(change, user);
      std::vector<KnownDevice>& devices = known[user];
      // A user named twice would otherwise have each device twice.
      devices.clear();
      for (const Person::Device& device : person.devices) {
        devices.push_back(
            {.identity = {user, device.id, device.curve25519, device.ed25519}, .trust = TrustOf(person, device, self)});
      }
    }
    return known;
  });
}

Result<> People::Fetch(const Context& ctx, std::vector<std::string> users) {
  // The user of the account comes first: what they have signed counts for the others.
  std::ranges::stable_partition(users, [&](const std::string& user) { return user == own_.identity().user; });
  // 600 people go out as 250, 250 and 100; none means no request. After an error the batches
  // already written stay.
  for (std::span<const std::string> rest = users; !rest.empty(); rest = rest.subspan(std::min(kAtOnce, rest.size()))) {
    TRY(FetchSome(ctx, rest.first(std::min(kAtOnce, rest.size()))));
  }
  return {};
}

Result<> People::FetchSome(const Context& ctx, std::span<const std::string> users) {
  std::map<std::string, int64_t> changes;
  {
    const std::unique_lock lock(mutex_);
    // Noted before the request: a change reported while it runs raises the counter past this
    // value, and the list stays outdated.
    for (const std::string& user : users) changes[user] = lists_[user].changes;
  }
  json::Object wanted;
  for (const std::string& user : users) wanted.Set(user, json::Array());
  const json::Object question = {{"device_keys", std::move(wanted)}, {"timeout", 10'000}};
  const std::string text = TRY(client_.CallForText(ctx, "POST", "/_matrix/client/v3/keys/query", question));
  Keys keys = TRY(json::Read<Keys>(text));
  for (const auto& [server, reason] : keys.failures) {
    // These users are not marked as fetched below, so they are asked for again, unless the answer
    // has their devices despite the failure.
    std::erase_if(changes, [&](const auto& entry) {
      return ServerOf(entry.first) == server && !keys.devices.contains(entry.first);
    });
  }
  const std::map<std::string, Told> told = ByUser(std::move(keys));

  const bool has_new_signer = TRY(store_.Do([&](Store::Change& change) {
    Person self = Read(change, own_.identity().user);
    const std::string signer = self.user_signing;
    for (const std::string& user : users) {
      const auto news = told.find(user);
      if (news == told.end()) continue;
      Person person = Learn(Read(change, user), news->second, self);
      Write(change, person);
      // The rest of this batch is learnt with the new keys; later batches read them from the
      // store.
      if (user == self.user) self = std::move(person);
    }
    return self.user_signing != signer;
  }));

  // For whom the account's user vouches must be found out anew when that is signed with another key.
  const std::unique_lock lock(mutex_);
  if (has_new_signer) {
    for (auto& [user, list] : lists_) ++list.changes;
  }
  // With a new signer, a list at 3 and 3 goes to 4 and 4 if it was in this batch, and to 4 and 3,
  // outdated, if not.
  for (const auto& [user, known] : changes) lists_[user].fetched = known + (has_new_signer ? 1 : 0);
  return {};
}

// Asks the homeserver even when the counters are equal.
Result<Person> People::Own(const Context& ctx) {
  TRY(Fetch(ctx, {own_.identity().user}));
  return LastOwn();
}

Person People::LastOwn() {
  Store::Change change = store_.Begin();
  return Read(change, own_.identity().user);
}

Result<> People::Believe(const Context& ctx, const std::string& device, const std::string& key,
                         const std::string& master) {
  const std::string& user = own_.identity().user;
  const auto is_compared = [&](const Person::Device& one) { return one.id == device && one.ed25519 == key; };
  const Person person = TRY(Own(ctx));
  // An empty `master` means that only the device was compared.
  const bool is_master = master.empty() || person.master == master;
  if (std::ranges::none_of(person.devices, is_compared) || !is_master) {
    return Error("e2ee: the homeserver has other keys than those that were compared");
  }

  if (!master.empty()) {
    // Not as the homeserver describes it: with a member "key" it would also be a one-time key that this device signs.
    const json::Object described = {
        {"user_id", user}, {"usage", json::Array{"master"}}, {"keys", json::Object{{"ed25519:" + master, master}}}};
    json::Object signed_master = TRY(own_.Sign(described));
    const json::Object body = {{user, json::Object{{master, std::move(signed_master)}}}};
    const json::Value answer = TRY(client_.Call(ctx, "POST", "/_matrix/client/v3/keys/signatures/upload", body));
    // The call can succeed and still list refused signatures in its answer. Returning here leaves
    // the store unmarked.
    if (!answer["failures"].ObjectOrEmpty().empty()) return Error("e2ee: the homeserver refused a signature");
  }
  return store_.Do([&](Store::Change& change) {
    // Read anew, as the row may have changed during the upload. A device whose key is now another
    // gets no mark, and earlier marks stay.
    Person now = Read(change, user);
    for (Person::Device& one : now.devices) one.is_compared |= is_compared(one);
    if (!master.empty()) now.compared_master = master;
    Write(change, now);
  });
}

}  // namespace kesp::messaging::matrix::e2ee
