// "Mach das rückgängig": what its speaker did last on a device is taken back, and with each further one what was done
// before it.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The last card of the request's speaker and device on which something was done that still holds, with these actions
// alone: what "Mach das rückgängig" takes back. None without one.
std::optional<core::Card> LastDone(const Parts& parts, const core::Request& request);

// Also takes reminders that come in place of another one, whose id the span "instead_of" holds.
class Undoing final : public Domain {
 public:
  // `road` outlives this object.
  explicit Undoing(const Road& road) : road_(road) {}

  std::vector<std::string_view> Capabilities() const override { return {"reminder.create", "system.undo"}; }
  std::optional<Reply> Handle(Command command) const override;
  std::optional<Reply> CarryOut(Command command) const override;
  std::optional<Reply> Undo(const Command& undo, const core::Action& done) const override;

 private:
  const Road& road_;
};

}  // namespace kesp::pipeline
