// "Was gibt es Neues im Postfach?"
#include "mail/briefing.h"

#include <utility>

#include "base/contains.h"
#include "mail/letter.h"
#include "pipeline/mail/mail.h"

namespace kesp::pipeline {
namespace {

json::Array Items(const std::vector<mail::BriefItem>& mails) {
  json::Array items;
  for (const mail::BriefItem& mail : mails) {
    mail::Item item = mail::ItemOf(mail.message);
    // A gist made for the briefing replaces the one from ItemOf, which stays when there is none.
    if (!mail.gist.empty()) item.gist = mail.gist;
    items.push_back(json::ToValue(item));
  }
  return items;
}

// The first senders, each once.
json::Array Names(const std::vector<mail::Message>& mails) {
  constexpr size_t kMost = 3;
  json::Array names;
  for (const mail::Message& mail : mails) {
    const json::Value name = mail.from.Label();
    // Labels are compared, not addresses, so two senders with the same label take one of the three
    // places.
    if (names.size() < kMost && !Contains(names, name)) names.push_back(name);
  }
  return names;
}

}  // namespace

Reply Mail::Brief(Command command) const {
  core::Params& params = command.action.params;
  params.Set("scope", "briefing");
  // ReadOutIn in mail.cpp looks at this flag: mails of a briefing do not count as read out.
  params.Set("briefing", true);
  const Result<mail::Briefing> briefing =
      mail::Brief(command.ctx, mail_, params.Text("account"), command.request().language);
  if (!briefing) return Fail(command, briefing.error());

  command.action.rules.insert(command.action.rules.end(), briefing->rules.begin(), briefing->rules.end());
  json::Array important = Items(briefing->important);
  json::Array other = Items(briefing->other);
  // Important mails stand first: of 2 important and 3 others, places 0 and 1 are the important
  // ones and the count is 5. This is a copy, because both parts are also set on their own below.
  json::Array mails = important;
  mails.insert(mails.end(), other.begin(), other.end());
  const auto newsletters = std::ranges::count(briefing->automatic, "newsletter", &mail::Message::kind);
  // Has to come before the move in the next line, which leaves nothing to count on.
  params.Set("count", mails.size());
  params.Set("mails", std::move(mails));
  params.Set("important", std::move(important));
  params.Set("other", std::move(other));
  params.Set("newsletters", newsletters);
  // Whatever is automatic and no newsletter is a notice: 7 automatic mails with 4 newsletters
  // leave 3.
  params.Set("notices", std::ssize(briefing->automatic) - newsletters);
  params.Set("automatic_names", Names(briefing->automatic));
  params.Set("only_important", command.intent.Has("important"));
  params.Set("by_model", briefing->by_model);
  params.Set("days", mail_.config().limits.new_days);
  if (briefing->budget.model_calls > 0) params.Set("budget", json::ToValue(briefing->budget));
  return End(command, core::status::kDone);
}

}  // namespace kesp::pipeline
