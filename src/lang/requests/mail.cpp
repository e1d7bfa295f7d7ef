/*
 * Turns sentences about mail into intents to read, list, write, search or ask. MailRequests::Find
 * is the outer step: it looks for the name of a mailbox, cuts it out, has MailRequest judge the
 * remaining sentence, and adds the name as "account". MailRequest tries its groups of forms from
 * the narrow to the free, and the first intent wins. Matches are views into the text they were
 * found in, so several steps compute positions from their addresses and need that text to stay
 * alive.
 */
#include "lang/requests/mail.h"

#include <functional>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "lang/requests/intent.h"

namespace kesp::lang::requests {
namespace {

using core::Intent;

// The forms are tried in this order, and the one that fits decides the scope: new or unread,
// recent, or latest.
std::optional<Intent> Reading(const Sentence& sentence, const MailWords& words) {
  const NameWords& names = words.questions.names;
  if (const auto match = words.again.Find(sentence)) {
    std::vector<std::string> features = {"full"};
    if (match->Has("b")) features.emplace_back("bare");
    return MakeIntent("query.mail", {{"ordinal", std::string(words.this_mail)}}, std::move(features));
  }
  if (const auto found = FindNamed(words.any, sentence, names)) {
    return MakeIntent("query.mail", {{"scope", Scope(found->match, words.unread)}, {"person", found->person}});
  }
  if (const auto found = FindNamed(words.read, sentence, names)) {
    // Asked about a person without a word such as "new", the user means that person's recent mail.
    // Without a person, Scope decides and gives "new" for an empty word.
    const bool is_recent = !found->person.empty() && Group(found->match, "s").empty();
    const std::string scope = is_recent ? "recent" : Scope(found->match, words.unread);
    return MakeIntent("query.mail", {{"scope", scope}, {"person", found->person}});
  }
  if (const auto found = FindNamed(words.wrote, sentence, names)) {
    return MakeIntent("query.mail", {{"scope", "recent"}, {"person", found->person}});
  }
  if (const auto found = FindNamed(words.latest, sentence, names)) {
    return MakeIntent("query.mail", {{"scope", "latest"}, {"person", found->person}}, {"full"});
  }
  return std::nullopt;
}

// One of a list that may hold something else than mail: then the feature is "bare".
std::optional<Intent> OneOfList(const Sentence& sentence, const MailWords& words) {
  const bool names_mail = words.names_mail.In(sentence);
  const auto intent = [names_mail](std::string ordinal, std::string feature, std::string person = "") {
    std::vector<std::string> features = {std::move(feature)};
    if (!names_mail) features.emplace_back("bare");
    return MakeIntent("query.mail", {{"ordinal", std::move(ordinal)}, {"person", std::move(person)}},
                      std::move(features));
  };
  // An ordinal alone could belong to any list, so it counts only if the sentence names mail or is
  // worded as a follow-up.
  if (const auto match = words.ordinal.Find(sentence); match && (names_mail || words.follow_up.In(sentence))) {
    return intent(Ordinal(*match), "full");
  }
  if (const auto found = FindNamed(words.date, sentence, words.questions.names)) {
    // Without an ordinal the question is about the mail at hand.
    const bool is_placed = found->match.Has("o");
    return intent(is_placed ? Ordinal(found->match) : std::string(words.this_mail), "date", found->person);
  }
  return std::nullopt;
}

// The text to write; of reported speech its first word apart: "dass ich komme".
Spans Said(const Match& match, const MailWords& words) {
  const std::string body = Group(match, "rest");
  for (const std::string_view clause : words.clauses) {
    const std::string_view start = std::string_view(body).substr(0, clause.size());
    // The text must be longer than the clause before the character behind it is read. "dass ich
    // komme" gives the clause "dass" and the text "ich komme"; "dass" alone stays the text.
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
  // Looks at the name itself, then at everything from the name on: in the example the match holds
  // just "Anna", and only the longer piece shows Bob and Carl. The offset is right only for a
  // match found in this very sentence, not in a copy.
  return words.several_people.In(sentence.Part(person)) ||
         words.several_people.In(sentence.Part(text.substr(static_cast<size_t>(person.data() - text.data()))));
}

// Forwarding and replying are tried before composing. Once a form fits, its result stands, even if
// that is nothing because several people are named.
std::optional<Intent> Writing(const Sentence& sentence, const MailWords& words) {
  if (words.second_command.In(sentence)) return std::nullopt;
  const auto find = [&](const Phrases& phrases) { return FindNamed(phrases, sentence, words.questions.names); };
  // Adds what all written mail shares, the person and the ordinal, to the spans of the single
  // form.
  const auto intent = [&](std::string_view capability, const Named& found, Spans spans) -> std::optional<Intent> {
    if (NamesSeveral(sentence, found.match, words)) return std::nullopt;
    spans["person"] = found.person;
    spans["ordinal"] = Ordinal(found.match);
    return MakeIntent(capability, std::move(spans));
  };
  if (const auto found = find(words.forward)) {
    // The sender of the mail to forward must be understood too, or the whole request is dropped.
    const auto from = NameIn(Group(found->match, "f"), sentence, words.questions.names);
    if (!from) return std::nullopt;
    return intent("mail.forward", *found, {{"text", Group(found->match, "rest")}, {"from", *from}});
  }
  if (const auto found = find(words.reply)) return intent("mail.reply", *found, Said(found->match, words));
  if (const auto found = find(words.reply_heard)) {
    Spans spans = Said(found->match, words);
    spans["pronoun"] = Group(found->match, "pr");
    std::optional<Intent> reply = intent("mail.reply", *found, std::move(spans));
    // Tells this looser form, which may hold a pronoun for the person, from a plain reply.
    if (reply) reply->features = {"generic"};
    return reply;
  }
  // The references avoid copying the two lists; the open form comes second, so it gets only what
  // the first did not fit.
  for (const Phrases& compose : {std::cref(words.compose), std::cref(words.compose_open)}) {
    if (const auto found = find(compose)) {
      Spans spans = Said(found->match, words);
      spans["subject"] = Group(found->match, "s");
      std::optional<Intent> mail = intent("mail.compose", *found, std::move(spans));
      if (mail && words.task.In(sentence)) mail->features = {"task"};
      return mail;
    }
  }
  return std::nullopt;
}

// With one blank between them.
std::string Joined(std::string_view a, std::string_view b) {
  // The outer trim removes the blank that is left over when one side is empty.
  return std::string(text::Trim(Format("{} {}", text::Trim(a), text::Trim(b))));
}

// Takes a criterion out of the rest of a search, and gives what it seeks, perhaps an empty text; nothing when it is not
// there.
std::optional<std::string> Take(const Phrases& criterion, const Sentence& sentence, std::string& rest) {
  const Sentence part = sentence.Part(rest);
  const std::optional<Match> match = criterion.Find(part);
  if (!match) return std::nullopt;
  // Copied before `rest` changes, because the match points into it.
  std::string sought = Group(*match, "v");
  const std::string_view behind = part.text().substr(match->start() + (*match)[0].size());
  // What remains is the text before the match, the part of the match in group "rest", and the text
  // behind it. If a criterion fits "von Anna" in "von Anna über Rechnungen", "über Rechnungen" is
  // left. The new string is complete before it replaces the one it is made from.
  rest = Joined(part.text().substr(0, match->start()), Joined((*match)["rest"], behind));
  return sought;
}

// Takes one criterion after the other out of the sentence, so each sees only what the earlier ones
// left. Changing the order changes which words reach which span; whatever nobody takes becomes
// part of the text sought.
std::optional<Intent> Search(const Sentence& sentence, const Match& match, const MailWords& words) {
  const MailSearchWords& criteria = words.criteria;
  std::string rest = Group(match, "rest");
  const auto take = [&](const Phrases& criterion) { return Take(criterion, sentence, rest).value_or(""); };

  Spans spans = {{"when", take(criteria.when)}};
  std::vector<std::string> features;
  // The kind may be empty, when attachments are wanted but not which; the feature is set all the
  // same, and MakeIntent drops the empty span.
  if (const auto kind = Take(criteria.attachment, sentence, rest)) {
    spans["filename"] = text::Lower(*kind);
    features.emplace_back("attachment");
  }
  // Take stands first so that the word also leaves `rest` when group "u" has already told the
  // same; the other way round it would be searched for as text.
  if (Take(criteria.unread, sentence, rest) || match.Has("u")) features.emplace_back("unread");
  if (match.Has("c")) features.emplace_back("count");
  spans["label"] = take(criteria.label);
  spans["subject"] = take(criteria.subject);
  // Checked after `when` has been taken out: a time that is still there was not understood, and a
  // search that ignored it would mislead.
  if (criteria.other_time.In(sentence.Part(rest))) return std::nullopt;

  const auto from = NameIn(take(criteria.from), sentence, words.questions.names);
  const auto to = NameIn(take(criteria.to), sentence, words.questions.names);
  if (!from || !to) return std::nullopt;
  spans["from"] = *from;
  spans["to"] = *to;
  const std::string topic = take(criteria.about);
  // The topic and the leftover words are sought together.
  spans["text"] = Joined(topic, rest);
  return MakeIntent("mail.search", std::move(spans), std::move(features));
}

}  // namespace

// Questions come first, then reading, lists, writing and searching; free questions are last, as a
// fallback.
std::optional<Intent> MailRequest(const Sentence& sentence, const MailWords& words) {
  if (sentence.text().empty() || words.correction.In(sentence)) return std::nullopt;
  if (const auto polite = words.polite.Find(sentence)) {
    // A polite request is put into the plain form and judged again as a sentence of its own. If
    // that yields nothing, the original wording goes through the steps below.
    const std::string request = Format("{}{}{}", words.plain[0], Group(*polite, "rest"), words.plain[1]);
    if (auto intent = MailRequest(sentence.Part(request), words)) return intent;
  }
  if (const auto question = MailQuestion(sentence, words.questions)) return question;
  if (const auto reading = Reading(sentence, words)) return reading;
  if (const auto one = OneOfList(sentence, words)) return one;
  if (const auto writing = Writing(sentence, words)) return writing;
  // Once the search form fits, its answer is final: if Search gives up, the free question is not
  // tried.
  if (const auto match = words.search.Find(sentence)) return Search(sentence, *match, words);
  return FreeMailQuestion(sentence, words.questions);
}

MailRequests::MailRequests(const MailWords& words, std::vector<std::string> mailboxes) : words_(words) {
  // An empty name would fit everywhere. With no names left both expressions stay null, which
  // Written and Find check before use.
  std::erase(mailboxes, "");
  if (mailboxes.empty()) return;
  // "Im Verein", "im Vereinspostfach", "im privaten Postfach". The last word of "Such im Verein Mails …" is no part.
  constexpr std::string_view kBox = "(?:postfach|mailkonto|konto|mailbox|inbox|account)";
  const std::string names = AnyOf(std::move(mailboxes));
  // The group "end" takes one character that is no letter, digit or underscore, or the end of the
  // text, so "Verein" is not found in "Vereinigung". RE2 cannot look ahead without consuming,
  // hence the group: callers go on from its start and keep that character. "Vereinspostfach" fits
  // as the name, "s" and the box.
  mailbox_ = std::make_unique<const Expression>(
      Format(R"((?i)\s+{}(?P<a>{})(?:s?-?(?:{}|mails?)|(?:e?[nmrs])?\s+{}|\s+mails?\s*[.?!]*$)?)"
             R"((?P<end>[^\p{{L}}\p{{N}}_]|$))",
             words.mailbox_lead, names, kBox, kBox));
  // Without a word for the mailbox it stands behind the verb or the mail: "Schreib Anna vom Verein …" tells which Anna.
  sender_ = std::make_unique<const Expression>(
      Format(R"((?i)^(?P<before>(?:\S+|.*mail)|(?P<any>.*?))\s+{}(?P<a>{})(?P<box>s?-?{}|(?:e?[nmrs])?\s+{})?)"
             R"((?:\s+aus)?(?P<end>[^\p{{L}}\p{{N}}_]|$))",
             words.sender_lead, names, kBox, kBox));
}

// A new mail that tells from where it goes, before its text.
std::optional<Intent> MailRequests::Written(const Sentence& sentence) const {
  const std::string_view text = sentence.text();
  // Searches only up to the first colon or comma, so that a mailbox named in the text of the mail
  // does not count. Without either, the whole sentence is searched.
  const std::string_view request = text.substr(0, text.find_first_of(":,"));
  const std::optional<Match> named = sender_ != nullptr ? sender_->Find(request) : std::nullopt;
  // Behind arbitrary words the name needs a word for the mailbox; directly after the verb or
  // "mail" it may stand alone.
  if (!named || (named->Has("any") && !named->Has("box"))) return std::nullopt;
  const std::string_view behind = text.substr(static_cast<size_t>((*named)["end"].data() - text.data()));
  // "Schreib vom Verein an Anna: hallo" is judged as "Schreib an Anna: hallo".
  std::optional<Intent> intent = MailRequest(sentence.Part(Format("{}{}", (*named)["before"], behind)), words_);
  // Anything but a new mail is left to Find, which starts again with the full sentence.
  if (!intent || intent->capability != "mail.compose") return std::nullopt;
  intent->spans["account"] = Group(*named, "a");
  return intent;
}

// Tries a new mail with its sender first, then reading in a named mailbox, and last the sentence
// unchanged.
std::optional<Intent> MailRequests::Find(const Sentence& sentence) const {
  if (auto written = Written(sentence)) return written;
  const std::string_view text = sentence.text();
  const std::optional<Match> named = mailbox_ != nullptr ? mailbox_->Find(text) : std::nullopt;
  if (named) {
    const std::string_view behind = text.substr(static_cast<size_t>((*named)["end"].data() - text.data()));
    // "Such im Verein Mails von Anna" becomes "Such Mails von Anna"; the blank before "Mails" is
    // the one kept by "end".
    const std::string rest = Format("{}{}", text.substr(0, named->start()), behind);
    std::optional<Intent> intent = MailRequest(sentence.Part(rest), words_);
    constexpr std::string_view kReading[] = {"mail.ask", "mail.search", "query.mail"};
    if (intent && Contains(kReading, intent->capability)) {  // what is written may name anything
      intent->spans["account"] = Group(*named, "a");
      return intent;
    }
  }
  // Also reached when a mailbox was found but the shortened sentence was no request to read; the
  // cut is then dropped, and the name stays where it was said.
  return MailRequest(sentence, words_);
}

}  // namespace kesp::lang::requests
