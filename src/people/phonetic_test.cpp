/*
 * Pins down the written and the sounding form of names with tables of examples. The first test
 * also normalizes each expected form again, which must change nothing, since callers may pass text
 * that is normalized already. The second feeds raw text to PhoneticCode, so its rows show where
 * case, accents and hyphens matter to the sound.
 */
#include "people/phonetic.h"

#include <gtest/gtest.h>

namespace kesp::people {
namespace {

TEST(Normalize, GivesOneFormForEverySpelling) {
  const struct {
    std::string_view text, normal;
  } cases[] = {
      {"", ""},
      {"---", ""},
      {"  Hallo,  Welt!! ", "hallo welt"},
      {"Bäckerei Größer & Co.", "baeckerei groesser co"},
      {"STRAẞE", "strasse"},
      {"ÉCOLE Garçon", "ecole garcon"},
      {"Łódź Şığ Đoković Ærø", "lodz sig dokovic aeroe"},
      {"r2d2", "r2d2"},
      {"Ольга Σοφία", "ольга σοφία"},
      {"a\u0308b", "a b"},          // a combining mark separates
      {"x² ½ \u0663", "x \u0663"},  // decimal digits alone count, of any script
      {"an\xff\xfe na", "an na"},   // invalid bytes
  };
  for (const auto& [text, normal] : cases) {
    EXPECT_EQ(Normalize(text), normal) << text;
    EXPECT_EQ(Normalize(normal), normal);
  }
  // A hyphen parts words as a blank does, and titles stay: leaving them out is not the business of
  // Tokens.
  EXPECT_EQ(Tokens(" Frau Dr. Groß-Weber "), (std::vector<std::string>{"frau", "dr", "gross", "weber"}));
  EXPECT_TRUE(Tokens("?!").empty());
}

// A hyphen does not part words here: "Rot-Weiß" is one word with "7238", "rot weiss" is two with
// "72 38". In "Xylophon" x gives "48", l "5", ph "3" and n "6".
TEST(PhoneticCode, FollowsTheCologneRules) {
  const struct {
    std::string_view code;
    std::vector<std::string_view> texts;
  } cases[] = {
      {"", {"", "---", "h", "123", "ñ"}},
      {"67", {"Meier", "Maier", "Mayr", "Meyer", "Meer", "Mehr"}},
      {"862", {"Schmidt", "Schmitt", "Schmied"}},
      {"65", {"Mühle"}},
      {"4782", {"Christ"}},
      {"248", {"Dachs"}},
      {"445", {"Kachel"}},
      {"85", {"Cello"}},
      {"43", {"Café"}},
      {"0482", {"Axt", "h 123 Axt"}},
      {"06", {"Hahn"}},
      {"1337", {"Pfeffer"}},
      {"48536", {"Xylophon"}},
      {"88", {"Sause"}},
      {"822", {"Stadt"}},
      {"4", {"ghg"}},
      {"0", {"aa"}},
      {"8", {"c"}},
      {"72", {"r2d2"}},
      {"7238", {"Rot-Weiß"}},
      {"72 38", {"rot weiss", " rot\u00a0weiss\n"}},
      {"02", {"Łódź"}},
      {"58", {"lodz"}},
  };
  for (const auto& [code, texts] : cases) {
    for (const std::string_view text : texts) EXPECT_EQ(PhoneticCode(text), code) << text;
  }
}

}  // namespace
}  // namespace kesp::people
