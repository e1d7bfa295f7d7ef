// The home: orders to its devices, and questions about them.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "capability/target.h"
#include "home/vocabulary.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Asks the home of the road's parts which devices are meant. An order without any means those of the order before.
class Devices final : public Domain {
 public:
  // The words are those of all languages, and outlive this.
  Devices(const Road& road, const home::Vocabulary& words) : road_(road), words_(words) {}

  std::vector<std::string_view> Capabilities() const override {
    return {"device.off", "device.on", "light.set", "query.device_state", "scene.activate"};
  }
  std::optional<Reply> Handle(Command command) const override;
  std::optional<Reply> CarryOut(Command command) const override;
  std::optional<Reply> Undo(const Command& undo, const core::Action& done) const override;

 private:
  // "Mach das Licht aus" means those of the room that are on, when its main light is not. Nothing when none is.
  std::optional<Reply> TurnOffOthers(const Command& command, const capability::DeviceOutcome& outcome,
                                     capability::DeviceExecutor& home) const;

  bool IsMode(const Command& command) const;
  bool IsNoSwitch(const Command& command) const;

  const Road& road_;
  const home::Vocabulary& words_;
};

}  // namespace kesp::pipeline
