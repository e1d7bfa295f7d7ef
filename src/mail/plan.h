// What a question to the mailbox looks for, and where.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "mail/config.h"
#include "mail/query.h"

namespace kesp::mail {

struct Plan {
  std::vector<std::string> senders;       // addresses, or parts of them
  std::vector<std::string> sender_names;  // as spoken, where no address is known
  std::vector<std::string> terms;         // the first counts most
  std::string fact;                       // "date", "amount", "address", "phone", "iban", or empty
  bool attachment = false;                // the question is about one
  bool latest = false;                    // about the senders' latest mail alone
  Time after;
  Time before;

  bool empty() const { return senders.empty() && sender_names.empty() && terms.empty(); }
};
const json::Table& JsonTable(const Plan*);

// The forms in which a word may stand in mails, itself first.
std::vector<std::string> Variants(std::string_view word);

// Those of the first terms, a group for each.
std::vector<std::vector<std::string>> Groups(const Plan& plan, size_t terms);

// The searches of a step, from narrow to wide, each once. A step is "inbox", "wide", "deep" or "latest".
std::vector<Query> Queries(const Plan& plan, std::string_view step, const SearchLimits& limits);

}  // namespace kesp::mail
