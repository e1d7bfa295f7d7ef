/*
 * Finds out whom to call and on which number, has that confirmed where needed, and dials.
 * Calls::Handle turns away commands that are not private, looks the callee up and hands the result
 * to Handler, which has one overload for each outcome and either ends the command or asks. Once a
 * number is found, the full call travels as a parameter of a copied command, through a question or
 * straight to Calls::CarryOut, which takes it out and dials. Calls::PutRight turns a short answer
 * that names a phone into a new intent for the same person.
 */
#include "pipeline/calls/calls.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "base/contains.h"
#include "pipeline/words/choice.h"

namespace kesp::pipeline {
namespace {

using calls::Contact;
using calls::Number;
using core::status::kInbox;
using core::status::kRejected;

constexpr char kCall[] = "call";         // what is to be dialled; it never leaves the question
constexpr char kAgreed[] = "agreed_to";  // the number that was read back, when its phone is named once more: "Privat"

// In the words of calls, which differ from those of other questions.
Reply AskWhich(Command& command, core::Question question) {
  std::vector<std::string> labels;
  for (const core::Choice& choice : question.choices) labels.push_back(choice.label);
  // A question without choices, such as "Wen soll ich anrufen?", keeps the certainty that the
  // caller has set.
  if (!labels.empty()) {
    command.action.params.Set("candidates", json::Array(labels.begin(), labels.end()));
    command.action.certainty = core::certainty::kAmbiguous;
  }
  // Comes after the parameters above, because the wording is made from the action.
  question.text = command.language.speech->CallQuestion(command.action, labels);
  return Ask(command, std::move(question));
}

// A possible answer, with the number that is only used to tell equal labels apart.
struct Option {
  core::Choice choice;
  std::string number;  // empty for none
};

// Where the same would be said of two, the last digits of their numbers tell them apart.
std::vector<core::Choice> ChoicesOf(const std::vector<Option>& options) {
  const auto label = [](const Option& option) { return option.choice.label; };
  std::vector<core::Choice> choices;
  for (const auto& [choice, number] : options) {
    choices.push_back(choice);
    // Counts in the untouched options, not in the choices that are being relabelled, so both of
    // two equal labels get their digits: "Tom Weber …108" and "Tom Weber …109". Without a number
    // the label stays bare.
    if (number.empty() || std::ranges::count(options, choice.label, label) == 1) continue;
    choices.back().label += " " + calls::Masked(number);
  }
  return choices;
}

// From here on this contact is meant, also behind a question.
void Resolve(Command& command, const Contact& contact) {
  // The reference replaces the spoken name, so a later round looks for this very contact instead
  // of guessing again.
  command.intent.spans["person"] = contact.Ref();
  command.action.params.Set("name", contact.Label());
  // Whoever is in the directory can be spoken of afterwards: "Schreib ihr …"
  if (contact.source == "directory") command.action.params.Set("person", contact.id);
}

// One command, and what becomes of each answer about its callee.
class Handler final {
 public:
  Handler(const Road& road, const calls::Calls& calls, Command& command)
      : road_(road), calls_(calls), command_(command) {}

  Reply operator()(calls::Nobody) {
    command_.action.certainty = core::certainty::kNotUnderstood;
    return End(command_, kRejected, "contact not found");
  }

  Reply operator()(const calls::NoNumber& none) {
    // Saying that somebody has no number would claim that they were meant, which a similar name
    // does not bear out.
    if (none.contact.doubtful) return (*this)(calls::Nobody());  // whose name merely sounds like it
    Resolve(command_, none.contact);
    return End(command_, kRejected, "no number");
  }

  Reply operator()(const calls::WhichContact& which) {
    if (!command_.interactive()) command_.action.reason = "ambiguous contact";
    std::vector<Option> options;
    for (const Contact& contact : which.contacts) {
      // The first number stands for the contact here, merely to tell namesakes apart. Contacts
      // without one are offered too, and choosing them ends in "no number".
      const std::string number = contact.numbers.empty() ? "" : calls::CleanNumber(contact.numbers.front().number);
      options.push_back({{contact.Label(), contact.Ref()}, number});
    }
    return AskWhich(command_, {.slot = "person", .choices = ChoicesOf(options)});
  }

  Reply operator()(const calls::WhichNumber& which) {
    // A remembered number skips the choice but not the reading back, since LastCalled gives
    // nothing when calls are not confirmed.
    if (const std::optional<Number> last = LastCalled(which)) return (*this)(calls::Found{which.contact, *last});
    Resolve(command_, which.contact);
    if (which.missing) command_.action.params.Set("missing", true);
    if (!command_.interactive()) command_.action.reason = "several numbers";
    std::vector<Option> options;
    for (const Number& number : which.numbers) {
      // The value is the number itself and not its label, as two phones may share a label. The
      // answer therefore puts a number into the "phone" slot, which the overload for Found clears
      // again.
      options.push_back({{command_.language.speech->PhoneLabel(number.label), number.number}, number.number});
    }
    return AskWhich(command_, {.slot = "phone", .choices = ChoicesOf(options)});
  }

  Reply operator()(const calls::Found& found) {
    const auto& [contact, number] = found;
    Resolve(command_, contact);
    // Behind a "Nein, Ben" it would be one of his.
    if (!calls::CleanNumber(command_.Said("phone")).empty()) command_.intent.spans.erase("phone");
    core::Params& params = command_.action.params;
    params.Set("phone", number.label);
    params.Set("number", calls::Masked(number.number));
    // Stands before anything that could dial: where no answer can come back, the call is only
    // noted.
    if (!command_.interactive()) return End(command_, kInbox, "one-way device: a call needs a dialog");

    const bool is_delegated = command_.intent.Has("delegated");
    if (is_delegated) params.Set("via_agent", command_.Said("via_agent"));
    // The full number goes into this copy alone, while the command itself holds the masked one.
    Command dialling = command_;
    dialling.action.params.Set(kCall,
                               json::ToValue(calls::Call{.number = number.number,
                                                         .contact = contact.Label(),
                                                         .contact_id = contact.source == "directory" ? "" : contact.id,
                                                         .source = contact.source}));
    // PutRight stores the masked number that was read back, so a yes to one number never counts
    // for another with different last digits.
    const bool is_confirmed = command_.Said(kAgreed) == params.Text("number");
    // Even with confirmation switched off, a call on behalf of an agent or to a contact whose name
    // merely sounds similar is read back.
    const bool is_certain = !calls_.confirms() && !is_delegated && !contact.doubtful;
    if (is_confirmed || is_certain) return road_.CarryOut(dialling);
    Reply reply = Ask(dialling, {});
    // The question needs the call for the later yes, but the reply that is handed out must not
    // show the full number.
    reply.action.params.Remove(kCall);
    return reply;
  }

 private:
  // The number that was chosen for them last time. It is read back, so nobody needs to choose again.
  std::optional<Number> LastCalled(const calls::WhichNumber& which) const {
    constexpr std::chrono::days kRemembered(90);
    constexpr size_t kMostActions = 1000;
    // Not used when the wanted phone is missing, or when the number would not be read back: an old
    // choice may be suggested, but not dialled unasked.
    if (which.missing || !calls_.confirms() || !command_.interactive()) return std::nullopt;
    const core::Request& request = command_.request();
    for (const store::LogPtr& entry :
         road_.parts().cards.Recent(request.speaker, request.device, request.recorded_at - kRemembered, kMostActions)) {
      const core::Params& params = entry->action.params;
      if (entry->action.capability != "call.start" || params.Text("name") != which.contact.Label()) continue;
      // The log holds masked numbers only, so the comparison masks the candidates as well.
      const auto is_last = [&](const Number& number) { return calls::Masked(number.number) == params.Text("number"); };
      // The first logged call to this name decides. If its digits fit none of the numbers, or
      // several, the choice is asked for and older entries are not tried.
      if (std::ranges::count_if(which.numbers, is_last) != 1) return std::nullopt;
      return *std::ranges::find_if(which.numbers, is_last);
    }
    return std::nullopt;
  }

  const Road& road_;
  const calls::Calls& calls_;
  Command& command_;
};

}  // namespace

std::optional<Reply> Calls::Handle(Command command) const {
  core::Params& params = command.action.params;
  std::string callee = command.Said("person");
  params.Set("spoken", callee);
  // Checked before the person is looked up, so that a public room learns nothing about the
  // contacts.
  if (!command.is_private()) {
    return End(command, kInbox, "calls only for the owner, not from a public room", "private");
  }
  const core::PersonValue person = road_.Person(command, callee, core::PersonPurpose::kMention);
  if (person.stage == "pronoun_log") callee = person.name;  // "Ruf sie an"
  // A pronoun that stands for nobody known leads to the open question, just as a missing name
  // does.
  if (callee.empty() || person.stage == "pronoun") {
    command.action.certainty = core::certainty::kNotUnderstood;
    return AskWhich(command, {.slot = "person"});
  }

  const std::string phone = command.Said("phone");
  // Set before the search, so that an answer such as "keine Nummer „Büro“ hinterlegt" can name the
  // phone that was wanted.
  params.Set("phone", calls::ParseLabel(phone));
  const Result<calls::Callee> found = calls_.Find(command.ctx, callee, phone);
  if (!found) return Fail(command, found.error());
  // Handler keeps references to the local command, which is fine as it does not outlive this
  // visit.
  return std::visit(Handler(road_, calls_, command), *found);
}

std::optional<core::Intent> Calls::PutRight(const Command& command, std::string_view said) const {
  constexpr std::string_view kBeside[] = {"aber",  "but",  "her",    "his",    "ihr",  "ihrem",
                                          "ihrer", "sein", "seinem", "seiner", "their"};
  std::vector<std::string> words = words::AnswerTokens(said);
  std::erase_if(words, [&](const std::string& word) { return words::IsFiller(word) || Contains(kBeside, word); });
  // Exactly one word may be left, and it must name a phone: "No, her cell" comes down to "cell".
  // Anything else is not handled here.
  if (words.size() != 1 || calls::ParseLabel(words.front()).empty()) return std::nullopt;
  core::Intent intent = command.intent;
  intent.spans["phone"] = words.front();
  const core::Params& params = command.action.params;
  // Naming the phone that was just read back counts as a yes. "Privat" after "Helga Winter,
  // privat, anrufen?" dials at once, while "Handy" has the other number read back.
  const bool is_same = params.Has(kCall) && calls::ParseLabel(words.front()) == params.Text("phone");
  if (is_same) intent.spans[kAgreed] = params.Text("number");
  return intent;
}

std::optional<Reply> Calls::CarryOut(Command command) const {
  core::Params& params = command.action.params;
  std::optional<calls::Call> call = params.As<calls::Call>(kCall);
  // Without a call in the parameters there is nothing to dial, and the command is left to others.
  if (!call) return std::nullopt;
  // Removed before any way of ending the command, so that neither success nor failure carries the
  // full number along.
  params.Remove(kCall);
  params.Set("dialer", calls_.dialer().Name());
  call->key = command.Key();
  Result<std::string> id = calls_.Dial(command.ctx, *call);
  if (!id) return Fail(command, id.error());
  command.action.target_id = *std::move(id);
  params.Set("dry_run", calls_.dialer().IsDryRun());
  return End(command, core::status::kDone);
}

}  // namespace kesp::pipeline
