// How the phrases of both languages fall into words, and tables of such words.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace kesp::lang::time {

// The phrase in lower case, with blanks in place of all that separates words but commas.
std::string Fold(std::string_view phrase);

// Takes the next word off a folded phrase, without the punctuation at its end; an empty one when there is none. A comma
// is a word.
std::string_view TakeWord(std::string_view& rest);

// Takes `words` off `rest` when it begins with them.
bool TakeWords(std::string_view words, std::string_view& rest);

constexpr bool IsDigit(char character) { return character >= '0' && character <= '9'; }

// "05" are minutes and count nothing.
constexpr bool HasLeadingZero(std::string_view word) { return word.size() > 1 && word[0] == '0' && IsDigit(word[1]); }

// The number that the text writes in up to nine digits and nothing else.
std::optional<int> Digits(std::string_view text);

// Entries with a text `word`, sorted when compiled: of those that begin alike, the longest stands first.
template <class Entry, size_t N>
class WordTable final {
 public:
  consteval explicit WordTable(const std::array<Entry, N>& entries) : entries_(entries) {
    static_assert(N <= UINT8_MAX);
    std::ranges::sort(entries_, std::ranges::greater(), &Entry::word);
    for (const Entry& entry : entries_) ++ends_[Initial(entry.word)];
    for (size_t initial = ends_.size() - 1; initial > 0; --initial) ends_[initial - 1] += ends_[initial];
  }

  // The entry of this very word, or nullptr.
  constexpr const Entry* Find(std::string_view word) const {
    return FindIf(word, [word](const Entry& entry) { return entry.word == word; });
  }

  // The first entry that fits, of those with the initial of `word`.
  template <class Fits>
  constexpr const Entry* FindIf(std::string_view word, const Fits& fits) const {
    if (word.empty()) return nullptr;
    const size_t initial = Initial(word);
    for (size_t place = ends_[initial + 1]; place < ends_[initial]; ++place) {
      if (fits(entries_[place])) return &entries_[place];
    }
    return nullptr;
  }

 private:
  static constexpr size_t Initial(std::string_view word) { return static_cast<unsigned char>(word.front()); }

  std::array<Entry, N> entries_;
  std::array<uint8_t, 257> ends_{};  // behind the last entry with this initial
};

}  // namespace kesp::lang::time
