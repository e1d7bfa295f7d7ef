/*
 * Looks up phrases in the English emoji table, with an empty string standing for no match.
 */
#include "lang/en/emoji.h"

#include <gtest/gtest.h>

namespace kesp::lang::en {
namespace {

TEST(EnglishEmoji, HaveSpokenNames) {
  using Cases = std::pair<std::string_view, std::string_view>[];
  // "claps" is found though only "clap" is listed; "kisses" is not, despite "kiss".
  for (const auto& [phrase, emoji] : Cases{
           {"Thumbs up!", "👍"},
           {"with a heart", "❤️"},
           {"claps", "👏"},
           {"kisses", ""},
           {"with a", ""},
           {" .!", ""},
           {"", ""},
       }) {
    EXPECT_EQ(requests::FindEmoji(phrase, Emoji()).value_or(""), emoji) << phrase;
  }
}

}  // namespace
}  // namespace kesp::lang::en
