// The languages of one application, as its pipeline works with them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/time.h"
#include "pipeline/road/parts.h"
#include "wire/compiled.h"
#include "wire/rules.h"

namespace kesp::wire {

// What an application knows beside the language.
struct Surroundings {
  std::optional<Zone> zone = {};                                // where one lives; without one where the language does
  std::function<std::string(std::string_view id)> person = {};  // the name of one of the directory; empty for nobody
  bool bare_hour_reminder_silent = false;
  Reach reach = {};
  Now now = SystemNow;
};

pipeline::Language MakeLanguage(std::shared_ptr<const Compiled> compiled, Surroundings surroundings);

}  // namespace kesp::wire
