// One search in a mailbox.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "mail/message.h"

namespace kesp::mail {

// All that is set must fit together. A term is an address, a name, a word or several.
struct Query {
  std::vector<std::string> from;                      // one of them is the sender
  std::vector<std::string> to;                        // one of them is a recipient
  std::vector<std::string> subject;                   // all stand there
  std::vector<std::string> words;                     // all stand anywhere
  std::vector<std::vector<std::string>> any_of;       // of each group one stands anywhere
  std::vector<std::vector<std::string>> subject_any;  // of each group one stands in the subject
  Time after;
  Time before;  // no more than this instant itself
  int64_t newer_than_days = 0;
  std::string label;
  bool unread = false;
  bool attachment = false;
  std::string filename;
  bool inbox = false;
  bool sent = false;  // by the account itself
};
const json::Table& JsonTable(const Query*);

// The query in the words of Gmail's search. Empty for one that asks for nothing; two that are written alike are one.
std::string GmailSearch(const Query& query);

bool Fits(const Query& query, const Message& message, const Time& now);

}  // namespace kesp::mail
