// What an utterance says: by rules, which take microseconds and leave the house in peace, or else by a model.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "base/context.h"
#include "base/duration.h"
#include "base/error.h"
#include "core/action.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

struct Reading {
  core::Understanding understanding;   // its path says who read it
  std::string guard = {};              // why the rules did not; empty when they did
  std::optional<core::Action> answer;  // to what is no command: thanks, noise, a piece of a sentence
  std::optional<Error> error = {};     // why nobody did
};

// `ctx` holds the request and its session. Notes in `timings` how long the rules and the model took. Before a model
// looks for what the rules know nothing of, `meanwhile` may begin something beside it.
Reading Understand(
    const Road& road, const Context& ctx, std::map<std::string, Duration>& timings,
    const std::function<void()>& meanwhile = [] {});

}  // namespace kesp::pipeline
