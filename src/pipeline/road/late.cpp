// Work that may take longer than anybody waits.
#include <utility>

#include "base/contains.h"
#include "base/guard.h"
#include "base/queue.h"
#include "base/text.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/history.h"

namespace kesp::pipeline {
namespace {

// Whether the device still hears what comes after its card. These connectors are gone by then.
bool HearsLater(const core::Request& request) {
  // An origin that has "late" or "announce" can be reached whatever its connector is; the list
  // decides for the rest.
  constexpr std::string_view kGone[] = {"call", "homeassistant", "phone", "sip"};
  const core::Origin& origin = request.origin;
  return request.mode == core::mode::kInteractive &&
         (origin.Has("late") || origin.Has("announce") || !Contains(kGone, origin.connector));
}

bool IsAgents(const core::Question& question) { return question.intent.capability == "agent.reply"; }

// Whether an agent may ask now: what kesp has asked itself goes first.
bool IsFree(const core::Session& session, const Time& now) {
  // An agent's own open question may be replaced by the next one, even before it expires.
  const core::Question* const open = session.question.get();
  return open == nullptr || open->expires < now || IsAgents(*open);
}

// A result with a certainty is a complete action and replaces the old one. Without one it reports
// only how the work ended, so the parameters on the card stay, and the target changes only if the
// result names one.
void Join(const core::Action& result, core::Action& action) {
  if (!result.certainty.empty()) {
    action = result;
    return;
  }
  action.status = result.status;
  action.reason = result.reason;
  if (!result.target_id.empty()) action.target_id = result.target_id;
}

}  // namespace

Reply Road::Later(const Command& command, Duration patience, const std::function<Reply(Command)>& work) const {
  // When nobody could be told afterwards, the work runs here and the caller waits for it, however
  // long it takes.
  if (!parts_.services.tell || !HearsLater(command.request())) return work(command);
  // There is room for one: whoever comes second, the result or the end of the patience, finds it taken.
  Queue<Reply> first(1);
  // With two seconds of patience and five of work, the interim reply takes the place after two,
  // the push after five fails, and Settle delivers the result. The task uses this road, which must
  // therefore outlive the tasks.
  parts_.tasks.Go("late answer", [this, late = command, work, first](const Context&) mutable {
    // The work may go on after the request has ended, so it runs in a detached context.
    late.ctx = late.ctx.Detached(parts_.tasks);
    const Result<Reply> done = Do("late answer", [&]() -> Result<Reply> { return work(late); });
    const Reply reply = done ? *done : Fail(late, done.error());
    if (!first.TryPush(reply)) Settle(late, reply);
  });
  if (Result<Reply> in_time = first.Pop(command.ctx.Within(patience))) return *std::move(in_time);
  Reply waiting = End(command, core::status::kHandedOver);
  waiting.action.params.Set("interim", true);
  // The result may have come in between the end of the patience and this push. Then the push
  // fails, and the finished reply is taken from the queue instead of being lost.
  if (first.TryPush(waiting)) return waiting;
  return first.Pop({}).value();
}

// The entry itself is the signal for Settle to wait, even while it is empty. A second call for the
// same request keeps what has gathered.
void Road::Hold(const std::string& request_id) const {
  const std::unique_lock lock(mutex_);
  early_.try_emplace(request_id);
}

void Road::Release(const std::string& request_id) const {
  std::vector<std::pair<Command, Reply>> early;
  {
    const std::unique_lock lock(mutex_);
    // Taking the entry out under the lock leaves no gap: a result is either in it already or finds
    // no entry and is settled directly.
    if (auto held = early_.extract(request_id)) early = std::move(held.mapped());
  }
  // Runs without the lock, since Settle takes the same mutex.
  for (const auto& [command, reply] : early) {
    const Result<> settled = Do("late answer", [&] { Settle(command, reply); });
  }
}

// Brings a late result to the card, the session and the user, in this order. While the request is
// held it is only put aside, because the card that it has to change may not be stored yet.
void Road::Settle(const Command& command, const Reply& reply) const {
  const core::Request& request = command.request();
  {
    const std::unique_lock lock(mutex_);
    if (const auto held = early_.find(request.id); held != early_.end()) {
      held->second.emplace_back(command, reply);
      return;
    }
  }
  Reply late = reply;
  const bool agent_asks = late.question && IsAgents(*late.question);
  // A question of kesp's own is closed, since nobody is waiting at the device for it; an agent's
  // question may still be opened below.
  if (late.question && !agent_asks) Close(late);
  if (!late.action.capability.empty()) Keep(parts_, command.ctx, command.place, late);
  // A card with the late part alone, so that the session notes what is said now and not the
  // interim words again.
  core::Card told{.request_id = request.id,
                  .speaker = request.speaker,
                  .recorded_at = request.recorded_at,
                  .actions = {late.action},
                  .spoken = Spoken(parts_, request, late)};

  if (!late.action.capability.empty()) {
    const auto change = [&](core::Card& card, core::Action& action) {
      Join(late.action, action);
      AlsoSay(card, told.spoken);
    };
    if (const auto card = parts_.cards.Update(request.id, command.place, change)) {
      // The status is part of the id: the same outcome reported twice counts once, a different one
      // is a new event.
      Publish(parts_, *card, Format("{}:{}", command.Key(), late.action.status));
    }
  }

  const Time now = parts_.now();
  parts_.sessions.Update(core::SessionKey(request), now, [&](core::Session& session) {
    NoteHeard(*this, command.ctx, told, session);
    // Other results must not reach AddTurn, which would clear the conversation for them.
    if (IsAnswer(late.action) && late.action.status == core::status::kDone) AddTurn(request, told, now, session);
    const bool opens = agent_asks && command.interactive() && IsFree(session, now);
    if (opens) Open(parts_, *late.question, session);
    // A late result does not prolong a running session unless it asks something that needs time
    // for an answer.
    if (opens || !session.expires.IsSet()) session.expires = now + parts_.windows.session;
  });
  // Comes last, so that whoever answers at once finds the question already in the session.
  if (!told.spoken.empty() && parts_.services.tell) parts_.services.tell(request, told.spoken);
}

}  // namespace kesp::pipeline
