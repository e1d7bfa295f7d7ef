/*
 * Turns a spoken name into something a mailbox can be searched by: addresses, a domain or forms of
 * the name. Who goes through its sources in order: the answer to an earlier question, kept in a
 * slot of the command, then the directory, checked against the mailbox, then the writers found
 * there. What is still open ends in a question or in the name itself. Known and Meant stop at the
 * directory. Senders holds references to the road and the mail service, so both have to outlive
 * it.
 */
#include "pipeline/mail/senders.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/text.h"
#include "mail/plan.h"
#include "mail/senders.h"
#include "people/names.h"
#include "pipeline/mail/recipients.h"

namespace kesp::pipeline {
namespace {

using mail::SenderCandidate;

// Without an id nobody is clear, however certain the resolver was.
bool IsClear(const core::PersonValue& person) {
  return !person.id.empty() && core::Rank(person.certainty) <= core::Rank(core::certainty::kMinor);
}

// For a name that the directory does not settle: "der Bank" is called "Bank" and matched by the
// variants of that word.
Sender Called(std::string_view name) { return {.name = WithoutArticle(name), .match = FormsOf(name)}; }

// As it stands behind "von": "der Bank" of "die Mail von der Bank", "dem Amt" of "die Mail vom Amt".
std::string AsSaid(const Command& command, std::string_view name) {
  const std::string said(text::Trim(name));
  const std::string request = text::Lower(command.request().text);
  const auto has = [&](std::string_view before) {
    return request.contains(Format("{} {}", before, text::Lower(said)));
  };
  // "Vom" has swallowed its article, so "vom Amt" with the name "Amt" gives "dem Amt". After "von"
  // or "from" the name stays as said, and without any of the three it loses its article.
  if (has("vom")) return "dem " + said;
  return has("von") || has("from") ? said : WithoutArticle(said);
}

// Those who have written under this name. "The Garden Club" needs its article, "der Sparbank" does not.
std::vector<SenderCandidate> Writers(const Command& command, const mail::Service& mail, std::string_view name) {
  std::vector<std::string> forms = FormsOf(name);
  // The name as said goes first where it differs from the first form, because the first form that
  // finds anybody wins and the rest are not tried.
  if (const std::string said(text::Trim(name)); said != forms.front()) forms.insert(forms.begin(), said);
  for (const std::string& form : forms) {
    const auto found = mail::FindSenders(command.ctx, mail, command.action.params.Text("account"), form);
    // A failed search ends the loop and looks to the caller like a name under which nobody wrote.
    if (!found) break;
    if (!found->empty()) return *found;
  }
  return {};
}

// When that cannot be told, the mailbox will say so to whoever asks next.
bool HasWritten(const Command& command, const mail::Service& mail, const Sender& sender) {
  constexpr int64_t kDays = 730;
  // Whether there is any mail from the last 730 days is all that matters, so one result is enough.
  const auto found = mail.provider().Search(mail.Patient(command.ctx), command.action.params.Text("account"),
                                            {.from = sender.match, .newer_than_days = kDays}, 1);
  return !found || !found->messages.empty();
}

// Behind a domain stands a firm, and not the one who wrote last.
Sender SenderOf(const SenderCandidate& writer, const std::string& spoken) {
  // Needs at least one entry in `match`; an entry without "@" is taken for a domain.
  const bool is_firm = !writer.match.front().contains('@');
  if (is_firm) return {.name = spoken, .match = writer.match};
  return {.name = writer.name.empty() ? writer.Label() : writer.name, .match = writer.match};
}

// The labels are what is read out, while each choice carries a whole Sender as JSON. Who reads
// that back from the same slot, so the answer needs no new lookup.
Reply AskWho(Command command, const std::string& slot, std::vector<core::Choice> choices) {
  std::vector<std::string> labels;
  for (const core::Choice& choice : choices) labels.push_back(choice.label);
  const std::string missing[] = {"person"};
  std::string question = command.language.speech->Question(command.intent.capability, missing, labels);
  command.action.reason = "several senders";
  command.action.certainty = core::certainty::kAmbiguous;
  return Ask(command, {.slot = slot, .choices = std::move(choices), .text = std::move(question)});
}

}  // namespace

std::string WithoutArticle(std::string_view name) {
  constexpr std::string_view kArticles[] = {"der ", "dem ", "den ", "die ", "des ", "the ", "von ", "vom "};
  name = text::Trim(name);
  for (const std::string_view article : kArticles) {
    // The size check keeps a name that is only an article. One article is cut at most: "von der
    // Bank" becomes "der Bank".
    if (name.size() <= article.size() || !text::EqualIgnoringCase(name.substr(0, article.size()), article)) continue;
    return std::string(text::Trim(name.substr(article.size())));
  }
  return std::string(name);
}

std::vector<std::string> FormsOf(std::string_view name) {
  const std::string bare = WithoutArticle(name);
  return bare == text::Trim(name) ? std::vector{bare} : mail::Variants(bare);
}

Sender Senders::Of(const core::PersonValue& person, std::string_view name) const {
  // An id that the directory does not have falls back to the spoken name.
  const people::Entity* const known = mail_.people().Get(person.id);
  if (known == nullptr) return Called(name);
  Sender sender = {.name = known->name, .match = known->MailAddresses()};
  if (person.stage == people::ToText(people::Stage::kCompanyContact)) {  // others there write, too
    const Sender firm = Called(name);
    sender.name = firm.name;
    sender.match.insert(sender.match.end(), firm.match.begin(), firm.match.end());
  }
  // Somebody without a mail address in the directory is matched by the name it has there, which
  // keeps `match` from being empty.
  if (sender.match.empty()) sender.match = {known->name};
  return sender;
}

Sender Senders::Known(const Command& command, std::string_view name) const {
  const core::PersonValue person = road_.Person(command, name, core::PersonPurpose::kMention);
  return IsClear(person) ? Of(person, name) : Called(name);
}

// An address decides at once, but a name is only remembered until every entry was checked, as a
// later one may own the address. Of several namesakes without an address the last one counts.
std::string Senders::IdOf(std::string_view name, std::string_view email) const {
  std::string namesake;
  for (const people::Entity* const entity : mail_.people().Entities()) {
    const std::vector<std::string> addresses = entity->MailAddresses();
    const auto is_same = [email](std::string_view own) { return text::EqualIgnoringCase(own, email); };
    if (std::ranges::any_of(addresses, is_same)) return entity->id;
    if (addresses.empty() && text::EqualIgnoringCase(entity->name, name)) namesake = entity->id;
  }
  return namesake;
}

std::optional<size_t> Senders::Meant(const Command& command, const Heard& heard) const {
  const std::string place = command.Said("ordinal");
  const std::string name = command.Said("person");
  if (name.empty()) return heard.Find(place, nullptr);
  const Sender known = Known(command, name);
  // The directory's idea of the name goes first, and the bare name is tried only when no heard
  // mail fits it.
  if (const std::optional<size_t> found = heard.Find(place, &known)) return found;
  const Sender called = Called(name);  // another Anna than the one whom the directory has
  return heard.Find(place, &called);
}

std::vector<core::Choice> Senders::Namesakes(const Command& command, const core::PersonValue& person) const {
  std::vector<core::Choice> choices;
  if (person.certainty != core::certainty::kAmbiguous) return choices;
  for (const core::Choice& each : person.candidates) {
    // Each candidate is resolved now, so the chosen value already holds the addresses or forms to
    // search by.
    choices.push_back({.label = each.label, .value = json::Write(Known(command, each.value))});
  }
  return choices;
}

std::variant<Sender, Reply> Senders::Who(const Command& command, std::string_view name, Several several,
                                         Spelling spelling) const {
  if (text::Trim(name).empty()) return Sender();
  const std::string slot = SlotOf("sender", name);
  if (const std::string chosen = command.Said(slot); !chosen.empty()) {
    // An answer that cannot be read as a Sender is ignored, and the name is looked up as if nobody
    // had been asked.
    if (Result<Sender> sender = json::Read<Sender>(chosen)) return *std::move(sender);
  }

  core::PersonValue person = road_.Person(command, name, core::PersonPurpose::kMention);
  // An emptied person is not clear and has no candidates, so from here on only the spoken name and
  // the mailbox count.
  if (spelling == Spelling::kSame && OnlyResembles(person)) person = {};
  Sender meant = IsClear(person) ? Of(person, name) : Called(name);
  // Somebody clear who has not written is no final answer: a writer found under the name below is
  // preferred, and `meant` remains for when there is none.
  if (IsClear(person) && HasWritten(command, mail_, meant)) return meant;
  if (!IsClear(person)) meant.name = AsSaid(command, name);
  const std::vector<SenderCandidate> writers = Writers(command, mail_, name);
  if (writers.size() == 1) return SenderOf(writers.front(), meant.name);

  std::vector<core::Choice> choices;
  // Namesakes who merely sound similar give way to people who really wrote under this name.
  if (writers.empty() || !OnlyResembles(person)) choices = Namesakes(command, person);
  if (choices.empty() && !writers.empty()) {
    // The matches of all writers are joined, so that without a question the search covers every
    // one of them.
    meant.match.clear();
    for (const SenderCandidate& writer : writers) {
      meant.match.insert(meant.match.end(), writer.match.begin(), writer.match.end());
      const Sender sender = SenderOf(writer, meant.name);
      if (several == Several::kAsk) choices.push_back({.label = writer.Label(), .value = json::Write(sender)});
    }
    // Nobody is there to choose between the writers, so the joined matches stand.
    if (!command.interactive()) choices.clear();
  }
  return choices.empty() ? std::variant<Sender, Reply>(std::move(meant)) : AskWho(command, slot, std::move(choices));
}

}  // namespace kesp::pipeline
