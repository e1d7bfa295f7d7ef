#include "messaging/matrix/e2ee/own_keys.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/text.h"
#include "messaging/matrix/e2ee/trust.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr int64_t kEnough = 50;  // one-time keys on the homeserver; libolm keeps twice as many
constexpr int64_t kPlenty = 90;  // no more are added to these, or libolm would forget some of them

constexpr std::string_view kProbed = "probed";

std::string Fact(Store::Change& change, std::string_view key) {
  const auto rows = change.Rows<std::string>("SELECT value FROM kesp_e2ee_meta WHERE key = ?", key);
  return rows.empty() ? "" : std::get<0>(rows.front());
}

void SetFact(Store::Change& change, std::string_view key, std::string_view value) {
  change.Run("INSERT INTO kesp_e2ee_meta VALUES (?, ?) ON CONFLICT DO UPDATE SET value = excluded.value", key, value);
}

Result<olm::Account> Unpickle(Store::Change& change, std::string_view key) {
  return Wrap("e2ee: load olm account (wrong pickle key?)", olm::Account::FromPickle(Fact(change, "account"), key));
}

}  // namespace

Error IsOlderCopy() {
  return Error("e2ee: crypto store was rolled back (restored from an older copy); refusing to use it", RolledBack());
}

Error Foreign(std::string_view why) {
  return Error(Format("e2ee: crypto store does not match this device: {}", why), Lost());
}

Result<std::unique_ptr<OwnKeys>> OwnKeys::Load(Store& store, std::string pickle_key, const Client& client,
                                               const std::string& user, const std::string& device) {
  Store::Change change = store.Begin();
  change.Run("CREATE TABLE IF NOT EXISTS kesp_e2ee_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL)");
  const std::string known = Fact(change, "device_id");
  if (known.empty()) {
    SetFact(change, "device_id", device);
    SetFact(change, "account", olm::Account::New().ToPickle(pickle_key));
  } else if (known != device) {
    return Foreign(Format("store is for device {}, configured device is {}", known, device));
  }
  Result<olm::Account> account = Unpickle(change, pickle_key);
  TRY(change.Commit());
  if (!account) return Error(account.error().text(), Lost());
  Identity identity = {user, device, account->curve25519(), account->ed25519()};
  return std::unique_ptr<OwnKeys>(
      new OwnKeys(store, std::move(pickle_key), client, *std::move(account), std::move(identity)));
}

OwnKeys::OwnKeys(Store& store, std::string pickle_key, const Client& client, olm::Account signer, Identity identity)
    : store_(store),
      pickle_key_(std::move(pickle_key)),
      client_(client),
      signer_(std::move(signer)),
      identity_(std::move(identity)) {}

Result<json::Object> OwnKeys::Sign(json::Object object) const {
  const std::string text = TRY(SignedText(object));
  json::Object all = object["signatures"].ObjectOrEmpty();
  json::Object ours = all[identity_.user].ObjectOrEmpty();
  ours.Set("ed25519:" + identity_.device, signer_.Sign(text));
  all.Set(identity_.user, std::move(ours));
  object.Set("signatures", std::move(all));
  return object;
}

Result<olm::Account> OwnKeys::Account(Store::Change& change) const { return Unpickle(change, pickle_key_); }

void OwnKeys::Save(Store::Change& change, const olm::Account& account) const {
  SetFact(change, "account", account.ToPickle(pickle_key_));
}

Result<Time> OwnKeys::Publish(const Context& ctx, const Time& now) {
  const auto& [user, device, curve25519, ed25519] = identity_;
  const json::Object question = {{"device_keys", json::Object{{user, json::Array{device}}}}};
  const json::Value answer =
      TRY(Wrap("e2ee: query own keys", client_.Call(ctx, "POST", "/_matrix/client/v3/keys/query", question)));
  const json::Value& keys = answer["device_keys"][user][device]["keys"];
  const bool are_there = !keys.ObjectOrEmpty().empty();

  const std::string created = TRY(store_.Do([](Store::Change& change) { return Fact(change, "created_at"); }));
  if (!are_there && !created.empty()) {
    return Error("e2ee: this device's keys are gone from the server; log in again as a new device", Lost());
  }
  if (are_there && keys["ed25519:" + device] != ed25519) {
    if (!created.empty()) return Foreign("server ed25519 key differs from the store's");
    return Foreign(Format("the server has keys for {} but this store never uploaded any", device));
  }

  if (are_there) {
    // One new key shows whether the store is the newest. There is no second one, also after further starts, before the
    // messages that wait have been read: libolm could forget the keys that they need.
    const int64_t left = TRY(Wrap("e2ee: one-time key count", Upload(ctx, {})));
    const bool is_first = TRY(store_.Do([](Store::Change& change) {
      const bool is_new = Fact(change, kProbed).empty();
      SetFact(change, kProbed, "yes");
      return is_new;
    }));
    if (is_first && left < kPlenty) TRY(Wrap("e2ee: one-time key probe", GiveOut(ctx, 1, {})));
  } else {
    const json::Object described = {
        {"user_id", user},
        {"device_id", device},
        {"algorithms", json::Array{"m.olm.v1.curve25519-aes-sha2", "m.megolm.v1.aes-sha2"}},
        {"keys", json::Object{{"curve25519:" + device, curve25519}, {"ed25519:" + device, ed25519}}}};
    json::Object signed_keys = TRY(Sign(described));
    TRY(Wrap("e2ee: upload device keys", GiveOut(ctx, kEnough, {{"device_keys", std::move(signed_keys)}})));
  }
  if (!created.empty()) return std::min(ParseRfc3339(created).value_or(Time()), now);  // the clock may have been wrong

  // Their first upload has arrived, perhaps without an answer.
  TRY(store_.Do([&now](Store::Change& change) { SetFact(change, "created_at", Rfc3339(now.In(Zone()))); }));
  return now;
}

void OwnKeys::CaughtUp(Store::Change& change) const { change.Run("DELETE FROM kesp_e2ee_meta WHERE key = ?", kProbed); }

Result<> OwnKeys::Refill(const Context& ctx, int64_t told) {
  if (told >= kEnough) return {};
  const int64_t left = TRY(Upload(ctx, {}));  // that may have been said long ago
  if (left >= kEnough) return {};
  // While they do not arrive it is one at a time: each takes the place of one that the homeserver still has.
  const size_t count = std::exchange(is_unsure_, true) ? 1 : kEnough - left;
  TRY(GiveOut(ctx, count, {}));
  is_unsure_ = false;
  return {};
}

Result<int64_t> OwnKeys::Upload(const Context& ctx, const json::Object& body) const {
  const Result<json::Value> answer = client_.Call(ctx, "POST", "/_matrix/client/v3/keys/upload", body);
  if (answer) {
    const int64_t* const count = (*answer)["one_time_key_counts"]["signed_curve25519"].Int();
    return count == nullptr ? 0 : std::max<int64_t>(*count, 0);
  }
  const auto* const refused = answer.error().As<Refused>();
  if (refused != nullptr && refused->status == 400 && answer.error().text().contains("already exists")) {
    return IsOlderCopy();  // it has used the ids of its newest keys before
  }
  return answer.error();
}

Result<> OwnKeys::GiveOut(const Context& ctx, size_t count, json::Object body) {
  // They are saved as given out before they are: whoever takes a key that is lost here could not be read. Nor does one
  // go out again when no answer says that it has arrived, as two people might take it.
  std::map<std::string, std::string> keys;
  {
    Store::Change change = store_.Begin();
    olm::Account account = TRY(Account(change));
    keys = account.AddOneTimeKeys(count);
    Save(change, account);
    TRY(change.Commit());
  }
  json::Object one_time_keys;
  for (const auto& [id, key] : keys) {
    json::Object signed_key = TRY(Sign({{"key", key}}));
    one_time_keys.Set("signed_curve25519:" + id, std::move(signed_key));
  }
  body.Set("one_time_keys", std::move(one_time_keys));
  TRY(Upload(ctx, body));
  return {};
}

}  // namespace kesp::messaging::matrix::e2ee
