// Understanding by language models, of what no rule covers.
#pragma once

#include <string>

#include "core/ports/services.h"
#include "models/house.h"
#include "models/role.h"

namespace kesp::models {

// All operations may run at once from any thread.
class Translator final {
 public:
  // The role and the house's catalogue, which is complete by now, outlive this object.
  Translator(const Role& role, const House& house);

  // The commands in the request's text, filled with words of it; out of scope when there are none.
  Result<core::Understanding> Translate(const Context& ctx, const core::Inquiry& inquiry) const;

 private:
  const Role& role_;
  const capability::Catalog& catalog_;
  const Zone zone_;
  const Form form_;
  const std::string german_;  // the system messages, always the same: services reuse what they have read
  const std::string english_;
};

}  // namespace kesp::models
