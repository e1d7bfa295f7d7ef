// Chats and their messages, alike for every network.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration.h"
#include "base/json.h"
#include "base/time.h"

namespace kesp::messaging {

// One way to reach a person or a group: a chat as the address book sees it.
struct Endpoint {
  std::string key;
  std::string person;  // an id of the directory, or "contact:" or "group:" and the chat's name for anybody else
  std::string name;    // as spoken
  std::string network;
  std::string identity;  // the user's own account on that network; empty when it is not known
  std::string account;
  std::string chat;
  std::string handle;  // of the other one in a direct chat
  std::string phone;
  bool group = false;
  bool encrypted = false;  // and nothing here can encrypt, so that nothing can be sent
  bool e2ee = false;       // encrypted, and served
  Time last_at;
  int64_t unread = 0;
  std::string alias;
  std::string access;  // "full", or "unread" when nothing else may be read
  std::string linked;  // how the person was found: "voice", "link", "phone" or "name"
};
const json::Table& JsonTable(const Endpoint*);

struct Message {
  std::string id;
  std::string chat;
  std::string sender;  // the handle
  std::string sender_name;
  bool own = false;
  Time at;
  std::string kind;  // "text", "voice", "audio", "image", "video", "file", "document", "location", "sticker" or
                     // "undecryptable"
  std::string text;
  std::string caption;  // of anything that is no text
  Duration duration{};  // of what can be heard
  std::string mime;
  int64_t size = 0;
  std::string filename;
  std::string media;  // by which the provider finds the attachment; empty when there is none
  std::string thread;
  std::string reply_to;
  bool edited = false;
  bool unavailable = false;  // the attachment never arrived
  bool forgotten = false;    // it had been read, and its content is gone
  bool unread = false;
  std::string undecryptable;  // why it could not be decrypted
};
const json::Table& JsonTable(const Message*);

// Whether a file of this MIME type is one to read: a letter, a table, plain text.
bool IsDocumentType(std::string_view mime);

// A message made ready for reading out.
struct Item {
  Message message;
  std::string name;    // of the sender, as spoken
  std::string person;  // the sender's id in the directory
  std::string transcript;
  std::vector<std::string> secrets;  // kinds of what was blanked out: "password", "code", "iban"
};
const json::Table& JsonTable(const Item*);

// What is read out of one chat.
struct Group {
  Endpoint endpoint;
  std::string label;  // as spoken
  std::vector<Item> items;
  int64_t more = 0;    // messages left out
  int64_t hidden = 0;  // unread ones that could not be decrypted
  bool unread_only = false;
};
const json::Table& JsonTable(const Group*);

}  // namespace kesp::messaging
