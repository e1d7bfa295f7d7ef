// The ratchets of encrypted chats: what stands here is all that kesp uses of libolm. Keys, signatures and messages are
// texts in Base64 without "=". A pickle is an object as text, sealed with the key of the store.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/error.h"

struct OlmAccount;
struct OlmSession;
struct OlmInboundGroupSession;
struct OlmOutboundGroupSession;
struct OlmSAS;

namespace kesp::messaging::matrix::e2ee::olm {

// Clears an object of libolm before its memory goes.
struct Clear {
  void operator()(OlmAccount* account) const;
  void operator()(OlmSession* session) const;
  void operator()(OlmInboundGroupSession* session) const;
  void operator()(OlmOutboundGroupSession* session) const;
  void operator()(OlmSAS* sas) const;
};

// The secret keys of a device.
class Account final {
 public:
  static Account New();
  static Result<Account> FromPickle(std::string pickle, std::string_view key);
  std::string ToPickle(std::string_view key) const;

  const std::string& ed25519() const { return ed25519_; }        // which signs
  const std::string& curve25519() const { return curve25519_; }  // which others write to

  std::string Sign(std::string_view text) const;

  // Makes one-time keys, each for the first message of somebody else, and gives them by their ids. Beyond 100 the
  // oldest are forgotten.
  std::map<std::string, std::string> AddOneTimeKeys(size_t count);

 private:
  friend class Session;

  explicit Account(std::unique_ptr<OlmAccount, Clear> account);

  std::unique_ptr<OlmAccount, Clear> account_;
  std::string ed25519_;
  std::string curve25519_;
};

// What travels between two devices.
struct Message {
  bool first = false;  // it can begin a session on the other side
  std::string body;
};

// A ratchet between two devices. Each message changes it, so it is stored anew after each.
class Session final {
 public:
  // To a device that has this key, with a one-time key of its own.
  static Result<Session> To(const Account& account, std::string_view curve25519, std::string_view one_time_key);

  // As the first message of somebody else begins it. The account forgets the one-time key that it took.
  struct Begun;
  static Result<Begun> From(Account& account, std::string_view curve25519, const Message& message);

  static Result<Session> FromPickle(std::string pickle, std::string_view key);
  std::string ToPickle(std::string_view key) const;

  std::string Id() const;  // the same on both sides

  // Whether a first message is one of this session.
  bool Has(std::string_view curve25519, const Message& message) const;

  Message Encrypt(std::string_view text);
  Result<std::string> Decrypt(const Message& message);

 private:
  explicit Session(std::unique_ptr<OlmSession, Clear> session) : session_(std::move(session)) {}

  std::unique_ptr<OlmSession, Clear> session_;
};

struct Session::Begun {
  Session session;
  std::string text;
};

// What a device writes to a room with. It lives in memory alone.
class RoomSender final {
 public:
  RoomSender();

  std::string Id() const;
  std::string Key() const;  // opens what is written from now on; it goes to whoever may read that
  std::string Encrypt(std::string_view text);

 private:
  std::unique_ptr<OlmOutboundGroupSession, Clear> session_;
};

// The payload of an error when a message is older than what a key opens.
struct TooOld : Error::Detail {};

// What a device reads a room session with.
class RoomReader final {
 public:
  static Result<RoomReader> FromKey(std::string_view key);
  static Result<RoomReader> FromPickle(std::string pickle, std::string_view key);
  std::string ToPickle(std::string_view key) const;

  std::string Id() const;
  uint32_t First() const;  // the first message that it opens

  struct Opened {
    std::string text;
    uint32_t index = 0;  // the message's place in the session
  };
  Result<Opened> Decrypt(const std::string& body);

 private:
  explicit RoomReader(std::unique_ptr<OlmInboundGroupSession, Clear> session) : session_(std::move(session)) {}

  std::unique_ptr<OlmInboundGroupSession, Clear> session_;
};

// A secret that two sides agree on, and what both show of it.
class Sas final {
 public:
  Sas();

  std::string Key() const;
  Result<> SetTheirKey(std::string key);

  // Once their key is known.
  std::string Bytes(std::string_view info, size_t count) const;
  std::string Mac(std::string_view text, std::string_view info) const;  // "hkdf-hmac-sha256.v2"

 private:
  std::unique_ptr<OlmSAS, Clear> sas_;
};

}  // namespace kesp::messaging::matrix::e2ee::olm
