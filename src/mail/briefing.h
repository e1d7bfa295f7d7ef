// What is important among the new mails.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "mail/ask.h"
#include "mail/message.h"
#include "mail/service.h"

namespace kesp::mail {

struct BriefItem {
  Message message;
  std::vector<std::string> signals;  // why it may matter: "direct", "contact", "thread", "important", "starred",
                                     // "keyword" and "unread"
  std::string keyword;
  int64_t score = 0;
  std::string gist;
  bool important = false;
};
const json::Table& JsonTable(const BriefItem*);

struct Briefing {
  std::vector<BriefItem> important;
  std::vector<BriefItem> other;
  std::vector<Message> automatic;
  bool by_model = false;
  std::vector<std::string> rules;
  Budget budget;
};

Result<Briefing> Brief(const Context& ctx, const Service& service, const std::string& account,
                       std::string_view language);

}  // namespace kesp::mail
