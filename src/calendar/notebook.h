// Appointments that the journal keeps: the calendar of a home that has no other.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/zone.h"
#include "calendar/source.h"
#include "capture/journal/journal.h"

namespace kesp::calendar {

class Notebook final : public Provider {
 public:
  // `journal` outlives this object. Whole days are those of `zone`.
  Notebook(capture::Journal& journal, Zone zone) : journal_(journal), zone_(std::move(zone)) {}

  std::string Name() const override { return journal_.Name(); }
  capability::CalendarCaps Caps() const override { return {.create = true, .update = true, .remove = true}; }

  // Of a series each appointment. They cannot be changed one by one.
  Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) override;
  Result<core::Event> Create(const Context& ctx, std::string_view key, const Draft& draft) override;
  Result<core::Event> Update(const Context& ctx, const core::Event& event, const Change& change) override;
  Result<> Delete(const Context& ctx, const core::Event& event, bool notify) override;

 private:
  core::Event Read(const capture::Entry& entry) const;

  capture::Journal& journal_;
  const Zone zone_;
};

}  // namespace kesp::calendar
