// "Schick mir das aufs Handy": what was heard last goes to the speaker's phone.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "pipeline/road/domain.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

class Sharing final : public Domain {
 public:
  explicit Sharing(const Parts& parts) : parts_(parts) {}

  std::vector<std::string_view> Capabilities() const override { return {"share.self"}; }
  std::optional<Reply> Handle(Command command) const override;

 private:
  const Parts& parts_;
};

}  // namespace kesp::pipeline
