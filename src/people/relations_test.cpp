/*
 * Checks both lookups on the same texts, among them those where they differ because of a
 * possessive.
 */
#include "people/relations.h"

#include <gtest/gtest.h>

namespace kesp::people {
namespace {

TEST(Relation, IsNamedByItsWordsAndPossessives) {
  const struct {
    std::string_view text, first;  // the first word of the relation
    bool is_word;
  } cases[] = {
      {"MAMA!", "mutter", true},
      {"Brüderchen", "bruder", true},
      {"fiancée", "verlobte", true},
      {"mother-in-law", "schwiegermutter", true},
      {"meine Großmutter", "oma", false},
      {"my mother-in-law", "schwiegermutter", false},
      {"Mama und Papa", "", false},
      {"Nachbarin", "", false},
      {"meine", "", false},
      {"", "", false},
  };
  for (const auto& [text, first, is_word] : cases) {
    const std::span<const std::string_view> words = Relation(text);
    // A relation is known by the first word of its row, so reordering a row in the table breaks
    // this. An empty span has no front and is compared as "".
    EXPECT_EQ(words.empty() ? "" : words.front(), first) << text;
    EXPECT_EQ(IsRelationWord(text), is_word) << text;
  }
}

}  // namespace
}  // namespace kesp::people
