// A calendar that is kept in memory, for trying things out.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "calendar/source.h"

namespace kesp::calendar {

class Memory final : public Provider {
 public:
  explicit Memory(std::string name = "memory", bool read_only = false)
      : name_(std::move(name)), read_only_(read_only) {}

  // Puts an event there, also into a calendar that can only be read, and gives it as it is stored.
  core::Event Add(core::Event event);

  // What was written so far, a line for each: "create mem-1", "update mem-1 notify", "delete mem-1".
  std::vector<std::string> Writes() const;

  std::string Name() const override { return name_; }
  capability::CalendarCaps Caps() const override;
  Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) override;
  Result<core::Event> Create(const Context& ctx, std::string_view key, const Draft& draft) override;
  Result<core::Event> Update(const Context& ctx, const core::Event& event, const Change& change) override;
  Result<> Delete(const Context& ctx, const core::Event& event, bool notify) override;

 private:
  // Both with the mutex held.
  core::Event Store(core::Event event);
  std::vector<core::Event>::iterator Find(std::string_view id);

  const std::string name_;
  const bool read_only_;

  mutable std::mutex mutex_;  // guards what stands below
  int last_id_ = 0;
  std::vector<core::Event> events_;                         // in the order in which they came
  std::map<std::string, std::string, std::less<>> by_key_;  // the ids of those that were created
  std::vector<std::string> writes_;
};

}  // namespace kesp::calendar
