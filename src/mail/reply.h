// What a model is shown of the mailbox for a question, and what it says.
#pragma once

#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/zone.h"
#include "mail/ask.h"
#include "mail/documents/document.h"
#include "mail/message.h"
#include "mail/service.h"

namespace kesp::mail {

// A mail with as much of its letter as the model sees.
struct Excerpt {
  Message message;
  std::string text;
  std::string block;  // as they stand in the prompt
};
Excerpt ExcerptOf(const Message& message, std::string text, const Zone& zone);

struct Shown {
  std::vector<Excerpt> mails;
  std::vector<Document> documents;
};

struct Reply {
  bool found = false;
  std::string answer;
  std::vector<json::Value> sources;   // objects with "id", "attachment" and "page"; some models write the id alone
  std::vector<std::string> evidence;  // quotations
  std::string confidence;
  bool needs_deeper = false;  // it is likely to stand in what was not shown
  std::string clarify;
};
const json::Table& JsonTable(const Reply*);

// Counts the call into the answer's budget. A reply that nobody can read finds nothing.
Result<Reply> AskModel(const Context& ctx, const Service& service, const Question& question, const Shown& shown,
                       Answer& answer);

}  // namespace kesp::mail
