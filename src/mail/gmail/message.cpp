/*
 * Builds a Message from the JSON that Gmail gives for one mail. ReadMessage gathers the headers,
 * decodes them, then lets ReadParts walk the tree of parts for the text and the attachments.
 * Labels, sender and headers have to be in place before the kind is decided at the end. Missing or
 * odd fields become empty values instead of errors.
 */
#include "mail/gmail/message.h"

#include <string_view>
#include <utility>

#include "base/hash.h"
#include "base/http/message.h"
#include "base/number.h"
#include "base/text.h"
#include "google/api.h"
#include "mail/charset.h"
#include "mail/gmail/headers.h"
#include "mail/html.h"
#include "mail/kind.h"

namespace kesp::mail {
namespace {

bool IsBlank(std::string_view text) { return text::Trim(text).empty(); }

// The text of one part of a mail.
struct Body {
  std::string text;
  bool is_html = false;
};

// What the mail says: the plain form where it comes in several, else its first text. Attachments are collected on the
// way, and attached mails are somebody else's words.
Body ReadParts(const json::Value& part, std::vector<Attachment>& attachments) {
  const std::string& name = part["filename"].TextOrEmpty();
  const std::string type = text::Lower(part["mimeType"].TextOrEmpty());
  // Asked before the type, so a text file with a name is an attachment and never the text of the
  // mail.
  if (!name.empty()) {
    constexpr size_t kMost = 50;  // a stranger's mail may have thousands, and each listed item names them all
    // Further files are dropped without a trace in the result.
    if (attachments.size() == kMost) return {};
    // Null where the size is missing or no number; it then counts as 0.
    const int64_t* size = part["body"]["size"].Int();
    attachments.push_back({.name = name,
                           .mime = part["mimeType"].TextOrEmpty(),
                           .size = size != nullptr ? *size : 0,
                           .id = part["body"]["attachmentId"].TextOrEmpty()});
    return {};
  }
  if (type == "text/plain" || type == "text/html") {
    // Gmail hands out UTF-8, whatever the header of the part says.
    return {ToUtf8(FromBase64(part["body"]["data"].TextOrEmpty()).value_or("")), type == "text/html"};
  }
  Body chosen;
  // Returns before the children are visited, so the files of an attached mail aren't listed
  // either.
  if (type.starts_with("message/")) return chosen;
  // Goes on after a text is chosen, because later children may still hold attachments.
  for (const json::Value& child : part["parts"].ListOrEmpty()) {
    Body body = ReadParts(child, attachments);
    // For {html, plain} in an alternative the HTML is chosen first and the plain form then
    // replaces it. In multipart/mixed the same plain part would be a footer, and the HTML stays.
    const bool is_better = type == "multipart/alternative" && chosen.is_html && !body.is_html;
    if (!IsBlank(body.text) && (IsBlank(chosen.text) || is_better)) chosen = std::move(body);
  }
  return chosen;
}

// "1798711200500" gives 1798711200 seconds and 500,000,000 nanoseconds. What is no number or is
// negative gives the unset time.
Time ReadInstant(const std::string& milliseconds) {
  const int64_t count = ParseNumber<int64_t>(milliseconds).value_or(-1);
  if (count < 0) return {};
  return Time(count / 1000, static_cast<int32_t>(count % 1000 * 1'000'000));
}

}  // namespace

Message ReadMessage(const json::Value& message, const Zone& zone, const std::vector<std::string>& newsletter_senders) {
  const json::Value& payload = message["payload"];
  http::Headers headers;
  for (const json::Value& header : payload["headers"].ListOrEmpty()) {
    headers.push_back({header["name"].TextOrEmpty(), header["value"].TextOrEmpty()});
  }
  const auto header = [&headers](std::string_view name) { return http::Find(headers, name); };

  Message read = {
      .id = message["id"].TextOrEmpty(),
      .thread = message["threadId"].TextOrEmpty(),
      .message_id = std::string(text::Trim(header("Message-ID"))),
      .references = std::string(text::Trim(header("References"))),
      .reply_to = ReadAddresses(header("Reply-To")),
      .to = ReadAddresses(header("To")),
      .cc = ReadAddresses(header("Cc")),
      .subject = ReadText(header("Subject")),
      .date = ReadInstant(message["internalDate"].TextOrEmpty()),
      .snippet = Visible(WithoutReferences(message["snippet"].TextOrEmpty())),
  };
  // A mail without a thread counts as a thread of its own.
  if (read.thread.empty()) read.thread = read.id;
  // From may name several people; the first one counts. With none, the sender stays empty.
  if (std::vector<Address> from = ReadAddresses(header("From")); !from.empty()) read.from = std::move(from.front());
  // The time from Gmail goes first; the header, which the sender wrote, only fills in for it.
  if (!read.date.IsSet()) read.date = ReadDate(header("Date"));
  if (read.date.IsSet()) read.date = read.date.In(zone);

  for (const json::Value& label : message["labelIds"].ListOrEmpty()) read.labels.push_back(label.TextOrEmpty());
  // Both flags are read off the labels, so the loop above has to come first.
  read.unread = read.HasLabel("UNREAD");
  read.own = read.HasLabel("SENT");

  Body body = ReadParts(payload, read.attachments);
  read.text = body.is_html ? TextOfHtml(body.text) : std::move(body.text);
  // Covers mails with only files or attached mails, and HTML that comes out blank.
  if (IsBlank(read.text)) read.text = read.snippet;
  read.kind = Classify(headers, read.labels, read.from.email, newsletter_senders);
  return read;
}

}  // namespace kesp::mail
