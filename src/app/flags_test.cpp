/*
 * Checks how ReadFlags sorts a command's arguments into flag values and plain words. Two of the
 * tests run tables of arguments through Understood, which renders either the outcome or the error
 * as one string. The last test calls ReadFlags directly, because it looks at numeric and duration
 * targets.
 */
#include "app/flags.h"

#include <gmock/gmock.h>

#include "base/text.h"

namespace kesp::app {
namespace {

using testing::StartsWith;

// What a command that takes a sentence makes of its arguments: "test mode then | words".
std::string Understood(const std::vector<std::string_view>& arguments) {
  std::string mode = "one-way";
  bool test = false;
  std::vector<std::string> then;
  const auto words = ReadFlags(
      "understand", {{"mode", &mode, "the mode"}, {"test", &test, "try"}, {"then", &then, "next"}}, arguments);
  // An error here has to carry a FlagsShown, whose status leads the text: 2 for a mistake, 0 for
  // -h.
  if (!words) return Format("{}: {}", words.error().As<FlagsShown>()->status, words.error().text());
  return Format("{} {} {} |{}", test, mode, text::List(then),
                text::List(std::vector<std::string>(words->begin(), words->end())));
}

TEST(Flags, CountBeforeAndBehindTheWords) {
  // A repeated -then adds to its list in order, "-5" and "-" stay words, and "--" makes the
  // "-mode" behind it a word too.
  const std::pair<std::vector<std::string_view>, std::string_view> cases[] = {
      {{"Licht", "aus"}, "false one-way [] |[Licht aus]"},
      {{"Licht aus", "-test"}, "true one-way [] |[Licht aus]"},
      {{"--mode=interactive", "Licht", "-then", "ja", "aus", "-then", "nein"},
       "false interactive [ja nein] |[Licht aus]"},
      {{"auf", "-5", "Grad", "-", "- Milch", "-test=false"}, "false one-way [] |[auf -5 Grad - - Milch]"},
      {{"-test", "--", "Licht", "-mode"}, "true one-way [] |[Licht -mode]"},
  };
  for (const auto& [arguments, understood] : cases) EXPECT_EQ(Understood(arguments), understood);
}

// Or "Schreib Anna …" -tset would send a message.
TEST(Flags, MistypedOnesAreNoWords) {
  // A flag in the place of a value is not taken as one. The help still names "one-way" as the
  // default although x was given before -h.
  const std::pair<std::vector<std::string_view>, std::string_view> cases[] = {
      {{"Schreib Anna", "-tset"}, "2: unknown flag -tset\n"},
      {{"Schreib Anna", "-then", "-test"}, "2: flag -then needs a value\n"},
      {{"Schreib Anna", "-then"}, "2: flag -then needs a value\n"},
      {{"Schreib Anna", "-test=ja"}, "2: flag -test is true or false\n"},
      {{"-mode", "x", "-h"}, "0: flags of kesp understand:\n  -mode  the mode (default \"one-way\")\n  -test  try\n"},
  };
  for (const auto& [arguments, fault] : cases) EXPECT_THAT(Understood(arguments), StartsWith(std::string(fault)));
}

TEST(Flags, TakeNumbersAndDurationsWholeOrNotAtAll) {
  int64_t runs = 3;
  double share = -1;
  Duration limit = std::chrono::seconds(30);
  const std::vector<Flag> flags = {{"n", &runs, "runs"}, {"share", &share, "share"}, {"limit", &limit, "limit"}};
  // Here "-5" is the value of -n, while among plain words it would be a word.
  const std::string_view right[] = {"-n", "-5", "-share=0.25", "-limit", "1m30s"};
  ASSERT_TRUE(ReadFlags("bench", flags, right));
  EXPECT_EQ(runs, -5);
  EXPECT_EQ(share, 0.25);
  EXPECT_EQ(limit, std::chrono::seconds(90));
  // In turn: trailing letters, no digits, more than int64_t holds, not a number, and a duration
  // without a unit.
  for (const std::string_view wrong : {"-n=3x", "-n=", "-n=99999999999999999999", "-share=nan", "-limit=30"}) {
    EXPECT_FALSE(ReadFlags("bench", flags, {&wrong, 1})) << wrong;
  }
}

}  // namespace
}  // namespace kesp::app
