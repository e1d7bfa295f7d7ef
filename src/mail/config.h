// The mail file: the user's mailboxes, and how much of them is read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration_text.h"
#include "base/json.h"
#include "google/account.h"

namespace kesp::mail {

struct Account {
  std::string id;  // by which mailboxes know it
  std::string name;
  std::vector<std::string> aliases;
  bool usual = false;  // where none is named
  std::string address;
  std::string from_name;
  std::string signature;  // "none" for none; the mailbox's own when empty
  std::string signature_file;
  std::optional<google::Account> google;
};
const json::Table& JsonTable(const Account*);

struct Limits {
  int64_t overview = 0;        // mails of a list
  int64_t search_results = 0;  // of a search
  int64_t qa_threads = 0;      // that a question reads
  int64_t qa_chars = 0;        // of each mail that a model sees
  int64_t qa_total = 0;        // of all of them
  int64_t spoken_chars = 0;    // of a mail that is read aloud
  int64_t new_days = 0;        // how old a new mail may be
};
const json::Table& JsonTable(const Limits*);

// How far questions search: first the inbox, then all mail, then, when the user wants it, as deep as it goes.
struct SearchLimits {
  int64_t inbox_days = 0;
  int64_t wide_days = 0;
  int64_t wide_threads = 0;
  int64_t deep_threads = 0;
  int64_t deep_chars = 0;
  int64_t model_calls = 0;
  int64_t deep_model_calls = 0;
  std::optional<bool> ask_before_deep;  // yes when unset
  DurationText deep_interim;            // after which the user hears that it takes longer
  DurationText deep_timeout;
};
const json::Table& JsonTable(const SearchLimits*);

struct AttachmentLimits {
  bool off = false;
  int64_t max_bytes = 0;
  int64_t max_files = 0;
  int64_t max_pages = 0;
  int64_t deep_pages = 0;
  int64_t max_chars = 0;     // of each
  bool model_files = false;  // a model may see what is scanned
};
const json::Table& JsonTable(const AttachmentLimits*);

struct BriefingLimits {
  bool no_model = false;
  int64_t max = 0;                    // mails that are looked at
  std::vector<std::string> keywords;  // that make a mail important
};
const json::Table& JsonTable(const BriefingLimits*);

struct Config {
  // Reads and checks the file, and completes it: all limits are set then, and one account is the usual one.
  static Result<Config> Load(const std::string& path);

  std::string provider;  // "gmail" or "memory"
  std::string fixture;   // the file that plays the mailbox; found from the working folder
  std::vector<Account> accounts;
  std::string mark_read;  // "never" or "when_spoken"
  std::string deliver;    // "draft_first" or "send"
  std::string tone;
  std::string language;  // of new mails; the user's own when empty
  Limits limits;
  SearchLimits search;
  AttachmentLimits attachments;
  BriefingLimits briefing;
  DurationText timeout;      // of each request to a mailbox
  DurationText llm_timeout;  // of each answer of a model
  std::vector<std::string> newsletter_senders;
  std::string state_file;

  // The id of the account that somebody calls so; the usual one for no words. None when no account is called so.
  std::optional<std::string> ParseAccount(std::string_view spoken) const;

  const Account* Find(std::string_view account) const;  // null for none
};
const json::Table& JsonTable(const Config*);

}  // namespace kesp::mail
