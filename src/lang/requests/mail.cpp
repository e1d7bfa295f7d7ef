#include "lang/requests/mail.h"

#include <map>
#include <string>

#include "base/text.h"
#include "lang/requests/intent.h"

namespace kesp::lang::requests {
namespace {

using core::Intent;
using Spans = std::map<std::string, std::string>;

std::string Scope(const Match& match, const MailWords& words) {
  return text::Lower(match["s"]).starts_with(words.unread) ? "unread" : "new";
}

std::string Ordinal(const Match& match) { return text::Lower(Group(match, "o")); }

bool NamesMail(std::string_view lower) { return lower.contains("mail"); }

std::optional<Intent> Reading(const Sentence& sentence, const MailWords& words) {
  const NameWords& names = words.questions.names;
  if (const auto found = FindNamed(words.any, sentence, names)) {
    return MakeIntent("query.mail", {{"scope", Scope(found->match, words)}, {"person", found->person}});
  }
  if (const auto found = FindNamed(words.read, sentence, names)) {
    const bool is_recent = !found->person.empty() && Group(found->match, "s").empty();
    return MakeIntent("query.mail",
                      {{"scope", is_recent ? "recent" : Scope(found->match, words)}, {"person", found->person}});
  }
  if (const auto found = FindNamed(words.wrote, sentence, names)) {
    return MakeIntent("query.mail", {{"scope", "recent"}, {"person", found->person}});
  }
  if (const auto found = FindNamed(words.latest, sentence, names)) {
    return MakeIntent("query.mail", {{"scope", "latest"}, {"person", found->person}}, {"full"});
  }
  if (words.again.In(sentence)) {
    return MakeIntent("query.mail", {{"ordinal", std::string(words.this_mail)}}, {"full"});
  }
  return std::nullopt;
}

// One mail of a list that may hold something else: the feature "bare" says that no mail was named.
std::optional<Intent> OneOfList(const Sentence& sentence, const MailWords& words) {
  const std::string lower = text::Lower(sentence.text());
  if (const std::optional<Match> match = words.ordinal.Find(sentence)) {
    const Spans spans = {{"ordinal", Ordinal(*match)}};
    if (lower.starts_with(words.read_aloud) || NamesMail(lower)) return MakeIntent("query.mail", spans, {"full"});
    if (lower.contains(words.next) || lower.starts_with(words.follow_up)) {
      return MakeIntent("query.mail", spans, {"full", "bare"});
    }
  }
  if (const std::optional<Match> match = words.date.Find(sentence)) {
    const std::string ordinal = Ordinal(*match);
    std::vector<std::string> features = {"date"};
    if (!NamesMail(lower)) features.emplace_back("bare");
    return MakeIntent("query.mail", {{"ordinal", ordinal.empty() ? std::string(words.this_mail) : ordinal}}, features);
  }
  return std::nullopt;
}

// The text to write; of reported speech its first word apart: "dass ich komme".
Spans Said(const Match& match, const MailWords& words) {
  const std::string body = Group(match, "rest");
  for (const std::string_view clause : words.clauses) {
    const std::string_view start = std::string_view(body).substr(0, clause.size());
    if (body.size() > clause.size() && body[clause.size()] == ' ' && text::EqualIgnoringCase(start, clause)) {
      return {{"clause", std::string(clause)}, {"text", std::string(text::Trim(body.substr(clause.size())))}};
    }
  }
  return {{"text", body}};
}

// "Schreib eine Mail an Anna, Bob und Carl: hallo" fits as a mail to Anna alone.
bool NamesSeveral(const Sentence& sentence, const Match& match, const MailWords& words) {
  const std::string_view person = match["p"];
  if (person.empty()) return false;
  const std::string_view text = sentence.text();
  return words.several_people.In(sentence.Part(person)) ||
         words.several_people.In(sentence.Part(text.substr(person.data() - text.data())));
}

std::optional<Intent> Writing(const Sentence& sentence, const MailWords& words) {
  const auto intent = [&](std::string_view capability, const Named& found, Spans spans) -> std::optional<Intent> {
    if (NamesSeveral(sentence, found.match, words)) return std::nullopt;
    spans["person"] = found.person;
    spans["ordinal"] = Ordinal(found.match);
    return MakeIntent(capability, std::move(spans));
  };
  const NameWords& names = words.questions.names;
  if (const auto found = FindNamed(words.forward, sentence, names)) {
    return intent("mail.forward", *found, {{"text", Group(found->match, "rest")}});
  }
  if (const auto found = FindNamed(words.reply, sentence, names)) {
    return intent("mail.reply", *found, Said(found->match, words));
  }
  if (const std::optional<Match> match = words.reply_pronoun.Find(sentence)) {
    Spans spans = Said(*match, words);
    spans["pronoun"] = Group(*match, "pr");
    return MakeIntent("mail.reply", std::move(spans), {"generic"});
  }
  if (const auto found = FindNamed(words.compose, sentence, names)) {
    Spans spans = Said(found->match, words);
    spans["subject"] = Group(found->match, "s");
    return intent("mail.compose", *found, std::move(spans));
  }
  return std::nullopt;
}

// With one blank between them.
std::string Joined(std::string_view a, std::string_view b) {
  return std::string(text::Trim(Format("{} {}", text::Trim(a), text::Trim(b))));
}

// What is left of a search while its criteria are taken out.
class Remainder final {
 public:
  Remainder(const Sentence& sentence, std::string_view text) : sentence_(sentence), text_(text) {}

  const std::string& text() const { return text_; }

  bool Holds(const Phrases& phrases) const { return phrases.In(sentence_.Part(text_)); }

  // What the criterion seeks, perhaps an empty text, when it is there.
  std::optional<std::string> Take(const Phrases& criterion) {
    const Sentence part = sentence_.Part(text_);
    const std::optional<Match> match = criterion.Find(part);
    if (!match) return std::nullopt;
    std::string sought = Group(*match, "v");
    const std::string_view behind = part.text().substr(match->start() + (*match)[0].size());
    text_ = Joined(part.text().substr(0, match->start()), Joined((*match)["rest"], behind));
    return sought;
  }

 private:
  const Sentence& sentence_;
  std::string text_;
};

std::optional<Intent> Search(const Sentence& sentence, const Match& match, const MailWords& words) {
  const MailSearchWords& criteria = words.criteria;
  Remainder rest(sentence, match["rest"]);
  Spans spans;
  std::vector<std::string> features;
  spans["when"] = rest.Take(criteria.when).value_or("");
  if (const std::optional<std::string> kind = rest.Take(criteria.attachment)) {
    spans["filename"] = text::Lower(*kind);
    features.emplace_back("attachment");
  }
  if (rest.Take(criteria.unread) || match.Has("u")) features.emplace_back("unread");
  if (match.Has("c")) features.emplace_back("count");
  spans["label"] = rest.Take(criteria.label).value_or("");
  spans["subject"] = rest.Take(criteria.subject).value_or("");
  if (rest.Holds(criteria.other_time)) return std::nullopt;

  spans["from"] = rest.Take(criteria.from).value_or("");
  spans["to"] = rest.Take(criteria.to).value_or("");
  const std::string topic = rest.Take(criteria.about).value_or("");
  spans["text"] = Joined(topic, rest.text());
  for (const char* const span : {"from", "to", "text"}) {
    spans[span] = WithoutFollowers(spans[span], words.questions.names);
  }
  return MakeIntent("mail.search", std::move(spans), std::move(features));
}

}  // namespace

std::optional<Intent> MailRequest(const Sentence& sentence, const MailWords& words) {
  if (sentence.text().empty() || words.correction.In(sentence)) return std::nullopt;
  if (const auto question = MailQuestion(sentence, words.questions)) return question;
  if (const auto reading = Reading(sentence, words)) return reading;
  if (const auto one = OneOfList(sentence, words)) return one;
  if (const auto writing = Writing(sentence, words)) return writing;
  if (const std::optional<Match> match = words.search.Find(sentence)) return Search(sentence, *match, words);
  return FreeMailQuestion(sentence, words.questions);
}

}  // namespace kesp::lang::requests
