/*
 * Holds the measures of likeness to known values and to each other. The first test runs a table of
 * pairs through distance, percentage and Jaro-Winkler; the second compares the quick RatioAtLeast
 * with Ratio over many lengths.
 */
#include "people/similarity.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::people {
namespace {

TEST(Similarity, MeasuresAgreeOnKnownPairs) {
  const struct {
    std::string_view a, b;
    size_t distance;
    int ratio;
    double likeness;
  } cases[] = {
      {"", "", 0, 100, 1},
      {"", "abc", 3, 0, 0},
      {"A", "a", 1, 0, 0},
      {"ca", "ac", 1, 50, 0},
      {"ca", "abc", 3, 0, 0},  // what was swapped is not edited again
      {"maier", "meier", 1, 80, 0.88},
      {"martha", "marhta", 1, 83, 0.9611},
      {"dixon", "dicksonx", 4, 50, 0.8133},
      {"schmidt", "schmitt", 1, 86, 0.9429},
      {"ольга", "олга", 1, 80, 0.9467},  // characters, not bytes
  };
  for (const auto& [a, b, distance, ratio, likeness] : cases) {
    // Each pair is measured both ways round, as no measure may depend on the order. "ca" and "ac"
    // have likeness 0, because texts this short allow partners only at the same place.
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)}) {
      EXPECT_EQ(DamerauLevenshtein(from, to), distance) << from << " " << to;
      EXPECT_EQ(Ratio(from, to), ratio) << from << " " << to;
      EXPECT_NEAR(JaroWinkler(from, to), likeness, 0.0001) << from << " " << to;
    }
  }
}

// Rounding is the delicate part: 2 changes in 13 characters leave 84.6, which rounds to 85 and
// must pass for 85. Since b differs from a in exactly `changed` places, each distance up to the
// length occurs.
TEST(Similarity, RatioAtLeastRoundsAsRatioDoes) {
  for (size_t length = 0; length <= 60; ++length) {
    for (size_t changed = 0; changed <= length; ++changed) {
      const std::string a(length, 'a'), b = std::string(changed, 'b') + std::string(length - changed, 'a');
      for (const int percent : {75, 85, 100}) {
        EXPECT_EQ(RatioAtLeast(percent, text::Characters(a), text::Characters(b)), Ratio(a, b) >= percent)
            << changed << " of " << length << " for " << percent;
      }
    }
  }
}

}  // namespace
}  // namespace kesp::people
