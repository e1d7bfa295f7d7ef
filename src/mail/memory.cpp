/*
 * Plays a mailbox, and if wanted a model, from one JSON file. Load reads the file into messages,
 * senders, attachment contents and scripted replies, fills in what the messages leave out, and
 * hands it all to the private constructor. After that only the read marks and the outbox change,
 * and one mutex guards both the messages and the outbox; senders and contents are constant and are
 * read without it. Searches and threads return copies, so callers hold nothing that a later
 * MarkRead could change.
 */
#include "mail/memory.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "base/contains.h"
#include "base/file.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "mail/documents/document.h"
#include "mail/documents/pdf_writer.h"
#include "mail/html.h"
#include "mail/kind.h"

namespace kesp::mail {
namespace {

// A message of the file, beside what it has in common with all others.
struct Written {
  Message message;
  std::string html;                            // where it has no text
  std::map<std::string, std::string> headers;  // that tell newsletters from letters
};
// The fields of the message stand at the same level in the file as "html" and "headers", not in an
// object of their own.
JSON_FIELDS(Written,
            Inline(&Written::message),
            Field("html", &Written::html),
            Field("headers", &Written::headers))

// Of an attachment. The pages of a PDF stand with form feeds between them.
struct Content {
  std::string text;
  bool scan = false;
};
JSON_FIELDS(Content,
            Field("content", &Content::text),
            Field("scan", &Content::scan))

struct Contents {
  std::vector<Content> attachments;
};
JSON_FIELDS(Contents,
            Field("attachments", &Contents::attachments))

struct Line {
  std::string name;                // of the form that is asked for
  // With no words here, the line answers any question that asks for its form.
  std::vector<std::string> match;  // words that all stand in the question
  json::Raw reply;
};
JSON_FIELDS(Line,
            Field("name", &Line::name),
            Field("match", &Line::match),
            Field("reply", &Line::reply))

struct File {
  std::map<std::string, Sender> accounts;
  std::vector<Written> messages;
  std::vector<Line> replies;
};
JSON_FIELDS(File,
            Field("accounts", &File::accounts),
            Field("messages", &File::messages),
            Field("replies", &File::replies))

// The same file again, for the part of it that no message has elsewhere.
struct FileOfContents {
  // Has one entry for each message of File, in the same order, since both are read from the same
  // array. Load relies on this to pair them by index.
  std::vector<Contents> messages;
};
JSON_FIELDS(FileOfContents,
            Field("messages", &FileOfContents::messages))

// Says its lines, whatever else the prompt asks for.
class Scripted final : public models::Model {
 public:
  explicit Scripted(std::vector<Line> lines) : lines_(std::move(lines)) {}

  // The first line that fits wins, so in the file special lines must stand before general ones for
  // the same form. Each line can be used again and again. A prompt without a form has the empty
  // name and is answered only by lines without a name.
  Result<models::Said> Ask(const Context&, const models::Prompt& prompt) const override {
    const std::string name = prompt.form ? prompt.form->name : "";
    std::string asked;
    // The line break keeps the end of one message and the start of the next from forming a word
    // that neither contains.
    for (const models::Message& message : prompt.messages) asked += text::Lower(message.text) + "\n";
    const auto fits = [&](const Line& line) {
      return line.name == name &&
             std::ranges::all_of(line.match, [&](std::string_view word) { return asked.contains(text::Lower(word)); });
    };
    const auto line = std::ranges::find_if(lines_, fits);
    // A question nobody wrote a reply for is reported like a failure of the server, with the name
    // of the form to find it by.
    if (line == lines_.end()) {
      return Error(Format("scripted model: no reply for {}", name), capability::Failure("server"));
    }
    return models::Said{.text = line->reply.text, .model = "scripted"};
  }

 private:
  const std::vector<Line> lines_;
};

// Fills in only what the file leaves empty: a written text goes before the HTML, and a written
// kind before what Classify would find.
Message Complete(Written written, const std::vector<std::string>& newsletter_senders) {
  Message message = std::move(written.message);
  if (message.text.empty()) message.text = TextOfHtml(written.html);
  if (message.thread.empty()) message.thread = message.id;
  // Labels can set these flags but not clear them: a message marked as own stays so without
  // "SENT".
  message.own = message.own || message.HasLabel("SENT");
  message.unread = message.unread || message.HasLabel("UNREAD");
  if (message.kind.empty()) {
    http::Headers headers;
    for (const auto& [name, value] : written.headers) headers.push_back({name, value});
    message.kind = Classify(headers, message.labels, message.from.email, newsletter_senders);
  }
  int number = 0;
  for (Attachment& attachment : message.attachments) {
    if (attachment.id.empty()) attachment.id = Format("{}-att{}", message.id, number);
    // Counts attachments that have an id too, so that a made-up id tells the position: the second
    // attachment of "m1" is "m1-att1", whether or not the first has an id.
    ++number;
  }
  return message;
}

std::string BytesOf(const Attachment& attachment, const Content& content) {
  // A scan is a PDF with one page and no text on it, whatever text the file gives.
  if (content.scan) return WritePdf({""});
  // Empty content stays empty even for a PDF, because Fetch takes emptiness as the sign that the
  // file has none. Other kinds of documents get their text as it is.
  if (content.text.empty() || DocumentKind(attachment.name, attachment.mime) != "pdf") return content.text;
  std::vector<std::string> pages;
  for (const std::string_view page : text::Split(content.text, "\f")) pages.emplace_back(page);
  return WritePdf(pages);
}

// A message that names no account belongs to all of them.
bool IsOf(const Message& message, const std::string& account) {
  return message.account.empty() || message.account == account;
}

}  // namespace

// Gathers what Load builds step by step, because most members of Memory are const and can be set
// only when it is constructed.
struct Memory::Parts {
  std::map<std::string, Sender> senders;
  std::map<std::pair<std::string, std::string>, std::string> files;
  std::shared_ptr<const models::Model> model;
  std::vector<Message> messages;
};

Result<std::shared_ptr<Memory>> Memory::Load(const std::string& path,
                                             const std::vector<std::string>& newsletter_senders, Now now) {
  const std::string text = TRY(Wrap("mail fixture", file::Read(path)));
  const std::string where = "mail fixture " + path;
  File file = TRY(Wrap(where, json::Read<File>(text)));
  // Reads the same text a second time for the contents, which Attachment does not carry.
  const FileOfContents contents = TRY(Wrap(where, json::Read<FileOfContents>(text)));

  Parts parts = {.senders = std::move(file.accounts)};
  for (size_t i = 0; i < file.messages.size(); ++i) {
    Message message = Complete(std::move(file.messages[i]), newsletter_senders);
    for (size_t j = 0; j < message.attachments.size(); ++j) {
      const Attachment& attachment = message.attachments[j];
      // Uses the index in the file, not the one in `parts.messages`, which falls behind as soon as
      // a draft is left out. If two attachments have the same pair of ids, the first content
      // stays.
      parts.files.try_emplace({message.id, attachment.id}, BytesOf(attachment, contents.messages[i].attachments[j]));
    }
    // Drafts are dropped here, so neither searches nor threads find them.
    if (!message.HasLabel("DRAFT")) parts.messages.push_back(std::move(message));
  }
  if (!file.replies.empty()) parts.model = std::make_shared<Scripted>(std::move(file.replies));
  // The constructor is private, so std::make_shared could not call it.
  return std::shared_ptr<Memory>(new Memory(std::move(parts), std::move(now)));
}

Memory::Memory(Parts parts, Now now)
    : senders_(std::move(parts.senders)),
      files_(std::move(parts.files)),
      model_(std::move(parts.model)),
      now_(std::move(now)),
      messages_(std::move(parts.messages)) {}

std::vector<Memory::Handed> Memory::Outbox() const {
  const std::unique_lock lock(mutex_);
  return outbox_;
}

Result<Found> Memory::Search(const Context&, const std::string& account, const Query& query, size_t limit) {
  // Asked once and before locking: all messages are measured against the same moment, and a clock
  // given by the caller does not run under the mutex.
  const Time now = now_();
  const std::unique_lock lock(mutex_);
  Found found;
  std::ranges::copy_if(messages_, std::back_inserter(found.messages),
                       [&](const Message& message) { return IsOf(message, account) && Fits(query, message, now); });
  std::ranges::stable_sort(found.messages, std::greater(), &Message::date);
  // Taken before the list is shortened, so that a caller can tell there is more: 30 fits with a
  // limit of 10 give 10 messages and an estimate of 30.
  found.estimate = std::ssize(found.messages);
  if (limit > 0 && found.messages.size() > limit) found.messages.resize(limit);
  return found;
}

Result<std::vector<Message>> Memory::Thread(const Context&, const std::string& account, const std::string& thread) {
  const std::unique_lock lock(mutex_);
  std::vector<Message> messages;
  std::ranges::copy_if(messages_, std::back_inserter(messages),
                       [&](const Message& message) { return IsOf(message, account) && message.thread == thread; });
  // A thread that exists only in another account is reported the same way as one that does not
  // exist.
  if (messages.empty()) return Failed("not_found", "no such thread", true);
  // Oldest first, the reverse of Search.
  std::ranges::stable_sort(messages, {}, &Message::date);
  return messages;
}

Result<std::string> Memory::Fetch(const Context&, const std::string&, const std::string& message,
                                  const Attachment& attachment) {
  const auto file = files_.find({message, attachment.id});
  if (file == files_.end()) return Failed("not_found", "no such attachment", true);
  // Tells an attachment that is listed without content from one that is unknown, by its message
  // only; the code is the same.
  if (file->second.empty()) return Failed("not_found", "no content in the fixture", true);
  return file->second;
}

Result<Sender> Memory::SenderOf(const Context&, const std::string& account) {
  const auto sender = senders_.find(account);
  if (sender == senders_.end()) return Failed("not_found", "no send-as identity", true);
  return sender->second;
}

Result<Sent> Memory::Send(const Context&, const std::string& account, const std::string& raw,
                          const std::string& thread) {
  return Take({account, thread, raw, false});
}

Result<Sent> Memory::Draft(const Context&, const std::string& account, const std::string& raw,
                           const std::string& thread) {
  return Take({account, thread, raw, true});
}

// Sent mails and drafts share one outbox and one count. The number is taken under the same lock
// that adds the mail, so no two get the same id; the first is "out-1".
Sent Memory::Take(Handed mail) {
  const std::unique_lock lock(mutex_);
  const std::string id = Format("out-{}", outbox_.size() + 1);
  // Must come before the mail is moved into the outbox, as it still reads its thread. A mail
  // without a thread begins one named after its own id, while the outbox keeps the empty thread as
  // it was handed over.
  const Sent sent = {.id = id, .thread = mail.thread.empty() ? id : mail.thread, .draft = mail.draft};
  outbox_.push_back(std::move(mail));
  return sent;
}

// Goes by ids alone, whatever the account. Unknown ids are passed over, and the call succeeds even
// if nothing changes.
Result<> Memory::MarkRead(const Context&, const std::string&, const std::vector<std::string>& messages) {
  const std::unique_lock lock(mutex_);
  for (Message& message : messages_) {
    if (Contains(messages, message.id)) message.unread = false;
  }
  return {};
}

}  // namespace kesp::mail
