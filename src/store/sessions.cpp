/*
 * Keeps sessions in a list ordered by use, with a map from key to list entry, both under one
 * mutex. Get and Update bring an entry to the end, so Trim finds the least used at the front. What
 * leaves the store passes through Move into a list of the caller, which is declared before the
 * lock and so destroyed after it is released.
 */
#include "store/sessions.h"

#include <utility>

namespace kesp::store {
namespace {

bool HasExpired(const core::Session& session, const Time& now) {
  return session.expires.IsSet() && session.expires < now;
}

}  // namespace

Sessions::Sessions(Now now, size_t limit) : now_(std::move(now)), limit_(limit) {}

std::optional<core::Session> Sessions::Get(std::string_view key, const Time& now) {
  Entries removed;  // here and below it outlives the lock: nobody waits while sessions are taken apart
  const std::unique_lock lock(mutex_);
  const auto found = by_key_.find(key);
  if (found == by_key_.end()) return std::nullopt;
  const Entries::iterator entry = found->second;
  if (HasExpired(entry->session, now)) {
    Move(entry, removed);
    return std::nullopt;
  }
  entries_.splice(entries_.end(), entries_, entry);
  return entry->session;
}

// Works on a copy, so a `change` that throws leaves the store as it was. `change` runs under the
// lock and must not call the store. The old entry is unmapped before the new one is added, since
// emplace would keep the old.
void Sessions::Update(std::string_view key, const Time& now, const std::function<void(core::Session&)>& change) {
  Entries removed;
  Entries changed;
  changed.push_back({.key = std::string(key), .session = {}});
  const Entries::iterator entry = changed.begin();
  const std::unique_lock lock(mutex_);
  const auto found = by_key_.find(key);
  if (found != by_key_.end() && !HasExpired(found->second->session, now)) entry->session = found->second->session;
  change(entry->session);
  if (found != by_key_.end()) Move(found->second, removed);
  by_key_.emplace(entry->key, entry);
  entries_.splice(entries_.end(), changed);
  if (entries_.size() > limit_) Trim(removed);
}

void Sessions::Put(std::string key, core::Session session) {
  // The swap hands the previous session to the parameter, which is destroyed only after Update has
  // released the lock.
  Update(key, Time(), [&session](core::Session& stored) { std::swap(stored, session); });
}

void Sessions::Delete(std::string_view key) {
  Entries removed;
  const std::unique_lock lock(mutex_);
  if (const auto found = by_key_.find(key); found != by_key_.end()) Move(found->second, removed);
}

size_t Sessions::size() const {
  const std::unique_lock lock(mutex_);
  return entries_.size();
}

void Sessions::Move(Entries::iterator entry, Entries& removed) {
  by_key_.erase(entry->key);
  removed.splice(removed.end(), entries_, entry);
}

void Sessions::Trim(Entries& removed) {
  const Time now = now_();
  for (auto entry = entries_.begin(); entry != entries_.end();) {
    // Taken before Move, which puts the entry into another list, where stepping on would never
    // meet `entries_.end()`.
    const auto next = std::next(entry);
    if (HasExpired(entry->session, now)) Move(entry, removed);
    entry = next;
  }
  while (entries_.size() > limit_ - limit_ / 10) Move(entries_.begin(), removed);
}

}  // namespace kesp::store
