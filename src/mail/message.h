// Mails as mailboxes give them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"

namespace kesp::mail {

struct Address {
  std::string name;       // as the mail shows it; may be empty
  std::string email;      // in lower case
  bool stranger = false;  // has the name of somebody whom the user knows, and another address

  // As spoken: the name, else the address. A stranger's name comes with the domain: "Anna Berg (post.example)".
  std::string Label() const;

  bool operator==(const Address&) const = default;
};
const json::Table& JsonTable(const Address*);

struct Attachment {
  std::string name;
  std::string mime;
  int64_t size = 0;
  std::string id;  // by which the mailbox finds it
};
const json::Table& JsonTable(const Attachment*);

struct Message {
  std::string id;
  std::string thread;      // never empty
  std::string account;     // an id of the mail file
  std::string message_id;  // of the header, as are the references
  std::string references;
  Address from;
  std::vector<Address> reply_to;
  std::vector<Address> to;
  std::vector<Address> cc;
  std::string subject;
  Time date;                        // when it came
  std::string snippet;              // its first words
  std::string text;                 // all of it, with history and footers
  std::vector<std::string> labels;  // "INBOX", "UNREAD", "IMPORTANT" …
  bool unread = false;
  std::vector<Attachment> attachments;
  std::string kind;  // "newsletter" or "notification"; empty for a personal mail
  bool own = false;  // sent by the account itself

  bool IsAutomatic() const { return !kind.empty(); }
  bool HasLabel(std::string_view label) const;  // in any letter case
};
const json::Table& JsonTable(const Message*);

}  // namespace kesp::mail
