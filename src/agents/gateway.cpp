/*
 * Runs each turn as a task of its own and lets the caller wait only as long as its options say.
 * Task and caller share a queue with a single place, and whoever fills it first decides how the
 * answer travels: back through the call, or later through the callback. What the agent is told
 * about the caller is built from the same options.
 */
#include "agents/gateway.h"

#include <chrono>
#include <optional>
#include <utility>

#include "base/guard.h"
#include "base/queue.h"
#include "base/text.h"

namespace kesp::agents {
namespace {

constexpr std::chrono::minutes kLongestTurn(15);
constexpr char kTurn[] = "zededa turn";

std::string Instructions(const core::AgentOptions& options) {
  std::string told = "Diese Nachricht kommt über den Sprachassistenten.";
  if (!options.origin.empty()) told += Format(" Gerät/Raum: {}.", options.origin);
  if (options.voice) {
    told +=
        " Die Antwort wird vorgelesen: 1–3 kurze Sätze, kein Markdown, keine Links, keine Tabellen. Wenn dir etwas "
        "Wichtiges fehlt, stell genau eine kurze Frage und beende die Antwort mit einem Fragezeichen.";
  }
  if (options.autonomous) told += " Arbeite autonom ohne Rückfragen und melde nur das Ergebnis.";
  return told;
}

}  // namespace

Result<core::AgentReply> Gateway::Send(const Context& ctx, std::string_view conversation, std::string_view text,
                                       const core::AgentOptions& options) {
  const Turn turn = {
      .conversation = std::string(conversation), .input = std::string(text), .instructions = Instructions(options)};
  // Whoever comes first puts something there: the turn its answer, or the caller nothing, when they leave.
  Queue<std::optional<Result<std::string>>> place(1);
  tasks_.Go(kTurn,
            [this, place, turn, request = options.from, is_wanted = !options.quiet](const Context& life) mutable {
              // Derived from the context of the tasks, not from the caller's, so that a caller who
              // leaves does not end the turn.
              const Context ends = life.Within(kLongestTurn);
              const Result<std::string> said = Do(kTurn, [&] { return transport_->Ask(ends, turn); });
              if (!place.TryPush(said) && is_wanted) late_(request, turn.conversation, said);
            });

  auto said = place.Pop(ctx.Within(options.wait));
  // If this push fails, the answer arrived between the end of the wait and this line, and must be
  // taken here, because the task will not report it as late.
  if (!said && place.TryPush(std::nullopt)) return core::AgentReply{.pending = true};
  if (!said) said = place.Pop({});  // it has just come
  // The two stars open the result of the queue and the optional, which cannot be empty here since
  // only the caller puts nothing in. TRY then hands on an error of the transport.
  std::string answer = TRY(**std::move(said));
  return core::AgentReply{.text = answer, .question = answer.ends_with('?')};
}

}  // namespace kesp::agents
