/*
 * Checks groups, offsets, repeated matches, sets and broken patterns. Many cases use empty texts,
 * null views or letters beyond ASCII, where offsets in bytes and steps by character differ.
 */
#include "base/expression.h"

#include <gtest/gtest.h>

#include <thread>

namespace kesp {
namespace {

TEST(Expression, ReadsGroupsByNameAndNumber) {
  const Expression when(R"((?i)\b(?:in (?P<count>\d+) (?P<unit>minuten?)|(?P<unit>morgen)(?P<rest>.*))$)");
  const std::optional<Match> later = when.Find("Erinnere mich IN 5 Minuten");
  ASSERT_TRUE(later);
  // "Erinnere mich " takes 14 bytes.
  EXPECT_EQ(later->start(), 14u);
  EXPECT_EQ((*later)[0], "IN 5 Minuten");
  EXPECT_EQ((*later)[1], "5");
  EXPECT_EQ((*later)["unit"], "Minuten");
  EXPECT_FALSE(later->Has("rest"));
  EXPECT_EQ((*later)["rest"], "");
  EXPECT_EQ((*later)["nobody"], "");

  const std::optional<Match> tomorrow = when.Find("Morgen");
  ASSERT_TRUE(tomorrow);
  // The first group called "unit" took no part here, so the name leads to the second.
  EXPECT_EQ((*tomorrow)["unit"], "Morgen");
  EXPECT_FALSE(tomorrow->Has("count"));
  // ".*" matched nothing at the end of the text, which still counts as taking part.
  EXPECT_TRUE(tomorrow->Has("rest"));
  // "morgen" follows the letter "r" here, so there is no word boundary before it.
  EXPECT_FALSE(when.Find("übermorgens"));
}

TEST(Expression, SearchesOnInTheSameText) {
  const Expression expression(R"(^a|\bb)");
  EXPECT_EQ(expression.Find("a ab b")->start(), 0u);
  EXPECT_EQ(expression.Find("a ab b", 1)->start(), 5u);  // neither "a" at the offset nor "b" behind it count
  EXPECT_FALSE(expression.Find("a ab b", 6));
  // An offset beyond the end of the text finds nothing.
  EXPECT_FALSE(expression.Find("a ab b", 7));
}

TEST(Expression, FindsAndReplacesEveryMatch) {
  const struct {
    const char* pattern;
    std::string_view text;
    std::string_view replaced;
  } cases[] = {
      {"ä+", "Bäär trägt", "B<>r tr<>gt"},
      {"x*", "axxü", "<>a<>ü<>"},
      {"^", "ab", "<>ab"},
      {"$", "ab", "ab<>"},
      {"b*", "", "<>"},
      {"b", "", ""},
      {"b*", {}, "<>"},
      {"[^a]", "a\xffz", "a\xff<>"},  // an invalid byte is no character
  };
  for (const auto& [pattern, text, replaced] : cases) {
    EXPECT_EQ(Expression(pattern).Replace(text, "<>"), replaced) << pattern;
  }
  // Backslashes and dollar signs in the replacement have no special meaning.
  EXPECT_EQ(Expression("(a)").Replace("a", R"(\1$1)"), R"(\1$1)");
  // The searched view has a null address, yet the empty group must count as matched.
  EXPECT_TRUE(Expression("()").Find({})->Has(1));
}

TEST(Expression, CompilesOnceForAllThreads) {
  const Expression expression("(?P<word>[a-z]+)!");
  // Declared after the expression and so destroyed first: the threads are joined while the
  // expression still exists.
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&expression] { EXPECT_EQ((*expression.Find("oh hello!"))["word"], "hello"); });
  }
}

TEST(ExpressionSet, NamesAllThatOccur) {
  const ExpressionSet set({"b+", "^a", "[^a]ü", "x", "$"});
  EXPECT_EQ(set.In("abbü"), (std::vector{0, 1, 2, 4}));
  // "[^a]ü" needs a character before the "ü", and here it stands first.
  EXPECT_EQ(set.In("ü x"), (std::vector{3, 4}));
  EXPECT_EQ(set.In({}), (std::vector{4}));
}

TEST(Expression, ChecksPatternsOfFiles) {
  EXPECT_TRUE(Expression::Check("^@(gmessages|sms)_"));
  EXPECT_EQ(Expression::Check("(a").error().text(), "missing ): (a");
  EXPECT_FALSE(Expression::Check("((a{100}){100}){100}"));  // would take too much memory
}

TEST(ExpressionDeathTest, StopsTheProgramForABrokenPattern) {
  // Only the search compiles the pattern, so the constructor alone would not end the process.
  EXPECT_DEATH((void)Expression("(a").In("a"), R"re(expression "\(a": missing \))re");
  EXPECT_DEATH((void)ExpressionSet({"a", "(b"}).In("a"), R"re(expression "\(b": missing \))re");
}

}  // namespace
}  // namespace kesp
