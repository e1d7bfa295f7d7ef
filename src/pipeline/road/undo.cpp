/*
 * Takes back what the speaker did last on the same device. LastDone picks the card, and Handle
 * walks through its actions from the last to the first, asking the domains before the target that
 * carried an action out. A card whose actions all went back is noted in the undo's own params,
 * which LastDone reads the next time to step further back. CarryOut covers commands that replace
 * an earlier entry, and Undo takes such a replacement back.
 */
#include "pipeline/road/undo.h"

#include <algorithm>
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
  // Whatever only reads or steers the system leaves nothing to take back. An action that is to be
  // retried counts in any status, since it may still happen.
  const std::string_view risk = known->second.risk;
  const bool changes = risk != capability::risk::kRead && risk != capability::risk::kSystem;
  return changes && (Contains(kDone, action.status) || action.retry);
}

// What was kept in the inbox is undone there, whatever its capability says. Without a target id
// there is nothing to hand to the undoer, and the result is an error.
Result<> TakeBack(const Parts& parts, const Context& ctx, const core::Action& done) {
  const bool is_kept = done.status == core::status::kInbox;
  const std::shared_ptr<capability::Target> target = parts.targets.For(is_kept ? "inbox" : done.capability);
  auto* const undoer = dynamic_cast<capability::Undoer*>(target.get());
  if (undoer != nullptr && !done.target_id.empty()) return undoer->Undo(ctx, done);
  return Error(done.capability + " cannot be taken back", capability::Failure("", true));
}

// The first domain that lists the capability and gives a reply decides; those that return nothing
// are passed over.
std::optional<Reply> UndoByDomain(const Road& road, const Command& undo, const core::Action& done) {
  for (const std::unique_ptr<Domain>& domain : road.domains()) {
    if (!Contains(domain->Capabilities(), done.capability)) continue;
    if (std::optional<Reply> reply = domain->Undo(undo, done)) return reply;
  }
  return std::nullopt;
}

}  // namespace

std::optional<core::Card> LastDone(const Parts& parts, const core::Request& request) {
  std::vector<std::string> undone;
  for (const store::Cards::CardPtr& card : RecentCards(parts, request, request.recorded_at - parts.windows.recent)) {
    if (card->device != request.device || card->speaker != request.speaker) continue;
    // Collected before the card itself is looked at, which relies on the newest card coming first:
    // if the undo r3 names r2, then r2 is skipped when its turn comes and r1 is next.
    for (const core::Action& action : card->actions) undone.push_back(action.params.Text(kUndoneCard));
    if (Contains(undone, card->request_id)) continue;
    // A copy, because actions are erased from it while the card in the store has to stay whole.
    core::Card done = *card;
    std::erase_if(done.actions, [&](const core::Action& action) {
      const bool waits = action.status == core::status::kDraft && !card->question.empty();  // for a yes
      return waits || !HasDone(parts, action);
    });
    if (!done.actions.empty()) return done;
  }
  return std::nullopt;
}

std::optional<Reply> Undoing::Handle(Command command) const {
  if (command.intent.capability != "system.undo") return std::nullopt;
  const Parts& parts = road_.parts();
  const std::optional<core::Card> last = LastDone(parts, command.request());
  const auto changed_nothing = [](const core::Action& done) { return done.params.Flag("already"); };
  // Actions with "already" found things as they were wanted, so a card of nothing else has no
  // change to revert.
  if (!last || std::ranges::all_of(last->actions, changed_nothing))
    return End(command, core::status::kRejected, "nothing to undo");

  std::vector<std::string> said;
  const auto add = [&](const Reply& reply) {
    std::string sentence = Spoken(parts, command.request(), reply);
    if (!Contains(said, sentence)) said.push_back(std::move(sentence));
  };
  json::Array titles;
  size_t undone = 0;
  // Backwards, since a later action may build on an earlier one.
  for (const core::Action& done : std::views::reverse(last->actions)) {
    if (std::optional<Reply> reply = UndoByDomain(road_, command, done)) {
      const bool is_undone = reply->action.status == core::status::kDone;
      // With nothing undone yet, the domain's refusal is the whole answer. After a success it is
      // only added to what is said.
      if (!is_undone && undone == 0) return reply;
      add(*reply);
      if (!is_undone) break;  // then what was done before it stays, too
    } else {
      const Result<> taken = TakeBack(parts, command.ctx, done);
      // A failure that is not final is reported as such; a final one stops the loop, and what went
      // back before it is still told.
      if (!taken && !capability::IsFinal(taken.error())) return Fail(command, taken.error());
      if (!taken) break;
      const std::string event = done.params.Text("resolved");  // that was moved
      const std::string title = capability::AnswerLine(event, done.params);
      // Put in front, as the loop runs backwards: C, B, A are undone, and the titles read A, B, C.
      // The card's text stands in when an action gives no title.
      titles.emplace(titles.begin(), title.empty() ? last->text : title);
    }
    ++undone;
  }
  if (undone == 0) return End(command, core::status::kRejected, "cannot be undone");
  core::Params& params = command.action.params;
  // Only when all went back: after two of three the card stays unmarked, and LastDone can return
  // it again.
  if (undone == last->actions.size()) params.Set(kUndoneCard, last->request_id);
  params.Set("undone", titles);
  Reply reply = End(command, core::status::kDone);
  // Without titles the domains have said everything themselves, and a general sentence would only
  // repeat it.
  if (!titles.empty()) said.push_back(Spoken(parts, command.request(), reply));
  reply.say = text::Join(said, " ");
  return reply;
}

// Handles only actions that CarryOut marked as a replacement. If taking it back fails, nothing is
// returned, and Handle calls TakeBack itself and gets the error to act on.
std::optional<Reply> Undoing::Undo(const Command& undo, const core::Action& done) const {
  if (!done.params.Has("instead_of") || !TakeBack(road_.parts(), undo.ctx, done)) return std::nullopt;
  Command restored = undo;
  restored.action.params.Set("restored", true);
  return End(restored, core::status::kDone);
}

// The new entry is made first and the old one removed after it, so a failure on the way leaves the
// user with the old one rather than with none.
std::optional<Reply> Undoing::CarryOut(Command command) const {
  const std::string old = command.Said("instead_of");
  if (old.empty()) return std::nullopt;
  Result<Reply> reply = road_.Try(command);
  if (!reply) return std::nullopt;  // the general road tries again, and tells why it cannot be
  // Nothing was really done, for example on a rejection, so the old entry must stay.
  if (!HasDone(road_.parts(), reply->action)) return *std::move(reply);
  // Only the capability and the id are known of the old entry, which is enough for TakeBack to
  // find its target.
  const Result<> undone =
      TakeBack(road_.parts(), command.ctx, {.capability = command.action.capability, .target_id = old});
  // The new entry stands even so, and the command still counts as carried out; only the log tells
  // of the leftover.
  if (!undone) log::Warn("a reminder comes beside the one that it replaces", {{"id", old}, {"err", undone.error()}});
  reply->action.params.Set("instead_of", old);
  return *std::move(reply);
}

}  // namespace kesp::pipeline
