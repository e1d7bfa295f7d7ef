/*
 * Checks that duration texts are read into nanoseconds and written back in one normal form, and
 * that arithmetic stays within the range.
 */
#include "base/duration.h"

#include <gtest/gtest.h>

namespace kesp {
namespace {

using namespace std::chrono_literals;

TEST(Duration, ReadsWhatConfigurationFilesWrite) {
  // In the row with twenty threes, a third of an hour falls just short of 1200s, and the fraction
  // of a nanosecond is cut off, not rounded: 1199999999999ns.
  const struct {
    std::string_view text;
    Duration span;
    std::string_view written;
  } cases[] = {
      {"0", 0s, "0s"},
      {"-0", 0s, "0s"},
      {"90m", 90min, "1h30m0s"},
      {"1h30m", 90min, "1h30m0s"},
      {"+2.5s", 2500ms, "2.5s"},
      {"-1.5s", -1500ms, "-1.5s"},
      {".5m", 30s, "30s"},
      {"1.s", 1s, "1s"},
      {"10s20s", 30s, "30s"},
      {"20ms", 20ms, "20ms"},
      {"1\u00b5s", 1us, "1\u00b5s"},  // micro sign
      {"1\u03bcs", 1us, "1\u00b5s"},  // Greek mu
      {"1500ns", 1500ns, "1.5\u00b5s"},
      {"1.000000001s", 1000000001ns, "1.000000001s"},
      {"0.33333333333333333333h", 1199999999999ns, "19m59.999999999s"},
      {"9223372036854775807ns", Duration::max(), "2562047h47m16.854775807s"},
  };
  for (const auto& [text, span, written] : cases) {
    const Result<Duration> read = ParseDuration(text);
    // ASSERT ends the test here, because the next line may not dereference a result that holds an
    // error.
    ASSERT_TRUE(read) << text;
    EXPECT_EQ(*read, span) << text;
    EXPECT_EQ(ToText(span), written);
  }
  // The lowest duration lies one nanosecond further from zero than the highest, so its digits
  // cannot be had by negating it first.
  EXPECT_EQ(ToText(Duration::min()), "-2562047h47m16.854775808s");
}

TEST(Duration, RefusesWhatIsNoneOrTooLong) {
  for (const std::string_view text : {"", "-", "5", "1.5", ".s", "s", "1 s", "1d", "1h-5m", "--1s", "1S", "1.2.3s",
                                      "9223372036854775808ns", "2562048h", "99999999999999999999999999999999999999h"}) {
    EXPECT_FALSE(ParseDuration(text)) << text;
  }
  EXPECT_EQ(ParseDuration("soon\n").error().text(), R"(invalid duration "soon\n")");
}

TEST(Duration, ArithmeticStopsAtTheLimits) {
  EXPECT_EQ(Plus(Duration::max(), 1ns), Duration::max());
  // The exact difference would be 2^63 ns, one more than the highest duration.
  EXPECT_EQ(Minus(0ns, Duration::min()), Duration::max());
  EXPECT_EQ(Minus(Duration::min(), 1ns), Duration::min());
  EXPECT_EQ(Times(-1h, INT64_MAX), Duration::min());
  EXPECT_EQ(Times(-2s, -3), 6s);
}

}  // namespace
}  // namespace kesp
