/*
 * Carries out an order's work once per key and gives later callers the stored outcome, as long as
 * the key is among the latest kMaxOutcomes.
 */
#include "home/outcomes.h"

namespace kesp::home {
namespace {

constexpr size_t kMaxOutcomes = 512;

}  // namespace

Result<capability::DeviceOutcome> Outcomes::Once(const Context& ctx, std::string_view key, const Work& work) {
  const KeyedMutex::Hold turn = TRY(turns_.Lock(ctx, std::string(key)));
  if (std::optional<capability::DeviceOutcome> known = Find(key)) return *std::move(known);
  // A failure returns here, before Add, so nothing is stored and the next caller runs the work
  // again.
  capability::DeviceOutcome outcome = TRY(work());
  Add(key, outcome);
  return outcome;
}

std::optional<capability::DeviceOutcome> Outcomes::Find(std::string_view key) const {
  const std::unique_lock lock(mutex_);
  const auto found = outcomes_.find(key);
  return found != outcomes_.end() ? std::optional(found->second) : std::nullopt;
}

void Outcomes::Add(std::string_view key, const capability::DeviceOutcome& outcome) {
  const std::unique_lock lock(mutex_);
  // Once has just missed this key while holding its turn, so it is new and both containers grow
  // together.
  outcomes_.emplace(key, outcome);
  keys_.emplace_back(key);
  if (keys_.size() <= kMaxOutcomes) return;
  outcomes_.erase(keys_.front());
  keys_.pop_front();
}

}  // namespace kesp::home
