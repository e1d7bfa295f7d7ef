/*
 * Pins down how numbers are rounded and trimmed, with a comma and with a point. The cases include
 * a negative zero, a sum with a binary rounding error, an exact half and a number too large for 64
 * bits.
 */
#include "facts/number.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

namespace kesp::facts {
namespace {

TEST(SpokenNumber, HasNoMoreDigitsThanItNeeds) {
  const std::vector<std::pair<double, std::string>> cases = {
      {21.0, "21"},
      {-0.0, "0"},
      {21.5, "21,5"},
      {1.0 / 3, "0,33"},
      {2.0 / 3, "0,67"},
      {0.1 + 0.2, "0,3"},
      {2.995, "3"},
      {0.001, "0,001"},
      {-0.0056, "-0,0056"},
      {100'000, "100000"},
      {0x1p70, "1180591620717411303424"},
      {0.125, "0,13"},
  };
  for (const auto& [number, expected] : cases) EXPECT_EQ(SpokenNumber(number, ','), expected);
  EXPECT_EQ(SpokenNumber(3.5, '.'), "3.5");
}

}  // namespace
}  // namespace kesp::facts
