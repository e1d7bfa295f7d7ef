/*
 * Picks one primary leg for each action, delivers to it and then copies the action to the matching
 * mirrors in parallel tasks, which are joined before the call returns. Pick and MirrorsOf work out
 * the legs anew from the context and the constant options, so concurrent calls share no changing
 * state here. Query and Undo pick in the same way and so reach the target of an earlier action
 * only with a context that matches alike. Name, Traits, StoresOnly and Delivers have no request to
 * go by and rest on Candidates instead.
 */
#include "capture/routing/router.h"

#include <algorithm>

#include "base/guard.h"
#include "base/log.h"
#include "base/tasks.h"
#include "base/text.h"

namespace kesp::capture::routing {
namespace {

// Without a request in the context, the filters are held against a default one, so a leg for the
// speaker "alex" is passed over.
bool IsFor(const Leg& leg, const Context& ctx) {
  const core::Request* request = ctx.Get<core::Request>();
  return !leg.when || leg.when->Match(request != nullptr ? *request : core::Request());
}

// Do also turns an exception of the target into an error, such as "routing throws: panic: broken",
// so one broken target does not end the others.
Result<std::string> Deliver(const Context& ctx, const Leg& leg, std::string_view key, const core::Action& action) {
  return Do("routing " + leg.name, [&] { return leg.target->Execute(ctx, key, action); });
}

}  // namespace

const Leg* Router::Pick(const Context& ctx) const {
  const auto leg = std::ranges::find_if(options_.legs, [&](const Leg& it) { return !it.mirror && IsFor(it, ctx); });
  if (leg != options_.legs.end()) return &*leg;
  // The fallback is taken without a look at its own filter. The pointer leads into options_ and is
  // valid as long as the router.
  return options_.fallback ? &*options_.fallback : nullptr;
}

Result<std::string> Router::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  const Leg* const primary = Pick(ctx);
  std::string id;
  if (primary != nullptr) {
    Result<std::string> done = Deliver(ctx, *primary, key, action);
    // Returning here keeps the mirrors from getting a copy of what the primary does not have. With
    // defer_primary the failure is handed on instead, the id stays empty and the mirrors still
    // run.
    if (!done && !options_.defer_primary) return done;
    if (!done) HandOn(ctx, *primary, key, action, done.error());
    if (done) id = *std::move(done);
  } else if (!options_.defer_primary) {
    return Error("routing: no route matches");
  }
  Mirror(ctx, primary != nullptr ? primary->name : "", key, action);
  return id;
}

void Router::Mirror(const Context& ctx, std::string_view primary, std::string_view key,
                    const core::Action& action) const {
  Tasks tasks(ctx);
  for (const Leg* const leg : MirrorsOf(ctx, primary)) {
    // The tasks hold references to the caller's action and a view of its key, so Join must come
    // before this method returns.
    tasks.Go("routing mirror", [this, leg, key, &action](const Context& task) {
      const Result<std::string> done = Deliver(task, *leg, key, action);
      if (!done) HandOn(task, *leg, key, action, done.error());
    });
  }
  tasks.Join();
}

std::vector<const Leg*> Router::MirrorsOf(const Context& ctx, std::string_view primary) const {
  std::vector<const Leg*> mirrors;
  for (const Leg& leg : options_.legs) {
    // A mirror to the primary's own target is left out, or that target would get the action twice.
    if (leg.mirror && leg.name != primary && IsFor(leg, ctx)) mirrors.push_back(&leg);
  }
  return mirrors;
}

void Router::HandOn(const Context& ctx, const Leg& leg, std::string_view key, const core::Action& action,
                    const Error& error) const {
  // The primary has what a mirror refuses for good, and a later try might do harm: a to-do that was not there to be
  // completed may have been created by then.
  const bool again = options_.later && (!leg.mirror || !capability::IsFinal(error));
  log::Warn(
      again ? "routing: delivery failed, queued for retry" : "routing: delivery failed",
      {{"capability", action.capability}, {"target", leg.name}, {"key", key}, {"mirror", leg.mirror}, {"err", error}});
  // Without a Later the failure is only logged.
  if (again) options_.later(ctx, leg.name, key, action, error);
}

Result<std::vector<std::string>> Router::Query(const Context& ctx, const core::Action& action) {
  const Leg* const leg = Pick(ctx);
  if (leg == nullptr) return Error("routing: no route matches");
  // Only the picked target is asked: when it cannot answer, no other leg steps in.
  auto* const querier = dynamic_cast<capability::Querier*>(leg->target.get());
  if (querier == nullptr) return Error(Format("routing: target {} cannot answer queries", leg->name));
  return querier->Query(ctx, action);
}

Result<> Router::Undo(const Context& ctx, const core::Action& done) {
  const auto undo = [&](const Leg& leg) -> Result<> {
    auto* const undoer = dynamic_cast<capability::Undoer*>(leg.target.get());
    if (undoer != nullptr) return undoer->Undo(ctx, done);
    // The failure is marked as final, since trying again would not make the target able to undo.
    return Error(Format("routing: target {} takes nothing back", leg.name), capability::Failure("", true));
  };
  const Leg* const primary = Pick(ctx);
  if (primary == nullptr) return Error("routing: no route matches", capability::Failure("", true));
  // When the primary cannot take it back, this returns early and the copies stay untouched.
  TRY(undo(*primary));
  for (const Leg* const leg : MirrorsOf(ctx, primary->name)) {
    const Result<> undone = undo(*leg);
    if (undone) continue;
    log::Warn("routing: a copy stays of what was taken back",
              {{"capability", done.capability}, {"target", leg->name}, {"err", undone.error()}});
  }
  return {};
}

// Those that can become primary: no leg counts after one that is for every request.
std::vector<const Leg*> Router::Candidates() const {
  std::vector<const Leg*> candidates;
  for (const Leg& leg : options_.legs) {
    if (leg.mirror) continue;
    candidates.push_back(&leg);
    // For "a? b c" with a fallback, this returns a and b: c and the fallback can never be reached.
    if (!leg.when) return candidates;
  }
  if (options_.fallback) candidates.push_back(&*options_.fallback);
  return candidates;
}

std::string Router::Name() const {
  std::string name;
  for (const Leg* leg : Candidates()) name += (name.empty() ? "" : "|") + leg->name;
  for (const Leg& leg : options_.legs) {
    if (leg.mirror) name += "+" + leg.name;
  }
  return name;
}

std::vector<capability::Trait> Router::Traits() const {
  const std::vector<const Leg*> candidates = Candidates();
  if (candidates.empty()) return {};
  std::vector<capability::Trait> traits = candidates.front()->target->Traits();
  // Leaves the traits that all candidates have, in the order of the first: {body, due} and {due,
  // body, query} give {body, due}.
  std::erase_if(traits, [&candidates](const capability::Trait& trait) {
    return std::ranges::any_of(
        candidates, [&trait](const Leg* leg) { return !capability::MissingTraits(*leg->target, {trait}).empty(); });
  });
  return traits;
}

bool Router::StoresOnly() const {
  // One candidate that only stores is enough. Without candidates this is false, and Delivers is
  // true.
  return std::ranges::any_of(Candidates(), [](const Leg* leg) { return leg->target->StoresOnly(); });
}

bool Router::Delivers(std::string_view capability) const {
  return std::ranges::none_of(Candidates(), [capability](const Leg* leg) {
    // Targets that do more than store count as delivering without being asked.
    return leg->target->StoresOnly() && !leg->target->Delivers(capability);
  });
}

}  // namespace kesp::capture::routing
