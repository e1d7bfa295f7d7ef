#include "pipeline/road/undo.h"

#include <memory>
#include <ranges>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/log.h"
#include "base/text.h"
#include "capability/stored.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/recent.h"

namespace kesp::pipeline {
namespace {

constexpr char kUndoneCard[] = "undone_card";  // the request whose actions were taken back

// Whether somebody could want to take it back, possible or not.
bool HasDone(const Parts& parts, const core::Action& action) {
  constexpr std::string_view kDone[] = {core::status::kDone, core::status::kDraft, core::status::kHandedOver,
                                        core::status::kPartial, core::status::kScheduled};
  if (action.status == core::status::kInbox) return true;  // nobody meant what was done before it
  const auto known = parts.catalog.find(action.capability);
  if (known == parts.catalog.end() || action.capability == "feedback") return false;
  const std::string_view risk = known->second.risk;
  const bool changes = risk != capability::risk::kRead && risk != capability::risk::kSystem;
  return changes && (Contains(kDone, action.status) || action.retry);
}

// The last card on which something was done that still holds, with these actions alone; none without one.
std::optional<core::Card> LastDone(const Parts& parts, const core::Request& request) {
  std::vector<std::string> undone;
  for (const store::Cards::CardPtr& card : RecentCards(parts, request, request.recorded_at - parts.windows.recent)) {
    const bool is_own = card->device == request.device && card->speaker == request.speaker;
    if (!is_own || Contains(undone, card->request_id)) continue;
    core::Card done = *card;
    std::erase_if(done.actions, [&parts](const core::Action& action) { return !HasDone(parts, action); });
    if (!done.actions.empty()) return done;
    for (const core::Action& action : card->actions) undone.push_back(action.params.Text(kUndoneCard));
  }
  return std::nullopt;
}

Result<> Undo(const Parts& parts, const Context& ctx, const core::Action& done) {
  const std::shared_ptr<capability::Target> target = parts.targets.For(done.capability);
  auto* const undoer = dynamic_cast<capability::Undoer*>(target.get());
  if (undoer != nullptr) return undoer->Undo(ctx, done);
  return Error(done.capability + " cannot be taken back", capability::Failure("", true));
}

bool IsOnClock(const core::Action& done) {
  return (done.capability == "clock.alarm" || done.capability == "clock.timer") && !done.target_id.empty();
}

}  // namespace

std::optional<Reply> Undoing::Handle(Command command) const {
  if (command.intent.capability != "system.undo") return std::nullopt;
  const Parts& parts = road_.parts();
  const std::optional<core::Card> last = LastDone(parts, command.request());
  if (!last) return End(command, core::status::kRejected, "nothing to undo");

  std::vector<std::string> said;
  json::Array titles;
  for (const core::Action& done : std::views::reverse(last->actions)) {
    if (IsOnClock(done)) {
      const core::Intent cancel = {.capability = "clock.cancel", .spans = {{"id", done.target_id}}};
      said.push_back(Spoken(parts, command.request(), road_.Handle(command.ctx, cancel, command.place)));
      continue;
    }
    const Result<> undone = Undo(parts, command.ctx, done);
    if (!undone && !capability::IsFinal(undone.error())) return Fail(command, undone.error());
    if (!undone) break;  // then what was done before it stays, too
    titles.emplace(titles.begin(),
                   capability::AnswerLine(done.params.Text("resolved"), done.params));  // of an event that was moved
  }
  if (said.empty() && titles.empty()) return End(command, core::status::kRejected, "cannot be undone");
  core::Params& params = command.action.params;
  if (said.size() + titles.size() == last->actions.size()) params.Set(kUndoneCard, last->request_id);
  params.Set("undone", titles);
  Reply reply = End(command, core::status::kDone);
  if (!titles.empty()) said.push_back(Spoken(parts, command.request(), reply));
  reply.say = text::Join(said, " ");
  return reply;
}

std::optional<Reply> Undoing::CarryOut(Command command) const {
  const std::string old = command.Said("instead_of");
  if (old.empty()) return std::nullopt;
  Result<Reply> reply = road_.Try(command);
  if (!reply) return std::nullopt;  // the general road tries again, and tells why it cannot be
  if (!HasDone(road_.parts(), reply->action)) return *std::move(reply);
  const Result<> undone = Undo(road_.parts(), command.ctx, {.capability = command.action.capability, .target_id = old});
  if (!undone) log::Warn("a reminder comes beside the one that it replaces", {{"id", old}, {"err", undone.error()}});
  reply->action.params.Set("instead_of", old);
  return *std::move(reply);
}

}  // namespace kesp::pipeline
