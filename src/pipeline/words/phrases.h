// Words and phrases to be found in what was said.
//
// "*" in an entry stands for a word, or for the rest of one ("such*", "*termin"), "#" for a number in digits or words,
// and "…" for all that follows. Between two words there may be commas. Of several entries that fit at one place the
// longest counts. Neither case nor the kind of an apostrophe or white space matters.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pipeline/words/token.h"

namespace kesp::pipeline::words {

// Any thread may use one at any time.
class Phrases final {
 public:
  explicit Phrases(std::span<const std::string_view> entries);

  // `numbers` are the words for "#" beside digits. They outlive this object.
  explicit Phrases(std::span<const std::string> entries, const Phrases* numbers = nullptr);

  // The places where an entry stands that is no part of a longer word, from left to right. Hyphens and apostrophes part
  // words here: "to-do" stands in "To-do-Liste".
  std::vector<Span> Find(std::string_view text) const;
  bool In(std::string_view text) const;

  // Whether the text is one entry and nothing more.
  bool Is(std::string_view text) const;

  // How many of these tokens, from the first one on, are an entry; 0 for none.
  size_t At(std::span<const Token> tokens) const;

 private:
  friend std::vector<Span> Places(std::string_view text, std::string_view phrase);
  class Text;

  explicit Phrases(std::vector<std::u32string> patterns) : patterns_(std::move(patterns)) {}

  // The first place of an entry at or after `from`.
  std::optional<Span> First(const Text& text, size_t from = 0) const;

  // Where the longest entry at this place ends, or npos.
  size_t End(const Text& text, size_t place) const;

  const std::vector<std::u32string> patterns_;  // sorted
  const Phrases* const numbers_ = nullptr;
};

// The places where this very phrase stands as whole words, from left to right.
std::vector<Span> Places(std::string_view text, std::string_view phrase);

}  // namespace kesp::pipeline::words
