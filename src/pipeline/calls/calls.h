// "Ruf Mama an": a call is read back, and dialled after a yes.
//
//   whom? → which number? → "Mama, Handy, anrufen?" → "Ja" → dialler
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "calls/calls.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Calls final : public Domain {
 public:
  // Both outlive this object.
  Calls(const Road& road, calls::Calls& calls) : road_(road), calls_(calls) {}

  std::vector<std::string_view> Capabilities() const override { return {"call.start"}; }
  std::optional<Reply> Handle(Command command) const override;

  // Another phone of theirs.
  std::optional<core::Intent> PutRight(const Command& command, std::string_view said) const override;

  // Dials what was read back, whatever the directory says by then.
  std::optional<Reply> CarryOut(Command command) const override;

 private:
  const Road& road_;
  calls::Calls& calls_;
};

}  // namespace kesp::pipeline
