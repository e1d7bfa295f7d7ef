// How the grammar writes down turns of phrase, so that its rules can be tables.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace kesp::lang::time {

// A turn of phrase, written as its words. "a|b" is either of them, "a?" may be missing, and a capital letter is
//   N a number          M minutes from 1 to 29       H an hour from 1 to 12
//   O an ordinal        P a second ordinal           E "jeden" in all its forms
//   W "montag"          A "montags"                  D a part of the day, and "morgen"
class Form final {
 public:
  struct Part {
    std::string_view words;
    char letter = 0;
    bool optional = false;
  };

  consteval Form(const char* text) {
    for (std::string_view rest = text; !rest.empty();) {
      const size_t end = rest.find(' ');
      Part& part = parts_[size_++];
      part.words = rest.substr(0, end);
      part.optional = part.words.ends_with('?');
      if (part.optional) part.words.remove_suffix(1);
      if (part.words == "E") {
        part.words = "jeden|jede|jedes|jeder";
      } else if (part.words.size() == 1 && part.words[0] >= 'A' && part.words[0] <= 'Z') {
        part.letter = part.words[0];
      }
      rest.remove_prefix(end == std::string_view::npos ? rest.size() : end + 1);
    }
    NoteFirst(parts_[0]);
    if (parts_[0].optional) NoteFirst(parts_[1]);
  }

  // A quick look that spares most forms a closer one.
  bool MayBeginWith(std::string_view word) const { return !word.empty() && (first_ & Bit(word[0])) != 0; }

  const Part* begin() const { return parts_.data(); }
  const Part* end() const { return parts_.data() + size_; }

 private:
  static constexpr uint64_t Bit(char c) { return uint64_t{1} << (c & 63); }

  consteval void NoteFirst(const Part& part) {
    const bool is_number = std::string_view("NMHOP").contains(part.letter);
    if (part.letter != 0 && !is_number) first_ = UINT64_MAX;
    const std::string_view words = is_number ? "0|1|2|3|4|5|6|7|8|9" : part.words;
    for (size_t i = 0; i < words.size(); ++i) {
      if (i == 0 || words[i - 1] == '|') first_ |= Bit(words[i]);
    }
  }

  std::array<Part, 5> parts_{};
  size_t size_ = 0;
  uint64_t first_ = 0;  // a bit for each letter that the first word may begin with
};

}  // namespace kesp::lang::time
