// Questions whose answers stand in mails.
#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"
#include "mail/ask.h"
#include "pipeline/mail/answers.h"
#include "pipeline/mail/mail.h"
#include "pipeline/mail/question_words.h"

namespace kesp::pipeline {
namespace {

// In the intent of the question whether to search everything: what to search for.
constexpr char kPlan[] = "plan_json";

// Keeps the order in which things were added, and the first spelling of what differs only in its
// capitals. Empty strings are dropped, so callers may pass on what was not said.
void Add(const std::vector<std::string>& more, std::vector<std::string>& all) {
  for (const std::string& each : more) {
    const auto is_same = [&](const std::string& known) { return text::EqualIgnoringCase(known, each); };
    if (!each.empty() && std::ranges::none_of(all, is_same)) all.push_back(each);
  }
}

// "anna@berg.example", "bank.example"; no name, as "Dr. Lindner" is one.
bool IsAddress(std::string_view match) { return match.contains('.') && !match.contains(' '); }

// One address among the matches is enough for all of them to count as senders, and the name is
// then added beside them. Without one, as for "Dr. Lindner", which has a dot but also a blank, the
// matches are mere names.
void Add(const Sender& sender, mail::Plan& plan) {
  const bool is_known = std::ranges::any_of(sender.match, IsAddress);
  if (is_known) Add({sender.name}, plan.sender_names);
  Add(sender.match, is_known ? plan.senders : plan.sender_names);
}

// About the mail that was heard last, or the one that is named.
mail::Question AboutMail(const mail::Item& item, core::Params& params) {
  // AskMailbox takes the account from these parameters, so it must be that of the mail and not
  // what was set before.
  params.Set("account", item.account);
  params.Set("about", json::ToValue(item));
  mail::Question question = {.thread = item.thread, .message = item.id};
  question.plan.fact = FactIn(params.Text("question"));
  return question;
}

}  // namespace

// What to look for. A name in the user's own words is only guessed to be one: it counts as it is spelt.
std::variant<mail::Plan, Reply> Mail::PlanOf(Command& command) const {
  // Answer has set this parameter before, to the question as understood or else to the whole
  // request.
  const std::string question = command.action.params.Text("question");
  const std::string person = command.Said("person");
  // A person found by the intent replaces all guesses from the words, and is never a topic.
  const std::vector<Party> parties =
      person.empty() ? PartiesIn(question, road_.parts().people.Names()) : std::vector{Party{person}};
  const auto spelling = person.empty() ? Senders::Spelling::kSame : Senders::Spelling::kSimilar;
  mail::Plan plan;
  for (const Party& party : parties) {
    // Others write about a topic, so the name is not resolved to a sender. It joins the names as
    // it was said, and nothing is asked back.
    if (party.is_topic) {
      Add({party.name}, plan.sender_names);
      continue;
    }
    std::variant<Sender, Reply> who = senders_.Who(command, party.name, Senders::Several::kAsk, spelling);
    // The user has to tell first who is meant, so that question goes out in place of a plan.
    if (Reply* asked = std::get_if<Reply>(&who)) return std::move(*asked);
    const Sender& sender = std::get<Sender>(who);
    // A question that leans on what was heard but names a person is taken to mean the latest from
    // that person.
    plan.latest = command.intent.Has("latest") || (command.intent.Has("context") && !person.empty());
    if (plan.latest) command.action.params.Set("from_name", sender.name);
    Add(sender, plan);
  }

  const std::string term = command.Said("term");
  Add({term}, plan.terms);
  Add(TermsIn(question, parties), plan.terms);
  plan.fact = command.Said("fact");
  // Guessed from the words only where the intent gave neither a fact nor a term.
  if (plan.fact.empty() && term.empty()) plan.fact = FactIn(question);
  // "Yesterday" counts from when the request was recorded, not from when it is handled, which may
  // be later.
  const Time now = command.request().recorded_at.In(command.language.zone);
  if (const auto window = command.language.mail_when(command.Said("when"), now)) {
    plan.after = window->from;
    plan.before = window->to;
  }
  return plan;
}

// Looks first for a mail that was heard, if the intent refers to one, and makes a plan for a
// search only when none is meant. Both ways end in AskMailbox.
Reply Mail::Answer(Command command) const {
  core::Params& params = command.action.params;
  const std::string said = command.Said("question");
  // Must come first: AboutMail, PlanOf and AskMailbox all read the question from here.
  params.Set("question", said.empty() ? command.request().text : said);
  if (mail_.model() == nullptr)
    return End(command, core::status::kRejected, "no model for the mail role", "not_configured");

  mail::Question question;
  const std::shared_ptr<const Heard> heard = command.intent.Has("context") ? HeardOn(command) : nullptr;
  const std::optional<size_t> meant = heard != nullptr ? senders_.Meant(command, *heard) : std::nullopt;
  if (meant) {
    question = AboutMail(heard->items[*meant], params);
  } else {
    std::variant<mail::Plan, Reply> plan = PlanOf(command);
    if (Reply* asked = std::get_if<Reply>(&plan)) return std::move(*asked);
    question.plan = std::get<mail::Plan>(std::move(plan));
    // Checked before the attachment is set below, so that the wish for one plays no part in it.
    if (question.plan.empty()) {
      return command.intent.Has("context")
                 ? End(command, core::status::kRejected, "no mail read before", "no_context")
                 : End(command, core::status::kRejected, "nothing to search for", "empty_query");
    }
  }
  question.plan.attachment = command.intent.Has("attachment") || NamesAttachment(params.Text("question"));
  // Kept with the intent because Deepen reads the plan from there, be it right after this search
  // or when the user has agreed to a deeper one.
  command.intent.spans[kPlan] = json::Write(question.plan);
  return AskMailbox(command, std::move(question));
}

Reply Mail::Deepen(Command command) const {
  const Result<mail::Plan> plan = json::Read<mail::Plan>(command.Said(kPlan));
  if (!plan) return Fail(command, plan.error());
  command.action.params.Set("deep", true);
  const Duration patience = mail_.config().search.deep_interim;
  // May run after this method has returned, so it holds its own copy of the question and gets the
  // command handed in. It also keeps a pointer to this object, which must live until the search is
  // over.
  const auto search = [this, question = mail::Question{.plan = *plan, .deep = true}](const Command& searching) {
    return AskMailbox(searching, question);
  };
  // Without patience the search runs right here, and its answer is the reply.
  return patience > Duration() ? road_.Later(command, patience, search) : search(command);
}

Reply Mail::AskMailbox(Command command, mail::Question question) const {
  // These fields are filled in here for both callers, which is why Deepen passes no more than the
  // plan and its mark.
  question.account = command.action.params.Text("account");
  question.text = command.action.params.Text("question");
  question.language = command.request().language;
  question.clarification = command.Said("clarification");

  const mail::SearchLimits& limits = mail_.config().search;
  mail::Answer answer;
  // A deep search gets a time limit of its own; others keep that of the command.
  const Context ctx = question.deep ? command.ctx.Within(limits.deep_timeout) : command.ctx;
  if (const Result<> asked = mail::Ask(ctx, mail_, question, answer); !asked) {
    // The rules that applied are kept for a failure, too, as Tell is not reached then.
    command.action.rules.insert(command.action.rules.end(), answer.rules.begin(), answer.rules.end());
    return Fail(command, asked.error());
  }
  // Goes deeper unasked only if the configuration says so; where it is silent, the user is asked.
  // Deepen comes back here, so a deep search that offered another one would start the round again.
  const bool goes_on = !answer.found && answer.offer_deep && !limits.ask_before_deep.value_or(true);
  return goes_on ? Deepen(std::move(command)) : Tell(road_, command, question, answer);
}

}  // namespace kesp::pipeline
