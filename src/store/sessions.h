// The dialogue sessions, in memory alone: a restart forgets them.
#pragma once

#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

#include "core/ports/sessions.h"

namespace kesp::store {

// Holds at most `limit` sessions: one more removes those that have expired, then those not used for longest, until
// nine tenths remain. Get, Update and Put count as use.
class Sessions final : public core::Sessions {
 public:
  explicit Sessions(Now now = SystemNow, size_t limit = 10'000);

  std::optional<core::Session> Get(std::string_view key, const Time& now) override;
  void Update(std::string_view key, const Time& now, const std::function<void(core::Session&)>& change) override;
  void Put(std::string key, core::Session session) override;
  void Delete(std::string_view key) override;

  // Counts expired sessions too, until they are removed.
  size_t size() const;

 private:
  struct Entry {
    std::string key;
    core::Session session;
  };
  using Entries = std::list<Entry>;

  void Move(Entries::iterator entry, Entries& removed);
  void Trim(Entries& removed);

  const Now now_;
  const size_t limit_;

  mutable std::mutex mutex_;  // guards what stands below
  Entries entries_;           // last used at the end
  std::unordered_map<std::string_view, Entries::iterator> by_key_;
};

}  // namespace kesp::store
