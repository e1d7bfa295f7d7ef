/*
 * Turns a plan into the searches that look for its mails. Queries picks a time window for the
 * step, then AddSenders and AddTerms put searches into one Search, which drops those whose written
 * form it already holds. Groups and Variants widen each term to related words, first from a table
 * of families, else by cutting or adding endings. Searches come back in the order in which they
 * were added, so moving an Add call changes which comes first.
 */
#include "mail/plan.h"

#include <algorithm>
#include <set>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::mail {
namespace {

using Terms = std::vector<std::string>;

// The word itself counts, so a family can lose its last form: "Lieferungen" gives Lieferungen,
// lieferung, versand and zustellung, and sendung no longer fits.
constexpr size_t kMostForms = 4;

// `word` must be in lower case, since FamilyOf compares exactly. A family with fewer than four
// forms leaves the rest empty, and Add skips those.
struct Family {
  std::string_view word;
  std::string_view forms[4];
};

constexpr Family kFamilies[] = {
    {"rechnung", {"rechnung", "rechnungen", "invoice", "abrechnung"}},
    {"invoice", {"invoice", "invoices", "rechnung", "bill"}},
    {"mahnung", {"mahnung", "zahlungserinnerung", "mahnungen", "reminder"}},
    {"termin", {"termin", "termine", "termins", "appointment"}},
    {"appointment", {"appointment", "appointments", "termin"}},
    {"lieferung", {"lieferung", "versand", "zustellung", "sendung"}},
    {"delivery", {"delivery", "shipment", "shipping", "lieferung"}},
    {"paket", {"paket", "sendung", "lieferung", "package"}},
    {"bestellung", {"bestellung", "bestellungen", "auftrag", "order"}},
    {"angebot", {"angebot", "angebote", "kostenvoranschlag", "offer"}},
    {"vertrag", {"vertrag", "verträge", "vertrags", "contract"}},
    {"kündigung", {"kündigung", "kuendigung", "gekündigt", "cancellation"}},
    {"einladung", {"einladung", "einladungen", "invitation", "eingeladen"}},
    {"frist", {"frist", "fristen", "deadline", "bis spätestens"}},
    {"zahlung", {"zahlung", "überweisung", "zahlungen", "payment"}},
    {"buchung", {"buchung", "reservierung", "booking", "bestätigung"}},
    {"flug", {"flug", "flüge", "flight", "boarding"}},
    {"ticket", {"ticket", "tickets", "fahrkarte", "eintrittskarte"}},
};

const Family* FamilyOf(std::string_view word) {
  const auto found = std::ranges::find(kFamilies, word, &Family::word);
  return found != std::end(kFamilies) ? found : nullptr;
}

// Keeps the forms unique whatever their letter case, and silently ignores more once four are
// there, so earlier forms win.
void Add(Terms& forms, std::string_view form) {
  const auto is_same = [form](std::string_view known) { return text::EqualIgnoringCase(known, form); };
  if (!form.empty() && forms.size() < kMostForms && std::ranges::none_of(forms, is_same)) forms.emplace_back(form);
}

void Add(Terms& forms, const Family& family) {
  for (const std::string_view form : family.forms) Add(forms, form);
}

// What a word in lower case may be without or with an ending.
Terms Inflected(const std::string& word) {
  const auto ends = [&word](std::string_view ending) { return word.ends_with(ending); };
  const auto without = [&word](size_t letters) { return word.substr(0, word.size() - letters); };
  // Counted in characters, as an umlaut takes two bytes in UTF-8. `without` may cut bytes, because
  // the endings it removes are plain ASCII.
  const size_t length = text::CountCharacters(word);
  // Must come before the test for "en", which would also make "wohnunge" of "wohnungen"; here only
  // "wohnung" is left.
  if (ends("ungen")) return {without(2)};
  if (ends("ung") || ends("heit") || ends("keit") || ends("schaft") || ends("ion")) return {word + "en"};
  if (ends("en") && length > 5) return {without(1), without(2)};
  if (ends("e")) return {word + "n"};
  if (ends("s") && length > 5) return {without(1)};
  // Takes five characters or more, so "haus" stays alone, while "daten", too short for the rule on
  // "en", ends up here as "datene".
  if (length > 4 && !Contains(std::string_view("aeiouy"), word.back())) return {word + "e"};
  return {};
}

// The searches of a step that all start from `base`.
class Search final {
 public:
  explicit Search(Query base) : base_(std::move(base)) {}

  // Applies the change to a copy of the base, and keeps the result only when its Gmail text is
  // neither empty nor already written. Callers may therefore add a search that comes out equal to
  // an earlier one.
  template <class Change>
  void Add(Change change) {
    Query query = base_;
    change(query);
    const std::string written = GmailSearch(query);
    if (!written.empty() && written_.insert(written).second) queries_.push_back(std::move(query));
  }

  std::vector<Query> Take() { return std::move(queries_); }

 private:
  const Query base_;
  std::set<std::string> written_;
  std::vector<Query> queries_;
};

// Addresses win over names, which are used only when the plan has no address. Of the terms, the
// first that is not blank narrows the searches.
void AddSenders(Search& search, const Plan& plan, bool is_deep) {
  const std::vector<Terms> first = Groups(plan, 1);
  if (!plan.senders.empty()) {
    if (!first.empty()) search.Add([&](Query& query) { query.from = plan.senders, query.any_of = first; });
    search.Add([&](Query& query) { query.from = plan.senders; });
    if (is_deep) search.Add([&](Query& query) { query.to = plan.senders, query.sent = true; });
  } else if (!plan.sender_names.empty()) {
    // Without terms this writes the same text as the next search, which is then dropped: for
    // "Vera" alone one "from:Vera" remains.
    search.Add([&](Query& query) { query.from = plan.sender_names, query.any_of = first; });
    search.Add([&](Query& query) { query.from = plan.sender_names; });
    search.Add([&](Query& query) {
      query.any_of = {plan.sender_names};
      query.any_of.insert(query.any_of.end(), first.begin(), first.end());
    });
  }
}

void AddTerms(Search& search, const Plan& plan, bool is_inbox) {
  const std::vector<Terms> groups = Groups(plan, 3);
  if (groups.empty()) return;
  const std::vector<Terms> first = {groups[0]};
  if (groups.size() > 1) search.Add([&](Query& query) { query.any_of = {groups[0], groups[1]}; });
  if (!is_inbox) search.Add([&](Query& query) { query.subject_any = first; });
  // In the inbox, a plan with addresses gets no search for the first term alone.
  if (!is_inbox || plan.senders.empty()) search.Add([&](Query& query) { query.any_of = first; });
  if (is_inbox) return;
  for (size_t i = 1; i < groups.size(); ++i) search.Add([&](Query& query) { query.any_of = {groups[i]}; });
  if (plan.attachment) search.Add([&](Query& query) { query.attachment = true, query.any_of = first; });
}

}  // namespace

JSON_FIELDS(Plan,
            Field("senders", &Plan::senders, kOmitEmpty),
            Field("sender_names", &Plan::sender_names, kOmitEmpty),
            Field("terms", &Plan::terms, kOmitEmpty),
            Field("fact", &Plan::fact, kOmitEmpty),
            Field("attachment", &Plan::attachment, kOmitEmpty),
            Field("latest", &Plan::latest, kOmitEmpty),
            Field("after", &Plan::after, kOmitUnset),
            Field("before", &Plan::before, kOmitUnset))

std::vector<std::string> Variants(std::string_view word) {
  const std::string_view trimmed = text::Trim(word);
  if (trimmed.empty()) return {};
  Terms forms = {std::string(trimmed)};
  const std::string key = text::Lower(trimmed);
  if (const Family* family = FamilyOf(key)) {
    Add(forms, *family);
    return forms;
  }
  const Terms inflected = Inflected(key);
  // An inflected form may lead to a family: "rechnungen" gives "rechnung", whose family adds
  // invoice and abrechnung. The inflected forms themselves are used only when none of them has a
  // family.
  for (const std::string& form : inflected) {
    if (const Family* family = FamilyOf(form)) {
      Add(forms, *family);
      return forms;
    }
  }
  for (const std::string& form : inflected) Add(forms, form);
  return forms;
}

std::vector<std::vector<std::string>> Groups(const Plan& plan, size_t terms) {
  std::vector<Terms> groups;
  for (const std::string& term : plan.terms) {
    if (groups.size() == terms) break;
    if (Terms forms = Variants(term); !forms.empty()) groups.push_back(std::move(forms));
  }
  return groups;
}

std::vector<Query> Queries(const Plan& plan, std::string_view step, const SearchLimits& limits) {
  // This step ignores terms, dates and limits, and without a sender it has nothing to search for.
  if (step == "latest") {
    const Terms& senders = plan.senders.empty() ? plan.sender_names : plan.senders;
    if (senders.empty()) return {};
    return {{.from = senders, .newer_than_days = 365}};
  }
  const bool is_inbox = step == "inbox";
  Query base = {.after = plan.after, .before = plan.before, .inbox = is_inbox};
  // A start date replaces the window in days, and "deep" has no such window at all. A step with an
  // unknown name is treated like "wide".
  if (!plan.after.IsSet() && step != "deep") base.newer_than_days = is_inbox ? limits.inbox_days : limits.wide_days;
  Search search(std::move(base));
  AddSenders(search, plan, step == "deep");
  AddTerms(search, plan, is_inbox);
  return search.Take();
}

}  // namespace kesp::mail
