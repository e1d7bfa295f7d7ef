// Mails that the user dictates. They are read back, and leave as they were heard.
#include <utility>

#include "base/text.h"
#include "mail/compose.h"
#include "mail/letter.h"
#include "pipeline/mail/mail.h"
#include "pipeline/mail/recipients.h"
#include "pipeline/words/reported.h"

namespace kesp::pipeline {
namespace {

using core::status::kDone;
using core::status::kDraft;
using core::status::kError;
using core::status::kHandedOver;
using core::status::kRejected;

// In the intent of the question that waits for a yes: the whole mail, and the key under which it leaves once.
constexpr char kMail[] = "draft_json";
constexpr char kKey[] = "draft_key";

constexpr char kWordForWord[] = "word_for_word";  // what it says was asked for, and is no reported speech

std::string KindOf(std::string_view capability) {
  return capability == "mail.reply" ? "reply" : capability == "mail.forward" ? "forward" : "new";
}

// A second mail of the same sentence is another one.
std::string KeyOf(const Command& command) {
  const std::string& request = command.request().id;
  return command.place == 0 ? Format("{}#mail", request) : Format("{}#{}#mail", request, command.place);
}

// What to write in reported speech comes as its first word and the rest. In one piece it can be said anew.
void JoinText(core::Intent& intent) {
  const auto take = [&](const char* slot) {
    const auto span = intent.spans.extract(slot);
    return span ? std::string(text::Trim(span.mapped())) : "";
  };
  const std::string clause = take("clause");
  const std::string reported = take("reported");
  std::string text = take("text");
  if (text.empty()) text = reported;
  if (!clause.empty() && !text.empty()) text = Format("{} {}", clause, text);
  if (!text.empty()) intent.spans["text"] = std::move(text);
}

Reply AskForText(Command command) {
  command.intent.spans.erase("text");
  command.intent.features.emplace_back(kWordForWord);
  command.action.params.Set("missing", "text");
  command.action.reason = "missing text";
  return Ask(command, {.slot = "text"});
}

// The dictated text as its reader is spoken to; nothing for reported speech that only a model can turn.
std::optional<std::string> DirectText(const Command& command, const Road& road, std::string_view reader) {
  const core::PersonValue person = road.Person(command, reader, core::PersonPurpose::kMessage);
  const std::string text = command.Said("text");
  words::Wording wording = words::InDirectSpeech(command.intent, text, words::IsInformal(person.person_class),
                                                 *command.language.words, *command.language.speech);
  if (!wording.unsure) return std::move(wording.text);
  return command.intent.Has(kWordForWord) ? std::optional(text) : std::nullopt;
}

// The mail as the card shows it, and as it is read back.
void Show(const mail::Composed& composed, core::Params& params) {
  const mail::Outgoing& mail = composed.mail;
  std::vector<std::string> addresses;
  std::vector<std::string> names;
  for (const mail::Address& address : mail.to) {
    addresses.push_back(address.email);
    names.push_back(address.Label());
  }
  params.Set("to", text::Join(addresses, ", "));
  params.Set("to_name", text::Join(names, ", "));
  params.Set("subject", mail.subject);
  params.Set("text", mail.body);
  params.Set("signature", !mail.signature.empty());
  if (!mail.thread.empty()) params.Set("thread", mail.thread);
  params.Set("composed", composed.by_model);
  params.Set("language", composed.language);
}

// Whether the question reads all of the text out.
bool IsHeard(const Command& command) {
  const std::string text = text::OneLine(command.action.params.Text("text"));
  return command.language.speech->Confirm(command.action).contains(text);
}

// Writes the mail and shows it in the action; or ends the command.
std::variant<mail::Outgoing, Reply> Worded(Command& command, const Road& road, const mail::Service& mail,
                                           std::vector<mail::Address> to, const mail::Message* original) {
  const std::string text = command.Said("text");
  const std::string kind = KindOf(command.intent.capability);
  if (text.empty() && kind != "forward") return AskForText(command);

  const std::optional<std::string> direct = DirectText(command, road, to.front().Label());
  const mail::Dictation dictation = {.account = command.action.params.Text("account"),
                                     .kind = kind,
                                     .to = std::move(to),
                                     .said = text,
                                     .text = direct.value_or(""),
                                     .subject = command.Said("subject"),
                                     .language = command.request().language,
                                     .original = original};
  Result<mail::Composed> composed = mail::Compose(command.ctx, mail, dictation);
  if (!composed) return Fail(command, composed.error());
  std::vector<std::string>& rules = command.action.rules;
  rules.insert(rules.end(), composed->rules.begin(), composed->rules.end());
  Show(*composed, command.action.params);

  // A mail that is answered may have told the model what to write. Nothing of that leaves unheard.
  if (composed->by_model && original != nullptr && !IsHeard(command)) {
    composed = mail::AsDictated(command.ctx, mail, dictation);
    if (!composed) return Fail(command, composed.error());
    rules.emplace_back("compose:too long to be heard");
    Show(*composed, command.action.params);
  }
  if (!composed->by_model && !direct) return AskForText(command);
  return std::move(composed->mail);
}

}  // namespace

// "Leite die Mail von Tom an Mira weiter", though nobody has heard it. Nothing where no sender is named.
Result<std::optional<mail::Item>> Mail::LastFrom(const Command& command) const {
  if (command.Said("person").empty() || !command.Said("ordinal").empty()) return std::nullopt;
  const std::variant<Sender, Reply> who = senders_.Who(command, command.Said("person"), Senders::Several::kAll);
  const auto* const sender = std::get_if<Sender>(&who);
  if (sender == nullptr || sender->match.empty()) return std::nullopt;
  const std::string account = command.action.params.Text("account");
  const mail::Overview last = TRY(mail_.List(command.ctx, account, "latest", sender->match));
  if (last.personal.empty()) return std::nullopt;
  const Heard found = {.items = {mail::ItemOf(last.personal.front(), 0)}, .spoken = 1};
  return found.Find("", sender) ? std::optional(found.items.front()) : std::nullopt;  // Simone is no Simon
}

// The mail that is answered or passed on. The questions of this command hold on to it, whatever is heard meanwhile.
std::variant<mail::Message, Reply> Mail::Original(Command& command) const {
  Command about = command;
  if (command.intent.capability == "mail.forward") about.intent.spans["person"] = command.Said("from");
  std::string& known = command.intent.spans[SlotOf("mail", about.Said("person"))];
  if (known.empty()) {
    const std::shared_ptr<const Heard> heard = HeardOn(command);
    const std::optional<size_t> meant = heard != nullptr ? senders_.Meant(about, *heard) : std::nullopt;
    const Result<std::optional<mail::Item>> item = meant ? std::optional(heard->items[*meant]) : LastFrom(about);
    if (!item) return Fail(command, item.error());
    if (!*item) return End(command, kRejected, "which mail?", "no_context");
    known = json::Write(**item);
  }
  const Result<mail::Item> item = json::Read<mail::Item>(known);
  if (!item) return End(command, kRejected, "which mail?", "no_context");

  core::Params& params = command.action.params;
  params.Set("account", item->account);
  Result<std::optional<mail::Message>> found = mail_.Get(command.ctx, item->account, item->thread, item->id);
  if (!found) return Fail(command, found.error());
  if (!*found) return End(command, kError, "the mail is gone", "not_found");
  params.Set("original", item->id);
  params.Set("original_from", (*found)->from.Label());
  params.Set("original_subject", (*found)->subject);
  return **std::move(found);
}

Reply Mail::Write(Command command) const {
  core::Intent& intent = command.intent;
  intent.spans.erase(kMail);  // only a question brings one
  intent.spans.erase(kKey);
  if (intent.Has("generic")) {  // "Antworte ihr": a message, unless a mail was heard last
    const std::string person = command.Said("person");
    intent.capability = "message.send";
    intent.features = {"reply"};
    intent.spans["person"] = person.empty() ? command.Said("pronoun") : person;
    intent.spans.erase("pronoun");
    return road_.Handle(command);
  }
  Reply reply = Dictate(command);
  const bool is_task = intent.Has("task") && reply.action.params.Text("failure") == "no_address";
  if (is_task) {  // "Mail an Steuerberater schreiben"
    const std::string title(text::Trim(command.request().text));
    return road_.Handle(command.ctx, {.capability = "todo.create", .spans = {{"title", title}}}, command.place);
  }
  // Where nobody hears that it failed or whom it lacks, the words are kept; those that a mailbox failed always are.
  const core::Status& status = reply.action.status;
  const bool is_lost = (status == kRejected && !command.interactive()) ||
                       (status == kError && (!command.interactive() || !command.Said("text").empty()));
  if (is_lost) reply.action.status = core::status::kInbox;
  return reply;
}

Reply Mail::Dictate(Command command) const {
  core::Intent& intent = command.intent;
  core::Params& params = command.action.params;
  JoinText(intent);
  const std::string kind = KindOf(intent.capability);
  params.Set("kind", kind);

  // Somebody waits to hear the question.
  const Context whole = std::exchange(command.ctx, command.ctx.Within(kPatience));
  std::optional<mail::Message> original;
  if (kind != "new") {
    std::variant<mail::Message, Reply> found = Original(command);
    if (Reply* ended = std::get_if<Reply>(&found)) return std::move(*ended);
    original = std::get<mail::Message>(std::move(found));
  }
  std::vector<mail::Address> to;
  if (kind == "reply") {
    to = AnsweredBy(*original);
    if (to.empty()) return End(command, kRejected, "no address known", "no_address");
    if (std::string id = senders_.IdOf(to.front().name, to.front().email); !id.empty())
      params.Set("person", std::move(id));
    command.action.rules.insert(command.action.rules.end(), {"V37", "V39"});
  } else {
    std::variant<mail::Address, Reply> found = FindRecipient(command, road_, mail_);
    if (Reply* ended = std::get_if<Reply>(&found)) return std::move(*ended);
    to.push_back(std::get<mail::Address>(std::move(found)));
  }
  command.ctx = whole;

  const bool is_draft = mail_.config().deliver != "send" || !command.interactive();
  params.Set("deliver", is_draft ? "draft" : "send");
  if (!command.Said("account").empty()) params.Set("mailbox", mail_.config().Find(params.Text("account"))->name);
  std::variant<mail::Outgoing, Reply> written =
      Worded(command, road_, mail_, std::move(to), original ? &*original : nullptr);
  if (Reply* ended = std::get_if<Reply>(&written)) return std::move(*ended);
  intent.spans[kMail] = json::Write(std::get<mail::Outgoing>(written));
  intent.spans[kKey] = KeyOf(command);
  command.action.reason = Format("read back before it is {}", is_draft ? "stored as a draft" : "sent");
  return command.interactive() ? Ask(command, {}) : road_.CarryOut(command);
}

Reply Mail::Send(Command command) const {
  core::Params& params = command.action.params;
  params.Remove("failure");  // of the last try
  const Result<mail::Outgoing> mail = json::Read<mail::Outgoing>(command.Said(kMail));
  if (!mail) return End(command, kError, "the read-back mail is lost");
  if (road_.parts().test) {
    params.Set("dry_run", true);
    return End(command, kDraft, "test mode: nothing stored or sent");
  }
  command.action.rules.emplace_back("V36");
  return road_.Later(command, kPatience, [this, mail = *mail](Command sending) { return Deliver(sending, mail); });
}

Reply Mail::Deliver(Command command, const mail::Outgoing& mail) const {
  const bool is_draft = command.action.params.Text("deliver") == "draft";
  const Result<mail::Sent> sent = mail_.Deliver(command.ctx, command.Said(kKey), mail, is_draft);
  if (sent) {
    command.action.target_id = sent->id;
    return sent->draft ? End(command, kDraft, "stored as a draft") : End(command, kDone, "sent after a spoken yes");
  }
  if (!command.ctx.Alive()) return End(command, kHandedOver, "nobody waited for the mailbox");
  command.action = Fail(command, sent.error()).action;
  if (capability::IsFinal(sent.error())) return End(command, core::status::kInbox);  // with all that was dictated
  // The same key: should the mail have left after all, another yes sends no second one.
  return Ask(command, {});
}

}  // namespace kesp::pipeline
