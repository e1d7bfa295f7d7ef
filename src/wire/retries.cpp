// What failed for a passing reason is tried again, and what cannot be done at all ends in the journal.
#include <chrono>
#include <string>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/domain.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using store::RetryJob;

constexpr std::chrono::seconds kPeriod(30);

// Carries an action out anew under the key of its first attempt, and tells its card.
Result<> Redo(Application& app, const Context& ctx, const RetryJob& job) {
  if (!job.action) return Error("job without action");
  const pipeline::Road& road = app.pipeline.road();
  const auto place = static_cast<int>(job.index);
  pipeline::Command command =
      road.Begin(ctx.With(job.request).With(core::Session()), {.capability = job.action->capability}, place);
  command.action = *job.action;
  const pipeline::Reply reply = TRY(road.Try(command));
  if (reply.action.status == core::status::kInbox) return Error(reply.action.reason);

  app.stores.cards->Update(job.request.id, place, [&](core::Card&, core::Action& action) {
    action = reply.action;
    if (action.status == core::status::kDone) action.reason = Format("done on attempt {}", job.attempts + 1);
  });
  return {};
}

// What nobody tries again is kept in the journal, where its user finds it.
Result<> GiveUp(Application& app, const Context& ctx, const RetryJob& job) {
  if (!job.action) return Error("job without action");
  const bool is_routed = job.kind == store::retry_kind::kRoute;
  const std::string why = is_routed ? Format("not delivered to {}: {}", job.target, job.error) : job.error;
  TRY(app.stores.journal->RecordFailed(ctx.With(job.request), "failed:" + job.id, why, *job.action));
  if (is_routed) return {};
  app.stores.cards->Update(job.request.id, static_cast<int>(job.index), [&](core::Card&, core::Action& action) {
    action.retry = false;
    action.reason = Format("gave up after {} attempts ({}); saved to the notebook", job.attempts, job.error);
  });
  return {};
}

}  // namespace

Result<> AddRetries(Application& app) {
  store::RetryQueue* const queue = app.stores.retry.get();
  if (queue == nullptr) return {};
  app.pipeline.parts().retry = [queue](const pipeline::Command& command, std::string_view target, const Error& error) {
    const Result<> queued = queue->Add({.id = command.Key(),
                                        .kind = store::retry_kind::kTarget,
                                        .request = command.request(),
                                        .action = command.action,
                                        .index = command.place,
                                        .target = std::string(target),
                                        .error = error.text()});
    if (!queued) log::Error("cannot queue an action", {{"key", command.Key()}, {"err", queued.error()}});
    return queued.has_value();
  };
  queue->Handle(store::retry_kind::kTarget,
                [&app](const Context& ctx, const RetryJob& job) { return Redo(app, ctx, job); });
  queue->GiveUp([&app](const Context& ctx, const RetryJob& job) { return GiveUp(app, ctx, job); }, capability::IsFinal);
  app.loops.push_back({"retry queue", [queue](const Context& ctx) { queue->Run(ctx, kPeriod); }});
  return {};
}

}  // namespace kesp::wire
