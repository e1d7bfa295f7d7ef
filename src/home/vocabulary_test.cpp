/*
 * Merges two small languages whose words overlap and checks how keys and lists come out:
 * normalized, gathered under one key, and with rooms as they were written. The last checks ask the
 * merged vocabulary, where "halb" comes from the first language and "percent" from the second.
 */
#include "home/vocabulary.h"

#include <gmock/gmock.h>

namespace kesp::home {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(Vocabulary, MergesLanguages) {
  const Vocabulary languages[] = {
      {.plurals = {{"Türen", "Tür"}},
       .numbers = {{"halb", 50}, {"full", 1}},
       .percent = {"Prozent", "%"},
       .floor_words = {{"Keller", {"1. UG"}}},
       .room_words = {{"bath", {"Bad"}}}},
      {.numbers = {{"twenty-five", 25}, {"full", 100}},
       .percent = {"percent"},
       .floor_words = {{"keller", {"basement"}}},
       .room_words = {{"bath", {"bathroom"}}}},
  };
  const Vocabulary merged = Merge(languages);
  EXPECT_THAT(merged.plurals, ElementsAre(Pair("tueren", "tuer")));
  // "full" is 1 in the first language and 100 in the second, which overwrites it.
  EXPECT_THAT(merged.numbers, ElementsAre(Pair("full", 100), Pair("halb", 50), Pair("twenty five", 25)));
  EXPECT_THAT(merged.floor_words, ElementsAre(Pair("keller", ElementsAre("1 ug", "basement"))));
  EXPECT_THAT(merged.room_words, ElementsAre(Pair("bath", ElementsAre("Bad", "bathroom"))));
  EXPECT_EQ(merged.PercentOf("halb percent"), 50);
  EXPECT_EQ(merged.PercentOf("%"), std::nullopt);
}

}  // namespace
}  // namespace kesp::home
