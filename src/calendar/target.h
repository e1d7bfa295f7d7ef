// The calendar as the target of its capabilities: all sources are read as one, and one of them is written to.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/zone.h"
#include "calendar/config.h"
#include "calendar/customers.h"
#include "calendar/source.h"
#include "capability/target.h"

namespace kesp::calendar {

class Target final : public capability::Target,
                     public capability::Querier,
                     public capability::EventQuerier,
                     public capability::EventExecutor,
                     public capability::CalendarWriter,
                     public capability::Undoer {
 public:
  struct Options {
    std::vector<std::shared_ptr<Source>> sources;  // the user's own calendar first
    std::shared_ptr<Provider> provider = {};       // null where nothing can be written
    std::vector<Named> calendars = {};
    Customers customers = Customers();

    // The mail address of somebody in the directory; empty for none.
    std::function<std::string(const std::string& id)> address = [](const std::string&) { return ""; };

    Zone zone = Zone::Local();  // of whole days
    bool dry_run = false;       // what is written only seems to be
  };

  explicit Target(Options options) : options_(std::move(options)) {}

  const Options& options() const { return options_; }

  std::string Name() const override { return "calendar"; }
  std::vector<capability::Trait> Traits() const override;
  bool IsDryRun() const override { return options_.dry_run; }
  capability::CalendarCaps Caps() const override;

  // Creates an event, or moves, cancels or deletes the one that "event_id" names. Only a creation that failed may be
  // tried again: it happens once for its key, while others would hit what the event has become by then.
  Result<core::Event> ExecuteEvent(const Context& ctx, std::string_view key, const core::Action& action) override;
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;

  // Deletes an event that was created, and moves one back. Not where others were told.
  Result<> Undo(const Context& ctx, const core::Action& done) override;

  // The events between "from" and "to" by their start: at most "limit", and with the "filter" of "customer" only those
  // with customers.
  Result<std::vector<core::Event>> QueryEvents(const Context& ctx, const core::Action& action) override;
  Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) override;

 private:
  void Forget() const;
  Result<core::Event> Write(const Context& ctx, std::string_view key, const core::Action& action) const;
  Result<core::Event> Create(const Context& ctx, std::string_view key, const core::Action& action) const;
  Result<core::Event> Move(const Context& ctx, const core::Event& event, const core::Event& to, bool notify) const;
  Result<core::Event> Remove(const Context& ctx, const core::Event& event, bool notify) const;
  Result<Draft> DraftOf(const core::Action& action) const;
  Result<std::string> CalendarOf(const std::string& spoken) const;

  const Options options_;
};

}  // namespace kesp::calendar
