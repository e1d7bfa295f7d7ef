/*
 * Builds an outgoing mail from a dictation in up to three steps that share one Composed. Begin()
 * fills in what does not depend on the wording, Word() asks the model and drops its answer when
 * that says more than its material, and Finish() puts the user's own words where something is
 * still open. Compose() runs all three, AsDictated() leaves out the model. Finish() has to come
 * last, since it goes by the flag by_model and by whether the subject is still empty.
 */
#include "mail/compose.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "base/json_fields.h"
#include "base/text.h"
#include "mail/facts.h"
#include "mail/letter.h"
#include "mail/model.h"
#include "mail/prompts.h"
#include "models/schema.h"

namespace kesp::mail {
namespace {

// The model's answer. A blank body makes Word() refuse it; an empty subject does not, for Finish()
// then makes one from the user's words.
struct Written {
  std::string subject;
  std::string body;
};
JSON_FIELDS(Written, Field("subject", &Written::subject), Field("body", &Written::body))

std::string Sentence(std::string_view text) {
  std::string sentence = text::Capitalized(text::Trim(text));
  // The check for an empty text comes first because back() needs a character: "kommst du?" keeps
  // its mark, and nothing stays nothing instead of becoming a lone full stop.
  if (!sentence.empty() && !std::string_view(".!?").contains(sentence.back())) sentence += '.';
  return sentence;
}

// The first words of a text, as a subject.
std::string SubjectFrom(std::string_view text) {
  constexpr size_t kMostWords = 6;
  constexpr size_t kFewest = 3;  // "Am 3. Mai" is no sentence
  std::vector<std::string> words;
  for (const std::string_view word : text::Words(text::Trim(text, " .!?"))) {
    // Looks at the last word already taken, so a sentence ends the subject only once three words
    // are in: the "3." of "Am 3. Mai" is the second and does not. The test of the size also keeps
    // back() off an empty list.
    const bool is_over = words.size() >= kFewest && std::string_view(".!?").contains(words.back().back());
    if (words.size() == kMostWords || is_over) break;
    words.emplace_back(word);
  }
  // The cut may fall behind a comma, as after the sixth word of "eins zwei drei vier fünf sechs,
  // sieben acht".
  return text::Capitalized(text::Trim(text::Join(words, " "), ",;:."));
}

// With an original, its own language wins, and where that cannot be told the dictation's stays;
// the configured language counts only for mails without an original.
std::string LanguageFor(const Service& service, const Dictation& dictation) {
  std::string language = dictation.language;
  if (dictation.original != nullptr) {
    const Message& original = *dictation.original;
    const std::string_view theirs = LanguageOf(Read(original).text + " " + original.subject);
    if (!theirs.empty()) language = theirs;
  } else if (!service.config().language.empty()) {
    language = service.config().language;
  }
  return language.empty() ? "de" : language;
}

// What belongs to the mail whoever words it; the subject is empty yet where none was given.
Result<Composed> Begin(const Context& ctx, const Service& service, const Dictation& dictation) {
  Address from = TRY(service.From(ctx, dictation.account));
  // The language is settled first because the forwarded subject and the quote below depend on it.
  Composed composed = {.language = LanguageFor(service, dictation)};
  Outgoing& mail = composed.mail;
  mail.account = dictation.account;
  mail.from = std::move(from);
  mail.to = dictation.to;
  mail.subject = text::Trim(dictation.subject);
  mail.kind = dictation.kind;
  mail.signature = service.Signature(ctx, dictation.account);
  // From here on the original is needed, so a "reply" without one goes out with neither quote nor
  // thread.
  if (dictation.original == nullptr) return composed;

  const Message& original = *dictation.original;
  const bool is_reply = mail.kind == "reply";
  if (!is_reply && mail.kind != "forward") return composed;
  // A subject that the user gave is kept even in a reply.
  if (mail.subject.empty()) {
    mail.subject = is_reply ? ReplySubject(original.subject) : ForwardSubject(original.subject, composed.language);
  }
  mail.quote = Quoted(mail.kind, composed.language, service.zone(), original);
  // A forward has its quote by now but gets none of the fields that would tie it to the old
  // conversation.
  if (!is_reply) return composed;
  mail.in_reply_to = original.message_id;
  mail.references = ReferencesOf(original);
  mail.thread = original.thread;
  return composed;
}

// Serves both the task and the material in Word(), so what a label shows of a recipient also
// counts as said when the answer is checked.
std::string LabelsOf(const std::vector<Address>& addresses) {
  std::vector<std::string> labels;
  for (const Address& address : addresses) labels.push_back(address.Label());
  return text::Join(labels, ", ");
}

// The letter that is answered, as the model sees it; empty without one.
std::string OriginalOf(const Service& service, const Dictation& dictation) {
  if (dictation.original == nullptr) return "";
  // Word() checks the answer against this same cut text, so what lies beyond qa_chars does not
  // count as said.
  return text::Truncate(Read(*dictation.original).text, static_cast<size_t>(service.config().limits.qa_chars));
}

std::string TaskOf(const Service& service, const Dictation& dictation, std::string_view language,
                   std::string_view original) {
  std::string task = Format("Sprache/Language: {}\nArt/Kind: {}\nEmpfänger/Recipient: {}\n", language, dictation.kind,
                            InertLine(LabelsOf(dictation.to)));
  // Tone and subject get a line only when there is something to put in it, so the model never sees
  // an empty heading.
  if (const std::string_view tone = text::Trim(service.config().tone); !tone.empty()) {
    task += Format("Ton/Tone: {}\n", tone);
  }
  if (!dictation.subject.empty()) task += Format("Betreff/Subject: {}\n", dictation.subject);
  if (dictation.original != nullptr) {
    const Message& about = *dictation.original;
    task +=
        Format("\nMail, um die es geht / The mail this is about (von/from {}, Betreff/subject {}):\n\"\"\"{}\"\"\"\n",
               SenderLine(about), text::Quote(SubjectLine(about)), Inert(original));
  }
  return task += Format("\nDiktat/Dictation: \"\"\"{}\"\"\"", text::Trim(dictation.said));
}

// All matches, without the punctuation behind them.
std::set<std::string> AllOf(const Expression& expression, std::string_view text) {
  // The set keeps its entries sorted, which std::ranges::includes() in BrokenBy() requires of both
  // sides.
  std::set<std::string> all;
  for (const Match& match : expression.FindAll(text)) {
    // An address at the end of a sentence thus equals the same one in its middle. Were a match
    // nothing but such marks, npos + 1 would be 0 and the result empty.
    all.emplace(match[0].substr(0, match[0].find_last_not_of(".,)") + 1));
  }
  return all;
}

// The rule that the model's words break with something that neither the user nor the answered mail says; empty when
// they break none.
std::string_view BrokenBy(std::string_view words, std::string_view material) {
  if (!std::ranges::includes(AllOf(kMailAddress, text::Lower(material)), AllOf(kMailAddress, text::Lower(words)))) {
    return "V38";
  }
  Facts facts;
  facts.Add(material);
  const bool has_links = std::ranges::includes(AllOf(kLink, material), AllOf(kLink, words));
  if (!has_links || !facts.Unsupported(words).empty()) return "V41";
  // Has to follow the first check of the words as written; earlier, it would also let through a
  // 100 in digits that nobody mentioned.
  facts.Allow("1, 100, 1000");  // as words they are none: "the one", "tausend Dank"
  return facts.Unsupported(SpelledNumbers(words)).empty() ? "" : "V41";
}

// The mail in the model's words; none when there are none that may be sent.
std::optional<Written> Word(const Context& ctx, const Service& service, const Dictation& dictation,
                            Composed& composed) {
  static const json::Value schema =
      models::schema::ObjectOf({{"subject", models::schema::Of("string")}, {"body", models::schema::Of("string")}});
  const std::string original = OriginalOf(service, dictation);
  const models::JsonQuestion question = {.name = "mail_compose",
                                         .system = std::string(PromptsIn(composed.language).compose),
                                         .user = TaskOf(service, dictation, composed.language, original),
                                         .schema = schema,
                                         .tokens = 900};
  Result<std::optional<Written>> written = AskMailModel<Written>(ctx, service, question);
  if (!written) {
    const bool is_credit = capability::FailureKind(written.error()) == "credit";
    composed.rules.emplace_back(is_credit ? "compose:model credit exhausted" : "compose:model unavailable");
    return std::nullopt;
  }
  // The call itself went well here, but the answer could not be read as a Written or has no body.
  // Like the other refusals it leaves one entry in the rules and no text, so Compose() still
  // returns a mail.
  if (!*written || text::Trim((*written)->body).empty()) {
    composed.rules.emplace_back("compose:unreadable");
    return std::nullopt;
  }
  const std::string subject = dictation.original != nullptr ? SubjectOf(*dictation.original) : "";
  // The answer may rest on these sources alone, so whatever else the model is told cannot support
  // an address, link or number. The field text is not among them because TaskOf() shows the model
  // only what was said.
  const std::string material =
      Format("{}\n{}\n{}\n{}\n{}", dictation.said, dictation.subject, original, subject, LabelsOf(dictation.to));
  // The model's subject is checked too, even when the user's own will replace it: a date invented
  // there refuses the whole answer.
  const std::string_view broken = BrokenBy(Format("{}\n{}", (*written)->subject, (*written)->body), material);
  if (!broken.empty()) {
    composed.rules.emplace_back(broken);
    return std::nullopt;
  }
  // Success lists both rules as checked, while a refusal lists the one that broke; by_model tells
  // the two apart.
  composed.rules.insert(composed.rules.end(), {"V38", "V41"});
  return *std::move(written);
}

// Completes the mail with the user's own words.
void Finish(const Dictation& dictation, Composed& composed) {
  // What was said stands in when there is no direct speech: "dass ich komme" gives way to "ich
  // komme" only if the latter was supplied.
  const std::string_view own = text::Trim(dictation.text).empty() ? dictation.said : dictation.text;
  if (!composed.by_model) composed.mail.body = Sentence(own);
  if (composed.mail.subject.empty()) composed.mail.subject = SubjectFrom(own);
}

}  // namespace

Result<Composed> Compose(const Context& ctx, const Service& service, const Dictation& dictation) {
  Composed composed = TRY(Begin(ctx, service, dictation));
  // Without a model or without spoken words nothing is asked, and the rules stay empty.
  if (service.model() != nullptr && !text::Trim(dictation.said).empty()) {
    if (const std::optional<Written> written = Word(ctx, service, dictation, composed)) {
      composed.by_model = true;
      composed.mail.body = text::Trim(written->body);
      // Begin() has already set a given or derived subject, which takes precedence over the
      // model's.
      if (composed.mail.subject.empty()) composed.mail.subject = text::OneLine(written->subject);
    }
  }
  Finish(dictation, composed);
  return composed;
}

// Replies and forwards keep their quote here as in Compose(); by_model stays false and the rules
// stay empty.
Result<Composed> AsDictated(const Context& ctx, const Service& service, const Dictation& dictation) {
  Composed composed = TRY(Begin(ctx, service, dictation));
  Finish(dictation, composed);
  return composed;
}

}  // namespace kesp::mail
