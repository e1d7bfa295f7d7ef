/*
 * Scores messages against a plan and gathers them by thread. Rank makes one Judge, which prepares
 * the plan's terms, senders and names once, and has it weigh each message into the candidate of
 * its thread. Points come from terms, sender, name and marks such as age or label. A thread keeps
 * the score of its best message, not a sum, so a long thread gains nothing by its length alone.
 */
#include "mail/ranking.h"

#include <algorithm>
#include <chrono>
#include <span>

#include "base/expression.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

using people::Normalize;
using Days = std::chrono::days;

struct Fact {
  std::string_view name;
  Expression form;
};

// These only tell whether a letter holds such a fact, not which one. "12,50 €" is an amount and
// "14:30 Uhr" a date, but "14:30" alone is neither.
const Fact kFacts[] = {
    {"amount", Expression(R"((?i)\d[\d.,]*\s?(?:€|eur\b|euro\b|usd\b|\$|chf\b)|(?:€|eur|usd|\$)\s?\d)")},
    {"date", Expression(R"((?i)\b\d{1,2}\.\s?\d{1,2}\.)"
                        R"(|\b\d{1,2}\.\s?(?:jan|feb|mär|mar|apr|mai|may|jun|jul|aug|sep|okt|oct|nov|dez|dec))"
                        R"(|\b\d{4}-\d{2}-\d{2}\b)"
                        R"(|\b(?:montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonntag)\b)"
                        R"(|\b(?:monday|tuesday|wednesday|thursday|friday|saturday|sunday)\b)"
                        R"(|\b\d{1,2}[:.]\d{2}\s?uhr\b|\b\d{1,2}\s?uhr\b)")},
    {"address", Expression(R"((?i)\b\d{5}\s+\p{Lu}\p{L}+)"
                           R"(|\p{L}+(?:straße|strasse|str\.|weg|platz|allee|gasse|ring|damm|ufer|chaussee)\s+\d+)"
                           R"(|\b\d+\s+\p{L}+\s+(?:street|st\.|road|rd\.|avenue|ave\.))")},
    {"phone", Expression(R"((?:\+\d{1,3}|\b0)[\d ()/-]{6,}\d)")},
    {"iban", Expression(R"(\b[A-Z]{2}\d{2}(?: ?[A-Z0-9]{4}){3,7}(?: ?[A-Z0-9]{1,4})?\b)")},
};

// Terms as they are compared, without empty ones.
std::vector<std::string> Normal(const std::vector<std::string>& terms) {
  // An empty term must go, because every text contains the empty string and each message would
  // score for it.
  std::vector<std::string> normal;
  for (const std::string& term : terms) {
    if (std::string one = Normalize(term); !one.empty()) normal.push_back(std::move(one));
  }
  return normal;
}

// A whole address is only itself; a part of one, such as a domain, stands in many.
bool IsFrom(std::string_view sender, std::string_view address) {
  const size_t at = sender.find('@');
  return at != 0 && at != sender.npos ? sender == address : address.contains(sender);
}

class Judge final {
 public:
  Judge(const Plan& plan, const Time& now) : plan_(plan), now_(now), names_(Normal(plan.sender_names)) {
    // A group that is left empty keeps its place, since OfTerms weighs groups by position.
    for (const std::vector<std::string>& group : Groups(plan, 4)) groups_.push_back(Normal(group));
    for (const std::string& sender : plan.senders) {
      if (std::string one = text::Lower(text::Trim(sender)); !one.empty()) senders_.push_back(std::move(one));
    }
  }

  // Adds to the candidate what this message says for it.
  void Weigh(const Message& message, Candidate& candidate) const {
    const Texts texts = TextsOf(message);
    const int by_terms = OfTerms(texts);
    const int by_sender = OfSender(message) ? 4 : 0;
    const int by_name = OfName(message, texts);
    const int score = by_terms + by_sender + by_name + OfMarks(message);
    const bool has_right_sender = by_sender > 0 || by_name > 0;
    // A new candidate starts at 0, so a message with a score below zero leaves its thread at 0.
    candidate.score = std::max(candidate.score, score);
    // Once true it stays true for the thread. Marks alone never set it, and terms do so only when
    // the plan lists no senders.
    candidate.relevant |= has_right_sender || (by_terms > 0 && plan_.senders.empty());
  }

 private:
  struct Texts {
    std::string subject;
    std::string body;
    std::string files;
  };

  static Texts TextsOf(const Message& message) {
    std::string files;
    for (const Attachment& attachment : message.attachments) files += attachment.name + " ";
    return {Normalize(message.subject), Normalize(message.text + " " + message.snippet), Normalize(files)};
  }

  // The first terms count most, and most of all in the subject.
  int OfTerms(const Texts& texts) const {
    int score = 0;
    for (size_t i = 0; i < groups_.size(); ++i) {
      for (const std::string& form : groups_[i]) {
        const bool in_subject = texts.subject.contains(form);
        if (!in_subject && !texts.body.contains(form) && !texts.files.contains(form)) continue;
        // The first group gives 5 or 3, the second 4 or 2, later ones 3 or 1. A hit is thus always
        // above zero, which Weigh relies on. The first form found settles its group, and further
        // forms add nothing.
        score += (in_subject ? 5 : 3) - static_cast<int>(std::min<size_t>(i, 2));
        break;
      }
    }
    return score;
  }

  // What the user wrote belongs to those who got it.
  static std::span<const Address> Others(const Message& message) {
    // The span points into the message and must not outlive it.
    return message.own ? std::span(message.to) : std::span(&message.from, 1);
  }

  bool OfSender(const Message& message) const {
    return std::ranges::any_of(Others(message), [this](const Address& other) {
      return std::ranges::any_of(senders_, [&](std::string_view sender) { return IsFrom(sender, other.email); });
    });
  }

  // The first name with a hit decides: 4 when it belongs to the other side, 2 when it only stands
  // in the body. Later names are not tried then.
  int OfName(const Message& message, const Texts& texts) const {
    for (const std::string& name : names_) {
      const std::string joined = people::Joined(name);
      const bool is_theirs = std::ranges::any_of(Others(message), [&](const Address& other) {
        return Normalize(other.name).contains(name) || Normalize(other.email).contains(joined);
      });
      if (is_theirs) return 4;
      if (texts.body.contains(name)) return 2;
    }
    return 0;
  }

  int OfMarks(const Message& message) const {
    int score = 0;
    const auto fact = std::ranges::find(kFacts, plan_.fact, &Fact::name);
    // Searches the letter as written, not its normalized text: the form of an IBAN, for one, asks
    // for capitals. A fact that is not in the table earns nothing.
    if (fact != std::end(kFacts) && fact->form.In(message.text)) score += 2;
    if (plan_.attachment && !message.attachments.empty()) score += 2;
    const Duration age = now_ - message.date;
    // Exactly 7 days give 1 and exactly 30 give 0; a date later than now counts as fresh.
    score += age < Days(7) ? 2 : age < Days(30) ? 1 : 0;
    if (message.HasLabel("IMPORTANT") || message.HasLabel("STARRED")) ++score;
    if (message.kind == "newsletter" && senders_.empty() && names_.empty()) score -= 3;
    return score;
  }

  // Only a reference, so the plan must outlive the judge, as it does in Rank.
  const Plan& plan_;
  const Time now_;
  std::vector<std::vector<std::string>> groups_;
  std::vector<std::string> senders_;
  const std::vector<std::string> names_;
};

}  // namespace

std::vector<Candidate> Rank(const Plan& plan, const std::vector<Message>& messages, const Time& now) {
  const Judge judge(plan, now);
  std::vector<Candidate> candidates;
  for (const Message& message : messages) {
    auto candidate = std::ranges::find(candidates, message.thread, &Candidate::thread);
    // Inserting can move the whole vector, so the iterator is taken anew from the result.
    if (candidate == candidates.end()) candidate = candidates.insert(candidate, {.thread = message.thread});
    judge.Weigh(message, *candidate);
  }
  // Threads with equal scores stay in the order in which their first messages came. Those that are
  // not relevant stay in the list too.
  std::ranges::stable_sort(candidates, std::greater(), &Candidate::score);
  return candidates;
}

}  // namespace kesp::mail
