/*
 * Turns a question and the mails and documents found for it into one request to a model, and its
 * answer into a Reply. ExcerptOf writes the block of a mail beforehand; TaskOf strings these
 * together and adds the blocks of the documents. AskModel joins the task with rules, schema and
 * files, and books the estimated cost in the answer's budget before it makes the call.
 */
#include "mail/reply.h"

#include <algorithm>

#include "base/json_fields.h"
#include "base/text.h"
#include "mail/model.h"
#include "mail/prompts.h"
#include "models/schema.h"

namespace kesp::mail {
namespace {

// A flat guess, booked before the call, when the real length is not known yet.
constexpr int64_t kTokensOfReply = 300;
constexpr int64_t kTokensOfPage = 260;  // of a scan

// The names must stay the same as in JSON_FIELDS below, which reads what the model writes by this
// schema.
json::Value ReplySchema() {
  using namespace models::schema;
  const json::Value source = ObjectOf({{"id", Of("string")}, {"attachment", Of("string")}, {"page", Of("integer")}});
  return ObjectOf({{"found", Of("boolean")},
                   {"answer", Of("string")},
                   {"sources", ListOf(source)},
                   {"evidence", ListOf(Of("string"))},
                   {"confidence", OneOf({"high", "medium", "low"})},
                   {"needs_deeper", Of("boolean")},
                   {"clarify", Of("string")}});
}

// Empty for a scan that the model cannot see.
std::string BlockOf(const Document& document) {
  const std::string name = text::Quote(InertLine(document.name));
  std::string head =
      Format("<attachment ref={} mail={} name={}", text::Quote(document.ref), text::Quote(document.message_id), name);
  if (!document.scan) return Format("{} pages={}>\n{}\n</attachment>", head, document.pages, Inert(document.text));
  // Without its file a scan has nothing to show, so TaskOf leaves out the empty block.
  if (!document.file) return "";
  // The name stands in the head and in the note alike, so that the model can tie the block to the
  // file which AskModel sends along.
  return Format("{}>\n(gescannt: als Datei mitgeliefert / scanned: supplied as file {})\n</attachment>", head, name);
}

std::string RulesOf(const Question& question) {
  const Prompts& prompts = PromptsIn(question.language);
  std::string rules(prompts.answer);
  for (const Hint& hint : prompts.hints) {
    // There is no break: each hint for the plan's fact is added, and without one the general rules
    // stand alone.
    if (hint.fact == question.plan.fact) rules += Format("\n- {}", hint.text);
  }
  return rules;
}

std::string TaskOf(const Question& question, const Shown& shown, const Time& now) {
  std::string task = Format("Heute/Today: {}\nFrage/Question: {}", DayText(now), question.text);
  // A blank clarification adds no line, so the model is not told of an answer that nobody gave.
  if (const std::string_view reply = text::Trim(question.clarification); !reply.empty()) {
    task += Format("\nRückfrage beantwortet / clarified: {}", reply);
  }
  task += "\n";
  for (const Excerpt& mail : shown.mails) task += "\n" + mail.block + "\n";
  for (const Document& document : shown.documents) {
    if (const std::string block = BlockOf(document); !block.empty()) task += "\n" + block + "\n";
  }
  return task;
}

}  // namespace

JSON_FIELDS(Reply,
            Field("found", &Reply::found),
            Field("answer", &Reply::answer),
            Field("sources", &Reply::sources),
            Field("evidence", &Reply::evidence),
            Field("confidence", &Reply::confidence),
            Field("needs_deeper", &Reply::needs_deeper),
            Field("clarify", &Reply::clarify))

Excerpt ExcerptOf(const Message& message, std::string text, const Zone& zone) {
  std::vector<std::string> names;
  for (const Attachment& attachment : message.attachments) names.push_back(attachment.name);
  // Brings its own line break, so a mail without attachments leaves no empty line after the
  // subject.
  const std::string files = names.empty() ? "" : "\nAnhänge/Attachments: " + InertLine(text::Join(names, ", "));
  std::string block =
      Format("<mail id={}>\nVon/From: {}\nDatum/Date: {}\nBetreff/Subject: {}{}\n{}\n</mail>", text::Quote(message.id),
             SenderLine(message), MomentText(message.date.In(zone)), SubjectLine(message), files, Inert(text));
  // The block had to be written before this, because the text is moved away here. `text` keeps the
  // letter as it came, while the block holds what Inert made of it.
  return {.message = message, .text = std::move(text), .block = std::move(block)};
}

Result<Reply> AskModel(const Context& ctx, const Service& service, const Question& question, const Shown& shown,
                       Answer& answer) {
  // Built at the first call and shared by later ones, as it does not depend on the question.
  static const json::Value schema = ReplySchema();
  models::JsonQuestion request = {.name = "mail_answer",
                                  .system = RulesOf(question),
                                  .user = TaskOf(question, shown, service.now()),
                                  .schema = schema,
                                  .tokens = 600};
  // Counted before the call, so one that fails is in the budget too.
  ++answer.budget.model_calls;
  answer.budget.tokens_est += TokensOf(request) + kTokensOfReply;
  for (const Document& document : shown.documents) {
    if (!document.file) continue;
    request.files.push_back(*document.file);
    // A file counts for at least one page, even when `read` is 0. With 3 pages read it adds 780 to
    // the estimate.
    answer.budget.tokens_est += kTokensOfPage * std::max<int64_t>(1, document.read);
  }
  // A failed call returns its error from here. An empty optional means that the call went through
  // but gave no readable reply; that is noted in the rules and becomes a default Reply, with
  // `found` false.
  std::optional<Reply> reply = TRY(AskMailModel<Reply>(ctx, service, request));
  if (!reply) answer.rules.push_back("V40:unreadable answer");
  return std::move(reply).value_or(Reply());
}

}  // namespace kesp::mail
