// "Such Mails von der Bank über die Kreditkarte seit letzter Woche"
#include <utility>

#include "mail/letter.h"
#include "mail/plan.h"
#include "pipeline/mail/mail.h"
#include "pipeline/mail/terms.h"

namespace kesp::pipeline {
namespace {

using core::status::kRejected;

// What the user wrote is only sought by whom it went to, or where nobody else wrote anything that fits.
void LeaveOutOwn(const mail::Query& query, mail::Found& found) {
  const auto is_own = [](const mail::Message& message) { return message.own; };
  // On an empty list all_of is true, so nothing is erased there. A list of own mails alone is kept
  // as well.
  if (query.to.empty() && !std::ranges::all_of(found.messages, is_own)) {
    // The estimate shrinks by as many mails as were erased: 40 with 3 own ones among those found
    // becomes 37.
    found.estimate -= static_cast<int64_t>(std::erase_if(found.messages, is_own));
  }
}

}  // namespace

Reply Mail::Search(Command command) const {
  mail::Query query;
  core::Params& params = command.action.params;
  // `terms` is a reference into `query`, so filling it in the loop sets the filter itself.
  const struct {
    const char* slot;
    const char* label;
    std::vector<std::string>& terms;
  } people[] = {{"from", "from_name", query.from}, {"to", "to_name", query.to}};
  for (const auto& [slot, label, terms] : people) {
    // With kAll, several writers of one name are all searched, but a name that is ambiguous in the
    // directory can still bring a question back, which ends the search here. An empty slot gives
    // an empty Sender: no label is set and the filter stays open.
    std::variant<Sender, Reply> who = senders_.Who(command, command.Said(slot), Senders::Several::kAll);
    if (Reply* asked = std::get_if<Reply>(&who)) return std::move(*asked);
    Sender& sender = std::get<Sender>(who);
    if (!sender.name.empty()) params.Set(label, std::move(sender.name));
    terms = std::move(sender.match);
  }
  if (std::string subject = command.Said("subject"); !subject.empty()) query.subject = {std::move(subject)};
  if (const std::string when = command.Said("when"); !when.empty()) {
    params.Set("when", when);
    // "Letzte Woche" counts from when the request was recorded, in the zone of the language, and
    // not from when it is handled.
    const auto window = command.language.mail_when(when, command.request().recorded_at.In(command.language.zone));
    if (!window) return End(command, kRejected, "date phrase not understood", "when");
    query.after = window->from;
    query.before = window->to;
  }
  query.words = SearchTerms(command.Said("text"));
  query.label = command.Said("label");
  query.filename = command.Said("filename");
  // A file name implies an attachment, even if none was mentioned.
  query.attachment = command.intent.Has("attachment") || !query.filename.empty();
  query.unread = command.intent.Has("unread");
  query.inbox = query.unread && query.from.empty() && query.to.empty() && query.subject.empty() && query.words.empty();
  // This has to be known before the next line changes the query. A count without a condition
  // becomes a count of unread mails in the inbox.
  const bool counts_all =
      command.intent.Has("count") && mail::GmailSearch(query).empty();  // "Wie viele Mails hab ich?"
  if (counts_all) query.unread = query.inbox = true;
  const std::string written = mail::GmailSearch(query);
  if (written.empty()) return End(command, kRejected, "nothing to search for", "empty_query");
  // The action keeps this first form of the query, even when the second search below is the one
  // that finds something.
  params.Set("query", written);

  // The query is captured by reference, so a second call searches with whatever was changed in
  // between.
  const auto search = [&] { return mail_.Search(command.ctx, params.Text("account"), query); };
  Result<mail::Found> found = search();
  if (found && found->messages.empty() && !query.words.empty()) {  // "Rechnungen" are in mails about a "Rechnung"
    // The exchange empties `words` while each of them becomes a group of variants in `any_of`.
    // Left in place, the exact words would still be demanded and the second search could find no
    // more than the first.
    for (const std::string& word : std::exchange(query.words, {})) query.any_of.push_back(mail::Variants(word));
    found = search();
  }
  if (!found) return Fail(command, found.error());
  LeaveOutOwn(query, *found);
  json::Array mails;
  for (const mail::Message& message : found->messages) mails.push_back(json::ToValue(mail::ItemOf(message)));
  params.Set("mails", std::move(mails));
  // The count is the estimate and can differ from the length of the list.
  params.Set("count", found->estimate);
  params.Set("search", true);
  params.Set("count_only", command.intent.Has("count"));
  if (query.unread) params.Set("unread", true);
  return End(command, core::status::kDone);
}

}  // namespace kesp::pipeline
