/*
 * Finds entries with placeholders in a text, ignoring case and the kind of white space. Entries
 * become folded patterns, sorted by their first character, in which placeholders are single code
 * points. A text is folded into Phrases::Text, which remembers the byte where each character
 * began, so that matches can be given as spans of the original. Phrases::End picks the patterns
 * that could begin at a place and keeps the longest match; Find, In, Is and At differ in where
 * they ask and what counts as a border.
 */
#include "pipeline/words/phrases.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::pipeline::words {
namespace {

// What stands in a pattern for more than one character. All are beyond Unicode, and sort behind it.
constexpr char32_t kGap = 0x110000;     // white space and commas
constexpr char32_t kWord = 0x110001;    // "*" alone
constexpr char32_t kRest = 0x110002;    // "*" as a part of a word
constexpr char32_t kNumber = 0x110003;  // "#" alone, or before "*"
constexpr char32_t kDigits = 0x110004;  // "#" as a part of a word
constexpr char32_t kAll = 0x110005;     // "…"

constexpr size_t kNone = std::string::npos;
constexpr size_t kLongestWord = 100;  // in characters; nobody says a longer one
constexpr size_t kLongestEntry = 10;  // in words
constexpr int kMostNumbers = 4;       // "two hundred twenty five"

std::u32string Literal(std::string_view phrase) {
  std::u32string pattern;
  for (std::string_view word : text::Words(phrase)) {
    if (!pattern.empty()) pattern += kGap;
    while (!word.empty()) pattern += Folded(text::Next(word));
  }
  return pattern;
}

std::u32string Pattern(std::string_view entry) {
  std::u32string pattern = Literal(entry);
  // Replacing from left to right works because gaps stay as they are and the next character is
  // still raw: in "#*" the "#" sees a "*" and becomes kNumber, then the "*" becomes kRest. In "#%"
  // the "#" becomes kDigits.
  for (size_t i = 0; i < pattern.size(); ++i) {
    const bool begins = i == 0 || pattern[i - 1] == kGap;
    const char32_t next = i + 1 < pattern.size() ? pattern[i + 1] : kGap;
    char32_t& character = pattern[i];
    if (character == '*') character = begins && next == kGap ? kWord : kRest;
    if (character == '#') character = begins && (next == kGap || next == '*') ? kNumber : kDigits;
    if (character == U'…') character = kAll;
  }
  return pattern;
}

template <class Entries>
std::vector<std::u32string> Sorted(const Entries& entries) {
  std::vector<std::u32string> patterns;
  for (const std::string_view entry : entries) patterns.push_back(Pattern(entry));
  // Matching reads the first character of each pattern, so none may be empty.
  std::erase(patterns, U"");
  // Phrases::End searches by the first character, and relies on this order to have the patterns
  // that begin with a placeholder at the back.
  std::ranges::sort(patterns);
  return patterns;
}

bool IsAlphanumeric(char32_t character) { return text::IsLetter(character) || text::IsDigit(character); }
bool IsInGap(char32_t character) { return character == ' ' || character == ','; }

}  // namespace

// A text in the form in which entries are compared. Runs of white space are one blank.
class Phrases::Text final {
 public:
  // A character for which `is_in_word` holds has no border to another such one.
  explicit Text(std::string_view text, bool (*is_in_word)(char32_t) = IsAlphanumeric) : is_in_word_(is_in_word) {
    characters_.reserve(text.size());
    starts_.reserve(text.size() + 1);
    for (std::string_view rest = text; !rest.empty();) {
      const size_t start = text.size() - rest.size();
      const char32_t character = Folded(text::Next(rest));
      // Only the first blank of a run is kept, with its start, so a part that ends before the run
      // does not take in any of it.
      if (character == ' ' && characters_.ends_with(U' ')) continue;
      characters_ += character;
      starts_.push_back(start);
    }
    // One more start than characters lets Part() look up an end that is the end of the text.
    starts_.push_back(text.size());
  }

  size_t size() const { return characters_.size(); }
  // Reading past the end gives a blank, so patterns and borders can be checked there without a
  // test of their own.
  char32_t operator[](size_t place) const { return place < size() ? characters_[place] : U' '; }

  Span Part(const Span& part) const { return {starts_[part.start], starts_[part.end]}; }

  // Whether no word goes on here.
  bool IsBorder(size_t place) const {
    return place == 0 || !is_in_word_((*this)[place - 1]) || !is_in_word_((*this)[place]);
  }

  bool BeginsWord(size_t place) const { return place == 0 || !IsInWord((*this)[place - 1]); }

  // Where the part that begins at `place` and fits the pattern ends.
  size_t End(std::u32string_view pattern, size_t place, const Phrases* numbers) const {
    // Each step must take at least one character, or the match fails: "untertitel …" does not fit
    // "Untertitel" alone. A star hands the rest of the pattern to EndOfStar, which calls back here
    // for each end it tries.
    for (; !pattern.empty(); pattern.remove_prefix(1)) {
      size_t end = place;
      switch (pattern.front()) {
        case kWord:
        case kRest: return EndOfStar(pattern, place, numbers);
        case kAll: end = size(); break;
        case kGap: end = Skip(place, IsInGap); break;
        case kNumber: end = EndOfNumber(place, numbers); break;
        case kDigits: end = Skip(place, text::IsDigit); break;
        default: end += (*this)[place] == pattern.front();
      }
      if (end == place) return kNone;
      place = end;
    }
    // Without this border "um #" would find "um acht" in "um achtzig".
    return IsBorder(place) ? place : kNone;
  }

 private:
  size_t Skip(size_t place, bool (*skipped)(char32_t)) const {
    // The limit keeps a text of one endless word from costing time at every place.
    const size_t limit = std::min(size(), place + kLongestWord);
    while (place < limit && skipped(characters_[place])) ++place;
    return place;
  }

  // The star takes as much of a word as it can.
  size_t EndOfStar(std::u32string_view pattern, size_t place, const Phrases* numbers) const {
    // A star alone needs a character, one within a word may stand for nothing: "*termin" fits
    // "Termin" too.
    const size_t least = pattern.front() == kWord ? place + 1 : place;
    pattern.remove_prefix(1);
    const char32_t next = pattern.empty() ? kGap : pattern.front();
    // Tries ends from the longest down to `least`, itself included. For "*termin" in "Arzttermin"
    // it goes from 10 down to 4, where "termin" fits the rest.
    for (size_t end = Skip(place, IsInWord) + 1; end-- > least;) {
      if (next < kGap && next != (*this)[end]) continue;  // most ends, told quickly
      const size_t found = End(pattern, end, numbers);
      if (found != kNone) return found;
    }
    return kNone;
  }

  // "8", "12,50", "10:30", "acht", "twenty five".
  size_t EndOfNumber(size_t place, const Phrases* numbers) const {
    // The first character decides between digit groups and number words, which are not mixed. The
    // separator is only taken when another part follows: "12.30." ends behind "30". Returning
    // `place` means that there is no number.
    const bool digits = text::IsDigit((*this)[place]);
    const std::u32string_view between = digits ? U".,:" : U" ";
    size_t end = place;
    for (int count = 0; count < kMostNumbers; ++count) {
      if (count > 0 && !between.contains((*this)[end])) break;
      const size_t start = count == 0 ? place : end + 1;
      const size_t next = digits ? Skip(start, text::IsDigit) : numbers != nullptr ? numbers->End(*this, start) : kNone;
      if (next == start || next == kNone) break;
      end = next;
    }
    return end;
  }

  std::u32string characters_;
  std::vector<size_t> starts_;  // of each in the text that was given, and its end
  bool (*const is_in_word_)(char32_t);
};

Phrases::Phrases(std::span<const std::string_view> entries) : patterns_(Sorted(entries)) {}

Phrases::Phrases(std::span<const std::string> entries, const Phrases* numbers)
    : patterns_(Sorted(entries)), numbers_(numbers) {}

std::optional<Span> Phrases::First(const Text& text, size_t from) const {
  for (size_t place = from; place < text.size(); ++place) {
    // Starting only at borders keeps "liste" from being found in "Checkliste".
    const size_t end = text[place] != ' ' && text.IsBorder(place) ? End(text, place) : kNone;
    if (end != kNone) return Span{place, end};
  }
  return std::nullopt;
}

size_t Phrases::End(const Text& text, size_t place) const {
  size_t longest = kNone;
  const auto compare = [&](const std::u32string& pattern) {
    const bool star = pattern.front() == kWord || pattern.front() == kRest;
    // Otherwise a star that failed at "Zahnarzt-Termin" would be tried again behind the hyphen.
    if (star && !text.BeginsWord(place)) return;  // found where the word begins, or not at all
    const size_t end = text.End(pattern, place, numbers_);
    // An entry must take at least one character. Find goes on from the end of each match, and
    // would stand still at an empty one.
    if (end != kNone && end > (longest == kNone ? place : longest)) longest = end;
  };
  const auto first = [](const std::u32string& pattern) { return pattern.front(); };
  // Two groups can fit here: patterns that begin with this very character, and those that begin
  // with a placeholder.
  std::ranges::for_each(std::ranges::equal_range(patterns_, text[place], {}, first), compare);
  std::for_each(std::ranges::lower_bound(patterns_, kGap, {}, first), patterns_.end(), compare);
  return longest;
}

std::vector<Span> Phrases::Find(std::string_view text) const {
  const Text folded(text);
  std::vector<Span> places;
  for (std::optional<Span> place = First(folded); place; place = First(folded, place->end)) {
    places.push_back(folded.Part(*place));
  }
  return places;
}

bool Phrases::In(std::string_view text) const { return First(Text(text)).has_value(); }

bool Phrases::Is(std::string_view text) const {
  const Text folded(text);
  // End gives npos when nothing fits, which is never the size, so this one comparison also covers
  // a text without an entry.
  return folded.size() > 0 && End(folded, 0) == folded.size();
}

size_t Phrases::At(std::span<const Token> tokens) const {
  // Ten tokens are enough for an entry and bound the work for long texts; an entry with "…"
  // therefore counts ten at most.
  const std::string joined = Joined(tokens.first(std::min(tokens.size(), kLongestEntry)));
  // With IsInWord as the border, a match cannot stop inside a token, as it could at a hyphen in
  // Find.
  const Text folded(joined, IsInWord);
  const size_t end = folded.size() == 0 ? kNone : End(folded, 0);
  // Tokens are joined by single blanks, so a match with one blank, "das hier", covers two.
  return end == kNone ? 0 : 1 + static_cast<size_t>(std::ranges::count(folded.Part({0, end}).In(joined), ' '));
}

std::vector<Span> Places(std::string_view text, std::string_view phrase) {
  const std::u32string pattern = Literal(phrase);
  // This constructor does not drop empty patterns, so a blank phrase must be stopped here. Literal
  // leaves "*" and "#" as plain characters, so "C#" is found as written.
  return pattern.empty() ? std::vector<Span>() : Phrases({pattern}).Find(text);
}

}  // namespace kesp::pipeline::words
