// What is told of a mail.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"

namespace kesp::mail {

// A mail as it is listed, read aloud and remembered between two utterances.
struct Item {
  std::string id;
  std::string thread;
  std::string account;
  std::string from;   // the sender as spoken
  std::string email;  // the sender's address
  std::string subject;
  Time date;
  std::string gist;                      // the mail in one or two sentences
  std::string text;                      // for reading aloud
  bool cut = false;                      // `text` is not all of it
  std::vector<std::string> attachments;  // their names
  std::string kind;                      // "newsletter" or "notification"; empty for a personal mail
  bool unread = false;
};
const json::Table& JsonTable(const Item*);

// Where in the mailbox an answer stands.
struct Citation {
  std::string message_id;
  std::string attachment;  // its name, when the answer stands in one
  int64_t page = 0;        // of the attachment; 0 when it has none
};
const json::Table& JsonTable(const Citation*);

}  // namespace kesp::mail
