/*
 * Answers two HTTP calls about timers and alarms: one lists the active items that the device may
 * see, the other applies a change that a word of the request names. Both take the clock from the
 * call's components, where it may be null: the list is then empty, and a change is refused with
 * 501. A change must pass the checks of its id and its action before the clock decides.
 */
#include "api/timers.h"

#include <algorithm>
#include <chrono>
#include <string_view>
#include <utility>
#include <vector>

#include "clock/clock.h"

namespace kesp::api {
namespace {

using clock::Item;

constexpr int kSnooze = 9;  // minutes, where the device names none
constexpr int kLongestSnooze = 120;

constexpr std::pair<std::string_view, clock::Change (*)()> kActions[] = {
    {"cancel", clock::Cancel}, {"pause", clock::Pause}, {"resume", clock::Resume}, {"stop", clock::Stop}};

clock::Change ActionOf(const http::Incoming& request) {
  const std::string_view word = request.Value("action");
  if (word == "snooze") {
    // A number beyond the limit is not cut down to it: minutes=121 gives the same 9 minutes as no
    // number at all.
    return clock::Snooze(std::chrono::minutes(NumberOf(request, "minutes", kLongestSnooze, kSnooze)));
  }
  const auto* const known = std::ranges::find(kActions, word, [](const auto& row) { return row.first; });
  // An unknown word gives an empty change, which ChangeTimer tests before it applies it.
  return known != std::end(kActions) ? known->second() : clock::Change();
}

json::Object Describe(const Item& item, const Time& now) {
  json::Object described = *json::ToValue(item).Object();
  described.Set("left_ms", std::chrono::floor<std::chrono::milliseconds>(Left(item, now)).count());
  return described;
}

}  // namespace

Answer Timers(const Call& call) {
  const clock::Clock* const clock = call.components.clock;
  // One moment serves the whole answer, so that each left_ms fits the "now" beside it.
  const Time now = clock != nullptr ? clock->now() : call.components.now();
  json::Array items;
  for (const Item& item : clock != nullptr ? clock->Active() : std::vector<Item>()) {
    if (call.device.Sees(item.device)) items.push_back(Describe(item, now));
  }
  return json::Object{{"items", items}, {"now", Rfc3339(now)}};
}

Answer ChangeTimer(const Call& call) {
  clock::Clock* const clock = call.components.clock;
  if (clock == nullptr) return Refuse(501, "timers not configured");
  const std::string_view id = call.request.Value("id");
  const auto is_own = [&](const Item& item) { return item.id == id && call.device.Owns(item.device); };
  // Another device's item gets the same answer as an unknown id. With kReadAll this check is
  // skipped, and the clock itself reports an id that it does not know.
  if (!call.device.Has(scope::kReadAll) && std::ranges::none_of(clock->Active(), is_own)) {
    return Refuse(404, "unknown timer");
  }
  const clock::Change change = ActionOf(call.request);
  if (!change) return Refuse(404, "unknown action");

  const Result<Item> changed = clock->Apply(id, change);
  if (changed) return Describe(*changed, clock->now());
  const Error& error = changed.error();
  if (error.Is<clock::NotFound>()) return Refuse(404, error.text());
  if (error.Is<clock::NotPossible>()) return Refuse(409, error.text());
  return Refuse(500, "timer action failed");  // the clock has logged why
}

}  // namespace kesp::api
