// What chat networks offer, alike for all of them.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/time.h"
#include "messaging/chat.h"

namespace kesp::messaging {

// An error of the kind "auth", "encrypted", "forbidden", "not_configured", "not_found", "relogin", "unavailable",
// "unknown_login" or "untrusted" that nobody tries again later: "messaging: encrypted: encrypted chat". Its payload is
// a capability::Failure.
Error Failed(std::string_view kind, std::string_view message);

// The other one in a direct chat.
struct Peer {
  std::string handle;
  std::string name;
  std::string phone;
};
const json::Table& JsonTable(const Peer*);

struct Chat {
  std::string id;  // the account, "/" and what the network calls it
  std::string account;
  std::string network;
  std::string login;  // the user's own on the network; empty when it is not known
  std::string name;
  bool group = false;
  bool encrypted = false;
  bool e2ee = false;  // encrypted, and the account has a device that can read and write there
  std::optional<Peer> peer;
  Time last_at;
  int64_t unread = 0;  // messages of others
  std::string alias;
  std::string access;  // "full", also when empty, or "unread" when nothing else may be read
};
const json::Table& JsonTable(const Chat*);

// A text on its way into a chat, or a reaction.
struct Outgoing {
  std::string chat;
  std::string text;
  std::string emoji = {};     // a reaction to the message `reply_to`, in place of a text
  std::string reply_to = {};  // the message that is answered; empty for none
  std::string thread = {};    // the first message of the thread that it joins; empty for none
  std::string key;            // never empty; what comes twice with one key is one message
};

// All operations may be called from many requests at once.
class Provider {
 public:
  virtual ~Provider() = default;

  // Every chat that there is now, always in the same order. Soon after a start it may take a few seconds.
  virtual Result<std::vector<Chat>> Chats(const Context& ctx) = 0;

  // The newest `limit` messages of a chat, oldest first.
  virtual Result<std::vector<Message>> Messages(const Context& ctx, const std::string& chat, size_t limit) = 0;

  // The bytes of the message's attachment.
  virtual Result<std::string> Media(const Context& ctx, const Message& message) = 0;

  // Gives the id of the new message or reaction.
  virtual Result<std::string> Send(const Context& ctx, const Outgoing& outgoing) = 0;

  // Marks the chat read up to this message, which counts too.
  virtual Result<> MarkRead(const Context& ctx, const std::string& chat, const std::string& message) = 0;

  // Calls `changed` whenever something has come in, from a thread of the provider's own; one after the other. A later
  // call takes the place of an earlier one, and an empty function ends it: it is not running any more then.
  virtual void Watch(std::function<void()> changed) = 0;
};

}  // namespace kesp::messaging
