// Whether a card is what its case expects.
#pragma once

#include <string>
#include <vector>

#include "core/card.h"
#include "eval/case.h"
#include "eval/outcome.h"

namespace kesp::eval {

struct Judged {
  Outcome outcome;
  std::vector<std::string> diff;  // a line for each thing that is not as expected
  bool has_acted = false;         // something among it was carried out
};

// `repeated` says that the case was answered with the card of an earlier turn. What only a model could understand is
// deferred.
Judged Judge(const Case& test, const core::Card& card, bool repeated);

}  // namespace kesp::eval
