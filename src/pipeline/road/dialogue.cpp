#include "pipeline/road/dialogue.h"

#include <algorithm>
#include <memory>
#include <span>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "capability/capability.h"
#include "pipeline/road/each_recipient.h"
#include "pipeline/road/filling.h"
#include "pipeline/road/history.h"
#include "pipeline/road/outward.h"
#include "pipeline/road/rewording.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/choice.h"
#include "pipeline/words/guards.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/reported.h"
#include "pipeline/words/sentence.h"
#include "pipeline/words/slots.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline {
namespace {

using words::Answer;

constexpr char kAskedAgain[] = "asked_again";

// In a context: what AllSaid gives.
struct Dialogue {
  std::string said;
};

// In a context: the question that a new request closed.
struct Closed {
  std::shared_ptr<const core::Question> question;
  bool is_refused = false;
};

// Takes the question out of the device's session. No when somebody else was quicker.
bool Take(const Parts& parts, const core::Request& request, const std::shared_ptr<const core::Question>& question) {
  bool taken = false;
  parts.sessions.Update(core::SessionKey(request), parts.now(), [&](core::Session& session) {
    taken = session.question == question;
    if (taken) session.question = nullptr;
  });
  return taken;
}

// How many of the choices the question has named. One that names none leaves them to be seen.
size_t ReadOutOf(const core::Question& question) {
  const auto unread = std::ranges::find_if(
      question.choices, [&](const core::Choice& choice) { return !question.text.contains(choice.label); });
  const auto read = static_cast<size_t>(unread - question.choices.begin());
  return read > 0 ? read : question.choices.size();
}

// How many items the list has that an action reads out.
size_t ItemsOf(const core::Action& action) {
  for (const char* const name : {"events", "groups", "mails", "items"}) {
    if (const json::Array* list = action.params.values()[name].List()) return list->size();
  }
  return 0;
}

// What all choices have in common: "Flur" of "Flur (Erdgeschoss)" and "Flur (1. OG)".
std::string Shared(std::span<const core::Choice> choices) {
  if (choices.empty()) return "";
  std::vector<std::string_view> shared = text::Words(choices.front().label);
  std::erase_if(shared, [&](std::string_view word) {
    return !std::ranges::all_of(choices,
                                [&](const core::Choice& choice) { return Contains(text::Words(choice.label), word); });
  });
  return text::Join(std::vector<std::string>(shared.begin(), shared.end()), " ");
}

// Whether the question is about what only its owner may hear, or send to others.
bool IsPrivate(const core::Question& question) {
  constexpr std::string_view kPrivate[] = {"call.",      "coder.",         "mail.", "message.",
                                           "query.mail", "query.messages", "share."};
  const bool is_list = question.intent.capability == "system.next";
  const std::string_view about = is_list ? question.action.capability : question.intent.capability;
  return std::ranges::any_of(kPrivate, [&](std::string_view start) { return about.starts_with(start); });
}

// Whether it is less known who speaks than it was for the question, or more people hear it. Where a device has one
// speaker for all that is said, nobody is a stranger.
bool IsStranger(const core::Request& request, const core::Request& asked) {
  return (request.speaker.empty() && !asked.speaker.empty()) || (request.room_public && !asked.room_public);
}

// Whether something is to be done once the question has its answer. An offer to tell more is not missed.
bool Waits(const core::Question& question, const capability::Catalog& catalog) {
  const auto known = catalog.find(question.intent.capability);
  return known != catalog.end() && known->second.risk != capability::risk::kRead &&
         known->second.risk != capability::risk::kSystem;
}

// Whether nobody found a command in the utterance that led to this.
bool IsNoCommand(const Reply& reply) {
  constexpr std::string_view kNone[] = {"chat.reply", "inbox", "none"};
  return !reply.question && Contains(kNone, reply.action.capability);
}

// With these words people leave an agent.
// clang-format off
constexpr std::string_view kGoodbyes[] = {
    "danke", "danke dir", "dankeschön", "danke schön", "alles klar danke", "ende", "fertig", "das war's", "das wars",
    "passt so", "tschüss",
    "thanks", "thank you", "ok thanks", "done", "that's it", "that's all", "bye"};
// clang-format on

// Makes of an answer what it leads to.
class Listener final {
 public:
  // `ctx` holds the request that may answer the question. All outlive this object; another context may be assigned to
  // `ctx` meanwhile, one made of it.
  Listener(const Road& road, const Context& ctx, const core::Question& question)
      : road_(road),
        parts_(road.parts()),
        ctx_(ctx),
        request_(*ctx.Get<core::Request>()),
        question_(question),
        language_(parts_.LanguageOf(request_)),
        agent_waits_(question.intent.capability == "agent.reply"),
        list_goes_on_(question.intent.capability == "system.next"),
        answer_(words::ReadAnswer(request_.text, question, *language_.words)),
        heard_(Heard()) {}

  // Whether the utterance says nothing at all. "Gut" and "Nö" are fillers elsewhere, and so is much that can be
  // dictated.
  bool HearsNoise() const {
    if (answer_ != Answer::kOther || SaysGoodbye()) return false;
    const words::Noise noise = words::NoiseIn(request_.text, *language_.words);
    if (noise == words::Noise::kFiller && words::TakesDictation(question_)) return words::Tokens(request_.text).empty();
    return noise != words::Noise::kNone && noise != words::Noise::kYesOrNo;
  }

  // "Stopp" is for what rings, if anything does.
  std::optional<Reply> Silence() const {
    if (heard_.capability != "system.stop" || !road_.Serves("system.stop")) return std::nullopt;
    const Command stop = road_.Begin(ctx_, heard_);
    for (const std::unique_ptr<Domain>& domain : road_.domains()) {
      if (!Contains(domain->Capabilities(), "system.stop")) continue;
      if (std::optional<Reply> reply = domain->Handle(stop)) return reply;
    }
    return std::nullopt;
  }

  // Whether somebody speaks who may not hear what the question is about. A no does no harm, and the owner's own may not
  // be recognised.
  bool HearsStranger() const {
    return IsPrivate(question_) && IsStranger(request_, question_.request) && answer_ != Answer::kNo && !Ends();
  }

  // Nothing for a request of their own.
  std::optional<Reply> Refuse() const {
    if (!MayAnswer()) return std::nullopt;
    return {{.action = {.capability = "none",
                        .params = {{"failure", "private"}},
                        .status = core::status::kRejected,
                        .reason = "only for the owner, not from a public room"}}};
  }

  // "Nein, wo ist Papa?", "Nein, ich gehe schnell rüber"
  bool Refuses() const {
    const bool says_no = words::BehindNo(request_.text).size() < request_.text.size();
    return says_no && (Asks() || question_.slot.empty());
  }

  // Nothing for a new request.
  std::optional<Reply> Hear(core::Card& card) {
    card.path = core::path::kSystem;
    if (heard_.capability == "system.repeat") return SayAgain();
    if (agent_waits_) return Ends() || SaysGoodbye() ? Ended() : ToAgent(card);
    if (answer_ == Answer::kNo || Ends()) return list_goes_on_ ? Ended() : TurnedDown();
    if (list_goes_on_) {
      const bool is_mail = question_.action.capability == "query.mail";  // "Die nächste" is one of them
      const bool goes_on = answer_ == Answer::kYes || (heard_.capability == "system.next" && !is_mail);
      return goes_on ? std::optional(NextPart()) : std::nullopt;
    }
    std::optional<Reply> reply = question_.slot.empty() ? Confirmed() : question_.choices.empty() ? Filled() : Chosen();
    if (reply && !is_unclear_) card.path = core::path::kFastPath;
    return reply;
  }

 private:
  // What the rules take the utterance for; without a capability when they do not know it.
  core::Intent Heard() const {
    core::ActiveContext context{.kind = agent_waits_ ? "agent" : "question", .reference = request_.recorded_at};
    for (const core::Choice& choice : question_.choices) context.items.push_back(choice.label);
    for (const std::string_view text : {std::string_view(request_.text), words::BehindNo(request_.text)}) {
      const core::FastPath::Outcome outcome = language_.rules->Match(text, context);
      if (outcome.understanding && !outcome.understanding->intents.empty()) return outcome.understanding->intents[0];
    }
    return {};
  }

  bool IsCommand() const { return !heard_.capability.empty() && !heard_.capability.starts_with("system."); }
  bool Asks() const {
    return heard_.capability.starts_with("query.") || words::IsClearQuestion(request_.text, *language_.words);
  }
  bool IsRequest() const { return IsCommand() || Asks(); }
  bool Ends() const {
    const bool takes_back = heard_.capability == "system.undo" && Waits(question_, parts_.catalog);
    return takes_back || heard_.capability == "system.stop" || heard_.capability == "system.cancel";
  }

  // Whether the utterance is about the question, as far as its words tell.
  bool MayAnswer() const {
    if (heard_.capability == "system.repeat" || heard_.capability == "system.next") return true;
    if (IsRequest()) return false;
    const bool puts_right = words::BehindNo(request_.text).size() < request_.text.size();  // "Nein, an Ben"
    return answer_ != Answer::kOther || !question_.slot.empty() || puts_right;
  }

  bool SaysGoodbye() const {
    static const words::Phrases goodbyes(kGoodbyes);
    const std::string_view text = text::Trim(request_.text);
    return agent_waits_ && goodbyes.Is(text::TrimEnd(text, " .!"));
  }

  // Whoever answers goes on with the request that led to the question, with the rights of who made it: a voice that
  // says no more than "Ja" is often not known. Only times and lengths count from now.
  Command Begin(core::Intent intent) const {
    core::Request request = question_.request;
    request.id = request_.id;
    if (question_.slot == "time" || question_.slot == "duration") request.recorded_at = request_.recorded_at;
    return road_.Begin(ctx_.With(std::move(request)), std::move(intent));
  }

  // The command that waits, as it stood when it asked.
  Command Waiting() const {
    Command command = Begin(question_.intent);
    command.action = question_.action;
    if (const std::string person = command.action.params.Text("person"); !person.empty()) {
      command.person = road_.Person(command, person, words::PurposeOf(command.intent.capability));
    }
    return command;
  }

  Reply SayAgain() const {
    Reply reply = pipeline::SayAgain(road_.Begin(ctx_, heard_));
    if (reply.say.ends_with(question_.text)) reply.say.resize(reply.say.size() - question_.text.size());
    reply.say = text::Trim(reply.say);
    reply.question = question_;
    return reply;
  }

  Reply Dropped(std::string reason) const {
    return {.action = {.capability = question_.intent.capability,
                       .status = core::status::kDiscarded,
                       .reason = std::move(reason)}};
  }

  // Where there was one choice alone, domains learn which one it is not.
  Reply TurnedDown() const {
    Reply reply = Dropped("cancelled in dialog");
    if (const std::string person = question_.action.params.Text("person"); !person.empty()) {
      reply.action.params.Set("person", person);  // who is spoken of still
    }
    if (answer_ != Answer::kNo || question_.choices.size() != 1) return reply;
    reply.action.params.Set(question_.slot, question_.choices.front().value);
    return reply;
  }

  Reply Ended() const {
    if (agent_waits_) {
      Command goodbye = Answering();
      goodbye.action.params.Set("ended", true);
      return road_.CarryOut(goodbye);
    }
    return {.action = {.capability = question_.action.capability,
                       .params = {{"ended", true}},
                       .status = core::status::kDone},
            .say = "Okay."};
  }

  Reply NextPart() const { return ReadOut(Waiting(), ItemsOf(question_.action)); }

  // What was said, for the agent that waits.
  Command Answering() const {
    Command command = road_.Begin(ctx_, {.capability = "agent.reply", .spans = {{"text", request_.text}}});
    command.action.params = question_.action.params;
    return command;
  }

  // Whether the agent gets new work. Others are not to hear of it, and not everybody may give it any.
  bool IsWork() const {
    return heard_.capability == "agent.delegate" &&
           road_.Decide(road_.Begin(ctx_, heard_)).verdict != core::Verdict::kReject &&
           !OutwardAct(road_, ctx_, heard_);
  }

  // The agent hears all but commands.
  std::optional<Reply> ToAgent(core::Card& card) const {
    if ((IsCommand() && !IsWork()) || !road_.Serves("agent.reply")) return std::nullopt;
    card.path = core::path::kTranslator;
    return road_.CarryOut(Answering());
  }

  // Once more, and then no more.
  Reply Unclear() {
    is_unclear_ = true;
    if (question_.intent.Has(kAskedAgain)) return Dropped("no clear choice");
    Reply reply{.action = {.capability = question_.intent.capability,
                           .status = core::status::kClarify,
                           .reason = "answer did not pick one"},
                .question = question_};
    reply.question->intent.features.emplace_back(kAskedAgain);
    return reply;
  }

  std::optional<Reply> Confirmed() {
    if (answer_ == Answer::kYes) {
      Command command = Waiting();
      std::erase(command.intent.features, kAskedAgain);
      command.action.reason = "confirmed by user";
      return road_.CarryOut(command);
    }
    if (std::optional<Reply> reply = PutRight()) return reply;
    if (answer_ == Answer::kUnclear && !IsCommand()) return Unclear();
    return std::nullopt;
  }

  // "Nein, an Ben", "Schreib lieber: …"
  std::optional<Reply> PutRight() const {
    if (std::optional<Reply> reply = PutRightByDomain()) return reply;
    if (IsDictated(question_.intent)) {
      if (auto text = Extended(Waiting(), request_.text)) return Saying(*text);
      if (const std::string alone = OnlyTo(request_.text); !alone.empty() && Knows(alone)) {
        core::Intent intent = question_.intent;
        intent.spans.erase(kOthers);
        intent.spans["person"] = alone;
        return road_.Handle(Begin(std::move(intent)));
      }
      if (const std::string also = AlsoTo(request_.text); !also.empty() && Knows(also)) {
        const std::string others(words::Said(question_.intent, kOthers));
        const std::string all = Format("{} und {}", words::Said(question_.intent, "person"), others);
        if (IsAmong(also, all)) return With(kOthers, others);  // "Mira auch" of a message to Mira
        return With(kOthers, others.empty() ? also : Format("{} und {}", others, also));
      }
    }
    if (!words::Said(question_.intent, "text").empty()) {
      std::string text = SaidAgain("text");
      const std::string clause(words::Said(heard_, "clause"));
      if (!text.empty() && !clause.empty()) text = Format("{} {}", clause, text);
      const std::string_view instead = words::BehindNo(request_.text);
      if (text.empty()) text = words::Dictated(instead);
      if (text.empty() && words::LeadingClause(instead, *language_.words)) text = instead;  // "Nein, dass ich komme"
      if (!text.empty()) return Saying(text);
    }
    if (IsCommand()) return std::nullopt;
    if (!Asks() && !words::Said(question_.intent, "person").empty()) {
      const std::string name = NameFrom(road_, Waiting(), request_.text);
      const bool is_meant = name != text::Trim(request_.text);  // "Ben" alone may be anything
      if (!name.empty() && is_meant) return With("person", name);
    }
    return IsDictated(question_.intent) ? Reworded() : std::nullopt;
  }

  bool Knows(std::string_view name) const {
    const core::PersonPurpose purpose = words::PurposeOf(question_.intent.capability);
    const core::PersonValue person = road_.Person(Waiting(), name, purpose);
    return person.certainty == core::certainty::kSure && person.person_class != "self";  // "Ich auch"
  }

  bool IsAmong(std::string_view name, std::string_view names) const {
    const auto id = [&](std::string_view each) {
      return road_.Person(Waiting(), each, words::PurposeOf(question_.intent.capability)).id;
    };
    const std::vector<std::string_view> each = text::Split(names, " und ");
    return std::ranges::any_of(each, [&](std::string_view other) { return !other.empty() && id(other) == id(name); });
  }

  // A message that was found wrong does not leave as it is. Where it is not clear what it is to say, that is asked for.
  std::optional<Reply> Reworded() const {
    const bool is_mail = question_.intent.capability.starts_with("mail.");
    const std::string subject = is_mail ? SubjectIn(request_.text) : "";
    if (!subject.empty()) return With("subject", subject);
    if (std::optional<std::string> text = pipeline::Reworded(Waiting(), request_.text)) return Saying(*text);
    const bool wants_more = words::IsFragment(request_.text, *language_.words);  // "Und Milch"
    const bool is_wrong = FindsFault(request_.text, Asks()) || (!Asks() && NamesTime(Waiting(), request_.text));
    return wants_more || is_wrong ? std::optional(Saying("")) : std::nullopt;
  }

  Reply Saying(std::string_view text) const {
    return road_.Handle(Begin(WithText(question_.intent, text, *language_.words)));
  }

  std::optional<Reply> PutRightByDomain() const {
    for (const std::unique_ptr<Domain>& domain : road_.domains()) {
      if (!Contains(domain->Capabilities(), question_.intent.capability)) continue;
      std::optional<core::Intent> intent = domain->PutRight(Waiting(), words::BehindNo(request_.text));
      if (intent) return road_.Handle(Begin(*std::move(intent)));
    }
    return std::nullopt;
  }

  std::optional<Reply> Chosen() {
    const std::vector<core::Choice>& choices = question_.choices;
    if (question_.takes_all && words::MeansAll(request_.text)) return With("all", "true");
    words::Pick pick{.choice = words::PickNamed(request_.text, choices)};
    if (!pick.choice && answer_ == Answer::kYes) {
      if (choices.size() > 1) return Unclear();
      pick.choice = 0;
    }
    if (!pick.choice && IsCommand()) return std::nullopt;
    if (!pick.choice) pick = words::PickCandidate(request_.text, choices, ReadOutOf(question_));
    if (pick.choice) return With(choices[*pick.choice]);
    if (std::optional<Reply> reply = PutRightByDomain()) return reply;
    if (const std::string known = pick.several ? "" : Known(); !known.empty()) return With(question_.slot, known);
    if (question_.slot == "target" && !pick.several) {  // "Im Büro" tells which lamp
      if (const std::string area = AreaFrom(road_, Waiting(), request_.text); !area.empty()) return With("area", area);
    }
    if (pick.unclear || answer_ == Answer::kUnclear) return Unclear();
    return std::nullopt;
  }

  std::optional<Reply> Filled() {
    const std::string& slot = question_.slot;
    if (const std::string said = SaidAgain(slot); !said.empty()) return With(slot, said);
    const bool is_no_title = Asks() || words::IsSmallTalk(request_.text, 0);  // "Wie spät ist es?", "Guten Morgen"
    if (slot == "title" && is_no_title) return std::nullopt;
    const std::string_view asking = question_.intent.capability;
    const bool is_message = slot == "text" && (asking == "message.send" || asking.starts_with("mail."));
    if (words::TakesDictation(question_)) {
      const bool had_text = question_.intent.spans.contains("text");  // which was found wrong, and "Yes" is no other
      if (answer_ == Answer::kYes && (!is_message || had_text)) return Unclear();
      if (const std::string name = is_message ? InsteadOfRecipient() : ""; !name.empty()) return With("person", name);
      if (const std::string_view text = words::Dictated(request_.text); is_message && !text.empty()) {
        return With(slot, std::string(text));
      }
      if (slot == "title") return With(slot, words::Title(request_.text, *language_.words));
      const bool is_unsure = is_message && (answer_ == Answer::kYes || IsCommand());
      return With(slot, std::string(text::Trim(request_.text)), is_unsure ? "wording_unsure" : "");
    }
    if (answer_ == Answer::kYes) return Unclear();  // "Wann?" – "Ja"
    std::string filling;
    if (slot == "time") {
      filling = TimeFrom(Waiting(), request_.text, IsRequest());
    } else if (slot == "duration") {
      filling = LengthFrom(Waiting(), request_.text, IsRequest());
    } else if (!IsRequest()) {
      filling = Known();
      if (filling.empty()) filling = words::Filling(request_.text, slot, *language_.words);
      constexpr size_t kLongestName = 3;  // in words
      if (slot == "person" && text::Words(filling).size() > kLongestName) return std::nullopt;
      const bool is_place = slot == "area" || slot == "target";
      if (is_place && !MayBePlace(road_, Waiting(), slot, filling)) return std::nullopt;  // "Kauf Milch ein"
    }
    return filling.empty() ? std::nullopt : std::optional(With(slot, filling));
  }

  // "Nein, an Mira" is no message.
  std::string InsteadOfRecipient() const {
    constexpr size_t kLongest = 3;  // in words
    const std::string_view instead = words::BehindNo(request_.text);
    const bool is_name = instead.size() < request_.text.size() && text::Words(instead).size() <= kLongest;
    return is_name ? NameFrom(road_, Waiting(), request_.text) : "";
  }

  // A room or somebody that the house knows, though it was none of the choices.
  std::string Known() const {
    if (question_.slot == "area") {
      Command waiting = Waiting();
      std::string& area = waiting.intent.spans["area"];
      if (area.empty()) area = Shared(question_.choices);
      return AreaFrom(road_, waiting, request_.text);
    }
    const bool asks_who = question_.slot == "person" || question_.slot == "invite";
    return asks_who ? NameFrom(road_, Waiting(), request_.text) : "";
  }

  // What fills the slot when the command is given once more, and is no other one: "Termin um drei" for "Wann?"
  std::string SaidAgain(std::string_view slot) const {
    if (heard_.capability != question_.intent.capability) return "";
    const bool is_same = std::ranges::all_of(heard_.spans, [&](const auto& span) {
      return span.first == slot || text::EqualIgnoringCase(span.second, words::Said(question_.intent, span.first));
    });
    return is_same ? std::string(words::Said(heard_, slot)) : "";
  }

  // The command begins anew with what was missing.
  Reply With(std::string_view slot, const std::string& filling, std::string_view feature = "") const {
    core::Intent intent = question_.intent;
    std::erase(intent.features, kAskedAgain);
    if (!feature.empty()) intent.features.emplace_back(feature);
    intent.spans[std::string(slot)] = filling;
    if (slot == "area") intent.spans.erase("where");  // held the place as it was first said
    return road_.Handle(Begin(std::move(intent)));
  }

  Reply With(const core::Choice& choice) const {
    Reply reply = With(question_.slot, choice.value);
    if (question_.slot != "area" && capability::IsDeviceCapability(reply.action.capability)) {
      reply.action.params.Set("label", choice.label);
    }
    return reply;
  }

  const Road& road_;
  const Parts& parts_;
  const Context& ctx_;
  const core::Request& request_;
  const core::Question& question_;
  const Language& language_;
  const bool agent_waits_;
  const bool list_goes_on_;
  const Answer answer_;
  const core::Intent heard_;
  bool is_unclear_ = false;
};

// A new request does not begin with the no to the question before it.
Context WithoutNo(const Context& ctx) {
  core::Request request = *ctx.Get<core::Request>();
  request.text = words::BehindNo(request.text);
  return ctx.With(std::move(request));
}

// Whoever says yes to a question that a command has closed believes that it still waits. In a conversation since then
// it is meant for that.
std::optional<Reply> YesToNothing(const Parts& parts, const core::Request& request, const core::Session& session) {
  const core::Question* const closed = session.closed.get();
  if (closed == nullptr || !session.history.empty()) return std::nullopt;
  const bool wanted_yes = closed->slot.empty() || closed->choices.size() == 1;
  const Language& language = parts.LanguageOf(request);
  const Answer answer = words::ReadAnswer(request.text, *closed, *language.words);
  if (!wanted_yes || answer != Answer::kYes) return std::nullopt;
  const auto heard = language.rules->Match(request.text, {.reference = request.recorded_at}).understanding;
  const bool is_command = heard && !heard->intents.empty() && !heard->intents[0].capability.starts_with("system.");
  if (is_command) return std::nullopt;  // "Ruf Mama an", once more
  return {{.action = {.capability = "none",
                      .status = core::status::kDiscarded,
                      .reason = "nothing waits: another command came first"}}};
}

}  // namespace

std::optional<Reply> Answered(const Road& road, Context& ctx, core::Card& card) {
  core::Session session = *ctx.Get<core::Session>();
  const std::shared_ptr<const core::Question> question = std::exchange(session.question, nullptr);
  if (question == nullptr) {
    std::optional<Reply> late = YesToNothing(road.parts(), *ctx.Get<core::Request>(), session);
    if (late) card.path = core::path::kSystem;
    return late;
  }
  Listener listener(road, ctx, *question);
  if (listener.HearsNoise()) return std::nullopt;
  if (std::optional<Reply> silenced = listener.Silence()) {
    card.path = core::path::kSystem;
    return silenced;
  }
  if (listener.HearsStranger()) {
    std::optional<Reply> refused = listener.Refuse();
    if (refused) card.path = core::path::kSystem;
    return refused;
  }
  const bool is_open = Take(road.parts(), *ctx.Get<core::Request>(), question);
  const Context closed = ctx.With(std::move(session));
  ctx = closed;
  if (!is_open) return std::nullopt;

  // Whatever breaks from here on, all that was said is kept.
  ctx = closed.With(Dialogue{Format("{} {}", question->said, ctx.Get<core::Request>()->text)});
  std::optional<Reply> reply = listener.Hear(card);
  if (!reply) ctx = WithoutNo(closed);
  if (!reply && Waits(*question, road.parts().catalog)) ctx = ctx.With(Closed{question, listener.Refuses()});
  return reply;
}

void TakeUpQuestion(const Parts& parts, Context& ctx, std::vector<Reply>& replies, core::Card& card) {
  const auto* const closed = ctx.Get<Closed>();
  if (closed == nullptr) return;
  const std::shared_ptr<const core::Question> question = closed->question;
  bool is_open = !closed->is_refused && std::ranges::all_of(replies, IsNoCommand);
  parts.sessions.Update(core::SessionKey(*ctx.Get<core::Request>()), parts.now(), [&](core::Session& session) {
    is_open = is_open && session.question == nullptr;
    (is_open ? session.question : session.closed) = question;
  });
  if (!is_open) return;
  // It keeps its end, or a television would have it asked for ever.
  core::Session session = *ctx.Get<core::Session>();
  session.question = question;
  ctx = ctx.With(std::move(session));
  card.question = question->text;
  replies.push_back({.action = {.capability = question->intent.capability,
                                .status = core::status::kClarify,
                                .reason = "no command: asked once more"},
                     .say = question->text});
}

std::string AllSaid(const Context& ctx) {
  const auto* const dialogue = ctx.Get<Dialogue>();
  return dialogue != nullptr ? dialogue->said : ctx.Get<core::Request>()->text;
}

}  // namespace kesp::pipeline
