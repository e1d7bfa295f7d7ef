/*
 * Tests runs of tokens by how they begin and which words they hold, and joins a run's raw words
 * with single spaces; a run whose beginning is tested must not be empty.
 */
#include "fastpath/checks.h"

#include <algorithm>
#include <vector>

#include "base/text.h"

namespace kesp::fastpath {

bool BeginsWithWord(Tokens run) { return !run.front().punctuation; }

bool IsText(Tokens run) { return BeginsWithWord(run) && !run.HasColon(); }

bool HasAny(Tokens run, Traits words) {
  return std::ranges::any_of(run, [&](const Token& token) { return token.word.Is(words); });
}

std::string Spoken(Tokens run) {
  std::vector<std::string> words;
  for (const Token& token : run) words.emplace_back(token.raw);
  return text::Join(words, " ");
}

}  // namespace kesp::fastpath
