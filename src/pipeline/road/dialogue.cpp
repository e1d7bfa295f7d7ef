#include "pipeline/road/dialogue.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "capability/capability.h"
#include "pipeline/road/filling.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/choice.h"
#include "pipeline/words/guards.h"
#include "pipeline/words/sentence.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline {
namespace {

using words::Answer;

constexpr char kAskedAgain[] = "asked_again";

// In a context: what AllSaid gives.
struct Dialogue {
  std::string said;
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

// Whether the utterance says nothing at all. "Gut" and "Nö" are fillers elsewhere, and so is much that can be dictated.
bool IsNoise(std::string_view utterance, const core::Question& question, const words::Lexicon& lexicon) {
  if (words::ReadAnswer(utterance, question, lexicon) != Answer::kOther) return false;
  const words::Noise noise = words::NoiseIn(utterance, lexicon);
  if (noise == words::Noise::kFiller && words::TakesDictation(question)) return words::Tokens(utterance).empty();
  return noise != words::Noise::kNone && noise != words::Noise::kYesOrNo;
}

// Makes of an answer what it leads to.
class Listener final {
 public:
  // `ctx` holds the request that may answer the question. It outlives this object, as the question does.
  Listener(const Road& road, const Context& ctx, const core::Question& question)
      : road_(road),
        parts_(road.parts()),
        ctx_(ctx),
        request_(*ctx.Get<core::Request>()),
        question_(question),
        language_(parts_.LanguageOf(request_)),
        answer_(words::ReadAnswer(request_.text, question, *language_.words)) {}

  // Nothing for a new request.
  std::optional<Reply> Hear(core::Card& card) {
    command_ = KnownCommand();
    card.path = core::path::kSystem;
    if (command_ == "system.repeat") return SayAgain();
    const bool reads_on = question_.intent.capability == "system.next";
    if (answer_ == Answer::kNo || command_ == "system.stop" || command_ == "system.cancel") {
      return reads_on ? Ended() : Dropped("cancelled in dialog");
    }
    if (reads_on) {
      const bool is_mail = question_.action.capability == "query.mail";  // "Die nächste" is one of them
      const bool goes_on = answer_ == Answer::kYes || (command_ == "system.next" && !is_mail);
      return goes_on ? std::optional(NextPart()) : std::nullopt;
    }
    std::optional<Reply> reply = question_.slot.empty() ? Confirmed() : question_.choices.empty() ? Filled() : Chosen();
    if (reply && !is_unclear_) card.path = core::path::kFastPath;
    return reply;
  }

 private:
  // What the rules take the utterance for; empty when they do not know it.
  std::string KnownCommand() const {
    core::ActiveContext context{.kind = "question", .reference = request_.recorded_at};
    for (const core::Choice& choice : question_.choices) context.items.push_back(choice.label);
    const core::FastPath::Outcome outcome = language_.rules->Match(request_.text, context);
    if (!outcome.understanding || outcome.understanding->intents.empty()) return "";
    return outcome.understanding->intents.front().capability;
  }

  bool IsCommand() const { return !command_.empty() && !command_.starts_with("system."); }
  bool IsRequest() const { return IsCommand() || words::IsClearQuestion(request_.text, *language_.words); }

  // Whoever answers goes on with the request that led to the question. Only "in five minutes" counts from now.
  Command Begin(core::Intent intent) const {
    core::Request request = question_.request;
    request.id = request_.id;
    if (question_.slot == "time") request.recorded_at = request_.recorded_at;
    return road_.Begin(ctx_.With(std::move(request)), std::move(intent));
  }

  // The command that waits, as it stood when it asked.
  Command Waiting() const {
    Command command = Begin(question_.intent);
    command.action = question_.action;
    return command;
  }

  Reply SayAgain() const {
    Reply reply{.action = {.capability = "system.repeat", .status = core::status::kDone}, .question = question_};
    std::string_view before = ctx_.Get<core::Session>()->last_spoken;
    if (before.ends_with(question_.text)) before.remove_suffix(question_.text.size());
    reply.say = text::Trim(before);
    return reply;
  }

  Reply Dropped(std::string reason) const {
    return {.action = {.capability = question_.intent.capability,
                       .status = core::status::kDiscarded,
                       .reason = std::move(reason)}};
  }

  Reply Ended() const {
    return {.action = {.capability = question_.action.capability,
                       .params = {{"ended", true}},
                       .status = core::status::kDone},
            .say = "Okay."};
  }

  Reply NextPart() const { return ReadOut(Waiting(), ItemsOf(question_.action)); }

  // Once more, and then no more.
  Reply Unclear() {
    is_unclear_ = true;
    if (Contains(question_.intent.features, kAskedAgain)) return Dropped("no clear choice");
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
      command.action.reason = "confirmed by user";
      return road_.CarryOut(command);
    }
    if (answer_ == Answer::kUnclear && !IsCommand()) return Unclear();
    return std::nullopt;
  }

  std::optional<Reply> Chosen() {
    const std::vector<core::Choice>& choices = question_.choices;
    words::Pick pick{.choice = words::PickNamed(request_.text, choices)};
    if (!pick.choice && answer_ == Answer::kYes) {
      if (choices.size() > 1) return Unclear();
      pick.choice = 0;
    }
    if (!pick.choice && IsCommand()) return std::nullopt;
    if (!pick.choice) pick = words::PickCandidate(request_.text, choices, ReadOutOf(question_));
    if (pick.choice) return With(choices[*pick.choice]);
    if (const std::string known = Known(); !known.empty()) return With(known);
    if (pick.unclear || answer_ == Answer::kUnclear) return Unclear();
    return std::nullopt;
  }

  std::optional<Reply> Filled() {
    const bool is_message = question_.intent.capability == "message.send" && question_.slot == "text";
    if (answer_ == Answer::kYes && !is_message) return Unclear();  // "Wann?" – "Ja"
    const std::string filling = words::Filling(request_.text, question_, *language_.words);
    if (words::TakesDictation(question_)) {
      const bool is_unsure = is_message && (answer_ == Answer::kYes || IsCommand());
      return With(filling, is_unsure ? "wording_unsure" : "");
    }
    if (question_.slot == "time") {
      const std::string time = TimeFrom(Waiting(), question_, request_.text, IsRequest());
      return time.empty() ? std::nullopt : std::optional(With(time));
    }
    if (question_.slot == "duration") return language_.duration(filling) ? std::optional(With(filling)) : std::nullopt;
    if (IsRequest()) return std::nullopt;
    if (const std::string known = Known(); !known.empty()) return With(known);
    constexpr size_t kLongestName = 3;  // in words
    if (question_.slot == "person" && text::Words(filling).size() > kLongestName) return std::nullopt;
    return With(filling);
  }

  // A room or somebody that the house knows, though it was none of the choices.
  std::string Known() const {
    if (question_.slot == "area") return AreaFrom(road_, Waiting(), question_, request_.text);
    return question_.slot == "person" ? NameFrom(road_, Waiting(), question_, request_.text) : "";
  }

  // The command begins anew with what was missing.
  Reply With(const std::string& filling, std::string_view feature = "") const {
    core::Intent intent = question_.intent;
    std::erase(intent.features, kAskedAgain);
    if (!feature.empty()) intent.features.emplace_back(feature);
    intent.spans[question_.slot] = filling;
    return road_.Handle(Begin(std::move(intent)));
  }

  Reply With(const core::Choice& choice) const {
    Reply reply = With(choice.value);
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
  const Answer answer_;
  std::string command_;
  bool is_unclear_ = false;
};

}  // namespace

std::optional<Reply> Answered(const Road& road, Context& ctx, core::Card& card) {
  core::Session session = *ctx.Get<core::Session>();
  const std::shared_ptr<const core::Question> question = std::exchange(session.question, nullptr);
  const core::Request& request = *ctx.Get<core::Request>();
  if (question == nullptr || IsNoise(request.text, *question, *road.parts().LanguageOf(request).words)) {
    return std::nullopt;
  }
  const bool is_open = Take(road.parts(), request, question);
  const Context closed = ctx.With(std::move(session));
  ctx = closed;
  if (!is_open) return std::nullopt;

  // Whatever breaks from here on, all that was said is kept.
  ctx = closed.With(Dialogue{Format("{} {}", question->said, request.text)});
  std::optional<Reply> reply = Listener(road, ctx, *question).Hear(card);
  if (!reply) ctx = closed;
  return reply;
}

std::string AllSaid(const Context& ctx) {
  const auto* const dialogue = ctx.Get<Dialogue>();
  return dialogue != nullptr ? dialogue->said : ctx.Get<core::Request>()->text;
}

}  // namespace kesp::pipeline
