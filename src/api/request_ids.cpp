/*
 * Gives every request an id that no other device can claim. Take turns a foreign id into the
 * device's own form, waits while its earlier request runs, and records the claim. The claim's
 * destructor removes that record and wakes those who wait.
 */
#include "api/request_ids.h"

#include <algorithm>
#include <utility>

#include "base/hash.h"

namespace kesp::api {
namespace {

constexpr size_t kLongestStem = 60;

// The id that stands for another device's `id` with this device, each time the same.
std::string OwnForm(std::string_view id, const std::string& device) {
  // Steps back to the start of a UTF-8 character: after 59 letters, a two-byte one is left out and
  // 59 bytes remain.
  size_t size = std::min(id.size(), kLongestStem);
  while (size < id.size() && (id[size] & 0xC0) == 0x80) --size;  // not within a character
  std::string digested = device;
  if (size < id.size()) digested.append(1, '\0').append(id);  // what begins alike stays apart
  return std::string(id.substr(0, size)) + "." + Sha256Hex(digested).substr(0, 8);
}

}  // namespace

RequestIds::Claim::Claim(Claim&& other) noexcept
    : ids_(std::exchange(other.ids_, nullptr)), id_(std::move(other.id_)) {}

RequestIds::Claim::~Claim() {
  if (ids_ == nullptr) return;
  const std::lock_guard lock(ids_->mutex_);
  ids_->under_way_.erase(id_);
  ids_->changed_.notify_all();
}

Result<RequestIds::Claim> RequestIds::Take(const Context& ctx, std::string_view wanted, const Device& device) {
  std::string id = wanted.empty() ? NewId() : std::string(wanted);
  std::unique_lock lock(mutex_);
  // Runs again at each wake-up, as a card may have appeared meanwhile. It loops because the
  // replacement can be another's too.
  const auto is_free = [&] {
    while (IsOthers(id, device)) id = OwnForm(id, device.name);
    return !under_way_.contains(id);
  };
  if (!wanted.empty()) TRY(Wait(ctx, lock, changed_, is_free));
  under_way_.emplace(id, device.name);
  return Claim(this, std::move(id));
}

bool RequestIds::IsOthers(const std::string& id, const Device& device) const {
  const auto call = under_way_.find(id);
  if (call != under_way_.end()) return call->second != device.name;
  if (const store::Cards::CardPtr card = cards_.Card(id)) return !device.Owns(card->device);
  return retry_ != nullptr && retry_->Has([&](const store::RetryJob& job) {
    return job.request.id == id && !device.Owns(job.request.device);
  });
}

}  // namespace kesp::api
