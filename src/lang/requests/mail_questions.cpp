/*
 * Turns a sentence about mail into an intent, or into nothing when no form fits. MailQuestion
 * splits off a wish to share the answer and hands the question to Understand, which tries the
 * fixed forms one after another and takes the first that yields an intent. FreeMailQuestion goes
 * by looser signs, such as how a sentence starts and which words it holds. No state is kept
 * between calls: the phrases of a language come in with the words.
 */
#include "lang/requests/mail_questions.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "lang/requests/intent.h"

namespace kesp::lang::requests {
namespace {

using core::Intent;

std::string Whole(const Sentence& sentence) { return std::string(sentence.text()); }

std::optional<Intent> ReadingRequest(const Sentence& sentence, const MailQuestionWords& words) {
  if (const std::optional<Match> match = words.overview.Find(sentence)) {
    std::vector<std::string> features;
    if (!Group(*match, "i").empty()) features.emplace_back("important");
    return MakeIntent("query.mail", {{"scope", "briefing"}}, features);
  }
  // Tried before `read_from`, so a sentence that fits both forms is marked "pick" as well as
  // "full".
  if (const auto found = FindNamed(words.read_whole, sentence, words.names)) {
    return MakeIntent("query.mail", {{"scope", "latest"}, {"person", found->person}}, {"full", "pick"});
  }
  if (const auto found = FindNamed(words.read_from, sentence, words.names)) {
    return MakeIntent("query.mail", {{"scope", "latest"}, {"person", found->person}}, {"full"});
  }
  return std::nullopt;
}

// Puts "share" in itself, because its place among the features depends on the words. With an
// attachment and `share_before_attachment` the result is "latest", "share", "attachment"; without
// that flag it is "latest", "attachment", "share". "latest" is there from the start, so the
// position after it exists.
std::optional<Intent> LookAndAsk(const Sentence& sentence, const MailQuestionWords& words, bool share) {
  const auto found = FindNamed(words.look_and_ask, sentence, words.names);
  if (!found) return std::nullopt;
  const std::string question = Group(found->match, "q");
  std::vector<std::string> features = {"latest"};
  if (words.document.In(sentence.Part(question))) features.emplace_back("attachment");
  if (share) features.insert(words.share_before_attachment ? features.begin() + 1 : features.end(), "share");
  return MakeIntent("mail.ask", {{"question", question}, {"person", found->person}}, features);
}

std::optional<Intent> FactQuestion(const Sentence& sentence, const MailQuestionWords& words) {
  const auto found = FindNamed(words.fact, sentence, words.names);
  if (!found) return std::nullopt;
  const std::string word = Group(found->match, "f");
  // `fact_kind` is called without a check, so it must be set wherever `fact` can match. A word it
  // knows gives "fact" and an empty "term"; for any other word "fact" is empty and "term" carries
  // the word as it was said.
  const std::string kind(words.fact_kind(text::Lower(word)));
  return MakeIntent(
      "mail.ask",
      {{"question", Whole(sentence)}, {"person", found->person}, {"fact", kind}, {"term", kind.empty() ? word : ""}},
      {"lookup"});
}

// Questions about an attachment, or about what the last mail of somebody says.
std::optional<Intent> ContentQuestion(const Sentence& sentence, const MailQuestionWords& words) {
  const std::string whole = Whole(sentence);
  if (const std::optional<Match> match = words.look_in_mails.Find(sentence)) {
    return MakeIntent("mail.ask", {{"question", Group(*match, "q")}});
  }
  if (const auto found = FindNamed(words.wants, sentence, words.names)) {
    return MakeIntent("mail.ask", {{"question", whole}, {"person", found->person}}, {"latest"});
  }
  // Without a name it is the attachment of the mail that was heard last.
  const auto about_attachment = [](const Named& found, std::string question) {
    return MakeIntent("mail.ask", {{"question", std::move(question)}, {"person", found.person}},
                      {"context", "attachment"});
  };
  if (const auto found = FindNamed(words.look_attachment, sentence, words.names)) {
    const std::string question = Group(found->match, "q");
    return about_attachment(*found, question.empty() ? std::string(words.attachment_question) : question);
  }
  if (const auto found = FindNamed(words.in_attachment, sentence, words.names)) return about_attachment(*found, whole);
  // The forms above stand on their own; from here on a mail is only mentioned, which counts only
  // together with a question word.
  if (!words.question_word.In(sentence)) return std::nullopt;

  const auto from = FindNamed(words.in_mail_from, sentence, words.names);
  if (!from && !words.in_mail.In(sentence)) return std::nullopt;
  // A named sender means that person's last mail; without one the question is about the mail under
  // discussion, and "person" stays empty.
  std::vector<std::string> features = {from ? "latest" : "context"};
  if (words.document.In(sentence)) features.emplace_back("attachment");
  return MakeIntent("mail.ask", {{"question", whole}, {"person", from ? from->person : ""}}, features);
}

bool IsFreeQuestion(const Sentence& sentence, const MailQuestionWords& words) {
  if (!words.question_start.In(sentence) || words.no_mail.In(sentence)) return false;
  if (words.answered.In(sentence) || words.mail_word.In(sentence)) return true;
  return words.business.In(sentence) && words.named_party.In(sentence);
}

// The order matters: a reading request wins over every question and is returned without "share",
// and LookAndAsk has already placed that feature. Only what comes after these two gets "share"
// appended at the end.
std::optional<Intent> Understand(const Sentence& sentence, const MailQuestionWords& words, bool share) {
  if (const auto reading = ReadingRequest(sentence, words)) return reading;
  if (const auto asked = LookAndAsk(sentence, words, share)) return asked;
  std::optional<Intent> question = FactQuestion(sentence, words);
  if (!question) question = ContentQuestion(sentence, words);
  if (!share) return question;
  // Unshared free questions are not answered here but left to FreeMailQuestion, so that the caller
  // can try other forms in between.
  if (!question && words.question_word.In(sentence) && IsFreeQuestion(sentence, words)) {
    question = MakeIntent("mail.ask", {{"question", Whole(sentence)}});
  }
  if (question) question->features.emplace_back("share");
  return question;
}

// Whether it holds nothing but the words of such questions.
bool AsksForOverview(const Sentence& sentence, const MailQuestionWords& words) {
  // Everything but letters, hyphens and apostrophes becomes a space, so punctuation does not stick
  // to a word: "Neue Mails?" gives "Neue" and "Mails".
  std::string spaced;
  for (std::string_view rest = sentence.text(); !rest.empty();) {
    const char32_t character = text::Next(rest);
    const bool is_inside = text::IsLetter(character) || character == '-' || character == '\'';
    text::Append(spaced, is_inside ? character : U' ');
  }
  const std::vector<std::string_view> parts = text::Words(spaced);
  // One word alone is not enough. The check on the size also keeps out a text without words, for
  // which `all_of` would be true.
  return parts.size() > 1 &&
         std::ranges::all_of(parts, [&words](auto part) { return IsOneOf(part, words.overview_words); });
}

}  // namespace

std::optional<Intent> MailQuestion(const Sentence& sentence, const MailQuestionWords& words) {
  if (const std::optional<Match> match = words.share_suffix.Find(sentence)) {
    const Sentence question = sentence.Part((*match)[1]);
    // Without a mail word in the question itself, the sentence is tried whole and unshared. With
    // one, the answer of Understand is final, even if it is nothing.
    if (words.mail_word.In(question)) return Understand(question, words, true);
  }
  return Understand(sentence, words, false);
}

std::optional<Intent> FreeMailQuestion(const Sentence& sentence, const MailQuestionWords& words) {
  if (!IsFreeQuestion(sentence, words)) return std::nullopt;
  if (AsksForOverview(sentence, words)) return MakeIntent("query.mail", {{"scope", "briefing"}});
  return MakeIntent("mail.ask", {{"question", Whole(sentence)}});
}

std::optional<Intent> ShareRequest(const Sentence& sentence, const Phrases& share) {
  if (!share.In(sentence)) return std::nullopt;
  return MakeIntent("share.self", {{"text", Whole(sentence)}});
}

}  // namespace kesp::lang::requests
