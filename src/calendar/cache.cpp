#include "calendar/cache.h"

namespace kesp::calendar {

Result<std::vector<core::Event>> Cached::List(const Context& ctx, const core::Window& window) {
  const Key key = {window.from.seconds(), window.to.seconds()};
  std::unique_lock lock(mutex_);
  const auto kept = listings_.find(key);
  if (kept != listings_.end() && Monotonic::now() < kept->second.until) return kept->second.events;

  const int64_t forgotten = forgotten_;
  lock.unlock();
  std::vector<core::Event> events = TRY(source_->List(ctx, window));
  lock.lock();
  // Windows that begin now are never asked for again, so what is over goes whenever something comes.
  const Monotonic::time_point now = Monotonic::now();
  std::erase_if(listings_, [now](const auto& listing) { return listing.second.until <= now; });
  // What was asked for before a write may lack it.
  if (forgotten == forgotten_) listings_.insert_or_assign(key, Listing{now + keep_, events});
  return events;
}

void Cached::Forget() {
  const std::unique_lock lock(mutex_);
  ++forgotten_;
  listings_.clear();
}

}  // namespace kesp::calendar
