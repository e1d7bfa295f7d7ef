// Attachments as texts.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "mail/config.h"
#include "mail/message.h"
#include "mail/provider.h"
#include "models/model.h"

namespace kesp::mail {

// An attachment that was read.
struct Document {
  std::string message_id;  // of the mail that brought it
  std::string ref;         // "a1", "a2" …, by which a model cites it
  std::string name;
  std::string kind;                  // "pdf", "html", "text" or "docx"
  int64_t pages = 0;                 // of a PDF
  int64_t read = 0;                  // how many of them were read
  std::string text;                  // without secrets; "[Seite 2]" begins a page
  bool cut = false;                  // there is more
  bool scan = false;                 // pictures of pages, without a text
  std::optional<models::File> file;  // a scan, for models that can look at it
  std::vector<std::string> secrets;  // the kinds of those that were blanked out
};
const json::Table& JsonTable(const Document*);

// "pdf", "html", "text" or "docx"; empty for what cannot be read.
std::string_view DocumentKind(std::string_view name, std::string_view mime);

struct Extracted {
  std::string text;
  int64_t pages = 0;  // of a PDF
  int64_t read = 0;
  bool scan = false;
};

// The text of a file, with at most so many pages of a PDF, or all when that is 0. Takes a few seconds and some memory
// at most, whatever the file is.
Result<Extracted> Extract(const Context& ctx, std::string_view kind, const std::string& data, int64_t max_pages);

// How much is read of several attachments together.
struct DocumentBudget {
  int64_t files = 0;
  int64_t pages = 0;
  int64_t characters = 0;
};

struct Documents {
  std::vector<Document> read;  // in the order of the messages
  int64_t pages = 0;
  std::vector<std::string> skipped;  // names of those that a reader could have read, but were too much or broken
};

// The attachments of these messages, as far as the mail file lets them be read.
Documents ReadDocuments(const Context& ctx, Provider& provider, const Config& config, const std::string& account,
                        const std::vector<Message>& messages, const DocumentBudget& budget);

}  // namespace kesp::mail
