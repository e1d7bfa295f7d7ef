/*
 * Carries a doubt noted in an intent's features over to its action, as an assumption to show and
 * as a lower certainty.
 */
#include "pipeline/words/doubt.h"

#include <algorithm>
#include <string>

namespace kesp::pipeline::words {

core::Certainty VerifiedCertainty(const core::Intent& intent, core::Action& action, const core::Certainty& certainty) {
  const auto doubt =
      std::ranges::find_if(intent.features, [](const std::string& feature) { return feature.starts_with(kUnsure); });
  if (doubt == intent.features.end()) return certainty;
  action.assumptions.push_back({.slot = "intent",
                                .chosen = intent.capability,
                                .rule = doubt->substr(kUnsure.size()),
                                .certainty = core::certainty::kAmbiguous});
  // Worst keeps a grade that is already below ambiguous, rather than raising it.
  return core::Worst(certainty, core::certainty::kAmbiguous);
}

}  // namespace kesp::pipeline::words
