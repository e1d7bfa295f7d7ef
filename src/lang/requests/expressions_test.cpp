/*
 * Checks that the filter changes nothing but the cost: a phrase asked through a sentence must
 * answer as its expression does alone. Also covers the order of phrases, the trimming of the text
 * and the limit on its length.
 */
#include "lang/requests/expressions.h"

#include <gmock/gmock.h>

namespace kesp::lang::requests {
namespace {

// The look over all expressions must let through whatever one of them fits.
TEST(Expressions, FindWhatEachExpressionAloneFinds) {
  const std::string patterns[] = {
      R"((?i)^ergänze\s+(?P<t>.{3,9}?)\s+in\s+(?P<p>[\p{L}\d][\p{L}\d .-]{0,4}?)\s*[.!]?$)",
      R"(\b(?:von|vom)\s+\p{Lu})",
      R"((?i)^was\s+hat\s+(?P<p>[\p{L}][\p{L}.'’-]*(?:\s+[\p{L}][\p{L}.'’-]*){0,2}?)\s+geschrieben\s*\??$)",
      R"((?i)\bé\p{L}{2}x?\b)",
  };
  // "zu viele Tests" has 14 characters where the first pattern allows nine. Its widened form lets
  // the sentence through, and the exact expression must then refuse it.
  const std::string sentences[] = {
      "ergänze Tests in Ära 5.",
      "ergänze zu viele Tests in A",
      "ergänze Tests in Projekte",
      "von Änne",
      "von änne",
      "was hat Ætt geschrieben?",
      "was hat d'Arc-Öl geschrieben",
      "was hat a b c d geschrieben",
      "oéabx",
      "",
      "\xFF was hat A geschrieben \xFF",
  };
  Filter filter;
  const Phrases phrases = filter.Add({std::begin(patterns), std::end(patterns)});
  for (const std::string& text : sentences) {
    const Sentence sentence(text, filter);
    for (size_t i = 0; i < phrases.size(); ++i) {
      EXPECT_EQ(phrases[i].In(sentence), Expression(patterns[i]).In(text)) << text << " | " << patterns[i];
    }
  }
}

TEST(Expressions, AreTriedInTheirOrder) {
  Filter filter;
  const Phrases phrases = filter.Add({"^lies (?P<a>.+) vor$", "^lies (?P<b> *.+?) *vor$", "^lies"});
  EXPECT_EQ(Group(*phrases.Find(Sentence(" lies alles vor\n", filter)), "a"), "alles");
  // The first two patterns both fit here. Group "b" exists in the second alone, so an empty result
  // shows that the first one won.
  EXPECT_EQ(Group(*phrases.Find(Sentence("lies alles  ganz vor", filter)), "b"), "");
  EXPECT_EQ(phrases.Find(Sentence("lies", filter))->start(), 0U);
  EXPECT_FALSE(phrases.In(Sentence("schreib", filter)));
  EXPECT_FALSE(Phrases().In(Sentence("lies", filter)));
}

// The limit counts bytes and is itself still allowed: 16384 letters fit, 16385 do not.
TEST(Expressions, FitNothingTooLongToBeSpoken) {
  Filter filter;
  const Phrases phrases = filter.Add({"^a+$"});
  EXPECT_TRUE(phrases.In(Sentence(std::string(Sentence::kLongest, 'a'), filter)));
  EXPECT_FALSE(phrases.In(Sentence(std::string(Sentence::kLongest + 1, 'a'), filter)));
}

}  // namespace
}  // namespace kesp::lang::requests
