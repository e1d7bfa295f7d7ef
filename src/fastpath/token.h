// An utterance as the fast path reads it: words and punctuation.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

struct Token {
  std::string norm;  // what patterns and lists are compared with: lower case, in the language's spelling; "," or ":"
  Word word;         // what the vocabulary knows of it; of punctuation only the number
  std::string_view raw;  // as it stands in the text
  size_t start = 0;      // of `raw` in the text

  bool punctuation = false;    // "," or ":", also a spoken one
  bool ends_sentence = false;  // "!", "?" or a full stop follows that is no part of an abbreviation or a date
  bool question = false;       // "?" follows
  bool capitalized = false;

  // How many tokens before this one are punctuation, are colons, or end a sentence.
  uint32_t punctuation_before = 0;
  uint32_t colons_before = 0;
  uint32_t ends_before = 0;

  size_t end() const { return start + raw.size(); }
  bool IsColon() const { return norm == ":"; }
  bool IsNumber() const;     // "8", "8:30", "acht"
  bool IsDayNumber() const;  // "3." and "12.3.", as in "am 3."
};

// Some tokens of an utterance that follow one another.
class Tokens final : public std::span<const Token> {
 public:
  using std::span<const Token>::span;

  // The tokens from `begin` to before `end`, counted within this run.
  Tokens Part(size_t begin, size_t end) const { return Tokens(data() + begin, end - begin); }

  // These take the same time for every length.
  bool HasPunctuation() const { return Count(&Token::punctuation_before, back().punctuation) > 0; }
  bool HasColon() const { return Count(&Token::colons_before, back().IsColon()) > 0; }

  // Whether a sentence ends before the last token.
  bool HasSentenceEnd() const { return Count(&Token::ends_before, false) > 0; }

  // These look at each token.
  bool AnyIn(List list) const;
  bool AnyIs(Traits traits) const;
  size_t CountWords() const;
  const Token* LastWord() const;      // null when all is punctuation
  const Token* LastQuestion() const;  // with "?" behind it; null when there is none
  std::string Said() const;           // as it stands in the text, single blanks between the words

 private:
  // Neither may be asked of an empty run.
  size_t Count(uint32_t Token::* before, bool last) const { return back().*before - front().*before + last; }
};

// Its runs point into it, and it into the text.
struct Utterance {
  std::string_view text;
  std::vector<Token> tokens;

  // What trimming left to be matched: tokens from `begin` to before `end`. Polite openers stand before, closing fillers
  // behind, each with its punctuation.
  size_t begin = 0;
  size_t end = 0;

  bool ellipsis = false;  // the text begins with "…": the start of the recording is missing
  bool polite = false;    // a polite opener was trimmed away

  Tokens Spoken() const { return Tokens(tokens.data() + begin, end - begin); }
};

}  // namespace kesp::fastpath
