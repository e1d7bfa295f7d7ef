// The words of a time phrase in the form that the grammar compares.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "lang/time/language.h"

namespace kesp::lang::time {

// What a word is to the grammar; each is looked up once, when the phrase is split.
enum class Word : uint8_t {
  kOther,          // compared by its text
  kNumber,         // "14", also said as "vierzehn"
  kOrdinal,        // "3.", also said as "dritten"
  kWeekday,        // "montag": a Weekday
  kWeekdayAdverb,  // "montags": a Weekday
  kMonth,          // "märz": 3
  kDaypart,        // "abends": a Daypart
  kSpecial,        // "eod": a Special
  kHoliday,        // "ostern"; its text is the name in the table of holidays
  kFiller,         // "bitte", ","
};

struct Token {
  std::string_view text;    // "14"
  std::string_view source;  // the word it came from, in lower case: "vierzehn"
  Word word = Word::kOther;
  bool article = false;  // the number one, said as "ein", "eine", "einer", "einem" or "einen"
  int32_t value = 0;     // as listed above
};

// The class and value of a single word in lower case, as a phrase would hold it.
Token Classify(std::string_view word, const Language& language);

// How much of the word is a weekday that a part of the day follows, as in "samstag|nachmittag"; all of any other word.
size_t BorderOfWeekday(std::string_view word);

// Owns what its tokens point to. Larger numbers than any phrase needs (nine digits) are no numbers.
class Tokens final {
 public:
  Tokens(std::string_view phrase, const Language& language);

  Tokens(const Tokens&) = delete;
  Tokens& operator=(const Tokens&) = delete;

  size_t size() const { return tokens_.size(); }

  // An empty token beyond the last one.
  const Token& operator[](size_t place) const {
    static constexpr Token kNone;
    return place < tokens_.size() ? tokens_[place] : kNone;
  }

  // The texts, joined by blanks.
  std::string Joined() const;

 private:
  std::string words_;
  std::vector<Token> tokens_;
};

}  // namespace kesp::lang::time
