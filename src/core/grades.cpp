/*
 * Orders certainties by their place in one list, from which Worst picks the weaker of two.
 */
#include "core/grades.h"

#include <algorithm>
#include <iterator>

namespace kesp::core {

int Rank(std::string_view certainty) {
  static constexpr std::string_view kBestFirst[] = {certainty::kSure, certainty::kMinor, certainty::kRelevant,
                                                    certainty::kAmbiguous, certainty::kNotUnderstood};
  // An unknown word is not found, so the distance to the end gives 5.
  return static_cast<int>(std::ranges::find(kBestFirst, certainty) - std::begin(kBestFirst));
}

Certainty Worst(const Certainty& a, const Certainty& b) {
  if (a.empty()) return b;
  if (b.empty()) return a;
  return Rank(b) > Rank(a) ? b : a;
}

}  // namespace kesp::core
