/*
 * Sorts an account's new inbox mails into important, other and automatic ones. Brief searches the
 * inbox and the sent mails, makes a Circle of the people and threads the user deals with, and has
 * ItemFor score each mail by its signals. If a model may be used, JudgeByModel shows it all the
 * scored mails in one question and takes over its order and verdicts only when they cover each
 * mail exactly once; otherwise the code's own result stands. IsImportant has the last word in both
 * cases. The rules in the Briefing tell which way it went.
 */
#include "mail/briefing.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "base/contains.h"
#include "base/each_of.h"
#include "base/expression.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "mail/facts.h"
#include "mail/letter.h"
#include "mail/model.h"
#include "mail/prompts.h"
#include "models/schema.h"

namespace kesp::mail {
namespace {

// Group 1 spans the whole hit, because KeywordIn returns it as the keyword. Words with \w* also
// take endings and compounds, as in "Rechnungen", while "due" has to stand alone. The leading \b
// keeps "Abrechnung" from counting as "Rechnung".
const Expression kDeadline(
    R"((?i)\b(frist\w*|termin\w*|rechnung\w*|mahnung\w*|zahlungserinnerung|fällig\w*|deadline|dringend\w*|eilt)"
    R"(|kündigung\w*|vertrag\w*|einladung\w*)"
    R"(|bis\s+(?:spätestens\s+)?(?:zum|morgen|montag|dienstag|mittwoch|donnerstag|freitag))"
    R"(|invoice\w*|overdue|due|urgent|asap|appointment\w*|reminder|payment)\b)");

// Whom the user has to do with.
struct Circle {
  std::string own;                 // address; empty when unknown
  // Kept in lower case, so a lookup must lower its address too.
  std::set<std::string> contacts;  // addresses
  std::set<std::string> threads;   // in which the user wrote
};

struct Verdict {
  std::string id;
  std::string gist;
  bool important = false;
};
// These names must match the schema that QuestionOf sends, or the reply cannot be read into a
// Verdict.
JSON_FIELDS(Verdict,
            Field("id", &Verdict::id),
            Field("gist", &Verdict::gist),
            Field("important", &Verdict::important))

struct Verdicts {
  std::vector<Verdict> items;
};
JSON_FIELDS(Verdicts, Field("items", &Verdicts::items))

Circle CircleOf(const Context& ctx, const Service& service, const std::string& account,
                const std::vector<Message>& sent) {
  Circle circle;
  // If the address cannot be had, own stays empty and no mail gets the signal "direct"; the
  // briefing goes on without it.
  if (const Result<Address> from = service.From(ctx, account)) circle.own = from->email;
  for (const people::Entity* person : service.people().Entities(people::kind::kPerson)) {
    for (const people::Channel& channel : person->channels) {
      if (channel.kind == "mail" || channel.kind == "email") circle.contacts.insert(text::Lower(channel.address));
    }
  }
  // Whoever the user wrote to counts as a contact, even without an entry among the people. This
  // reaches only as far back as the sent mails that Brief fetched.
  for (const Message& message : sent) {
    circle.threads.insert(message.thread);
    for (const Address& address : message.to) circle.contacts.insert(text::Lower(address.email));
    for (const Address& address : message.cc) circle.contacts.insert(text::Lower(address.email));
  }
  return circle;
}

// The word that speaks of a deadline, or one of the user's own; empty for none.
std::string KeywordIn(const std::string& text, const std::vector<std::string>& own) {
  // The built-in words go first, so one of the user's own is returned only when none of them
  // occurs. The hit keeps the mail's spelling, which is why LooksImportant compares without regard
  // to case.
  if (const std::optional<Match> match = kDeadline.Find(text)) return std::string((*match)[1]);
  const std::string lower = text::Lower(text);
  for (const std::string& keyword : own) {
    const std::string_view word = text::Trim(keyword);
    // An empty word is contained in every text and would give each mail a keyword, so blank
    // entries are passed over.
    if (!word.empty() && lower.contains(text::Lower(word))) return std::string(word);
  }
  return "";
}

bool Has(const BriefItem& item, std::string_view signal) { return Contains(item.signals, signal); }

// Whether a mail looks important where nobody judged it.
bool LooksImportant(const BriefItem& item) {
  // For mails other than notifications the score decides: "direct" and "contact" make 4 and
  // suffice, "contact" and "unread" make 3 and do not. A notification needs a keyword instead,
  // whatever its score, and a mere "reminder" is too weak.
  if (item.message.kind != "notification") return item.score >= 4;
  return !item.keyword.empty() && !text::EqualIgnoringCase(item.keyword, "reminder");
}

// Some mails are important whoever judges them, and newsletters are not.
bool IsImportant(const BriefItem& item, bool judged) {
  // The star is asked first, so even a starred newsletter is important. For the rest, a verdict
  // can raise a mail but cannot lower one from a thread in which the user wrote.
  if (Has(item, "starred")) return true;
  return item.message.kind != "newsletter" && (judged || Has(item, "thread"));
}

BriefItem ItemFor(const Message& message, const Circle& circle, const std::vector<std::string>& keywords) {
  const Letter letter = Read(message);
  // The keyword must be set before the table below, which reads it for a signal.
  BriefItem item = {.message = message, .keyword = KeywordIn(SubjectOf(message) + " " + letter.text, keywords)};
  const auto is_own = [&circle](const Address& to) { return text::EqualIgnoringCase(to.email, circle.own); };
  const struct {
    const char* name;
    int weight;
    bool holds;
  } signals[] = {
      {"direct", 2, !message.IsAutomatic() && !circle.own.empty() && std::ranges::any_of(message.to, is_own)},
      {"contact", 2, circle.contacts.contains(text::Lower(message.from.email))},
      {"thread", 3, circle.threads.contains(message.thread)},
      {"important", 2, message.HasLabel("IMPORTANT")},
      {"starred", 3, message.HasLabel("STARRED")},
      {"keyword", 2, !item.keyword.empty()},
      {"unread", 1, message.unread},
  };
  // Signals are listed in the table's order, not by weight, and their weights add up to the score.
  for (const auto& signal : signals) {
    if (!signal.holds) continue;
    item.signals.emplace_back(signal.name);
    item.score += signal.weight;
  }
  item.gist = ItemOf(message).gist;
  // Has to come after the loop, since IsImportant reads the signals and LooksImportant the score.
  item.important = IsImportant(item, LooksImportant(item));
  return item;
}

// As much of a mail as the model sees.
std::string StartOf(const Message& message) { return text::Truncate(Read(message).text, 400); }

std::string BlockOf(const BriefItem& item, const Zone& zone) {
  const Message& message = item.message;
  return Format("<mail id={} kind={} signals={}>\nVon/From: {}\nBetreff/Subject: {}\nDatum/Date: {}\n{}\n</mail>",
                text::Quote(message.id), message.kind.empty() ? "personal" : message.kind,
                text::Quote(text::Join(item.signals, ",")), SenderLine(message), SubjectLine(message),
                MomentText(message.date.In(zone)), Inert(StartOf(message)));
}

// The room for the reply grows with the mails: six of them give 60 * 6 + 120 = 480 tokens. Dates
// are shown in the zone of now.
models::JsonQuestion QuestionOf(const std::vector<BriefItem>& items, std::string_view language, const Time& now) {
  using namespace models::schema;
  const json::Value verdict = ObjectOf({{"id", Of("string")}, {"gist", Of("string")}, {"important", Of("boolean")}});
  std::string task = Format("Heute/Today: {}\n", MomentText(now));
  for (const BriefItem& item : items) task += "\n" + BlockOf(item, now.zone()) + "\n";
  return {.name = "mail_briefing",
          .system = std::string(PromptsIn(language).briefing),
          .user = std::move(task),
          .schema = ObjectOf({{"items", ListOf(verdict)}}),
          .tokens = 60 * static_cast<int64_t>(items.size()) + 120};
}

// Takes the model's gist when it has no link and no fact that the mail has not.
void TakeGist(const std::string& gist, const Zone& zone, BriefItem& item, std::vector<std::string>& rules) {
  const std::string_view words = text::Trim(gist);
  // An empty gist, or one with a mail address or link, is dropped without a rule, and the item
  // keeps the gist from ItemFor.
  if (words.empty() || kMailAddress.In(words) || kLink.In(words)) return;
  Facts facts;
  // Checks against the same start of the text that BlockOf shows, so the gist can rest only on
  // what the model saw.
  facts.Add(SubjectOf(item.message) + "\n" + StartOf(item.message));
  // The year stands in the block's date line but perhaps not in the mail's text, so a gist may
  // name it.
  facts.Allow(std::to_string(item.message.date.In(zone).Reading().year()));
  if (facts.Unsupported(words).empty()) {
    item.gist = text::Truncate(words, 160);
  } else {
    rules.emplace_back("V51:gist with a fact not in the mail");
  }
}

// The items in the model's order; none when it does not judge each of them once.
std::optional<std::vector<BriefItem>> Judged(const std::vector<BriefItem>& items, const std::vector<Verdict>& verdicts,
                                             const Zone& zone, std::vector<std::string>& rules) {
  // The mails still without a verdict. Keys and pointers refer into items, which must stay
  // unchanged while this map is in use.
  std::map<std::string_view, const BriefItem*> open;
  for (const BriefItem& item : items) open.emplace(item.message.id, &item);
  std::vector<BriefItem> judged;
  for (const Verdict& verdict : verdicts) {
    const auto found = open.find(text::Trim(verdict.id));
    if (found == open.end()) {
      rules.emplace_back("V51:unknown or repeated id");
      return std::nullopt;
    }
    BriefItem& item = judged.emplace_back(*found->second);
    // Taking the mail out makes a second verdict on it fail the lookup, just like an unknown id.
    open.erase(found);
    TakeGist(verdict.gist, zone, item, rules);
    item.important = IsImportant(item, verdict.important);
  }
  // A partial judgement is thrown away whole, as a mail left out would vanish from the briefing.
  if (!open.empty()) {
    rules.emplace_back("V51:mails missing");
    return std::nullopt;
  }
  rules.emplace_back("V51");
  return judged;
}

// Leaves the items as they are when the model fails.
void JudgeByModel(const Context& ctx, const Service& service, std::string_view language, std::vector<BriefItem>& items,
                  Briefing& briefing) {
  constexpr int64_t kTokensOfVerdict = 40;
  const int64_t count = static_cast<int64_t>(items.size());
  const models::JsonQuestion question = QuestionOf(items, language, service.now());
  // Set before the call, so that a failed call is counted too.
  briefing.budget.model_calls = 1;
  briefing.budget.messages = count;
  briefing.budget.chars = static_cast<int64_t>(text::CountCharacters(question.user));
  briefing.budget.tokens_est = TokensOf(question) + kTokensOfVerdict * count;

  // There are three ways to fail: the call itself, a reply that cannot be read (an empty
  // optional), and verdicts that Judged rejects. Each leaves a rule and the items untouched.
  const Result<std::optional<Verdicts>> verdicts = AskMailModel<Verdicts>(ctx, service, question);
  if (!verdicts) {
    briefing.rules.emplace_back("V51:model unavailable, code's order");
    const bool is_credit = capability::FailureKind(verdicts.error()) == "credit";
    if (is_credit) briefing.rules.emplace_back("model:credit exhausted");
  } else if (!*verdicts) {
    briefing.rules.emplace_back("V51:unreadable briefing");
  } else if (auto judged = Judged(items, (*verdicts)->items, service.zone(), briefing.rules)) {
    items = *std::move(judged);
    briefing.by_model = true;
  }
}

}  // namespace

JSON_FIELDS(BriefItem,
            Field("message", &BriefItem::message),
            Field("signals", &BriefItem::signals, kOmitEmpty),
            Field("keyword", &BriefItem::keyword, kOmitEmpty),
            Field("score", &BriefItem::score),
            Field("gist", &BriefItem::gist, kOmitEmpty),
            Field("important", &BriefItem::important, kOmitEmpty))

Result<Briefing> Brief(const Context& ctx, const Service& service, const std::string& account,
                       std::string_view language) {
  const BriefingLimits& limits = service.config().briefing;
  // The order matters: found[0] below is the inbox and found[1] the sent mails.
  const struct {
    Query query;
    int64_t results;
  } searches[] = {{{.newer_than_days = service.config().limits.new_days, .inbox = true}, limits.max},
                  {{.newer_than_days = 60, .sent = true}, 25}};
  const Context patient = service.Patient(ctx);
  std::vector<Result<Found>> found = EachOf<Found>(patient, 2, 2, [&](const Context& call, size_t i) {
    return service.provider().Search(call, account, searches[i].query, static_cast<size_t>(searches[i].results));
  });
  // Without the inbox there is nothing to tell, so its error ends the call. Failed sent mails only
  // cost contacts and threads, and the query count is then 1.
  const Found inbox = TRY(std::move(found[0]));
  const Result<Found>& sent = found[1];

  Briefing briefing = {.budget = {.queries = sent ? 2 : 1}};
  const Circle circle = CircleOf(patient, service, account, sent ? sent->messages : std::vector<Message>());
  std::vector<BriefItem> items;
  for (const Message& message : inbox.messages) {
    if (!message.own) items.push_back(ItemFor(message, circle, limits.keywords));
  }
  // Highest score first; mails of equal score stay in the order in which the search gave them. The
  // model is shown the mails in this order.
  std::ranges::stable_sort(items, std::greater(), &BriefItem::score);
  if (service.model() != nullptr && !limits.no_model && !items.empty()) {
    JudgeByModel(ctx, service, language, items, briefing);
  }

  for (BriefItem& item : items) {
    // Importance is asked before the kind, so an important notification is listed with the
    // important mails. Each list keeps the order of items.
    if (item.important) {
      briefing.important.push_back(std::move(item));
    } else if (item.message.IsAutomatic()) {
      briefing.automatic.push_back(std::move(item.message));
    } else {
      briefing.other.push_back(std::move(item));
    }
  }
  return briefing;
}

}  // namespace kesp::mail
