// Cuts an utterance into tokens.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "fastpath/language.h"
#include "fastpath/token.h"
#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

// Any thread may use one at any time. It keeps references to what it was given.
class Tokenizer final {
 public:
  Tokenizer(const Language& language, const Vocabulary& vocabulary) : language_(language), vocabulary_(vocabulary) {}

  // Takes time in proportion to the text, whatever its bytes. Nothing is trimmed yet.
  Utterance Tokenize(std::string_view text) const;

  // Leaves out polite openers and closing fillers, as long as a token remains. What follows a colon is no filler.
  void Trim(Utterance& utterance) const;

  // The normalized words of a text that is nothing but words: no punctuation, no end of a sentence, at least one word.
  std::optional<std::vector<std::string>> PlainWords(std::string_view text) const;

 private:
  class Reader;

  const Language& language_;
  const Vocabulary& vocabulary_;
};

}  // namespace kesp::fastpath
