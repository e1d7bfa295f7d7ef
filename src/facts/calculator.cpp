/*
 * Finds one operation on two numbers in a sentence and works it out. The text is put in lower case
 * and its number words become digits, so that two patterns, one for percentages and one for the
 * four basic operations, can search it. What surrounds the match may veto it, and then the
 * separators of the language decide how the numbers are read. IsSum goes through the same
 * patterns, but wants the match to fill the text and Eval to have an answer.
 */
#include "facts/calculator.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/expression.h"
#include "base/language.h"
#include "base/number.h"
#include "base/number_words.h"
#include "base/text.h"
#include "facts/number.h"

namespace kesp::facts {
namespace {

// A hyphen makes another number of two: "twenty-five".
const Expression kWord(R"(\p{L}+(?:-\p{L}+)*)");

// The alternatives stand bare, so this needs a group around it, as kFirst and kSecond have. The
// word boundaries keep "ein" from being found in "kein" or "einmal".
const std::string kNumber = R"((?:-|\b(?:minus|negative)\s+)?\d+(?:[.,]\d+)*|\beine?\b)";
const std::string kFirst = "(?P<first>" + kNumber + ")";
const std::string kSecond = "(?P<second>" + kNumber + ")";
const Expression kPercentage(kFirst + R"(\s*(?:%|prozent|percent)\s*(?:von|of)\s*)" + kSecond);
const Expression kOperation(kFirst +
                            R"(\s*(?:(?P<plus>\+|plus)|(?P<minus>-|minus)|(?P<times>\*|×|x|mal|times|)"
                            R"(multipliziert mit|multiplied by)|/|÷|(?:geteilt |dividiert )?durch|divided by)\s*)" +
                            kSecond);

// Beside the two numbers these make more of it, as does a third one. "Mal" may mean nothing: "Rechne mal 2 plus 3".
const Expression kMore(
    R"(\d|[%+*×/÷]|\b(?:prozent|percent|plus|minus|times|durch|divided|million|milliarde|billion|trillion|hoch|)"
    R"(wurzel|quadrat|root|square|cube|hälfte|half|halb|doppel|double|twice|rest|remainder))");

// "1.000,5" in German, "1,000.5" in English.
const Expression kGermanThousands(R"(^[1-9]\d{0,2}(?:\.\d{3})+(?:,\d+)?$)");
const Expression kEnglishThousands(R"(^[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$)");

constexpr double kLargest = 0x1p53;  // beyond it the last digits would be wrong

// Hyphenated words are looked up whole: "twenty-five" in pieces would become "20-5", a
// subtraction. Words that are no simple number stay as they are.
std::string WithDigits(std::string_view text) {
  std::string digits;
  size_t copied = 0;
  for (const Match& word : kWord.FindAll(text)) {
    const std::optional<int> number = SimpleNumber(word[0]);
    if (!number) continue;
    digits.append(text, copied, word.start() - copied).append(Format("{}", *number));
    copied = word.start() + word[0].size();
  }
  return digits.append(text, copied);
}

// The text must be a match of kNumber: one without "ein" then has a digit to start from.
std::optional<double> ReadNumber(std::string_view text, bool english) {
  if (text.starts_with("ein")) return 1;
  std::string digits(text.substr(text.find_first_of("0123456789")));
  // In German "1.000" becomes 1000, while "1,000" does not fit the pattern and is read as 1.0.
  // "0.125" stays a fraction, since groups of thousands cannot begin with a zero.
  if ((english ? kEnglishThousands : kGermanThousands).In(digits)) std::erase(digits, english ? ',' : '.');
  std::ranges::replace(digits, ',', '.');
  const std::optional<double> number = ParseNumber<double>(digits);
  if (!number) return std::nullopt;
  // The digits were cut from the first one on, so a text that begins otherwise has a sign in
  // front: "minus 5" is -5.
  return text.starts_with(digits.front()) ? *number : -*number;
}

// Division has no named group in kOperation, hence it is what remains.
double Calculate(const Match& operation, double first, double second) {
  if (operation.Has("plus")) return first + second;
  if (operation.Has("minus")) return first - second;
  return operation.Has("times") ? first * second : first / second;
}

}  // namespace

std::optional<Calculation> Eval(std::string_view text, std::string_view language) {
  const std::string said = WithDigits(text::Lower(text));
  const auto percentage = kPercentage.Find(said);
  const auto found = percentage ? percentage : kOperation.Find(said);
  if (!found) return std::nullopt;
  const std::string_view expression = (*found)[0];
  // "2 plus 3 mal 4" matches as "2 plus 3", and the 4 behind it shows that 5 would be wrong.
  if (kMore.In(said.substr(0, found->start())) || kMore.In(said.substr(found->start() + expression.size()))) {
    return std::nullopt;
  }

  const bool english = IsEnglish(language);
  const std::optional<double> first = ReadNumber((*found)["first"], english);
  const std::optional<double> second = ReadNumber((*found)["second"], english);
  if (!first || !second) return std::nullopt;
  const double value = percentage ? *first / 100 * *second : Calculate(*found, *first, *second);
  // Written as a negation because zero by zero is not a number: it compares false with everything
  // and would pass a test for being too large.
  if (!(std::abs(value) <= kLargest)) return std::nullopt;  // infinite, when divided by zero
  return Calculation{
      .expression = percentage ? Format("{} % von {}", (*found)["first"], (*found)["second"]) : std::string(expression),
      .result = SpokenNumber(value, english ? '.' : ','),
  };
}

bool IsSum(std::string_view text) {
  const std::string said = WithDigits(text::Lower(text));
  // Find also matches in the middle, so the lengths are compared: of "5 mal 3 meter" the match
  // covers 7 of 13 characters.
  const auto is_whole = [&](const Expression* sum) {
    const auto found = sum->Find(said);
    return found && (*found)[0].size() == said.size();
  };
  // "10 durch 0" fills the pattern but has no result, which only Eval finds out.
  return std::ranges::any_of(std::array{&kPercentage, &kOperation}, is_whole) && Eval(text, "");
}

}  // namespace kesp::facts
