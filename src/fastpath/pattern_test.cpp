/*
 * Compiles one pattern at a time in a small language and compares what it captures, or the error
 * it gives, with the expected text. Matched does the work for both tests: it returns the captures,
 * "-" where the pattern does not cover the text, or the message of the error. The cases cover the
 * order of alternatives, backtracking, limits of slots, merged phrases and nested captures.
 */
#include "fastpath/pattern.h"

#include <gmock/gmock.h>

#include <utility>

#include "base/text.h"
#include "fastpath/tokenizer.h"

namespace kesp::fastpath {
namespace {

// "rest" may hold punctuation and "words" may not, which is why "{words}" fails on "a, b". "big"
// looks at its last token only, so "a B" passes where "a" alone does not.
const Language kLanguage = {
    .spelling = {.merges = {{"to do", "todo"}}},
    .slot_kinds = {{.name = "one", .max = 1},
                   {.name = "few", .min = 2, .max = 3},
                   {.name = "rest", .punctuation = true},
                   {.name = "words"},
                   {.name = "big", .max = 2, .check = [](Tokens run) { return run.back().capitalized; }}},
};
// "ab" lists the shorter alternative first, so "<ab> b" on "a b b" has to come back for the longer
// one. "self" and "bad" cannot be compiled, which harms only a pattern that names them.
const Patterns::Rules kRules = {{"ab", "a|a b"}, {"word", "x"}, {"self", "x <self>"}, {"bad", "(a"}};

// What the pattern captures, as "name=words"; "-" when it does not cover the text.
std::string Matched(std::string_view pattern, std::string_view text) {
  // Pattern and tokenizer share this vocabulary, because words are compared by their numbers in
  // it.
  Vocabulary vocabulary(kLanguage);
  Patterns patterns(kLanguage, kRules, vocabulary);
  const Result<size_t> number = patterns.Add(pattern);
  if (!number) return number.error().text();
  const Utterance utterance = Tokenizer(kLanguage, vocabulary).Tokenize(text);
  Patterns::Captures captures;
  if (!patterns.Match(*number, utterance.Spoken(), captures)) return "-";
  std::vector<std::string> shown;
  for (size_t i = 0; i < patterns.names().size(); ++i) {
    std::string words;
    for (size_t at = captures[i].begin; at < captures[i].end; ++at) words.append(" ").append(utterance.tokens[at].raw);
    if (!words.empty()) shown.push_back(patterns.names()[i] + "=" + words.substr(1));
  }
  return text::Join(shown, ", ");
}

TEST(Patterns, MatchWholeUtterances) {
  const struct {
    std::string_view pattern;
    std::string_view text;
    std::string_view captures;
  } cases[] = {
      {"a b", "a b", ""},
      {"a b", "a", "-"},
      {"a b", "a b c", "-"},
      {"(a|) b", "b", ""},
      {"[a|c] b", "c b", ""},
      {"<ab> b", "a b", ""},
      {"<ab> b", "a b b", ""},
      {"<word> <word> [<word>]", "x x", ""},
      {"[(:|,)] {rest}", ", b, c", "rest=b , c"},
      {"to do", "to do", ""},
      {"A", "a", "-"},
      {"{one} {few}", "a b c", "one=a, few=b c"},
      {"{words} {rest}", "a b c", "words=a, rest=b c"},
      {"{words}", "a, b", "-"},
      {"{words} b", "a b a b", "words=a b a"},
      {"{big} {rest}", "a B C", "big=a B, rest=C"},
      {"{x=[a]} b", "b", "-"},
      {"{x=a|b {one}} c", "b a c", "x=b a, one=a"},
      {"({one} x|{one} {few})", "a b c", "one=a, few=b c"},
      {"[{one}] a b", "a b", ""},
      {"{one} [{one}]", "a b", "one=b"},
  };
  for (const auto& [pattern, text, captures] : cases) EXPECT_EQ(Matched(pattern, text), captures) << pattern;
}

TEST(Patterns, TellWhatIsWrong) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"a|b", "'|' outside of (...)"},
      {"a)", "unexpected ')' at 1"},
      {"a > b", "unexpected '>' at 2"},
      {"(a", "expected ')' at 2"},
      {"(a]", "expected ')' at 2"},
      {"<x", "unclosed <"},
      {"{x", "unclosed {"},
      {"{x=a", "expected '}' at 4"},
      {"{x}", "unknown slot kind \"x\""},
      {"<x>", "unknown rule <x>"},
      {"<bad>", "pattern \"((a)\": expected ')' at 4"},
  };
  for (const auto& [pattern, error] : cases) {
    EXPECT_EQ(Matched(pattern, "a"), Format("pattern {}: {}", text::Quote(pattern), error));
  }
  // Only the end is compared, as each level of the recursion puts its own "pattern …" in front.
  EXPECT_THAT(Matched("<self>", "a"), testing::EndsWith("rule recursion too deep at <self>"));
}

}  // namespace
}  // namespace kesp::fastpath
