/*
 * Takes a reported clause apart into words, or turns it down as a whole with an empty list, so
 * that a caller gets either one plain clause or nothing.
 */
#include "lang/speech/clause.h"

#include <algorithm>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"

namespace kesp::lang::speech {
namespace {

constexpr size_t kLongest = 1000;  // bytes

constexpr std::string_view kShortForms[] = {"Dr.", "Prof.", "Mr.", "Mrs.", "Ms.", "St.", "Nr.", "ca.", "a.m.", "p.m."};

bool EndsSentence(std::string_view word) {
  // A dot after a digit ends no sentence: "20." passes, "da." does not.
  static const Expression end(R"((?:\D\.|[!?])$)");
  return end.In(word) && !Contains(kShortForms, word);
}

}  // namespace

std::vector<std::string_view> ClauseWords(std::string_view content) {
  // A comma or colon counts unless digits stand on both sides: "18:30" and "3,5" pass, "18: ja"
  // does not.
  static const Expression marks(R"~([;()"„“”«»\x00-\x08\x0E-\x1F\x7F]|[,:](?:\D|$)|(?:^|\D)[,:])~");
  content = text::TrimEnd(content, " \t\r\n.!?");
  // Text that text::Valid would change is turned down, not repaired.
  if (content.size() > kLongest || marks.In(content) || text::Valid(content) != content) return {};

  std::vector<std::string_view> words = text::Words(content);
  // The last word is left out, as its end marks are already trimmed.
  if (words.empty() || std::ranges::any_of(std::span(words).first(words.size() - 1), EndsSentence)) return {};
  return words;
}

std::string Joined(std::span<const std::string_view> words) {
  return text::Join(std::vector<std::string>(words.begin(), words.end()), " ");
}

bool IsNumber(std::string_view word) { return !word.empty() && text::IsDigit(text::Next(word)); }

}  // namespace kesp::lang::speech
