/*
 * Gives a query two readings: GmailSearch writes it as text for Gmail's search, and Fits decides
 * in memory whether a message matches it. A new or changed field needs both, or the two disagree
 * on what is found. An empty field sets no condition, the others must all hold, and the terms
 * within `from`, `to` or a group are alternatives. Fits combines small checks for people, time,
 * marks, files and words, most of which compare normalised text through Text.
 */
#include "mail/query.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "base/json_fields.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

using people::Normalize;
using Terms = std::vector<std::string>;

// As Gmail takes a term; empty for one that says nothing.
std::string Quote(std::string_view term) {
  std::string bare(term);
  // Quotes inside the term go first, as the result may be put into quotes itself: bis spätestens
  // becomes "bis spätestens", while Haus stays bare.
  std::erase(bare, '"');
  const std::string_view trimmed = text::Trim(bare);
  return trimmed.find_first_of(" ():{}") == std::string_view::npos ? std::string(trimmed) : Format("\"{}\"", trimmed);
}

// One of the terms behind an operator such as "from:".
std::string OneOf(std::string_view operation, const Terms& terms) {
  Terms quoted;
  for (const std::string& term : terms) {
    // Blank terms are dropped before the count, so a and a blank give from:a, while a and b give
    // from:(a OR b).
    if (std::string one = Quote(term); !one.empty()) quoted.push_back(std::move(one));
  }
  if (quoted.empty()) return "";
  const std::string list = text::Join(quoted, " OR ");
  return quoted.size() == 1 ? Format("{}{}", operation, list) : Format("{}({})", operation, list);
}

// Parts of words count, whatever their letter case and umlauts.
class Text final {
 public:
  explicit Text(std::string_view text) : normal_(Normalize(text)) {}

  bool Holds(std::string_view term) const { return normal_.contains(Normalize(term)); }

  bool HoldsAll(const Terms& terms) const {
    return std::ranges::all_of(terms, [this](std::string_view term) { return Holds(term); });
  }

  // Of each group one.
  bool HoldsOneOfEach(const std::vector<Terms>& groups) const {
    return std::ranges::all_of(groups, [this](const Terms& group) {
      // An empty group sets no condition. A blank term is passed over, for Normalize could leave
      // nothing of it, and every text contains the empty string.
      return group.empty() || std::ranges::any_of(group, [this](std::string_view term) {
               return !text::Trim(term).empty() && Holds(term);
             });
    });
  }

 private:
  const std::string normal_;
};

// A term may be just a part of the name or address, so "haus" also finds a sender whose domain
// holds that word.
bool IsOneOf(const Terms& terms, const Address& address) {
  const Text name(address.name);
  const Text email(address.email);
  return std::ranges::any_of(terms, [&](std::string_view term) {
    return text::EqualIgnoringCase(term, address.email) || name.Holds(term) || email.Holds(term);
  });
}

bool IsOneOf(const Terms& terms, std::span<const Address> addresses) {
  return std::ranges::any_of(addresses, [&](const Address& address) { return IsOneOf(terms, address); });
}

bool FitsTime(const Query& query, const Time& date, const Time& now) {
  if (query.after.IsSet() && date < query.after) return false;
  // A mail dated exactly `before` is out, while one dated exactly `after` is in.
  if (query.before.IsSet() && date >= query.before) return false;
  if (query.newer_than_days <= 0) return true;
  const CivilSecond reading = now.Reading();
  // Counts calendar days and keeps the time of day in the zone of `now`, so a clock change does
  // not shift the limit: 30 days before 2026-12-31 10:00 is 2026-12-01 10:00.
  const CivilDay day = CivilDay(reading) - query.newer_than_days;
  const CivilSecond oldest(day.year(), day.month(), day.day(), reading.hour(), reading.minute(), reading.second());
  return date >= Time::At(oldest, now.zone());
}

bool FitsMarks(const Query& query, const Message& message) {
  // A flag that is not set asks for nothing: without `unread`, read mails fit as well.
  return (query.label.empty() || message.HasLabel(query.label)) && (!query.inbox || message.HasLabel("INBOX")) &&
         (!query.sent || message.own) && (!query.unread || message.unread) &&
         (!query.attachment || !message.attachments.empty());
}

bool HasFile(const Message& message, std::string_view name) {
  return std::ranges::any_of(message.attachments, [name](const Attachment& attachment) {
    // The type counts too, so "pdf" can match a file whose name has no ending.
    return Text(attachment.name).Holds(name) || Text(attachment.mime).Holds(name);
  });
}

bool FitsWords(const Query& query, const Message& message) {
  const Text subject(message.subject);
  if (!subject.HoldsAll(query.subject) || !subject.HoldsOneOfEach(query.subject_any)) return false;
  // Spares joining and normalising the whole text when only the subject was asked about.
  if (query.words.empty() && query.any_of.empty()) return true;
  std::string all = Format("{} {} {} {}", message.from.name, message.from.email, message.subject, message.text);
  for (const Attachment& attachment : message.attachments) all += " " + attachment.name;
  const Text mail(all);
  return mail.HoldsAll(query.words) && mail.HoldsOneOfEach(query.any_of);
}

}  // namespace

JSON_FIELDS(Query,
            Field("from", &Query::from, kOmitEmpty),
            Field("to", &Query::to, kOmitEmpty),
            Field("subject", &Query::subject, kOmitEmpty),
            Field("words", &Query::words, kOmitEmpty),
            Field("any_of", &Query::any_of, kOmitEmpty),
            Field("subject_any", &Query::subject_any, kOmitEmpty),
            Field("after", &Query::after, kOmitUnset),
            Field("before", &Query::before, kOmitUnset),
            Field("newer_than_days", &Query::newer_than_days, kOmitEmpty),
            Field("label", &Query::label, kOmitEmpty),
            Field("unread", &Query::unread, kOmitEmpty),
            Field("attachment", &Query::attachment, kOmitEmpty),
            Field("filename", &Query::filename, kOmitEmpty),
            Field("inbox", &Query::inbox, kOmitEmpty),
            Field("sent", &Query::sent, kOmitEmpty))

std::string GmailSearch(const Query& query) {
  // The order of the pieces is fixed, so equal queries give equal text; Search in plan.cpp relies
  // on that to drop repeats.
  Terms pieces;
  const auto add = [&pieces](std::string_view operation, std::string term) {
    if (!term.empty()) pieces.push_back(Format("{}{}", operation, term));
  };
  add("", OneOf("from:", query.from));
  add("", OneOf("to:", query.to));
  for (const std::string& term : query.subject) add("subject:", Quote(term));
  if (query.after.IsSet()) add("after:", std::to_string(query.after.seconds()));
  if (query.before.IsSet()) add("before:", std::to_string(query.before.seconds()));
  if (query.newer_than_days > 0) add("newer_than:", Format("{}d", query.newer_than_days));
  std::string label = query.label;
  // Gmail's search takes a label with hyphens for its blanks: "my label" becomes label:my-label.
  // Without this, Quote would put it into quotes.
  std::ranges::replace(label, ' ', '-');
  add("label:", Quote(label));
  if (query.inbox) add("in:", "inbox");
  if (query.sent) add("in:", "sent");
  if (query.unread) add("is:", "unread");
  if (query.attachment) add("has:", "attachment");
  add("filename:", Quote(query.filename));
  for (const std::string& term : query.words) add("", Quote(term));
  for (const Terms& group : query.subject_any) add("", OneOf("subject:", group));
  for (const Terms& group : query.any_of) add("", OneOf("", group));
  return text::Join(pieces, " ");
}

bool Fits(const Query& query, const Message& message, const Time& now) {
  // Those who get a copy are recipients as well, so `to` also finds people in `cc`.
  std::vector<Address> recipients = message.to;
  recipients.insert(recipients.end(), message.cc.begin(), message.cc.end());
  return (query.from.empty() || IsOneOf(query.from, message.from)) &&
         (query.to.empty() || IsOneOf(query.to, recipients)) && FitsTime(query, message.date, now) &&
         FitsMarks(query, message) && (query.filename.empty() || HasFile(message, query.filename)) &&
         FitsWords(query, message);
}

}  // namespace kesp::mail
