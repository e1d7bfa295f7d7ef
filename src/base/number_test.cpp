/*
 * Checks that ParseNumber takes a text whole or not at all.
 */
#include "base/number.h"

#include <gtest/gtest.h>

namespace kesp {
namespace {

TEST(Number, IsTheWholeText) {
  EXPECT_EQ(ParseNumber<int>("-12"), -12);
  EXPECT_EQ(ParseNumber<double>("1.5"), 1.5);
  for (const char* text : {"", " 1", "1 ", "+1", "1.5", "0x1", "99999999999"})
    EXPECT_FALSE(ParseNumber<int>(text)) << text;
  // The first two parse but are not finite; the last exceeds a double.
  for (const char* text : {"inf", "nan", "1e999"}) EXPECT_FALSE(ParseNumber<double>(text)) << text;
}

}  // namespace
}  // namespace kesp
