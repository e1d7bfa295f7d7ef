// A calendar that only an outside agent can reach. It is asked in English and answers line by line.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/keyed_mutex.h"
#include "base/zone.h"
#include "calendar/source.h"
#include "core/ports/agent.h"

namespace kesp::calendar {

// New events can be made, without inviting anybody; those that are there stay as they are.
class AgentCalendar final : public Provider {
 public:
  struct Options {
    Duration patience{};        // for each answer; 8 s when zero
    Zone zone = Zone::Local();  // of whole days
  };

  // `agent` must outlive this object.
  AgentCalendar(core::Agent& agent, Options options);

  std::string Name() const override { return "agent:" + agent_.Name(); }
  capability::CalendarCaps Caps() const override { return {.create = true}; }

  // All that the agent says is read, or nothing.
  Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) override;

  // The agent knows the key: it makes no second event.
  Result<core::Event> Create(const Context& ctx, std::string_view key, const Draft& draft) override;

  Result<core::Event> Update(const Context&, const core::Event&, const Change&) override { return ReadOnly(); }
  Result<> Delete(const Context&, const core::Event&, bool) override { return ReadOnly(); }

 private:
  Result<std::string> Ask(const Context& ctx, std::string_view conversation, std::string_view instruction) const;

  core::Agent& agent_;
  const Duration patience_;
  const Zone zone_;
  KeyedMutex creating_;  // by key: while the agent makes an event it cannot know yet that there is one
};

}  // namespace kesp::calendar
