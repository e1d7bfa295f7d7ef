// Timers and alarms, as people set them, ask about them and silence them; and the reminders that are there.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "clock/clock.h"
#include "clock/reminders.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Clocks final : public Domain {
 public:
  // Both must outlive this object.
  Clocks(clock::Clock& clock, clock::Reminders& reminders) : clock_(clock), reminders_(reminders) {}

  std::vector<std::string_view> Capabilities() const override;

  // A "Stopp" or "Abbrechen" is taken while something rings on the device, and left to others else.
  std::optional<Reply> Handle(Command command) const override;

  // Cancels several at once, after a yes.
  std::optional<Reply> CarryOut(Command command) const override;

  // What was set is cancelled, what was changed or cancelled is as it was.
  std::optional<Reply> Undo(const Command& undo, const core::Action& done) const override;

 private:
  clock::Clock& clock_;
  clock::Reminders& reminders_;
};

}  // namespace kesp::pipeline
