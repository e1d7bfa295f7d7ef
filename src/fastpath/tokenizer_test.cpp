/*
 * Runs a tokenizer over a small made-up language and compares its tokens in a compact written
 * form. The cases cover cutting and spelling, trimming, the counts within runs, and texts of plain
 * words. All tests share one tokenizer, which its const methods allow.
 */
#include "fastpath/tokenizer.h"

#include <gmock/gmock.h>

#include <utility>

#include "base/text.h"

namespace kesp::fastpath {
namespace {

// Holds just enough entries for each rule to be seen at work. "i'm" is listed with a straight
// apostrophe, so a curved one in the text must be straightened before it can match.
const Language kLanguage = {
    .spelling = {.words = {{"fuer", "für"}, {"to-do", "todo"}, {"i'm", "im"}},
                 .straight_apostrophes = true,
                 .merges = {{"to do", "todo"}},
                 .abbreviations = {"z.b", "dr"},
                 .punctuation = {{"doppelpunkt", ":"}}},
    .lexicon = {.polite_prefixes = {"please", "can you"}, .trailing_fillers = {"please", "thank you"}},
};
// The tokenizer keeps references to the language and the vocabulary, so both are defined before it
// and outlive it.
const Vocabulary kVocabulary(kLanguage);
const Tokenizer kTokenizer(kLanguage, kVocabulary);

// Each token's norm, with "." where a sentence ends, "?" for a question, and brackets around punctuation.
std::string Shown(Tokens run) {
  std::vector<std::string> shown;
  for (const Token& token : run) {
    const std::string norm = token.punctuation ? "(" + token.norm + ")" : token.norm;
    // A question also ends its sentence but is shown by "?" alone.
    shown.push_back(norm + (token.question ? "?" : token.ends_sentence ? "." : ""));
  }
  return text::Join(shown, " ");
}

TEST(Tokenizer, CutsWordsAndPunctuation) {
  // "z.B." and "Dr." lose their full stops without ending a sentence, while "3." and "12.03." keep
  // theirs as dates. "To do!" and "to do" merge, but "to. do" has a sentence end inside.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"Erinnere mich morgen.", "erinnere mich morgen."},
      {"Fuer z.B. Dr. Berg am 3. um 10:30", "für z.b dr berg am 3. um 10:30"},
      {"am 12.03. und 1.2.2025. Gut", "am 12.03. und 1.2.2025. gut"},
      {"9 Uhr: gut; ja", "9 uhr (:) gut (,) ja"},
      {"Notiz Doppelpunkt Milch", "notiz (:) milch"},
      {"Kommst du?! Ja, ?", "kommst du? ja (,)"},
      {"'hallo' E-Mail - / a-", "hallo e-mail a"},
      {"Ende -. neu", "ende. neu"},
      {"To do! to. do to do", "todo. to. do todo"},
      {"I’m 5€ & 30%", "im 5€ & 30%"},
      {"the kids ’ shoes", "the kids ' shoes"},
      {"\xFF\xC3 a\xE2\x82z", "a z"},
      {"...", ""},
  };
  for (const auto& [text, tokens] : cases) {
    const Utterance utterance = kTokenizer.Tokenize(text);
    EXPECT_EQ(Shown(utterance.Spoken()), tokens) << text;
    for (const Token& token : utterance.tokens) EXPECT_EQ(token.raw, text.substr(token.start, token.raw.size()));
  }
  EXPECT_TRUE(kTokenizer.Tokenize(" \t…und dann").ellipsis);
  // The two words became one token, so it stands at index 1 and its raw text spans both.
  EXPECT_EQ(kTokenizer.Tokenize("ein To do.").tokens[1].raw, "To do");
}

TEST(Tokenizer, LeavesCourtesiesOut) {
  // A courtesy that is all there is stays. In "please thank you" the opener goes first, which
  // leaves "thank you" as the whole run; behind "Anna:" only the last "please" goes.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"can you please, add milk, thank you?", "add milk?"},
      {"please", "please"},
      {"please thank you", "thank you"},
      {"stop talking please", "stop talking"},
      {"write Anna: thank you please", "write anna (:) thank you"},
  };
  for (const auto& [text, tokens] : cases) {
    Utterance utterance = kTokenizer.Tokenize(text);
    kTokenizer.Trim(utterance);
    EXPECT_EQ(Shown(utterance.Spoken()), tokens) << text;
    // Holds because this language lists no greetings, which would move `begin` without making the
    // utterance polite.
    EXPECT_EQ(utterance.polite, utterance.begin > 0);
  }
}

TEST(Tokenizer, CountsWithinRuns) {
  const Utterance utterance = kTokenizer.Tokenize("a: b. c, d.");
  // Six tokens: a, colon, b, c, comma, d. The run from 3 to 5 ends in the comma, so it counts
  // through the last token; the run from 3 to 6 ends in "d", whose own sentence end is not
  // counted.
  const Tokens run = utterance.Spoken();
  EXPECT_TRUE(run.Part(0, 2).HasColon());
  EXPECT_FALSE(run.Part(2, 6).HasColon());
  EXPECT_TRUE(run.Part(3, 5).HasPunctuation());
  EXPECT_FALSE(run.Part(2, 4).HasPunctuation());
  EXPECT_TRUE(run.Part(2, 4).HasSentenceEnd());
  EXPECT_FALSE(run.Part(3, 6).HasSentenceEnd());
}

TEST(Tokenizer, TellsPlainWords) {
  EXPECT_THAT(kTokenizer.PlainWords("To do fuer"), testing::Optional(testing::ElementsAre("todo", "für")));
  // One text for each way to fail: no token, a comma, a sentence end, and a mark that leaves no
  // token.
  for (const std::string_view text : {"", "a, b", "a.", "!"}) EXPECT_EQ(kTokenizer.PlainWords(text), std::nullopt);
}

}  // namespace
}  // namespace kesp::fastpath
