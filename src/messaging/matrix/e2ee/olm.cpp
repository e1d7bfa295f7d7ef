/*
 * Gives libolm's C objects owners and C++ types, and turns its way of asking for a length, filling
 * a buffer and reporting an error code into strings and Results. An Account holds a device's
 * long-term and one-time keys, a Session is a channel to one other device, RoomSender and
 * RoomReader are the two ends of a room session, and Sas makes the secret by which two people
 * compare keys. Accounts, sessions and readers can be pickled under a key and read back. Since
 * libolm overwrites much of its input, messages and pickles are handed to it as copies.
 */
#include "messaging/matrix/e2ee/olm.h"

#include <olm/olm.h>
#include <olm/sas.h>

#include <cstddef>
#include <optional>
#include <utility>

#include "base/hash.h"
#include "base/json.h"
#include "base/text.h"

namespace kesp::messaging::matrix::e2ee::olm {
namespace {

// An object of libolm lives in memory that its user provides.
template <class T>
std::unique_ptr<T, Clear> Make(size_t (*size)(), T* (*place)(void*)) {
  // The size is known only at run time, so the object is placed into an array of bytes. The
  // pointer must be freed as that array, which is what Free does.
  return std::unique_ptr<T, Clear>(place(new std::byte[size()]));
}

template <class T>
void Free(size_t (*clear)(T*), T* object) {
  // Clearing comes first, because it wipes the keys from the memory before that is given back.
  clear(object);
  delete[] reinterpret_cast<std::byte*>(object);
}

std::unique_ptr<OlmAccount, Clear> MakeAccount() { return Make(olm_account_size, olm_account); }
std::unique_ptr<OlmSession, Clear> MakeSession() { return Make(olm_session_size, olm_session); }
std::unique_ptr<OlmInboundGroupSession, Clear> MakeReader() {
  return Make(olm_inbound_group_session_size, olm_inbound_group_session);
}

// olm_error() is the largest size_t, so one return value serves as a length and as a sign of
// failure.
bool Failed(size_t result) { return result == olm_error(); }

// What `write` puts into a buffer of this length; it says how much that was, and cannot fail.
template <class Write>
std::string Written(size_t length, Write write) {
  std::string text(length, '\0');
  // The buffer is cut to what was really written, which may be less than was asked for. A failing
  // `write` would return the largest size_t here, and resize would throw.
  text.resize(write(text.data(), length));
  return text;
}

const uint8_t* Bytes(const char* text) { return reinterpret_cast<const uint8_t*>(text); }
uint8_t* Bytes(char* text) { return reinterpret_cast<uint8_t*>(text); }

// The text inside a message; none when it cannot be read. libolm destroys each message that it is given.
template <class Measure, class Open>
std::optional<std::string> Opened(const std::string& body, Measure measure, Open open) {
  std::string copy = body;
  // Measuring decodes the copy in place and leaves it useless, so the body is copied a second time
  // before it is opened. The result is an upper bound: the real length comes from `open`, and the
  // text is cut to it.
  const size_t most = measure(copy.data(), copy.size());
  if (Failed(most)) return std::nullopt;
  std::string text(most, '\0');
  copy = body;
  const size_t length = open(copy.data(), copy.size(), text.data(), text.size());
  if (Failed(length)) return std::nullopt;
  text.resize(length);
  return text;
}

}  // namespace

void Clear::operator()(OlmAccount* account) const { Free(olm_clear_account, account); }
void Clear::operator()(OlmSession* session) const { Free(olm_clear_session, session); }
void Clear::operator()(OlmInboundGroupSession* session) const { Free(olm_clear_inbound_group_session, session); }
void Clear::operator()(OlmOutboundGroupSession* session) const { Free(olm_clear_outbound_group_session, session); }
void Clear::operator()(OlmSAS* sas) const { Free(olm_clear_sas, sas); }

Account::Account(std::unique_ptr<OlmAccount, Clear> account) : account_(std::move(account)) {
  // libolm hands out the two public keys as a JSON object. They stay the same for the life of an
  // account, so they are read once and kept.
  const json::Value keys =
      json::Parse(Written(olm_account_identity_keys_length(account_.get()), [this](char* text, size_t length) {
        return olm_account_identity_keys(account_.get(), text, length);
      })).value();
  ed25519_ = keys["ed25519"].TextOrEmpty();
  curve25519_ = keys["curve25519"].TextOrEmpty();
}

Account Account::New() {
  auto account = MakeAccount();
  // libolm has no source of randomness of its own: it says how many bytes it needs, and the caller
  // brings them. The same pattern returns wherever keys are made or a Session encrypts.
  std::string random = RandomBytes(olm_create_account_random_length(account.get()));
  olm_create_account(account.get(), random.data(), random.size());
  return Account(std::move(account));
}

// The pickle is taken by value because libolm decodes it in place. A wrong key gives an error such
// as BAD_ACCOUNT_KEY.
Result<Account> Account::FromPickle(std::string pickle, std::string_view key) {
  auto account = MakeAccount();
  if (Failed(olm_unpickle_account(account.get(), key.data(), key.size(), pickle.data(), pickle.size()))) {
    return Error(olm_account_last_error(account.get()));
  }
  return Account(std::move(account));
}

std::string Account::ToPickle(std::string_view key) const {
  return Written(olm_pickle_account_length(account_.get()), [&](char* text, size_t length) {
    return olm_pickle_account(account_.get(), key.data(), key.size(), text, length);
  });
}

std::string Account::Sign(std::string_view text) const {
  return Written(olm_account_signature_length(account_.get()), [&](char* signature, size_t length) {
    return olm_account_sign(account_.get(), text.data(), text.size(), signature, length);
  });
}

// Returns the public halves of the new keys by their ids. libolm keeps at most a hundred and drops
// the oldest for new ones, so a caller must not ask for more while the homeserver can still give
// out old ones.
std::map<std::string, std::string> Account::AddOneTimeKeys(size_t count) {
  std::string random = RandomBytes(olm_account_generate_one_time_keys_random_length(account_.get(), count));
  olm_account_generate_one_time_keys(account_.get(), count, random.data(), random.size());
  const json::Value read =
      json::Parse(Written(olm_account_one_time_keys_length(account_.get()), [this](char* text, size_t length) {
        return olm_account_one_time_keys(account_.get(), text, length);
      })).value();
  // Only now, after reading: libolm lists the keys that are not yet marked, so with fifty old keys
  // and a count of 3 the list has three. Once marked, a key is not listed again, so the caller has
  // to keep the returned map until the upload has succeeded.
  olm_account_mark_keys_as_published(account_.get());
  std::map<std::string, std::string> keys;
  for (const auto& [id, key] : *read["curve25519"].Object()) keys[id] = key.TextOrEmpty();
  return keys;
}

// The one-time key is one that the other device has published and the homeserver has given out;
// the account brings this side's identity. The first messages carry what the other side needs to
// begin the same session.
Result<Session> Session::To(const Account& account, std::string_view curve25519, std::string_view one_time_key) {
  auto session = MakeSession();
  std::string random = RandomBytes(olm_create_outbound_session_random_length(session.get()));
  if (Failed(olm_create_outbound_session(session.get(), account.account_.get(), curve25519.data(), curve25519.size(),
                                         one_time_key.data(), one_time_key.size(), random.data(), random.size()))) {
    return Error(olm_session_last_error(session.get()));
  }
  return Session(std::move(session));
}

// Begins a session from another device's first message. The steps are in this order so that the
// one-time key is removed last: a message that is malformed, from somebody else or unreadable
// leaves the account as it was, and a good message that uses the same key can still be opened.
Result<Session::Begun> Session::From(Account& account, std::string_view curve25519, const Message& message) {
  Session session(MakeSession());
  std::string body = message.body;
  // olm_create_inbound_session_from, which takes the key as well, crashes when the message has none.
  if (Failed(olm_create_inbound_session(session.session_.get(), account.account_.get(), body.data(), body.size()))) {
    return Error(olm_session_last_error(session.session_.get()));
  }
  // The first message names its sender's curve25519 key itself. It must be the key that the caller
  // was told, or the text would be credited to the wrong device.
  if (!session.Has(curve25519, message)) return Error("this is somebody else's message");
  std::string text = TRY(session.Decrypt(message));
  olm_remove_one_time_keys(account.account_.get(), session.session_.get());
  return Begun{std::move(session), std::move(text)};
}

Result<Session> Session::FromPickle(std::string pickle, std::string_view key) {
  auto session = MakeSession();
  if (Failed(olm_unpickle_session(session.get(), key.data(), key.size(), pickle.data(), pickle.size()))) {
    return Error(olm_session_last_error(session.get()));
  }
  return Session(std::move(session));
}

std::string Session::ToPickle(std::string_view key) const {
  return Written(olm_pickle_session_length(session_.get()), [&](char* text, size_t length) {
    return olm_pickle_session(session_.get(), key.data(), key.size(), text, length);
  });
}

std::string Session::Id() const {
  return Written(olm_session_id_length(session_.get()),
                 [this](char* text, size_t length) { return olm_session_id(session_.get(), text, length); });
}

bool Session::Has(std::string_view curve25519, const Message& message) const {
  std::string body = message.body;
  // libolm answers 1 for a match, 0 for none and olm_error() for a message that it cannot read, so
  // comparing with 1 keeps an error from passing as a match.
  return olm_matches_inbound_session_from(session_.get(), curve25519.data(), curve25519.size(), body.data(),
                                          body.size()) == 1;
}

Message Session::Encrypt(std::string_view text) {
  // Asked before encrypting, as it tells the type of the next message. Messages stay of the first
  // kind until the other side has been heard, so several in a row can have it.
  Message message{.first = olm_encrypt_message_type(session_.get()) == OLM_MESSAGE_TYPE_PRE_KEY};
  std::string random = RandomBytes(olm_encrypt_random_length(session_.get()));
  message.body = Written(olm_encrypt_message_length(session_.get(), text.size()), [&](char* body, size_t length) {
    return olm_encrypt(session_.get(), text.data(), text.size(), random.data(), random.size(), body, length);
  });
  return message;
}

Result<std::string> Session::Decrypt(const Message& message) {
  // The type comes from outside the body and must fit it, since libolm reads the two kinds by
  // different formats.
  const size_t type = message.first ? OLM_MESSAGE_TYPE_PRE_KEY : OLM_MESSAGE_TYPE_MESSAGE;
  std::optional<std::string> text = Opened(
      message.body,
      [&](char* body, size_t size) { return olm_decrypt_max_plaintext_length(session_.get(), type, body, size); },
      [&](char* body, size_t size, char* target, size_t most) {
        return olm_decrypt(session_.get(), type, body, size, target, most);
      });
  if (!text) return Error(olm_session_last_error(session_.get()));
  return *std::move(text);
}

RoomSender::RoomSender() : session_(Make(olm_outbound_group_session_size, olm_outbound_group_session)) {
  std::string random = RandomBytes(olm_init_outbound_group_session_random_length(session_.get()));
  // A new session starts at index 0, so a key taken now opens everything that it will encrypt.
  olm_init_outbound_group_session(session_.get(), Bytes(random.data()), random.size());
}

std::string RoomSender::Id() const {
  return Written(olm_outbound_group_session_id_length(session_.get()), [this](char* text, size_t length) {
    return olm_outbound_group_session_id(session_.get(), Bytes(text), length);
  });
}

// The key at the session's present index. After three calls of Encrypt it starts at 3, and its
// reader cannot open messages 0 to 2; to let somebody read a message, take the key before
// encrypting it.
std::string RoomSender::Key() const {
  return Written(olm_outbound_group_session_key_length(session_.get()), [this](char* text, size_t length) {
    return olm_outbound_group_session_key(session_.get(), Bytes(text), length);
  });
}

// Every call moves the session to the next index, so what has been encrypted must not be encrypted
// again from an older state.
std::string RoomSender::Encrypt(std::string_view text) {
  return Written(olm_group_encrypt_message_length(session_.get(), text.size()), [&](char* body, size_t length) {
    return olm_group_encrypt(session_.get(), Bytes(text.data()), text.size(), Bytes(body), length);
  });
}

// The reader begins at the index that the key stands for, and First tells which one that is.
Result<RoomReader> RoomReader::FromKey(std::string_view key) {
  auto session = MakeReader();
  if (Failed(olm_init_inbound_group_session(session.get(), Bytes(key.data()), key.size()))) {
    return Error(olm_inbound_group_session_last_error(session.get()));
  }
  return RoomReader(std::move(session));
}

Result<RoomReader> RoomReader::FromPickle(std::string pickle, std::string_view key) {
  auto session = MakeReader();
  if (Failed(olm_unpickle_inbound_group_session(session.get(), key.data(), key.size(), pickle.data(), pickle.size()))) {
    return Error(olm_inbound_group_session_last_error(session.get()));
  }
  return RoomReader(std::move(session));
}

std::string RoomReader::ToPickle(std::string_view key) const {
  return Written(olm_pickle_inbound_group_session_length(session_.get()), [&](char* text, size_t length) {
    return olm_pickle_inbound_group_session(session_.get(), key.data(), key.size(), text, length);
  });
}

std::string RoomReader::Id() const {
  return Written(olm_inbound_group_session_id_length(session_.get()), [this](char* text, size_t length) {
    return olm_inbound_group_session_id(session_.get(), Bytes(text), length);
  });
}

uint32_t RoomReader::First() const { return olm_inbound_group_session_first_known_index(session_.get()); }

Result<RoomReader::Opened> RoomReader::Decrypt(const std::string& body) {
  uint32_t index = 0;
  // Named with its namespace, because inside RoomReader the name Opened means the struct of the
  // result.
  std::optional<std::string> text = olm::Opened(
      body,
      [&](char* copy, size_t size) {
        return olm_group_decrypt_max_plaintext_length(session_.get(), Bytes(copy), size);
      },
      [&](char* copy, size_t size, char* target, size_t most) {
        // The index comes back with the text, so that a caller can tell when a message of the same
        // index appears a second time.
        return olm_group_decrypt(session_.get(), Bytes(copy), size, Bytes(target), most, &index);
      });
  if (!text) {
    const char* const reason = olm_inbound_group_session_last_error(session_.get());
    // The message was encrypted before the first index that this reader knows, for example index 3
    // when First() is 5. The session is right but its key came too late, so the error carries
    // TooOld and callers can tell it from a broken message.
    const bool too_old = olm_inbound_group_session_last_error_code(session_.get()) == OLM_UNKNOWN_MESSAGE_INDEX;
    return too_old ? Error(reason, TooOld()) : Error(reason);
  }
  return Opened{*std::move(text), index};
}

// Each object makes a key pair of its own, so every comparison has a fresh secret.
Sas::Sas() : sas_(Make(olm_sas_size, olm_sas)) {
  std::string random = RandomBytes(olm_create_sas_random_length(sas_.get()));
  olm_create_sas(sas_.get(), random.data(), random.size());
}

std::string Sas::Key() const {
  return Written(olm_sas_pubkey_length(sas_.get()), [this](char* text, size_t length) {
    olm_sas_get_pubkey(sas_.get(), text, length);
    // The call's own result is not the number of bytes written, so the lambda returns the full
    // length and Written cuts nothing off.
    return length;
  });
}

// Taken by value because libolm overwrites the buffer. It has to succeed before Bytes or Mac is
// called, as both draw on the secret that the two keys make together.
Result<> Sas::SetTheirKey(std::string key) {
  if (Failed(olm_sas_set_their_key(sas_.get(), key.data(), key.size()))) return Error(olm_sas_last_error(sas_.get()));
  return {};
}

// Both sides get the same bytes if they pass the same `info` and count, so `info` must be put
// together in the same order on both devices.
std::string Sas::Bytes(std::string_view info, size_t count) const {
  std::string bytes(count, '\0');
  olm_sas_generate_bytes(sas_.get(), info.data(), info.size(), bytes.data(), bytes.size());
  return bytes;
}

std::string Sas::Mac(std::string_view text, std::string_view info) const {
  std::string mac(olm_sas_mac_length(sas_.get()), '\0');
  // The MAC is compared as base64 text, so the other device must encode it the same way. libolm's
  // other MAC functions can give a different text for the same input.
  olm_sas_calculate_mac_fixed_base64(sas_.get(), text.data(), text.size(), info.data(), info.size(), mac.data(),
                                     mac.size());
  return mac;
}

}  // namespace kesp::messaging::matrix::e2ee::olm
