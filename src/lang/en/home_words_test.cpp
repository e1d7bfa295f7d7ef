/*
 * Checks the English home words through a merged vocabulary, with phrases that must give a value
 * and near misses that must give none.
 */
#include "lang/en/home_words.h"

#include <gtest/gtest.h>

#include "home/palette.h"

namespace kesp::lang::en {
namespace {

TEST(EnglishHomeWords, TellLevelsColorsAndDevices) {
  const home::Vocabulary english = home::Merge({{HomeWords()}});
  EXPECT_EQ(english.PercentOf("to fifty percent"), 50);
  EXPECT_EQ(english.PercentOf("full"), 100);
  EXPECT_EQ(english.PercentOf("twenty-five percent"), 25);
  EXPECT_EQ(english.PercentOf("one hundred"), 100);
  // Two numbers in a row are ambiguous: neither 20, 30 nor their sum 50 may come back.
  EXPECT_EQ(english.PercentOf("twenty thirty"), std::nullopt);
  // A number with another unit is no percentage.
  EXPECT_EQ(english.PercentOf("30 degrees"), std::nullopt);
  EXPECT_EQ(english.ColorOf("light blue"), home::palette::kLightBlue);
  EXPECT_EQ(english.ColorOf("a warm white"), home::palette::kWarmWhite);
  // The colour here describes a light, so the phrase as a whole names no colour.
  EXPECT_EQ(english.ColorOf("blue light"), std::nullopt);
  EXPECT_EQ(english.PropertyOf("how humid is it"), "humidity");
  EXPECT_TRUE(english.IsDeviceNoun("ceiling light"));
  EXPECT_FALSE(english.IsDeviceNoun("sofa"));
  EXPECT_TRUE(english.IsOpeningNoun("bathroom window"));
  EXPECT_TRUE(english.IsAnything("Anything"));
}

}  // namespace
}  // namespace kesp::lang::en
