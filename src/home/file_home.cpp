/*
 * Plays a home system in memory. `Send` works out the new state of each entity named in the call
 * and sets it at once or, for a "delayed" one, puts it into `late_`. The next `States` moves what
 * waits there into the home; `Load` does not, and gives the old states until then. One mutex
 * guards the home and the waiting states.
 */
#include "home/file_home.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "core/action.h"

namespace kesp::home {
namespace {

// The state that a call leaves an entity in. A lamp at 0 percent is off, and one that is off does not go on to be
// darker.
std::string After(const Call& call, const Entity& entity) {
  if (call.service == "turn_off") return "off";
  if (call.service != "turn_on") return entity.state;
  const core::Params data(call.data);
  if (data.Number("brightness_pct") == 0.0) return "off";
  // A step of -20 leaves "off" as "off" and "on" as "on".
  return data.Int("brightness_step_pct") < 0 ? entity.state : "on";
}

}  // namespace

Result<Snapshot> FileHome::Load(const Context&) {
  const std::unique_lock lock(mutex_);
  return home_;
}

Result<std::vector<Entity>> FileHome::Send(const Context& ctx, const Call& call) {
  TRY(ctx.Alive());
  const std::unique_lock lock(mutex_);
  std::vector<Entity> changed;
  for (const std::string& id : core::Params(call.data).Texts("entity_id")) {
    Entity* const entity = Find(id);
    const auto fake = fake_.find(id);
    const std::string_view behaviour = fake != fake_.end() ? std::string_view(fake->second) : "";
    if (entity == nullptr || behaviour == "no_effect") continue;
    std::string state = After(call, *entity);
    if (behaviour == "delayed") {
      // Not reported as changed. A second call before the next `States` replaces the state that
      // waits.
      late_.insert_or_assign(id, std::move(state));
    } else if (entity->state != state) {
      entity->state = std::move(state);
      changed.push_back(*entity);
    }
  }
  return changed;
}

std::vector<Result<Entity>> FileHome::States(const Context&, std::span<const std::string> ids) {
  const std::unique_lock lock(mutex_);
  // All waiting states arrive, not just those of `ids`, and `late_` is left empty. `Find` cannot
  // give null here: `Send` stores only ids that it has found, and no entity is ever removed.
  for (auto& [id, state] : std::exchange(late_, {})) Find(id)->state = state;
  std::vector<Result<Entity>> states;
  for (const std::string& id : ids) {
    if (const Entity* const entity = Find(id)) {
      states.emplace_back(*entity);
    } else {
      states.emplace_back(Error(Format("home: no entity {}", id), UnknownEntity()));
    }
  }
  return states;
}

Entity* FileHome::Find(std::string_view id) {
  const auto found = std::ranges::find(home_.entities, id, &Entity::id);
  return found != home_.entities.end() ? &*found : nullptr;
}

}  // namespace kesp::home
