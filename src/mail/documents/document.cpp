#include "mail/documents/document.h"

#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "mail/charset.h"
#include "mail/documents/docx.h"
#include "mail/documents/pdf.h"
#include "mail/html.h"
#include "messaging/secrets.h"

namespace kesp::mail {
namespace {

constexpr std::string_view kPdf = "application/pdf";
constexpr std::string_view kDocx = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";
constexpr std::string_view kTextExtensions[] = {".txt", ".csv", ".md", ".ics", ".vcf"};

// ".pdf"; empty for none.
std::string Extension(std::string_view name) {
  const size_t dot = name.find_last_of("./");
  return dot == name.npos || name[dot] == '/' ? "" : text::Lower(name.substr(dot));
}

// Reads attachments one after the other, as long as there is a budget.
class Reader final {
 public:
  Reader(const Context& ctx, Provider& provider, const Config& config, const std::string& account,
         const DocumentBudget& budget)
      : ctx_(ctx), provider_(provider), config_(config), account_(account), budget_(budget) {}

  void Read(const std::string& message, const Attachment& attachment) {
    const std::string_view kind = DocumentKind(attachment.name, attachment.mime);
    if (kind.empty()) return;
    const Result<> read = Add(message, attachment, kind);
    if (!read) documents_.skipped.push_back(attachment.name);
  }

  Documents Take() { return std::move(documents_); }

 private:
  Result<> Add(const std::string& message, const Attachment& attachment, std::string_view kind) {
    const int64_t count = static_cast<int64_t>(documents_.read.size());
    if (count >= budget_.files || characters_ >= budget_.characters ||
        attachment.size > config_.attachments.max_bytes || (kind == "pdf" && documents_.pages >= budget_.pages)) {
      return Error("attachment: too much");
    }
    const Context within = ctx_.Within(Times(config_.timeout, 2));
    std::string data = TRY(provider_.Fetch(within, account_, message, attachment));
    if (data.empty() || std::cmp_greater(data.size(), config_.attachments.max_bytes)) {
      return Error("attachment: empty or too large");
    }
    const Extracted extracted = TRY(Extract(ctx_, kind, data, budget_.pages - documents_.pages));
    Document document = {.message_id = message,
                         .ref = Format("a{}", count + 1),
                         .name = attachment.name,
                         .kind = std::string(kind),
                         .pages = extracted.pages,
                         .read = extracted.read,
                         .cut = extracted.read < extracted.pages,
                         .scan = extracted.scan};
    documents_.pages += extracted.read;
    if (!extracted.scan) {
      AddText(document, extracted.text);
    } else if (config_.attachments.model_files) {
      document.file = {.name = attachment.name, .type = std::string(kPdf), .data = std::move(data)};
    }
    documents_.read.push_back(std::move(document));
    return {};
  }

  // Hides secrets before it cuts, since half a secret looks like none. What lies far behind the cut is not looked at.
  void AddText(Document& document, std::string_view text) {
    constexpr size_t kLongestSecret = 10'000;
    const auto left = static_cast<size_t>(budget_.characters - characters_);
    const std::string_view start = text::First(text::Trim(text), left + kLongestSecret);
    messaging::Redacted redacted = messaging::RedactSecrets(start, messaging::BankAccounts::kKept);
    document.text = text::Truncate(redacted.text, left);
    document.cut |= document.text != redacted.text;
    document.secrets = std::move(redacted.kinds);
    characters_ += static_cast<int64_t>(text::CountCharacters(document.text));
  }

  const Context& ctx_;
  Provider& provider_;
  const Config& config_;
  const std::string& account_;
  const DocumentBudget& budget_;
  Documents documents_;
  int64_t characters_ = 0;
};

}  // namespace

JSON_FIELDS(Document,
            Field("message_id", &Document::message_id),
            Field("ref", &Document::ref),
            Field("name", &Document::name),
            Field("kind", &Document::kind),
            Field("pages", &Document::pages, kOmitEmpty),
            Field("read", &Document::read, kOmitEmpty),
            Field("cut", &Document::cut, kOmitEmpty),
            Field("scan", &Document::scan, kOmitEmpty),
            Field("secrets", &Document::secrets, kOmitEmpty))

std::string_view DocumentKind(std::string_view name, std::string_view mime) {
  const std::string type = text::Lower(mime);
  const std::string extension = Extension(name);
  if (type == kPdf || extension == ".pdf") return "pdf";
  if (type.starts_with("text/html") || extension == ".html" || extension == ".htm") return "html";
  if (type.starts_with("text/") || Contains(kTextExtensions, extension)) return "text";
  return type == kDocx || extension == ".docx" ? "docx" : "";
}

Result<Extracted> Extract(const Context& ctx, std::string_view kind, const std::string& data, int64_t max_pages) {
  if (kind == "pdf") return ReadPdf(ctx, data, max_pages);
  if (kind == "docx") {
    std::string text = TRY(ReadDocx(data));
    return Extracted{.text = std::move(text)};
  }
  if (kind == "html") return Extracted{.text = TextOfHtml(ToUtf8(data))};
  if (kind == "text") return Extracted{.text = Visible(ToUtf8(data))};
  return Error("attachment: not readable");
}

Documents ReadDocuments(const Context& ctx, Provider& provider, const Config& config, const std::string& account,
                        const std::vector<Message>& messages, const DocumentBudget& budget) {
  if (config.attachments.off) return {};
  Reader reader(ctx, provider, config, account, budget);
  for (const Message& message : messages) {
    for (const Attachment& attachment : message.attachments) reader.Read(message.id, attachment);
  }
  return reader.Take();
}

}  // namespace kesp::mail
