/*
 * Ends an utterance that led to no command: with a model's answer, an apology, the offer of an
 * agent, or a copy for the inbox. Told builds the plain spoken reply, and FromWeb and CannotAnswer
 * build on it. Errors carry the difference between nobody knowing and something having failed:
 * ModelFailure gives an empty kind for the first, and CannotAnswer picks its words by whether a
 * kind is left. FromWeb and ForAgent begin a command on the road, at the place they are given,
 * before they know how it ends.
 */
#include "pipeline/road/answers.h"

#include <memory>
#include <utility>

#include "base/guard.h"
#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/history.h"

namespace kesp::pipeline {
namespace {

constexpr char kDelegate[] = "agent.delegate";
constexpr char kAgent[] = "zededa";  // who takes what kesp cannot answer

std::string Phrase(const Language& language, std::string_view key) {
  const std::span<const std::string> phrases = language.speech->Words(key);
  // A key without phrases gives an empty text, not an error, so callers join and speak it
  // unchecked.
  return phrases.empty() ? "" : phrases.front();
}

// What was said, for somebody who has not heard the conversation: "Wie hoch ist der Everest? Und der K2?"
std::string Whole(const Context& ctx) {
  const std::string& said = ctx.Get<core::Request>()->text;
  const std::vector<core::Turn>& history = ctx.Get<core::Session>()->history;
  // An elliptic utterance is only understood behind the last question, so that goes in front.
  // Without a history, or when it can stand alone, it goes out as it was said.
  return history.empty() || !IsElliptic(said) ? said : Format("{} {}", history.back().question, said);
}

}  // namespace

std::string ModelFailure(const Error& error) {
  // NoAnswer has to be tested first: its empty kind means that nothing failed, while an empty kind
  // from FailureKind is a failure without a name and becomes "other".
  if (error.Is<NoAnswer>()) return "";
  std::string kind = capability::FailureKind(error);
  return kind.empty() ? "other" : kind;
}

Result<core::Answer> AskModel(const Model& model, const Context& ctx, Duration limit,
                              const std::map<std::string, std::string>& routes, std::span<const std::string> results) {
  return Do("answer", [&] {
    return model(ctx.Within(limit), {.request = *ctx.Get<core::Request>(),
                                     .history = ctx.Get<core::Session>()->history,
                                     .routes = routes,
                                     .results = results});
  });
}

Result<Reply> FromWeb(const Road& road, const Context& ctx, int place) {
  const Parts& parts = road.parts();
  if (!parts.services.search) return Error("nobody searches", NoAnswer());
  // Shared with the search, which may still run after this function has returned the notice.
  // `parts` is held by reference only and has to outlive the search as well.
  const auto found = std::make_shared<Result<Reply>>(Error("no answer"));
  const auto search = [&parts, found](const Command& command) {
    const Result<core::Answer> answer = AskModel(parts.services.search, command.ctx, parts.windows.search);
    if (!answer) {
      *found = answer.error();
    } else if (answer->text.empty()) {
      *found = Error("not found", NoAnswer());
    } else {
      *found = Told(*answer);
    }
    // Whoever gets the late reply cannot handle an error any more, so an error is put into words
    // here. `found` keeps the bare error for a caller that has waited.
    Reply late = *found ? **found : CannotAnswer(parts, command.request(), found->error());
    late.action.certainty = core::certainty::kSure;  // so that all of it takes the place of the notice
    return late;
  };
  const Command command = road.Begin(ctx, {.capability = "chat.reply"}, place);
  const Duration patience = parts.windows.notice;
  Reply reply = patience > Duration() ? road.Later(command, patience, search) : search(command);
  // Handed over means that the notice goes out now and the search replies later. Otherwise `found`
  // is returned and not `reply`, so that the caller sees a failure as an error and not as a
  // finished apology.
  return reply.action.status == core::status::kHandedOver ? std::move(reply) : *found;
}

Reply Told(const core::Answer& answer) {
  Reply reply{.action = {.capability = "chat.reply", .params = {{"text", answer.text}}, .status = core::status::kDone}};
  if (!answer.sources.empty()) reply.action.params.Set("sources", answer.sources);
  return reply;
}

Reply CannotAnswer(const Parts& parts, const core::Request& request, const Error& error, std::string failure) {
  // A failure in this error outranks the earlier one; a NoAnswer leaves the earlier one standing.
  // With "other" from before and NoAnswer now, the reply still says "cannot:answer_now" and
  // reports "other".
  if (std::string kind = ModelFailure(error); !kind.empty()) failure = std::move(kind);
  const Language& language = parts.LanguageOf(request);
  const std::string says = Phrase(language, failure.empty() ? "cannot:answer" : "cannot:answer_now");
  Reply reply = Told({.text = says + " " + Phrase(language, "cannot:offer")});
  reply.action.params.Set("cannot", true);
  if (!failure.empty()) reply.action.params.Set("provider_failure", std::move(failure));
  reply.action.reason = "V57:question not answered: " + error.text();
  return reply;
}

Reply ForAgent(const Road& road, const Context& ctx, bool is_question, int place) {
  const core::Request& request = *ctx.Get<core::Request>();
  Command command =
      road.Begin(ctx, {.capability = kDelegate, .spans = {{"agent", kAgent}, {"text", Whole(ctx)}}}, place);
  // The command is begun before this test because it knows whether somebody can be asked. With
  // nobody to ask, only a question goes on to the agent.
  if (!command.interactive() && !is_question) return Kept(request, "needs the agent");

  road.Fill(command);
  command.action.params.Set("agent", kAgent);
  core::Decision decision = road.Decide(command);
  const bool is_refused = decision.verdict == core::Verdict::kReject || decision.verdict == core::Verdict::kInbox;
  if (is_refused || !road.Serves(kDelegate)) {
    return is_question ? Told({.text = Phrase(command.language, "agent:none")})
                       : Kept(request, "answer failed: no agent may have it");
  }
  if (command.interactive()) {
    // A verdict that would let the hand-over pass becomes a question while somebody is there to
    // answer it. Without anybody, the verdict of Decide stands.
    decision.verdict = core::Verdict::kAsk;
    decision.question = Phrase(command.language, "agent:offer");
    decision.reason = "V58:hand-over asked first";
  }
  return road.Conclude(command, decision);
}

Reply Kept(const core::Request& request, std::string reason, std::string failure) {
  Reply reply{.action = {.capability = "inbox",
                         .params = {{"text", request.text}},
                         .status = core::status::kInbox,
                         .reason = std::move(reason)}};
  if (!failure.empty()) reply.action.params.Set("provider_failure", std::move(failure));
  return reply;
}

}  // namespace kesp::pipeline
