// Answers out of mails and their attachments.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "mail/documents/document.h"
#include "mail/item.h"
#include "mail/message.h"
#include "mail/plan.h"
#include "mail/query.h"
#include "mail/service.h"

namespace kesp::mail {

struct Question {
  std::string account;
  std::string text;  // in the user's words
  std::string language;
  Plan plan;
  std::vector<Query> queries = {};  // take the place of the plan's own
  std::string thread = {};          // answers from there, without a search
  std::string message = {};         // of that thread, which is meant
  bool deep = false;                // the user wants everything searched
  std::string clarification = {};   // the answer to an earlier question back
};

// What a question took.
struct Budget {
  std::string tier;
  std::vector<std::string> tiers;
  int64_t queries = 0;
  int64_t threads = 0;
  int64_t messages = 0;
  int64_t chars = 0;
  int64_t attachments = 0;
  int64_t pages = 0;
  int64_t model_calls = 0;
  int64_t tokens_est = 0;
  int64_t max_threads = 0;
  int64_t max_chars = 0;
  int64_t max_calls = 0;
  int64_t max_pages = 0;
};
const json::Table& JsonTable(const Budget*);

struct Answer {
  bool found = false;
  std::string text;
  std::vector<Message> sources;     // each once, that of the quotation first
  std::vector<Citation> citations;  // likewise
  std::string confidence;           // "high", "medium" or "low"
  bool model_read = false;          // rests on a scan, which only the model could read
  std::string clarify;              // a question back
  bool offer_deep = false;          // nothing was found, and a deeper search may help
  std::vector<Document> documents;
  std::vector<std::string> skipped;  // attachments that were not read
  int64_t considered = 0;            // messages that the model saw
  int64_t searched = 0;              // searches
  std::vector<std::string> rules;    // what was checked, for the action
  Budget budget;
};
const json::Table& JsonTable(const Answer*);

// `answer` holds what was gathered, also when this fails.
Result<> Ask(const Context& ctx, const Service& service, const Question& question, Answer& answer);

}  // namespace kesp::mail
