// Where a case is played: a whole kesp of its own, which reaches nothing real.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/context.h"
#include "base/time.h"
#include "core/card.h"
#include "core/request.h"
#include "eval/case.h"

namespace kesp::eval {

// One case at a time. Copies stand for the same stage, which lives as long as any of them.
struct Stage {
  std::function<core::Card(const Context&, core::Request)> handle;
  std::function<void(const Context&, const Time&)> set_clock;  // for everything that there is, once it has come to rest
  std::function<std::string(const core::Request&)> open;  // what its device has open: "question", "agent" or "list"
};

// Sets a case up, for people who speak the language of its set, such as "en"; German when empty. May be called from
// many threads at once.
using Runner = std::function<Result<Stage>(const Case&, std::string_view language)>;

}  // namespace kesp::eval
