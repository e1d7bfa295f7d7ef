// Calendars at Google.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/zone.h"
#include "calendar/source.h"
#include "google/api.h"

namespace kesp::calendar {

class Google final : public Provider {
 public:
  struct Options {
    std::shared_ptr<google::Tokens> tokens;
    std::vector<std::string> calendars = {"primary"};  // the ids of those that are listed, at least one
    std::string usual = {};                            // is written to where nothing else is said; else the first one
    Zone zone = Zone::Local();                         // of whole days, and of the events that are given
    std::string url = {};                              // Google's own when empty
    Duration limit = {};                               // of each attempt of a request; the usual one when zero
  };

  explicit Google(Options options);

  std::string Name() const override { return "google"; }
  capability::CalendarCaps Caps() const override;

  // All calendars or none: the first one that fails is the error.
  Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) override;

  Result<core::Event> Create(const Context& ctx, std::string_view key, const Draft& draft) override;
  Result<core::Event> Update(const Context& ctx, const core::Event& event, const Change& change) override;
  Result<> Delete(const Context& ctx, const core::Event& event, bool notify) override;

 private:
  Result<std::vector<core::Event>> ListOne(const Context& ctx, const std::string& calendar,
                                           const core::Window& window) const;
  Result<core::Event> Write(const Context& ctx, const google::Api::Call& call, const std::string& calendar,
                            const std::string& id) const;
  Result<json::Value> Look(const Context& ctx, const std::string& calendar, const std::string& id) const;
  const std::string& CalendarOf(const std::string& named) const;

  const Options options_;
  const google::Api api_;
};

}  // namespace kesp::calendar
