/*
 * Compiles a language on first request and hands the shared result to later callers. Get finds or
 * creates the entry under the list's lock, then compiles under the entry's own lock, so a slow
 * compilation holds up only those who want the same entry.
 */
#include "wire/shared_languages.h"

#include <algorithm>
#include <optional>

#include "wire/compiled.h"

namespace kesp::wire {

struct SharedLanguages::Entry {
  const Source& source;
  const OwnWords own;
  std::mutex mutex = {};  // guards `compiled`: others wait for whoever compiles it
  std::optional<Result<std::shared_ptr<const Compiled>>> compiled = {};
};

SharedLanguages::SharedLanguages() = default;
SharedLanguages::~SharedLanguages() = default;

Result<std::shared_ptr<const Compiled>> SharedLanguages::Get(const Source& source, const OwnWords& own) {
  Entry& entry = Find(source, own);
  const std::lock_guard lock(entry.mutex);
  // An error is kept like a success, so a failed compilation is not tried again.
  if (!entry.compiled) entry.compiled = Compile(source, own);
  return *entry.compiled;
}

SharedLanguages::Entry& SharedLanguages::Find(const Source& source, const OwnWords& own) {
  const auto is_same = [&](const std::unique_ptr<Entry>& entry) {
    // The source is compared by address and must outlive the entry; own words are compared by
    // value.
    return &entry->source == &source && entry->own == own;
  };
  const std::lock_guard lock(mutex_);
  const auto found = std::ranges::find_if(entries_, is_same);
  if (found != entries_.end()) return **found;
  return *entries_.emplace_back(new Entry{.source = source, .own = own});
}

}  // namespace kesp::wire
