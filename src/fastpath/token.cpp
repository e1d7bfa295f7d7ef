/*
 * Tells what a token is from its own characters and list bits, and answers questions about a run
 * by walking over its tokens.
 */
#include "fastpath/token.h"

#include <algorithm>
#include <ranges>

#include "base/text.h"

namespace kesp::fastpath {

bool Token::IsNumber() const {
  // Without the check for punctuation, a ":" would pass as a number, since the digits' test allows
  // colons.
  return word.In(List::kNumbers) || (!punctuation && norm.find_first_not_of("0123456789.:") == norm.npos);
}

bool Token::IsDayNumber() const {
  // The full stop is what sets "3." apart from "3"; the last test turns away a token of nothing
  // but full stops.
  return raw.ends_with('.') && raw.find_first_not_of("0123456789.") == raw.npos &&
         raw.find_first_not_of('.') != raw.npos;
}

bool Tokens::AnyIn(List list) const {
  return std::ranges::any_of(*this, [&](const Token& token) { return token.word.In(list); });
}

bool Tokens::AnyIs(Traits traits) const {
  return std::ranges::any_of(*this, [&](const Token& token) { return token.word.Is(traits); });
}

size_t Tokens::CountWords() const { return static_cast<size_t>(std::ranges::count(*this, false, &Token::punctuation)); }

const Token* Tokens::LastWord() const {
  const auto reversed = std::views::reverse(*this);
  const auto last = std::ranges::find(reversed, false, &Token::punctuation);
  // The address is that of the token in the utterance, not of a copy, so it holds only as long as
  // the token vector is left alone.
  return last == reversed.end() ? nullptr : &*last;
}

const Token* Tokens::LastQuestion() const {
  const auto reversed = std::views::reverse(*this);
  const auto last = std::ranges::find(reversed, true, &Token::question);
  return last == reversed.end() ? nullptr : &*last;
}

std::string Tokens::Said() const {
  std::vector<std::string> words;
  for (const Token& token : *this) words.emplace_back(token.raw);
  return text::Join(words, " ");
}

}  // namespace kesp::fastpath
