// Whose addresses a spoken name means.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "mail/message.h"
#include "mail/service.h"

namespace kesp::mail {

// Where to write to somebody. `person` is an id of the directory, or empty. Several addresses are a choice, unless they
// are all preferred ones.
struct Recipients {
  std::vector<Address> addresses;
  std::string source;  // "directory", or "history" for people who are known from earlier mails
};
Result<Recipients> FindRecipients(const Context& ctx, const Service& service, const std::string& account,
                                  std::string_view person, std::string_view spoken);

// Somebody whose mails may be meant.
struct SenderCandidate {
  std::string name;
  std::vector<std::string> match;  // what a query must look for: addresses, or the domain that stands for them all
  std::string domain;
  int64_t count = 0;  // of their mails

  std::string Label() const;  // "Anna Berg (post.example)"
};
const json::Table& JsonTable(const SenderCandidate*);

// Those who have written in the last two years, the most frequent first.
Result<std::vector<SenderCandidate>> FindSenders(const Context& ctx, const Service& service, const std::string& account,
                                                 std::string_view spoken);

}  // namespace kesp::mail
