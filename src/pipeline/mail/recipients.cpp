/*
 * Finds the address to which a mail goes when the user says a name. The name is first resolved to
 * a person, then sought among the mails just heard, and then among earlier correspondents or the
 * addresses of that person. Wherever more than one answer is left, the user is asked, and the
 * reply takes the place of the address. A chosen address is kept in the intent under a slot made
 * from the name, so that the same command, handled again, finds it there.
 */
#include "pipeline/mail/recipients.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "mail/senders.h"
#include "people/names.h"
#include "people/phonetic.h"
#include "pipeline/mail/senders.h"

namespace kesp::pipeline {
namespace {

using core::PersonValue;
using mail::Address;
using people::Stage;

bool IsAt(const PersonValue& person, std::initializer_list<Stage> stages) {
  return std::ranges::any_of(stages, [&](Stage stage) { return person.stage == people::ToText(stage); });
}

// Those whom earlier mails know by this name.
Result<mail::Recipients> Correspondents(const Command& command, const mail::Service& mail, const std::string& name) {
  std::vector<std::string> forms = FormsOf(name);
  // The name as it was said is tried first, since an article can belong to it. The first form with
  // an address wins, and an error ends the search at once.
  if (forms.front() != name) forms.insert(forms.begin(), name);  // "The Garden Club"
  for (const std::string& form : forms) {
    mail::Recipients found =
        TRY(mail::FindRecipients(command.ctx, mail, command.action.params.Text("account"), "", form));
    if (!found.addresses.empty()) return found;
  }
  return mail::Recipients();
}

Result<mail::Recipients> Find(const Command& command, const mail::Service& mail, const PersonValue& person,
                              const std::string& name) {
  const std::string account = command.action.params.Text("account");
  if (person.id.empty() && IsAt(person, {Stage::kSelf})) {  // whom no directory knows, owns the mailbox
    Address own = TRY(mail.From(command.ctx, account));
    return mail::Recipients{{std::move(own)}, "directory"};
  }
  // A person whose name merely sounds or looks alike gives way to someone who wrote under the very
  // name that was said. Without a person this search is the last word, even if it finds nothing.
  if (person.id.empty() || OnlyResembles(person)) {
    mail::Recipients found = TRY(Correspondents(command, mail, name));
    if (!found.addresses.empty() || person.id.empty()) return found;
  }
  return mail::FindRecipients(command.ctx, mail, account, person.id, name);
}

Reply AskWho(Command command, std::vector<core::Choice> choices = {}) {
  command.action.params.Set("missing", "person");
  // Without choices the question is open; with them the user picks one.
  command.action.reason = choices.empty() ? "missing person" : "person not certain";
  return Ask(command, {.slot = "person", .choices = std::move(choices)});
}

// "Anna Berg (post.example)". Who is called the same there, too, is told by the address.
std::vector<core::Choice> ChoicesOf(const std::vector<Address>& addresses) {
  std::vector<core::Choice> choices;
  for (const Address& address : addresses) {
    // Without an "@" the search gives npos, and adding one wraps to zero, so the whole text stands
    // for the domain.
    const std::string_view domain = std::string_view(address.email).substr(address.email.find('@') + 1);
    const bool is_named = !text::Trim(address.name).empty();
    choices.push_back({is_named ? Format("{} ({})", address.Label(), domain) : address.email, address.email});
  }
  // Counted in a copy, because the loop changes the labels. Of two that read "Anna Berg
  // (post.example)", the second would seem unique once the first had become its address.
  const std::vector<core::Choice> all = choices;
  for (core::Choice& choice : choices) {
    if (std::ranges::count(all, choice.label, &core::Choice::label) > 1) choice.label = choice.value;
  }
  return choices;
}

Reply AskWhere(Command command, std::string slot, std::vector<core::Choice> choices) {
  json::Array labels;
  for (const core::Choice& choice : choices) labels.emplace_back(choice.label);
  core::Action& action = command.action;
  action.params.Set("candidates", std::move(labels));
  // Set before Confirm, which words the question from this action.
  action.certainty = core::certainty::kAmbiguous;
  action.reason = "several addresses";
  std::string question = command.language.speech->Confirm(action);
  return Ask(command, {.slot = std::move(slot), .choices = std::move(choices), .text = std::move(question)});
}

}  // namespace

bool OnlyResembles(const PersonValue& person) {
  return IsAt(person, {Stage::kPhoneticFuzzy, Stage::kFuzzy, Stage::kPhonetic});
}

std::string SlotOf(std::string_view what, std::string_view name) {
  // Normalized, so that the slot is the same however the name is written. An empty name leaves
  // just the first word, as the blank is trimmed.
  return std::string(text::Trim(Format("{} {}", what, people::Normalize(name))));
}

std::vector<Address> AnsweredBy(const mail::Message& original) {
  // To answer a mail of one's own is to write to its recipients again. For others, the addresses
  // for replies go before the sender. The list can end up empty, as entries without an address are
  // dropped.
  std::vector<Address> answered = original.own                ? original.to
                                  : original.reply_to.empty() ? std::vector{original.from}
                                                              : original.reply_to;
  std::erase_if(answered, [](const Address& address) { return address.email.empty(); });
  return answered;
}

// Changes the command on the way: rules, parameters and the slot of the address stay in it for the
// caller.
std::variant<Address, Reply> FindRecipient(Command& command, const Road& road, const mail::Service& mail) {
  const std::string name = command.Said("person");
  if (name.empty()) return AskWho(command);
  const PersonValue person = road.Person(command, name, core::PersonPurpose::kMessage);
  const bool is_open = person.id.empty() && !person.candidates.empty();
  // Candidates that bear the name are asked about at once. Those that only resemble it wait until
  // the earlier mails have been searched, and are offered below if that finds nobody.
  if (is_open && !OnlyResembles(person)) return AskWho(command, person.candidates);
  core::Params& params = command.action.params;
  // Comes before the check for a pronoun, as a mail that was just heard can tell who "him" is.
  if (const std::optional<mail::Item> read = WrittenBy(road.parts(), command, person)) {
    command.action.rules.emplace_back("V37");
    params.Set("address_source", "heard");
    return Address{.name = read->from, .email = read->email};
  }
  if (person.id.empty() && IsAt(person, {Stage::kPronoun})) return AskWho(command);

  params.Set("person_spoken", person.name.empty() ? WithoutArticle(name) : person.name);
  Result<mail::Recipients> found = Find(command, mail, person, name);
  if (!found) return Fail(command, found.error());
  std::vector<Address>& addresses = found->addresses;
  if (addresses.empty() && is_open) return AskWho(command, person.candidates);

  command.action.rules.emplace_back("V37");
  const std::string slot = SlotOf("address", name);
  if (const std::string chosen = command.Said(slot); !chosen.empty()) {
    // Narrows the addresses to the one chosen before. If that is no longer among them, none is
    // left and the request is rejected, rather than sent to another address.
    std::erase_if(addresses, [&](const Address& each) { return !text::EqualIgnoringCase(each.email, chosen); });
  }
  if (addresses.empty()) return End(command, core::status::kRejected, "no address known", "no_address");
  params.Set("address_source", found->source);
  if (!person.id.empty()) params.Set("person", person.id);
  if (addresses.size() > 1) return AskWhere(command, slot, ChoicesOf(addresses));
  // A single address is kept like a chosen one, so that a repeat of this command can't end up with
  // a different one.
  command.intent.spans[slot] = addresses.front().email;
  return addresses.front();
}

}  // namespace kesp::pipeline
