/*
 * Runs requests::FindEmoji with the German table over whole phrases, some with capitals, doubled
 * spaces or closing marks.
 */
#include "lang/de/emoji.h"

#include <gtest/gtest.h>

namespace kesp::lang::de {
namespace {

TEST(GermanEmoji, HaveSpokenNames) {
  using Cases = std::pair<std::string_view, std::string_view>[];
  for (const auto& [phrase, emoji] : Cases{
           {"mit einem Daumen hoch!", "👍"},
           {"Mit einem Herz!", "❤️"},
           {"küsschens", "😘"},
           {"mit ner Party", "🎉"},
           {"TRÄNEN  lachen", "😂"},
           {"rote herzen", ""},
           {"mit einem", ""},
           {" .!", ""},
           {"", ""},
       }) {
    // A missing result becomes "", so a case with an empty emoji demands that nothing is found.
    EXPECT_EQ(requests::FindEmoji(phrase, Emoji()).value_or(""), emoji) << phrase;
  }
}

}  // namespace
}  // namespace kesp::lang::de
