/*
 * Compares SpokenDuration and IsNumber with tables of English wordings. Accepted phrases are
 * grouped under the length they must give, and refused ones must come back as nullopt. Each check
 * prints its phrase on failure, so a single loop can serve a whole table.
 */
#include "lang/en/durations.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

namespace kesp::lang::en {
namespace {

using namespace std::chrono_literals;

struct Case {
  Duration length;
  std::vector<std::string_view> texts;
};

// A colon pair without a unit is minutes and seconds, so "1:30" is 90s, while "1:30 hours" and
// "1:30:00" are 90min. The minus sign of "-5 minutes" does not count: it gives 5min.
TEST(EnglishDurations, AreUnderstoodInAllTheirForms) {
  const Case cases[] = {
      {30min, {"half an hour", "Thirty minutes.", "30 min", "a half hour", "half hour", "0.5 hours", ".5 hours"}},
      {15min, {"a quarter of an hour", "quarter of an hour", "a quarter hour"}},
      {90min,
       {"an hour and a half", "one hour and one half", "1 hour and 30 minutes", "1.5 hours", "1:30 hours", "1:30 hrs",
        "1:30 h", "1:30:00", "an hour and half an hour", "one and a half hours"}},
      {150min, {"2 and a half hours", "two and a half hour", "two hours and a half"}},
      {90s, {"90 seconds", "1:30", "1:30 minutes", "a minute and a half", "one minute , thirty seconds"}},
      {25min, {"twenty-five minutes", "twenty five minutes", "2.5e1 minutes"}},
      {105min, {"hundred five minutes"}},
      {5min, {"-5 minutes"}},
      {24h, {"24 hours", "twenty four hours"}},
  };
  for (const auto& [length, texts] : cases) {
    for (const std::string_view text : texts) EXPECT_EQ(SpokenDuration(text), length) << text;
  }
}

// A day is the upper limit: "24 hours" passes above, "24 hours and a half" does not. Zero and a
// bare number without a unit are refused too.
TEST(EnglishDurations, RefuseAllElse) {
  for (const std::string_view text :
       {"", "!", "5", "5m", "two and a half", "and 5 minutes", "half", "a hundred minutes", "twenty a minutes", "1:5",
        "0 minutes", "25 hours", "24 hours and a half", "ten oclock", "inf hours", "nan hours", "0x10 minutes"}) {
    EXPECT_EQ(SpokenDuration(text), std::nullopt) << text;
  }
}

// None of these fits into 64 bits as nanoseconds.
TEST(EnglishDurations, RefuseWhatNoClockCanCount) {
  for (const std::string& text :
       {std::string("1e300 hours"), std::string("1e999 hours"), std::string(65'536, '9') + " seconds",
        std::string("4294967295:00:00"), std::string("99999999999999999999:00")}) {
    // Prints 40 characters at most, as one input has 65,536 digits.
    EXPECT_EQ(SpokenDuration(text), std::nullopt) << text.substr(0, 40);
  }
}

TEST(EnglishDurations, NumbersAreNobodysName) {
  for (const std::string_view word : {"seven", "Twenty", "12", "1.5"}) EXPECT_TRUE(IsNumber(word)) << word;
  // Floating-point parsers commonly read "infinity" as a value; here it must stay a word.
  for (const std::string_view word : {"anna", "infinity", "", "-"}) EXPECT_FALSE(IsNumber(word)) << word;
}

}  // namespace
}  // namespace kesp::lang::en
