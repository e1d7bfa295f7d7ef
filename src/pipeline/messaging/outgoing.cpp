/*
 * Turns a spoken message or reaction into an action that holds one chat and the words for it, and
 * sends that action in a separate call. Preparing runs as a chain of steps over one shared
 * command: a step that returns a reply ends the chain, and one that returns nothing lets the next
 * go on. The order matters, because the chat is resolved for the person found before, and the
 * answered message is looked up in the chat found before. Sending works from the action's
 * parameters alone, so whatever it needs must have been written there while preparing.
 */
#include "pipeline/messaging/outgoing.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <utility>
#include <variant>

#include "base/http/client.h"
#include "base/text.h"
#include "messaging/names.h"
#include "pipeline/messaging/meant.h"
#include "pipeline/road/message.h"

namespace kesp::pipeline {
namespace {

using core::status::kDraft;
using core::status::kError;
using core::status::kRejected;
using messaging::Endpoint;

constexpr char kReact[] = "message.react";
constexpr Duration kPatience = std::chrono::seconds(4);  // of whoever waits to hear that a message was sent

// One message on its way to a chat, or a reaction.
class Writer final {
 public:
  // Members are initialized in the order of their declaration: command_ must stay declared before
  // reacts_, and reacts_ before answers_, as each is computed from the one before. A reaction
  // always counts as an answer, a text only with the "reply" feature.
  Writer(const Road& road, messaging::Service& chats, messaging::Polisher& polisher, Command command,
         const std::function<std::optional<Reply>()>& others)
      : road_(road),
        chats_(chats),
        config_(chats.config()),
        polisher_(polisher),
        command_(std::move(command)),
        reacts_(command_.intent.capability == kReact),
        answers_(reacts_ || command_.intent.Has("reply")),
        others_(others) {}

  std::optional<Reply> Write() {
    const std::string channel = command_.Said("channel");
    // Checked before privacy and before any lookup, so a command for another kind of channel is
    // passed on even from a public room. With no channel named it goes on, and the way is chosen
    // later.
    if (!channel.empty() && messaging::Network(channel).empty()) return std::nullopt;  // "per E-Mail"
    if (!command_.is_private())
      return End(command_, kRejected, "only for the owner, not from a public room", "private");
    Result<std::shared_ptr<const messaging::Book>> book = chats_.GetBook(command_.ctx);
    if (!book) return Fail(command_, book.error());
    book_ = *std::move(book);

    // Must run before the recipient is looked for, because it clears the person from the command.
    Fill();
    if (std::optional<Reply> reply = FindRecipient()) return reply;
    // Neither a name nor a message heard before has led to anybody. A text is then left to others,
    // while a reaction asks whom it is for.
    if (!command_.person) {
      return reacts_ ? std::optional(AskWho(command_, {.certainty = core::certainty::kSure})) : std::nullopt;
    }
    // A name that was not found is left to others as well, unless it got as far as the "contact"
    // stage or the command is a reaction. Those ask who is meant.
    if (!IsFound(*command_.person)) {
      const bool is_contact = command_.person->stage == "contact";
      return reacts_ || is_contact ? std::optional(AskWho(command_, *command_.person)) : std::nullopt;
    }
    std::optional<messaging::Default> way = WayIn(config_, command_);
    if (!way) return RefuseWay(command_);
    way_ = *std::move(way);
    if (std::optional<Reply> reply = FindChat()) return reply;
    if (std::optional<Reply> reply = Word()) return reply;
    return Conclude();
  }

 private:
  core::Params& params() { return command_.action.params; }

  // All but the person, who may be known from chats alone.
  void Fill() {
    // The span is taken out so that the road does not resolve the name itself, and put back
    // afterwards because FindRecipient still reads it.
    const auto named = command_.intent.spans.extract("person");
    road_.Fill(command_);
    if (!named.empty()) command_.intent.spans.insert({named.key(), named.mapped()});
    // From here on a person in the command is one that SetRecipient has put there, which is what
    // Write tests.
    command_.person.reset();
    params().Remove("person");
  }

  void SetRecipient(core::PersonValue person) {
    // The name is read before the person is moved away below. Somebody without a name is called by
    // the id, so the parameter is not left blank where there is an id.
    params().Set("person_name", person.name.empty() ? person.id : person.name);
    // Fill ran without the person's span and may have noted the person as missing.
    std::erase(command_.missing, "person");
    SetPerson(command_, std::move(person));
  }

  // Whoever was named, and else whose message was just read out.
  std::optional<Reply> FindRecipient() {
    const Meant meant(road_, config_, *book_, command_);
    const std::string place = command_.Said("ordinal");
    const std::string name = command_.Said("person");
    // A place such as "the second one" goes before a name: the recipient is then the sender of
    // that message, and a name said along with it is not looked at.
    if (!place.empty()) {
      heard_ = meant.HeardAt(place);
      if (!heard_) return End(command_, kRejected, "no message read before", "not_found");
    } else {
      core::PersonValue person;
      if (!name.empty()) person = meant.Person(name);
      const bool is_pronoun = IsFound(person) && person.stage.starts_with("pronoun");
      // Only answers fall back to the last message heard, and only without a name or with a
      // pronoun. A plain text to a named person leaves heard_ empty.
      if (answers_ && (name.empty() || is_pronoun)) heard_ = meant.LastHeard();
      const bool is_another = heard_ && IsFound(person) && heard_->person != person.id;
      // If the last message heard was Anna's but the pronoun stands for Ben, Ben's last one is
      // taken. If there is none, heard_ becomes empty and Ben is still the recipient below.
      if (is_another) heard_ = meant.LastHeardFrom(person.id);  // somebody else was spoken of since
      // The name fits no known person and has no candidates either, so it is tried against the
      // senders of what was heard.
      if (answers_ && !heard_ && !IsFound(person) && person.candidates.empty()) heard_ = meant.LastHeardAs(name);
      if (!heard_ && !name.empty()) {
        // Has to come before the person is moved into SetRecipient. If nothing was heard from
        // them, FindAnswered takes the newest message of the chat instead.
        if (reacts_) heard_ = meant.LastHeardFrom(person.id);
        SetRecipient(std::move(person));
        return std::nullopt;
      }
    }
    if (heard_) SetRecipient(meant.Sender(*heard_));
    if (heard_ && reacts_ && heard_->person.empty()) params().Set("person_name", heard_->name);  // no chat of his own
    return std::nullopt;
  }

  std::optional<Reply> FindChat() {
    const Endpoint* const heard = heard_ ? book_->Find(heard_->endpoint) : nullptr;
    // A reaction belongs to the message it is about, so it goes to that chat without resolving a
    // way. A text may still end up in another chat of the same person.
    if (reacts_ && heard_ && !heard_->endpoint.empty()) {
      if (heard == nullptr) return End(command_, kError, "the chat is gone");
      return Apply({.endpoint = *heard, .rule = "chosen", .reason = "just read out"});
    }
    // The chat picked in answer to a question comes first, then the one just heard if it fits the
    // way asked for. An empty key leaves the choice to Resolve.
    std::string picked = command_.Said("endpoint");
    if (picked.empty() && heard != nullptr && way_.Fits(*heard)) picked = heard->key;
    Result<messaging::Resolution> found = chats_.Resolve(command_.ctx, command_.person->id, way_, picked);
    if (!found) return Fail(command_, found.error());
    // Each outcome of the resolution has its own Take, so a new alternative in the variant needs a
    // matching one here.
    return std::visit([this](auto& each) { return Take(each); }, *found);
  }

  std::optional<Reply> Take(const messaging::Chosen& chosen) { return Apply(chosen); }

  std::optional<Reply> Take(const messaging::WhichOne& several) {
    params().Set("ask", "route");
    params().Set("candidates", json::Array(several.labels.begin(), several.labels.end()));
    command_.action.rules.emplace_back("route:ambiguous");
    command_.action.certainty = core::certainty::kAmbiguous;
    command_.action.reason = several.reason;
    core::Question question{.slot = "endpoint", .unasked = kDraft};
    // Labels and options run in parallel, so there must be a label for every option. The label is
    // what is said, and the key comes back as the "endpoint" span that FindChat reads first.
    for (size_t i = 0; i < several.options.size(); ++i) {
      question.choices.push_back({several.labels[i], several.options[i].key});
    }
    AddAliases(several.options, question.choices);
    return AskInWords(command_, std::move(question));
  }

  // People may also answer with another name of their account. Those come last, as nobody reads them out.
  void AddAliases(const std::vector<Endpoint>& options, std::vector<core::Choice>& choices) const {
    // An alias leads to the same key as its option. Two options whose identities have one alias
    // each make four choices in the end, the two labels in front.
    for (const Endpoint& option : options) {
      const auto identity = std::ranges::find(config_.identities, option.identity, &messaging::Identity::id);
      if (identity == config_.identities.end()) continue;
      for (const std::string& alias : identity->aliases) choices.push_back({alias, option.key});
    }
  }

  std::optional<Reply> Take(const messaging::SamePerson& similar) {
    const Endpoint& chat = similar.endpoint;
    // The yes comes back as the chat's key and not as a bare yes, so an answer that was given for
    // a different chat does not link this one but asks again.
    if (command_.Said("same") == chat.key) return Link(chat.key);
    params().Set("ask", "same");
    params().Set("similar_name", chat.name);
    params().Set("similar_label", config_.Label(chat));
    command_.action.rules.emplace_back("route:similar");
    command_.action.reason = Format("is {} the same person?", chat.name);
    return AskInWords(command_, {.slot = "same", .choices = {{chat.name, chat.key}}, .unasked = kDraft});
  }

  // The two are one person, as the user has just said.
  std::optional<Reply> Link(const std::string& endpoint) {
    command_.intent.spans.erase("same");
    // The link has to be stored before resolving again, because the second Resolve is to find the
    // chat as one of this person's.
    if (const Result<> linked = chats_.Link(endpoint, command_.person->id, ""); !linked) {
      return Fail(command_, linked.error());
    }
    const Result<messaging::Resolution> found = chats_.Resolve(command_.ctx, command_.person->id, way_, endpoint);
    // Only a definite choice counts now. Any other outcome ends in an error instead of one more
    // question, and the link stays stored.
    const auto* const chosen = found ? std::get_if<messaging::Chosen>(&*found) : nullptr;
    return chosen != nullptr ? Apply(*chosen) : End(command_, kError, "link stored, route not found");
  }

  std::optional<Reply> Take(const messaging::NotThatWay& missing) {
    params().Set("route_missing", missing.asked);
    command_.action.rules.emplace_back("H7");
    command_.action.reason = Format("not reachable via {}", missing.asked);
    // Several other ways lead to the question which one, a single one to a yes or no further down.
    // The missing way is dropped from the intent first, or the answer would run into it again.
    if (command_.interactive() && missing.others) {
      ForgetWay(command_.intent);
      return Take(*missing.others);
    }
    // An encrypted chat is not offered, since Apply would refuse it right after the yes.
    const bool can_ask = command_.interactive() && missing.other && !missing.other->endpoint.encrypted;
    // With nobody to ask, a text is kept as a draft. A reaction is rejected in any case.
    if (!can_ask) return End(command_, reacts_ || command_.interactive() ? kRejected : kDraft);
    const Endpoint& other = missing.other->endpoint;
    params().Set("ask", "missing");
    params().Set("route_label", config_.Label(other));
    ForgetWay(command_.intent);
    return AskInWords(command_, {.slot = "endpoint", .choices = {{config_.Label(other), other.key}}});
  }

  std::optional<Reply> Take(const messaging::NoWay& none) {
    // Other ways to the person are tried before any refusal, so the reasons below are given only
    // when those have nothing either.
    if (std::optional<Reply> reply = others_()) return reply;
    const core::PersonValue& person = *command_.person;
    if (person.person_class == "self") return std::nullopt;  // a note
    if (none.has_chats) return End(command_, kRejected, "the chat's login cannot be attributed", "unknown_login");
    if (chats_.state().FirstHint(person.id, road_.parts().now())) {
      params().Set("link_hint", true);
      const std::vector<messaging::Identity>& identities = config_.identities;
      auto usual = std::ranges::find(identities, true, &messaging::Identity::usual);
      // The hint names the usual identity, or the only one there is. With two identities and
      // neither marked as usual, no name is set.
      if (usual == identities.end() && identities.size() == 1) usual = identities.begin();
      if (usual != identities.end()) params().Set("hint_identity", usual->name);
    }
    return End(command_, kRejected, Format("no chat with {} is known", params().Text("person_name")), "no_chat");
  }

  // The question that the parameters ask.
  static Reply AskInWords(const Command& command, core::Question question) {
    // The wording is made from the action, so callers must set "ask" and the parameters that go
    // with it before they call this.
    question.text = command.language.speech->Confirm(command.action);
    return Ask(command, std::move(question));
  }

  // From here on the message goes to this chat and to no other one.
  std::optional<Reply> Apply(const messaging::Chosen& chosen) {
    const Endpoint& chat = chosen.endpoint;
    endpoint_ = chat;
    // Deliver finds the chat by this key alone. All parameters are set before the two refusals
    // below, so that a refusal can still tell which chat it is about.
    params().Set("endpoint", chat.key);
    params().Set("chat", chat.chat);
    params().Set("network", chat.network);
    params().Set("identity", chat.identity);
    params().Set("channel", chat.network);
    params().Set("route", chosen.rule);
    params().Set("route_reason", chosen.reason);
    params().Set("route_label", book_->Label(chat));
    // With two or more identities the route is never marked as obvious, whatever the resolution
    // says, because the login used is then worth mentioning.
    params().Set("obvious", chosen.obvious && config_.identities.size() == 1);
    if (chat.group) params().Set("group", chat.name);
    command_.action.rules.push_back("route:" + chosen.rule);
    if (chat.identity.empty())
      return End(command_, kRejected, "the chat's login cannot be attributed", "unknown_login");
    if (chat.encrypted) return End(command_, kRejected, "the chat is end-to-end encrypted", "encrypted");
    return FindAnswered();
  }

  // A private answer to what somebody wrote in a group quotes nothing.
  std::optional<Reply> FindAnswered() {
    if (heard_ && !heard_->endpoint.empty()) {
      if (heard_->endpoint == endpoint_.key) params().Set("message", heard_->message);
    } else if (answers_) {
      const Result<std::string> newest = chats_.Newest(command_.ctx, endpoint_);
      // A reaction needs a message to attach to, so it fails here. A text can do without and goes
      // out as a plain message.
      if (!newest && reacts_) return Fail(command_, newest.error());
      if (newest) params().Set("message", *newest);
    }
    const bool has_answered = !reacts_ && params().Has("message");
    // Who picked a message by its place gets it quoted, while any other answer goes into the
    // thread.
    if (has_answered) params().Set("reply", command_.Said("ordinal").empty() ? "thread" : "quote");
    return std::nullopt;
  }

  // What stands in the message, as it will be read back.
  std::optional<Reply> Word() {
    const std::string said = command_.Said("emoji");
    const std::optional<std::string> emoji = command_.language.speech->Emoji(said);
    // An emoji that was named but is not known ends the command, so the message does not go out
    // without it. Saying none is no error.
    if (!said.empty() && !emoji) return End(command_, kRejected, "unknown emoji: " + said);
    if (reacts_) {
      params().Set("emoji", emoji.value_or(""));
      params().Set("emoji_words", said);
      return std::nullopt;
    }
    std::string text = params().Text("text");
    if (!text.empty()) {
      // Comes before the check and before polishing, and the text is read from the parameters
      // again afterwards, as the copy above does not follow a change made there.
      SpeakDirectly(command_);
      if (IsHalfReported()) return AskForText();
      text = Polished(params().Text("text"));
    }
    if (emoji) {
      // Added after polishing, so the polisher does not get to see it. An emoji alone is a
      // complete message, which is why the text is no longer missing then.
      text = text.empty() ? *emoji : Format("{} {}", text, *emoji);
      std::erase(command_.missing, "text");
    }
    if (!text.empty()) params().Set("text", std::move(text));
    return std::nullopt;
  }

  // "dass ich sie abhole" has no direct speech that is beyond doubt, and no model has worded it. What follows "that" is
  // a sentence as it stands.
  bool IsHalfReported() const {
    const std::string clause = command_.Said("clause");
    if (!command_.interactive() || clause.empty()) return false;
    const std::string reported = messaging::NormalizeName(command_.Said("reported"));
    const bool is_as_said = reported == messaging::NormalizeName(command_.action.params.Text("text"));
    const bool is_worded = !reported.empty() && (!is_as_said || text::EqualIgnoringCase(clause, "that"));
    return !is_worded && command_.intent.Has("wording_unsure");
  }

  Reply AskForText() {
    // Leftovers of the reported speech would be mixed with the answer: without the old clause and
    // the feature, IsHalfReported cannot ask the same question again because of them.
    for (const char* const slot : {"clause", "reported", "text"}) command_.intent.spans.erase(slot);
    std::erase(command_.intent.features, "wording_unsure");
    params().Remove("text");
    command_.action.reason = "no direct speech for what was reported";
    return Ask(command_, {.slot = "text"});
  }

  std::string Polished(const std::string& dictated) {
    messaging::Polisher::Polished polished = polisher_.Polish(command_.ctx, command_.request().language, dictated);
    command_.action.rules.push_back(std::move(polished.rule));
    // The dictated words are kept only if polishing changed them, so the parameter's presence
    // tells that it did.
    if (polished.text != dictated) params().Set("dictated", dictated);
    return std::move(polished.text);
  }

  Reply Conclude() {
    Command routed = command_;  // the intent keeps the way that was asked for
    // The decision is made on a copy that has the chat's real network as its channel. The person
    // must be set by now, which Write has made sure of.
    routed.intent.spans["channel"] = endpoint_.network;
    routed.person->channels.push_back(endpoint_.network);
    core::Decision decision = road_.Decide(routed);

    core::MessageLevel least = config_.min_level;
    const std::string route = params().Text("route");
    const bool is_guess = route == "recent" || route == "default_identity";
    // A guessed route raises the least level from "S" to "J": with "recent" and "S" configured,
    // M11 is noted and "J" applies, while "chosen" stays at "S". Any other configured level is
    // left as it is.
    if (is_guess && command_.interactive() && least == "S") {
      decision.rules.emplace_back("M11");
      least = "J";
    }
    // The level is applied after the road has decided and before it concludes, so it bears on what
    // Conclude is given.
    Restrain(decision, least, "messaging_min_", command_.interactive());
    return road_.Conclude(command_, decision);
  }

  const Road& road_;
  messaging::Service& chats_;
  const messaging::Config& config_;
  messaging::Polisher& polisher_;
  Command command_;
  const bool reacts_;
  const bool answers_;
  // Only a reference, so the caller's function has to live as long as the writer. Prepare keeps to
  // that by using the writer within a single expression.
  const std::function<std::optional<Reply>()>& others_;

  std::shared_ptr<const messaging::Book> book_;
  std::optional<core::MessageRef> heard_;  // what is answered
  messaging::Default way_;
  Endpoint endpoint_;
};

Reply Send(messaging::Service& chats, const Endpoint& endpoint, Command message) {
  core::Params& params = message.action.params;
  const bool reacts = message.action.capability == kReact;
  // A reaction goes out without text. For a message the emoji field stays empty, because Word has
  // already put the emoji into the text.
  const Result<messaging::Sent> sent = chats.Send(message.ctx, {.key = message.Key(),
                                                                .endpoint = endpoint,
                                                                .text = reacts ? "" : params.Text("text"),
                                                                .emoji = reacts ? params.Text("emoji") : "",
                                                                .reply = params.Text("reply"),
                                                                .message = params.Text("message")});
  // It goes on without the request, so nobody is told that it did not leave.
  if (!sent && !message.ctx.Alive()) return End(message, core::status::kHandedOver, "on its way");
  // Tested before the general failure, which would otherwise swallow it and lose the "offline"
  // code.
  if (!sent && sent.error().Is<http::NotConnected>()) return End(message, kError, sent.error().text(), "offline");
  if (!sent) return Fail(message, sent.error());
  if (!sent->thread.empty()) params.Set("thread", sent->thread);
  if (!sent->reply_to.empty()) params.Set("reply_to", sent->reply_to);
  message.action.target_id = sent->id;
  return End(message, core::status::kDone);
}

}  // namespace

std::optional<Reply> Prepare(const Road& road, messaging::Service& chats, messaging::Polisher& polisher,
                             Command command, const std::function<std::optional<Reply>()>& others) {
  return Writer(road, chats, polisher, std::move(command), others).Write();
}

Reply Deliver(const Road& road, messaging::Service& chats, Command command) {
  core::Params& params = command.action.params;
  const Result<std::shared_ptr<const messaging::Book>> book = chats.GetBook(command.ctx);
  if (!book) return Fail(command, book.error());
  // The book is fetched anew and the chat looked up by its key, as it may have vanished between
  // the reading back and the yes.
  const Endpoint* const endpoint = (*book)->Find(params.Text("endpoint"));
  if (endpoint == nullptr) return End(command, kError, "the chat is gone", "not_found");
  // Test mode still finds out whether the chat exists, but stops before anything is handed over
  // for sending.
  if (road.parts().test) {
    params.Set("dry_run", true);
    return End(command, kDraft, "test mode: not sent");
  }
  // The endpoint is copied into the function, because the pointer leads into a book held only by
  // this call, and sending may go on after it has returned. The service is captured by reference
  // and must outlive the sending.
  const auto send = [&chats, endpoint = *endpoint](Command message) {
    return Send(chats, endpoint, std::move(message));
  };
  return road.Later(command, kPatience, send);
}

}  // namespace kesp::pipeline
