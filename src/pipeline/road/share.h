// "Schick mir das aufs Handy": what was heard last goes to the speaker's phone.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "core/session.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// Sends it there. The service for that is to be there, and its answer is given.
Result<json::Object> Send(const Parts& parts, const Context& ctx, const core::ShareItem& item);

class Sharing final : public Domain {
 public:
  explicit Sharing(const Parts& parts) : parts_(parts) {}

  std::vector<std::string_view> Capabilities() const override { return {"share.self"}; }
  std::optional<Reply> Handle(Command command) const override;

 private:
  const Parts& parts_;
};

}  // namespace kesp::pipeline
