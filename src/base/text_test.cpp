/*
 * Pins down how the text functions treat UTF-8 in case mapping, counting, classes of characters,
 * cutting, splitting and quoting. Tables of inputs and expected results run through one function
 * or a few that must agree, and no state passes between tests. Broken bytes recur because the
 * functions differ in what they make of them: Lower turns them into U+FFFD, Trim leaves them alone
 * and Quote writes them as escapes.
 */
#include "base/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kesp::text {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;

// Each character maps to exactly one, whatever stands around it: a final Σ becomes σ and not ς,
// and İ becomes a plain i. The number of bytes may still change, as Ⱥ takes two and ⱥ three.
TEST(Text, LowersCharacterByCharacter) {
  const struct {
    std::string_view text;
    std::string_view lower;
  } cases[] = {
      {"Füge MILCH hinzu!", "füge milch hinzu!"},
      {"ÄÖÜẞ", "äöüß"},
      {"ΟΔΟΣ", "οδοσ"},
      {"İstanbul", "istanbul"},
      {"Ⱥ", "ⱥ"},  // longer in bytes
      {"A\xff\xc3", "a\uFFFD\uFFFD"},
  };
  for (const auto& [text, lower] : cases) EXPECT_EQ(Lower(text), lower);
}

// Folding joins what Lower keeps apart, such as σ and ς or ſ and S. An invalid byte compares like
// U+FFFD.
TEST(Text, ComparesByFoldedCase) {
  for (const auto& [a, b] : {std::pair{"Müller", "MÜLLER"},
                             {"ΟΔΟΣ", "οδος"},
                             {"\u212a", "k"},  // Kelvin
                             {"ſ", "S"},
                             {"ẞ", "ß"},
                             {"ᾼ", "ᾳ"},
                             {"\xff", "\uFFFD"}}) {
    EXPECT_TRUE(EqualIgnoringCase(a, b)) << a << " " << b;
  }
  // One character never matches two, so ß is not ss. İ differs from i here although Lower maps one
  // to the other.
  for (const auto& [a, b] : {std::pair{"ß", "ss"}, {"İ", "i"}, {"I", "ı"}, {"a", "ab"}, {"é", "e"}}) {
    EXPECT_FALSE(EqualIgnoringCase(a, b)) << a << " " << b;
  }
}

TEST(Text, CountsEachInvalidByteAsOneCharacter) {
  const struct {
    std::string_view text;
    std::u32string_view characters;
  } cases[] = {
      {"a\u00fc\u20ac\U0001f600", U"a\u00fc\u20ac\U0001f600"},
      {"\xe2\x82", U"\uFFFD\uFFFD"},                      // cut off
      {"\xc0\xaf", U"\uFFFD\uFFFD"},                      // overlong
      {"\xed\xa0\x80", U"\uFFFD\uFFFD\uFFFD"},            // a surrogate
      {"\xf4\x90\x80\x80", U"\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond Unicode
      {"\x80z", U"\uFFFDz"},
  };
  for (const auto& [text, characters] : cases) {
    EXPECT_EQ(Characters(text), characters);
    EXPECT_EQ(CountCharacters(text), characters.size());
    // Encoding the expected characters again ties Valid to Characters: both must replace the same
    // bytes.
    std::string valid;
    for (const char32_t character : characters) Append(valid, character);
    EXPECT_EQ(Valid(text), valid);
  }
  // 0xd800 is the first surrogate and 0x110000 lies one past the last code point.
  std::string none;
  for (const uint32_t number : {0xd800, 0x110000}) Append(none, number);
  EXPECT_EQ(none, "\uFFFD\uFFFD") << "no characters have these numbers";
}

TEST(Text, TellsCharactersApart) {
  // The suffix s matters: a loop over the bare literal would also visit its closing zero, which is
  // no letter.
  for (const char32_t letter : U"azAZäßΣжהあ𝒜"s) EXPECT_TRUE(IsLetter(letter));
  // The signs @ [ ` { are the direct neighbours of A to Z and a to z in ASCII.
  for (const char32_t other : U"@[`{0_-\u0301²\u2160😀"s) EXPECT_FALSE(IsLetter(other));
  for (const char32_t digit : U"09\u0663\u0967"s) EXPECT_TRUE(IsDigit(digit));
  for (const char32_t other : U"a²½\u2160/:"s) EXPECT_FALSE(IsDigit(other));
  for (const char32_t space : U" \t\n\v\f\r\u0085\u00a0\u1680\u2000\u200a\u2028\u2029\u202f\u205f\u3000"s) {
    EXPECT_TRUE(IsSpace(space)) << static_cast<uint32_t>(space);
  }
  for (const char32_t other : U"a\x1f\u180e\u200b\ufeff"s) EXPECT_FALSE(IsSpace(other)) << static_cast<uint32_t>(other);
}

TEST(Text, CutsOnCharacterBorders) {
  EXPECT_EQ(Trim(" \u00a0 zwei Wörter\u3000\n"), "zwei Wörter");
  EXPECT_EQ(Trim(" \u2003\t"), "");
  // A lone \xa0 is the no-break space in Latin-1 but a broken sequence in UTF-8, so it stays.
  EXPECT_EQ(Trim("\x80 \xa0"), "\x80 \xa0");  // invalid bytes are no white space
  EXPECT_THAT(Words("  Milch und\u00a0\tBrötchen "), ElementsAre("Milch", "und", "Brötchen"));
  EXPECT_THAT(Words("Käse"), ElementsAre("Käse"));
  EXPECT_THAT(Words(" \n"), ElementsAre());
  EXPECT_EQ(First("Grüße", 3), "Grü");
  EXPECT_EQ(First("Grüße", 5), "Grüße");
  EXPECT_EQ(First("ü", 0), "");
  // The first 12 characters end inside "drei", so the cut moves back to the space before it.
  EXPECT_EQ(Truncate("eins zwei drei vier", 12), "eins zwei …");
  // Here moving back would leave only "ab", so the long word is cut after 8 characters. The
  // ellipsis and its space come on top of the limit.
  EXPECT_EQ(Truncate("ab cdefghij", 8), "ab cdefg …");
  EXPECT_EQ(Truncate(" schön ", 7), " schön ");
}

TEST(Text, SplitsAndJoins) {
  // Only the whole separator splits: of the two commas after b, the first has no space behind it
  // and stays with the part.
  EXPECT_THAT(Split("a, b,, c", ", "), ElementsAre("a", "b,", "c"));
  EXPECT_THAT(Split("", ","), ElementsAre(""));
  EXPECT_THAT(Split(",a,", ","), ElementsAre("", "a", ""));
  EXPECT_THAT(Split("ab", ""), ElementsAre("ab"));
  const std::vector<std::string> parts = {"a", "", "b"};
  EXPECT_EQ(Join(parts, "--"), "a----b");
  EXPECT_EQ(List(parts), "[a  b]");
  EXPECT_EQ(List({}), "[]");
}

TEST(Text, QuotesWhatCannotBePrinted) {
  const struct {
    std::string_view text;
    std::string_view quoted;
  } cases[] = {
      {R"(say "hi" \o/ it's)", R"("say \"hi\" \\o/ it's")"},
      {"\a\b\f\n\r\t\v", R"("\a\b\f\n\r\t\v")"},
      {std::string_view("\0\x1b\x7f", 3), R"("\x00\x1b\x7f")"},
      {"Grüße 😀 \uFFFD", "\"Grüße 😀 \uFFFD\""},
      {"\u00a0\u00ad\u2028\U000e0001", R"("\u00a0\u00ad\u2028\U000e0001")"},
      {"\xffz\xc3", R"("\xffz\xc3")"},
  };
  for (const auto& [text, quoted] : cases) EXPECT_EQ(Quote(text), quoted);
  // Only the kind of quote that encloses the result is escaped.
  EXPECT_EQ(Quote(U'\''), R"('\'')");
  EXPECT_EQ(Quote(U'"'), R"('"')");
  EXPECT_EQ(Quote(U'ü'), "'ü'");
  EXPECT_EQ(Quote(static_cast<char32_t>(0xd800)), "'\uFFFD'");
}

}  // namespace
}  // namespace kesp::text
