// The messaging file: the user's chat accounts, who they are there, and who is whom.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "messaging/chat.h"

namespace kesp::messaging {

// One of the user's accounts, a network, or both. What is empty fits every chat.
struct Default {
  std::string identity;
  std::string network;

  bool empty() const { return identity.empty() && network.empty(); }
  bool Fits(const Endpoint& endpoint) const;
};
const json::Table& JsonTable(const Default*);

// What of an account is seen at all.
struct Scope {
  std::vector<std::string> networks;
  std::vector<std::string> rooms;     // ids, "!…", and aliases, "#…"
  std::vector<std::string> contacts;  // whose direct chats are seen, "@…:…"
  bool linked = false;                // also the chats and people that links name
};
const json::Table& JsonTable(const Scope*);

// A device of its own in encrypted chats.
struct Encryption {
  std::string pickle_key_file;  // holds the key of the store
  std::string store;            // its path; one in the data folder when empty
  std::string send_trust;       // how well a device must be known to get keys: "cross_signed", "verified" or "all"
};
const json::Table& JsonTable(const Encryption*);

// An account on a Matrix homeserver.
struct Account {
  std::string name;
  std::string homeserver;
  std::string user_id;
  std::string access_token_file;
  std::string device_id;
  bool allow_http = false;
  std::optional<Scope> scope;                     // everything without one
  std::string access;                             // "full", or "unread" when nothing else may be read
  std::map<std::string, std::string> access_for;  // by a room, an alias or the other one's user id
  std::string read_receipts;                      // "private" or "public"
  bool redact_secrets_off = false;
  std::optional<Encryption> e2ee;
};
const json::Table& JsonTable(const Account*);

// The user on one network, over one account.
struct Identity {
  std::string id;
  std::string name;
  std::vector<std::string> aliases;
  std::string account;
  std::string network;
  std::string login;  // that the bridge has for it
  bool usual = false;
};
const json::Table& JsonTable(const Identity*);

// How bridges show the people of their networks.
struct Bridges {
  std::string receiver_field;
  std::optional<std::map<std::string, std::string>> ghosts;  // patterns of user ids, by network
  std::vector<std::string> name_suffixes;
  std::map<std::string, std::string> login_spaces;  // rooms, by identity
  std::map<std::string, std::string> login_ghosts;  // user ids, by identity
  std::optional<std::vector<std::string>> bots;     // patterns of user ids
};
const json::Table& JsonTable(const Bridges*);

// A chat, handle, number or name that belongs to somebody of the directory.
struct Link {
  std::string person;
  std::string chat;
  std::string handle;
  std::string phone;
  std::string name;
  std::string identity;  // whose chats count; all when empty
  std::string network;   // likewise
};
const json::Table& JsonTable(const Link*);

struct Config {
  // Reads and checks the file, and completes it.
  static Result<Config> Load(const std::string& path);

  std::string provider;  // "matrix" or "memory"
  std::string fixture;   // the file that plays the networks; found from the working folder
  std::vector<Account> accounts;
  std::vector<Identity> identities;  // at least one
  Bridges bridges;
  std::vector<Link> links;
  std::map<std::string, Default> defaults;  // by person
  std::string min_level;                    // the least one of a message: "S", "J" or "E"
  std::string mark_read;                    // "never" or "when_spoken"
  bool publish_content = false;             // has no effect: nothing is published
  std::string discovered_class;             // of people who are known from chats alone
  std::string state_file;

  // The names of the user's accounts, in lower case, as people may say them.
  std::vector<std::string> Words() const;

  // The way that somebody asked for: `channel` are the words for a network, `identity` those for one of the user's
  // accounts. None when no account is called so, or when the two do not go together.
  std::optional<Default> ParseVia(std::string_view channel, std::string_view identity) const;

  const Identity* FindIdentity(std::string_view id) const;  // null for none

  // As spoken: "WhatsApp", "Signal Büro".
  std::string Label(const Endpoint& endpoint) const;
  std::string Label(const Default& way) const;

  // The rooms and people that an account's scope names, those of links included where it says so. Each stands once.
  std::vector<std::string> RoomsOf(const Account& account) const;
  std::vector<std::string> ContactsOf(const Account& account) const;
};
const json::Table& JsonTable(const Config*);

}  // namespace kesp::messaging
