/*
 * Keeps the newest index of the home and hands it out as a shared pointer, so that readers can go
 * on with theirs when a newer one takes its place. `Refresh` loads the home and builds the index
 * while it holds `loading_`; `mutex_` is held just for the swap, so `Get` never waits for a load.
 * `Run` repeats `Refresh` with a time limit on each.
 */
#include "home/cache.h"

#include <algorithm>
#include <utility>

#include "base/log.h"

namespace kesp::home {
namespace {

constexpr std::chrono::seconds kLimit(20);        // of a load by Run
constexpr std::chrono::minutes kAfterFailure(1);  // at most

}  // namespace

Cache::Cache(Device& device, const Settings& settings, const Vocabulary& vocabulary, Duration every, Tasks::Pause pause)
    : device_(device), settings_(settings), vocabulary_(vocabulary), every_(every), pause_(std::move(pause)) {}

std::shared_ptr<const Index> Cache::Get() const {
  const std::unique_lock lock(mutex_);
  return index_;
}

Result<> Cache::Refresh(const Context& ctx) {
  const KeyedMutex::Hold turn = TRY(loading_.Lock(ctx, ""));
  Result<Snapshot> home = device_.Load(ctx);
  if (!home) {
    // The order matters: a cancelled load is not counted, and of several failures in a row only
    // the first is logged.
    const bool is_news = !home.error().Is<Cancelled>() && failures_++ == 0;
    if (is_news) log::Warn("homeassistant refresh", {{"err", home.error()}});
    return home.error();
  }
  if (const int failures = std::exchange(failures_, 0)) {
    log::Info("homeassistant answers again", {{"failures", failures}});
  }
  auto index = std::make_shared<const Index>(settings_, vocabulary_, *std::move(home));
  const std::unique_lock lock(mutex_);
  index_.swap(index);  // the old one goes after the lock
  return {};
}

void Cache::Run(const Context& ctx) {
  Duration wait;
  do {
    // With an `every_` of 30 seconds, the wait after a failure is 30 seconds too, not a minute.
    wait = Refresh(ctx.Within(kLimit)) ? every_ : std::min<Duration>(every_, kAfterFailure);
  } while (pause_(ctx, wait));
}

}  // namespace kesp::home
