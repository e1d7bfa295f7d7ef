#include "lang/time/extract.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/words.h"

namespace kesp::lang::time {
namespace {

constexpr size_t kMaxWords = 10;
constexpr size_t kMaxBytes = 300;  // ten words of a time phrase are far shorter, a pasted address is not
constexpr int kMaxFailures = 1000;

constexpr std::string_view kClosingQuote = "“";

// "Frohe Weihnachten" is what somebody is wished, and no time.
constexpr std::string_view kWishes[] = {"frohe", "fröhliche", "schöne", "merry", "happy"};

// They tell nothing alone. English phrases are told in the same words.
constexpr std::string_view kGlue[] = {",",   "ab",  "am",  "an",  "im",  "in",        "um",
                                      "bis", "den", "vom", "von", "zum", "spätestens"};

// Without the punctuation that ends a word. The dot of "15." belongs to it.
std::string_view WithoutEnd(std::string_view word) {
  while (!word.empty()) {
    if (std::string_view(",;:!?)\"").contains(word.back())) {
      word.remove_suffix(1);
    } else if (word.ends_with(kClosingQuote)) {
      word.remove_suffix(kClosingQuote.size());
    } else {
      break;
    }
  }
  if (word.size() > 1 && word.ends_with('.') && !IsDigit(word[0])) word.remove_suffix(1);
  return word;
}

// Parts of `text`, so that the phrase between two of them can be cut from it.
std::vector<std::string_view> Words(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\n";
  constexpr std::string_view kBetween = " \t\n(\"";  // stand before a word
  std::vector<std::string_view> words;
  size_t begin = text.find_first_not_of(kBetween);
  while (begin != std::string_view::npos) {
    const size_t end = std::min(text.find_first_of(kBlanks, begin), text.size());
    const std::string_view word = WithoutEnd(text.substr(begin, end - begin));
    if (!word.empty()) words.push_back(word);
    begin = text.find_first_not_of(kBetween, end);
  }
  return words;
}

// Whether the first `length` of the words may be a phrase; the others follow it.
bool MayBePhrase(std::span<const std::string_view> words, size_t length, const Search& search) {
  if (length == 1) return true;
  std::string_view last = words[length - 1];
  while (!last.empty() && std::string_view(",.!?").contains(last.front())) last.remove_prefix(1);
  const std::string word = text::Lower(last);
  if (Contains(search.never_last, word)) return false;
  if (!search.is_count || length == words.size()) return true;
  return !search.is_count(text::Lower(words[length - 2]), word, words[length]);
}

// "Den zweiten" and "the second" alone are rather said of what follows them than of a day: "den zweiten Teil".
bool IsPlaceInRow(std::string_view phrase, std::span<const std::string_view> normalized) {
  return normalized.size() == 2 && normalized[0] == "den" && normalized[1].ends_with('.') &&
         std::ranges::count(phrase, ' ') == 1 && phrase.find_first_of("0123456789") == std::string_view::npos;
}

// "Two tickets", "two tomorrow" and "from two clients" say no hour.
bool IsCount(std::span<const std::string_view> normalized) {
  constexpr std::string_view kUnits[] = {"uhr", "tag", "tagen", "woche", "wochen"};  // "two days before Easter"
  if (normalized.size() == 2 && normalized[0] == "von") return Digits(normalized[1]).has_value();
  return Digits(normalized[0]) && (normalized.size() == 1 || !Contains(kUnits, normalized[1]));
}

bool IsUsable(std::string_view phrase, const Result& result) {
  if (result.certainty.empty() || result.certainty == core::certainty::kNotUnderstood) return false;
  const std::vector<std::string_view> words = text::Split(result.normalized, " ");
  const auto is_glue = [](std::string_view word) { return Contains(kGlue, word); };
  return !std::ranges::all_of(words, is_glue) && !IsCount(words) && !IsPlaceInRow(phrase, words);
}

}  // namespace

std::optional<Extraction> Extract(std::string_view utterance, const Search& search) {
  const std::vector<std::string_view> words = Words(utterance);
  std::optional<Extraction> best;
  size_t best_length = 0;
  int failures = 0;
  for (size_t first = 0; first < words.size() && failures < kMaxFailures; ++first) {
    if (!search.is_trigger(text::Lower(words[first]))) continue;
    if (first > 0 && Contains(kWishes, text::Lower(words[first - 1]))) continue;
    for (size_t length = std::min(kMaxWords, words.size() - first); length > best_length; --length) {
      const std::string_view last = words[first + length - 1];
      const std::string_view phrase(words[first].data(), last.data() + last.size());
      if (phrase.size() > kMaxBytes || !MayBePhrase(std::span(words).subspan(first), length, search)) continue;
      if (Result result = search.parse(phrase); IsUsable(phrase, result)) {
        best = Extraction{phrase, std::move(result)};
        best_length = length;
        break;
      }
      ++failures;
    }
  }
  return best;
}

}  // namespace kesp::lang::time
