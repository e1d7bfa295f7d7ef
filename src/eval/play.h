// The way of one case over its stage.
#pragma once

#include <string_view>

#include "base/context.h"
#include "core/card.h"
#include "core/request.h"
#include "eval/case.h"
#include "eval/stage.h"

namespace kesp::eval {

struct Played {
  core::Card card;
  bool repeated = false;  // it is the card of an earlier turn
};

// Says what was said before the case, then the case itself, each at its time. The error tells that the earlier turns do
// not leave what the case needs, or that the context has ended.
Result<Played> Play(const Context& ctx, const Stage& stage, const Case& test, std::string_view language);

}  // namespace kesp::eval
