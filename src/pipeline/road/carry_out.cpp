// What was decided is done by the target of its capability.
#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/todos.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

using capability::Target;

// Tries the kinds of target in a fixed order: events for event queries, then Reader, then Querier.
// Results go into the params of this copy of the command. A failure becomes a reply right here, so
// ByTarget sees no error from a read and arranges no retry for it.
Reply Read(Command command, Target& target) {
  core::Params& params = command.action.params;
  const bool is_about_events = capability::QueriedCapability(command.action.capability) == "event.create";
  if (auto* const events = dynamic_cast<capability::EventQuerier*>(&target); events != nullptr && is_about_events) {
    const Result<std::vector<core::Event>> found = events->QueryEvents(command.ctx, command.action);
    if (!found) return Fail(command, found.error());
    json::Array list;
    for (const core::Event& event : *found) list.push_back(json::ToValue(event));
    params.Set("events", std::move(list));
    return ReadOut(command, found->size());
  }
  if (auto* const reader = dynamic_cast<capability::Reader*>(&target)) {
    const Result<json::Object> found = reader->Read(command.ctx, command.action);
    if (!found) return Fail(command, found.error());
    for (const auto& [name, value] : *found) params.Set(name, value);
    return End(command, core::status::kDone);
  }
  if (auto* const querier = dynamic_cast<capability::Querier*>(&target)) {
    Result<std::vector<std::string>> found = querier->Query(command.ctx, command.action);
    if (!found) return Fail(command, found.error());
    // Narrowed before it is stored and counted, so ReadOut gets the number of to-dos that are left
    // for the topic.
    if (command.action.capability == "query.todos") found = Mentioning(*std::move(found), params.Text("topic"));
    params.Set("items", json::Array(found->begin(), found->end()));
    return ReadOut(command, found->size());
  }
  return End(command, core::status::kInbox, "target cannot answer queries");
}

// The id of what was made or changed. An event comes with what the calendar made of it.
Result<std::string> Execute(Command& command, Target& target) {
  // The command comes by reference because "stored" must still be in the caller's action when Try
  // ends it. A target that is no EventExecutor, or a capability outside "event.", yields an id
  // alone.
  core::Action& action = command.action;
  auto* const calendar = dynamic_cast<capability::EventExecutor*>(&target);
  if (calendar == nullptr || !action.capability.starts_with("event.")) {
    return target.Execute(command.ctx, command.Key(), action);
  }
  const core::Event event = TRY(calendar->ExecuteEvent(command.ctx, command.Key(), action));
  action.params.Set("stored", json::ToValue(event));
  return event.id;
}

bool IsMoreThanAdding(std::string_view trait) {
  constexpr std::string_view kMore[] = {"complete", "query", "strike"};
  return Contains(kMore, trait);
}

// Why what the target took is only kept there; empty when it is done.
std::string_view OnlyKept(std::string_view capability, const Target& target) {
  // Being stored is as good as done, except for a message, which has to leave, and for a reminder
  // that the target does not deliver. A text returned here makes Try end with kDraft instead of
  // kDone.
  if (!target.StoresOnly()) return "";
  if (capability == "message.send") return "no delivery channel configured: saved as draft";
  const bool rings = capability != "reminder.create" || target.Delivers(capability);
  return rings ? "" : "no reminder notifier configured: stored only";
}

}  // namespace

Reply Road::CarryOut(const Command& command) const {
  std::optional<Reply> reply;
  // The first reply ends the search, and ByTarget runs only where no domain gave one.
  for (const std::unique_ptr<Domain>& domain : domains_) {
    if (reply) break;
    if (Contains(domain->Capabilities(), command.action.capability)) reply = domain->CarryOut(command);
  }
  if (!reply) reply = ByTarget(command);
  // What fails since the request itself has ended is no failure: it is kept, unless it is tried again anyway.
  core::Action& action = reply->action;
  if (action.status == core::status::kError && !action.retry && !command.ctx.Alive()) {
    action.status = core::status::kInbox;
  }
  Note(command, action);
  return *std::move(reply);
}

Reply Road::ByTarget(const Command& command) const {
  Result<Reply> done = Try(command);
  if (done) return *std::move(done);
  Reply failed = Fail(command, done.error());
  // Try answers a missing target with a reply and not with an error, so one was bound for whatever
  // gets here, and no null check follows.
  const std::shared_ptr<Target> target = parts_.targets.For(command.action.capability);
  const bool may_help = target->IsRetryable() && !capability::IsFinal(done.error());
  // parts_.retry is asked only when trying again may help and the callback is set; the flag then
  // holds whether it agreed.
  failed.action.retry = may_help && parts_.retry && parts_.retry(command, target->Name(), done.error());
  const bool is_capture = !words::CaptureSlot(command.action.capability, parts_.catalog).empty();
  const bool is_told = command.intent.Has("told");  // "Das Auto ist gekauft" was no order
  // It is may_help that decides, not the retry flag: after an error that may pass, the status
  // given by Fail stays, even if no retry was arranged.
  if ((is_capture || is_told) && !may_help)
    failed.action.status = core::status::kInbox;  // what nobody takes is not lost
  return failed;
}

Result<Reply> Road::Try(const Command& command) const {
  // Changes go into a copy. When Execute fails, the copy is dropped, and ByTarget builds its reply
  // from the command as it came.
  Command carried = command;
  core::Action& action = carried.action;
  const capability::Capability* capability = Known(action.capability);
  const std::shared_ptr<Target> target = parts_.targets.For(action.capability);
  if (capability == nullptr || target == nullptr) return End(command, core::status::kInbox, "no target bound");
  // Checked before anything is executed, so a target that lacks a trait is not asked to act.
  // "kept_in" names it only if complete, query or strike is among what is lacking.
  if (const auto lacking = capability::MissingTraits(*target, capability->needs); !lacking.empty()) {
    if (std::ranges::any_of(lacking, IsMoreThanAdding)) action.params.Set("kept_in", target->Name());
    return End(carried, core::status::kInbox, Format("target {} lacks {}", target->Name(), text::List(lacking)));
  }
  // `action` refers into `carried`, so nothing may use it after this move. A read gets neither a
  // target_id nor the dry_run mark.
  if (capability->risk == capability::risk::kRead) return Read(std::move(carried), *target);

  std::string id = TRY(Execute(carried, *target));
  action.target_id = std::move(id);
  if (target->IsDryRun()) action.params.Set("dry_run", true);
  const std::string_view kept = OnlyKept(action.capability, *target);
  return End(carried, kept.empty() ? core::status::kDone : core::status::kDraft, kept);
}

void Road::Note(const Command& command, const core::Action& action) const {
  // Any other status, kError and kInbox among them, appends nothing. CarryOut calls this last,
  // when the status is final.
  constexpr std::string_view kNoted[] = {core::status::kDone, core::status::kPartial, core::status::kDraft,
                                         core::status::kHandedOver};
  if (!Contains(kNoted, action.status)) return;
  const core::Request& request = command.request();
  parts_.cards.Append({.request_id = request.id,
                       .speaker = request.speaker,
                       .device = request.device,
                       .at = request.recorded_at,
                       .action = action});
}

}  // namespace kesp::pipeline
