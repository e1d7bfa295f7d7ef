/*
 * Checks simple and joined words in both languages, and words that merely look joined.
 */
#include "base/number_words.h"

#include <gtest/gtest.h>

namespace kesp {
namespace {

TEST(NumberWords, AreReadInBothLanguages) {
  // "stunde" splits into "st" and "e", "zehnundzwei" has tens below 20, and "twenty-ten" has ones
  // above 9, so Sum refuses them.
  const struct {
    std::string_view word;
    std::optional<int> number;
  } cases[] = {
      {"zwölf", 12},
      {"twelve", 12},
      {"einundzwanzig", 21},
      {"fünfundneunzig", 95},
      {"thirty-one", 31},
      {"ein", {}},
      {"a", {}},
      {"", {}},
      {"-", {}},
      {"und", {}},
      {"zehnundzwei", {}},
      {"zweiundhundert", {}},
      {"twenty-ten", {}},
      {"stunde", {}},
      {"twenty-five-", {}},
  };
  for (const auto& [word, number] : cases) EXPECT_EQ(NumberOf(word), number) << word;
  EXPECT_EQ(SimpleNumber("einundzwanzig"), std::nullopt);
}

}  // namespace
}  // namespace kesp
