/*
 * Verifies another session of the same account by emoji: the two exchange keys, the user compares
 * what both screens show, and each side then proves which keys it has. Verify runs one Exchange,
 * in which Begin asks the other sessions or Follow waits to be asked. Both ways lead to the one
 * text from which the emoji are made, and from there Run goes on alike for both. The transaction
 * and the list of others decide which messages from the queue belong to it. When a step fails, its
 * error goes up to Verify, and End tells the other side.
 */
#include "messaging/matrix/e2ee/verification.h"

#include <chrono>
#include <initializer_list>
#include <string_view>

#include "base/contains.h"
#include "base/hash.h"
#include "base/text.h"
#include "messaging/matrix/e2ee/emoji.h"
#include "messaging/matrix/e2ee/olm.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr char kRequest[] = "m.key.verification.request";
constexpr char kReady[] = "m.key.verification.ready";
constexpr char kStart[] = "m.key.verification.start";
constexpr char kAccept[] = "m.key.verification.accept";
constexpr char kKey[] = "m.key.verification.key";
constexpr char kMac[] = "m.key.verification.mac";
constexpr char kDone[] = "m.key.verification.done";
constexpr char kCancel[] = "m.key.verification.cancel";

constexpr char kMethod[] = "m.sas.v1";

// What both sides do the same way. Each offers a list of ways, and the other one chooses from it.
constexpr struct {
  // Each row has a single way, so a side that does not offer or choose exactly this one ends the
  // verification.
  const char* offered;
  const char* chosen;
  const char* way;
} kWays[] = {
    {"hashes", "hash", "sha256"},
    {"key_agreement_protocols", "key_agreement_protocol", "curve25519-hkdf-sha256"},
    {"message_authentication_codes", "message_authentication_code", "hkdf-hmac-sha256.v2"},
};

// End sends within a time of its own, since the caller's may be what has run out.
constexpr Duration kFarewell = std::chrono::seconds(2);

// Why a verification ends, for the other side.
struct Reason : Error::Detail {
  Reason(std::string_view the_code, std::string_view the_text) : code(the_code), text(the_text) {}
  std::string code;  // empty when it was the other side that ended it
  std::string text;
};

Error WithoutEmoji() {
  return Error("e2ee: the other device does not support emoji verification",
               Reason("m.unknown_method", "kesp only verifies by emoji"));
}

// Takes the 48 bits from the top: seven groups of six for the emoji, at the shifts 42, 36 and so
// on down to 6. A first byte of 0x04 begins with the bits 000001 and so gives the emoji with index
// 1.
Emojis ToEmojis(std::string_view six_bytes) {
  uint64_t bits = 0;
  for (const char byte : six_bytes) bits = bits << 8 | static_cast<uint8_t>(byte);
  Emojis emojis;
  for (int rest = 42; rest > 0; rest -= 6) {
    const auto& [sign, name] = kEmojis[bits >> rest & 0x3F];
    text::Append(emojis.signs.emplace_back(), sign);
    emojis.names.emplace_back(name);
  }
  // The same bits as three groups of 13, each from 0 to 8191, which makes numbers from 1000 to
  // 9191.
  for (const int rest : {35, 22, 9}) emojis.numbers.push_back(static_cast<int64_t>(bits >> rest & 0x1FFF) + 1000);
  return emojis;
}

// What the one who accepts promises with, so that it cannot choose its key by that of the other.
Result<std::string> Commitment(const std::string& key, const json::Value& start) {
  const std::string begun = TRY(json::WriteCanonical(start));
  // The key goes in as the text that is sent, followed by the start message. Both sides must have
  // the same content of that message, or the hashes differ.
  return Sha256(key + begun);
}

bool Offers(const json::Value& list, std::string_view way) { return Contains(list.ListOrEmpty(), json::Value(way)); }

std::string KeyId(const std::string& name) { return "ed25519:" + name; }

// A verification with one session of the owner.
class Exchange final {
 public:
  // Keeps references, so all three must outlive it.
  Exchange(Owner& owner, Queue<Note>& notes, Prompt& prompt) : owner_(owner), notes_(notes), prompt_(prompt) {}

  Result<> Run(const Context& ctx, bool request) {
    // From here on there is exactly one other session, which Other() relies on.
    const std::string shared = TRY(request ? Begin(ctx) : Follow(ctx));
    const OwnerKeys keys = TRY(owner_.Keys(ctx));
    const auto device = keys.devices.find(Other());
    // The id came in a message. Without a key from the homeserver there would be nothing to check
    // its proof against.
    if (device == keys.devices.end()) return Error(Format("e2ee: your session {} has no keys", Other()));
    const bool same = prompt_.Matches(ctx, ToEmojis(sas_.Bytes(shared, 6)));
    // Comes before the answer is looked at: a prompt that ended because time ran out must not be
    // reported as emoji that did not match.
    TRY(ctx.Alive());
    if (!same) return Error("e2ee: the emoji did not match", Reason("m.mismatched_sas", "the emoji did not match"));

    // Sent before waiting for the other's proof. If both sides waited first, neither would go on.
    TRY(Vouch(ctx));
    const Note macs = TRY(Next(ctx, {kMac}));
    const std::string master = TRY(Check(macs.content, device->second, keys.master));
    // Nothing is believed before the user has confirmed the emoji and the proof has been checked.
    // What is recorded here stays, even if the closing messages fail.
    TRY(owner_.Believe(ctx, device->first, device->second, master));
    TRY(Send(ctx, kDone, {}));
    TRY(Next(ctx, {kDone}));
    return {};
  }

  // Tells the other side, which would wait for long.
  void End(const Error& error) const {
    // An error that carries a Reason gives its own code, a passed deadline a timeout, and anything
    // else counts as cancelled by the user.
    const Reason* const known = error.As<Reason>();
    const Reason reason = known != nullptr             ? *known
                          : error.Is<DeadlinePassed>() ? Reason("m.timeout", "nobody answered on kesp")
                                                       : Reason("m.user", "cancelled on kesp");
    // Nothing to tell when the other side ended it or nobody has been asked yet.
    if (reason.code.empty() || others_.empty()) return;
    (void)Send(Context().Within(kFarewell), kCancel, {{"code", reason.code}, {"reason", reason.text}});
  }

 private:
  // Must not be called while the list is empty.
  const std::string& Other() const { return others_.front(); }

  Result<> Send(const Context& ctx, const std::string& type, json::Object content) const {
    // Added here for all messages, so callers can leave it out.
    content.Set("transaction_id", transaction_);
    std::map<std::string, json::Value> contents;
    for (const std::string& device : others_) contents.emplace(device, content);
    return owner_.Send(ctx, type, contents);
  }

  // The next message that is one of `types`: of this verification, or a request for another one. What comes twice, as
  // it may, is passed over.
  Result<Note> Next(const Context& ctx, std::initializer_list<std::string_view> types) const {
    while (true) {
      Note note = TRY(notes_.Pop(ctx));
      const json::Value& from = note.content["from_device"];
      // Not every message names its sender; then the transaction alone decides. While there are no
      // others nothing is ours, not even a message without a transaction, which would equal the
      // empty one at the start.
      const bool is_ours = !others_.empty() && note.content["transaction_id"].TextOrEmpty() == transaction_ &&
                           (from.IsNull() || Contains(others_, from.TextOrEmpty()));
      // Looked at before the wanted types, so a cancellation ends any step. The empty code keeps
      // End from answering it.
      if (is_ours && note.type == kCancel) {
        return Error(Format("e2ee: verification cancelled: {} ({})", note.content["reason"].TextOrEmpty(),
                            note.content["code"].TextOrEmpty()),
                     Reason("", ""));
      }
      // A request passes without being ours, because it belongs to a transaction that is not known
      // yet.
      if (Contains(types, note.type) && (is_ours || note.type == kRequest)) return note;
    }
  }

  // Asks the owner's other sessions, and goes on with the first that is ready. Gives what the emoji depend on.
  Result<std::string> Begin(const Context& ctx) {
    const OwnerKeys keys = TRY(owner_.Keys(ctx));
    for (const auto& [device, key] : keys.devices) {
      if (device != owner_.device_id()) others_.push_back(device);
    }
    if (others_.empty()) return Error("e2ee: the account has no other session");
    transaction_ = NewId();
    TRY(Send(ctx, kRequest,
             {{"from_device", owner_.device_id()},
              {"methods", json::Array{kMethod}},
              {"timestamp", owner_.Now().seconds() * 1000}}));
    const Note ready = TRY(Next(ctx, {kReady}));
    const std::string& other = ready.content["from_device"].TextOrEmpty();
    std::erase(others_, other);
    // Send goes to all in the list, so the chosen session is taken out for this message and is the
    // only one in it afterwards. A failure here does not matter to the verification.
    if (!others_.empty()) (void)Send(ctx, kCancel, {{"code", "m.accepted"}, {"reason", "accepted elsewhere"}});
    others_ = {other};
    if (!Offers(ready.content["methods"], kMethod)) return WithoutEmoji();
    return Start(ctx);
  }

  // Waits for a session that asks, and for its start. Who asks anew has given up what was before.
  Result<std::string> Follow(const Context& ctx) {
    while (true) {
      const Note note = TRY(Next(ctx, {kRequest, kStart}));
      // A start gets through only when it belongs to the request that was answered before.
      if (note.type == kStart) return Accept(ctx, note.content);
      TRY(Answer(ctx, note.content));
    }
  }

  Result<> Answer(const Context& ctx, const json::Value& request) {
    const std::string& device = request["from_device"].TextOrEmpty();
    const std::string& transaction = request["transaction_id"].TextOrEmpty();
    // Passes over requests of this very device and repeats of the one in hand.
    if (device.empty() || device == owner_.device_id() || transaction == transaction_) return {};

    // Set before the first check that can fail, so that End knows whom to tell.
    others_ = {device};
    transaction_ = transaction;
    if (!Offers(request["methods"], kMethod)) return WithoutEmoji();
    if (prompt_.Accept(device)) {
      return Send(ctx, kReady, {{"from_device", owner_.device_id()}, {"methods", json::Array{kMethod}}});
    }
    TRY(Send(ctx, kCancel, {{"code", "m.user"}, {"reason", "declined on kesp"}}));
    // The transaction stays, so a repeat of the declined request is not put to the user again.
    // Follow goes on waiting for another.
    others_.clear();
    return {};
  }

  Result<std::string> Start(const Context& ctx) {
    // The transaction is put in here already, though Send would add it: the commitment is made
    // over the content as the other side gets it.
    json::Object start = {{"from_device", owner_.device_id()},
                          {"method", kMethod},
                          {"short_authentication_string", json::Array{"decimal", "emoji"}},
                          {"transaction_id", transaction_}};
    for (const auto& [offered, chosen, way] : kWays) start.Set(offered, json::Array{way});
    TRY(Send(ctx, kStart, start));
    // If AAA and BBB both start, BBB sees the smaller id on the other side and accepts, while AAA
    // passes over the start of BBB and waits for that accept.
    while (true) {
      const Note answer = TRY(Next(ctx, {kAccept, kStart}));
      if (answer.type == kAccept) return Accepted(ctx, start, answer.content);
      // Both have started at once: that of the device with the smaller id counts.
      if (Other() < owner_.device_id()) return Accept(ctx, answer.content);
    }
  }

  // The other side has accepted what this one started.
  Result<std::string> Accepted(const Context& ctx, const json::Value& start, const json::Value& accept) {
    for (const auto& [offered, chosen, way] : kWays) {
      if (accept[chosen].TextOrEmpty() != way) return WithoutEmoji();
    }
    // This key is shown only after the other side has committed itself to its own.
    TRY(Send(ctx, kKey, {{"key", sas_.Key()}}));
    const std::string key = TRY(TakeKey(ctx));
    const std::string promised = TRY(Commitment(key, start));
    if (FromBase64(accept["commitment"].TextOrEmpty()) != promised) {
      return Error("e2ee: the other device sent another key than it had promised",
                   Reason("m.mismatched_commitment", "the key is not the promised one"));
    }
    // The one who started comes first on both sides, whichever of them this is. Otherwise the two
    // would get different emoji.
    return Shared(owner_.device_id(), sas_.Key(), Other(), key);
  }

  // This side accepts what the other one started.
  Result<std::string> Accept(const Context& ctx, const json::Value& start) {
    const std::string commitment = TRY(Commitment(sas_.Key(), start));
    // 32 bytes in Base64 end in one "=", which is cut off for the message.
    json::Object accept = {{"commitment", std::string(text::Split(Base64(commitment), "=").front())},
                           {"method", kMethod}};
    for (const auto& [offered, chosen, way] : kWays) {
      if (!Offers(start[offered], way)) return WithoutEmoji();
      accept.Set(chosen, way);
    }
    const json::Value& shown = start["short_authentication_string"];
    if (start["method"].TextOrEmpty() != kMethod || !Offers(shown, "emoji")) return WithoutEmoji();
    // Emoji are a must, while the numbers are named only if the other side offered them.
    accept.Set("short_authentication_string",
               Offers(shown, "decimal") ? json::Array{"decimal", "emoji"} : json::Array{"emoji"});
    TRY(Send(ctx, kAccept, accept));
    const std::string key = TRY(TakeKey(ctx));
    // Only after the other key has come: until then the other side has just the commitment.
    TRY(Send(ctx, kKey, {{"key", sas_.Key()}}));
    return Shared(Other(), key, owner_.device_id(), sas_.Key());
  }

  Result<std::string> TakeKey(const Context& ctx) {
    const Note note = TRY(Next(ctx, {kKey}));
    const std::string& key = note.content["key"].TextOrEmpty();
    if (!sas_.SetTheirKey(key)) {
      return Error("e2ee: the other device sent no key", Reason("m.invalid_message", "there is no key"));
    }
    return key;
  }

  std::string Shared(const std::string& starter, const std::string& starter_key, const std::string& accepter,
                     const std::string& accepter_key) const {
    // For a start by A that B accepts: the user, A, the key of A, the user again, B, the key of B,
    // and the transaction.
    return Format("MATRIX_KEY_VERIFICATION_SAS|{0}|{1}|{2}|{0}|{3}|{4}|{5}", owner_.user_id(), starter, starter_key,
                  accepter, accepter_key, transaction_);
  }

  // The direction is part of the text, so a proof sent from A to B does not fit as one from B to
  // A.
  std::string MacInfo(const std::string& from, const std::string& to) const {
    return Format("MATRIX_KEY_VERIFICATION_MAC{0}{1}{0}{2}{3}", owner_.user_id(), from, to, transaction_);
  }

  // Tells which key is this device's.
  Result<> Vouch(const Context& ctx) const {
    const std::string id = KeyId(owner_.device_id());
    const std::string info = MacInfo(owner_.device_id(), Other());
    // Two kinds of proof: one over the list of ids, here a single one, and one over each key.
    return Send(
        ctx, kMac,
        {{"keys", sas_.Mac(id, info + "KEY_IDS")}, {"mac", json::Object{{id, sas_.Mac(owner_.key(), info + id)}}}});
  }

  // Whether the other side has this key, and sees this master key: gives that back, or nothing where it does not say.
  Result<std::string> Check(const json::Value& told, const std::string& key, const std::string& master) const {
    const Error wrong("e2ee: the other device has other keys than the homeserver says",
                      Reason("m.key_mismatch", "the keys did not match"));
    const std::string info = MacInfo(Other(), owner_.device_id());
    const auto is = [&](const json::Value& mac, const std::string& text, const std::string& id) {
      return mac.TextOrEmpty() == sas_.Mac(text, info + id);
    };
    const json::Value& macs = told["mac"];
    // Without an object there is nothing to go through below.
    if (macs.Object() == nullptr) return wrong;
    std::vector<std::string> ids;
    for (const auto& [id, mac] : *macs.Object()) ids.push_back(id);
    const std::string device_id = KeyId(Other());
    const std::string master_id = KeyId(master);
    // The proof over the joined ids covers the whole list, so no entry can be added or left out on
    // the way. A missing entry for the device reads as empty text and does not match.
    if (!is(told["keys"], text::Join(ids, ","), "KEY_IDS") || !is(macs[device_id], key, device_id)) return wrong;

    // Homeservers choose the ids of devices. One that reads like the master key has been looked up as the device's.
    if (master.empty() || master_id == device_id || macs[master_id].IsNull()) return std::string();
    // A master key that is named but does not fit is an error, unlike one that is not named: then
    // the device alone is verified.
    if (!is(macs[master_id], master, master_id)) return wrong;
    return master;
  }

  Owner& owner_;
  Queue<Note>& notes_;
  Prompt& prompt_;
  olm::Sas sas_;
  // Empty until Begin makes one or Answer takes over that of a request.
  std::string transaction_;
  std::vector<std::string> others_;  // who know of it: all that were asked, or the one that it is with
};

}  // namespace

Result<> Verify(const Context& ctx, Owner& owner, Queue<Note>& notes, Prompt& prompt, bool request) {
  Exchange exchange(owner, notes, prompt);
  Result<> outcome = exchange.Run(ctx, request);
  if (outcome) return outcome;
  exchange.End(outcome.error());
  // Asked once more after the farewell. If the deadline has passed, that is what the user is told,
  // in place of the step at which it showed.
  const Result<> alive = ctx.Alive();
  if (alive || !alive.error().Is<DeadlinePassed>()) return outcome;
  return Error::Because("e2ee: the other session has not answered in time", {alive.error()});
}

}  // namespace kesp::messaging::matrix::e2ee
