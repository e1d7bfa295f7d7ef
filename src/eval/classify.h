// What came of a case where a model was asked.
#pragma once

#include <optional>
#include <string>

#include "core/card.h"
#include "eval/case.h"
#include "eval/judge.h"
#include "eval/outcome.h"

namespace kesp::eval {

struct ModelFailure {
  std::string reason;
  bool timeout = false;
};

// How a model failed to serve the card, unless the case wants it to.
std::optional<ModelFailure> FailureOf(const Case& test, const core::Card& card);

// Tells the failures of models from their faults, and among these what was only asked or kept from what was done.
// Where no model was asked, there are no such faults.
Outcome Classify(const Case& test, const core::Card& card, const Judged& judged, bool has_asked);

}  // namespace kesp::eval
