/*
 * Cuts text into folded words and into sentences, and gives the place of each as byte offsets into
 * the text as it was written. Tokens walks over the characters and lets Folded and IsInWord decide
 * what belongs to a word. Split looks for end marks followed by white space or nothing, and asks
 * the patterns only about full stops.
 */
#include "pipeline/words/token.h"

#include <algorithm>

#include "base/expression.h"
#include "base/text.h"

namespace kesp::pipeline::words {
namespace {

constexpr std::string_view kLooseEnds = "-'";

// A full stop behind these ends no sentence: short forms, dates, and numbers that say which one.
const Expression kShortForm(
    R"((?:^|[^\p{L}\p{N}])(?i:dr|prof|hr|fr|mr|mrs|ms|st|nr|\p{L}*str|tel|ca|bzw|evtl|inkl|zzgl|vs|approx|e\.g|i\.e)$|)"
    R"((?:^|\s)(?:z|z\.\s?B|d|d\.\s?h|u|u\.\s?a|\d{1,2}\.(?:0?[1-9]|1[0-2])|)"
    R"((?i:am|im|zum|vom|beim|der|die|das|dem|den|des)\s\d{1,3})$)");

// Behind these it ends one before a capital letter, unless a month begins there.
const Expression kLooseForm(R"((?i)(?:^|[^\p{L}\p{N}])(?:\d+|usw|etc|ggf|jr|sr|inc|co|a\.m|p\.m)$)");
// The month must be a whole word: after "Um 10." the text " Mai" goes on, while " Maier" starts a
// new sentence.
const Expression kGoesOn(
    R"(^\s+(?:\p{Ll}|(?:Januar|Jänner|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember|)"
    R"(January|February|March|May|June|July|October|December)(?:\P{L}|$)))");

// Whether the full stop between these is one inside a sentence.
bool IsInside(std::string_view before, std::string_view behind) {
  // Both patterns are anchored at the full stop and need only a few characters before it, so a
  // short tail keeps the search small in long texts.
  constexpr size_t kFarEnough = 32;
  before.remove_prefix(before.size() - std::min(before.size(), kFarEnough));
  return kShortForm.In(before) || (kLooseForm.In(before) && kGoesOn.In(behind));
}

}  // namespace

char32_t Folded(char32_t character) {
  constexpr std::u32string_view kApostrophes = U"’‘ʼ´`";
  if (kApostrophes.contains(character)) return U'\'';
  return text::IsSpace(character) ? U' ' : text::Lower(character);
}

bool IsInWord(char32_t character) {
  return text::IsLetter(character) || text::IsDigit(character) || character == '-' || character == '\'';
}

// Places are measured in the source and not by the length of the folded word, because folding can
// change the number of bytes: "İ" takes two, its "i" one.
std::vector<Token> Tokens(std::string_view text, size_t start) {
  std::vector<Token> tokens;
  bool in_word = false;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t at = start + text.size() - rest.size();
    const char32_t character = Folded(text::Next(rest));
    const bool loose = character == '-' || character == '\'';
    if (!IsInWord(character)) in_word = false;
    // A hyphen or apostrophe cannot open a word, so each token begins with a letter or digit. The
    // trimming at the end relies on this, as it never empties a word.
    if (!IsInWord(character) || (loose && !in_word)) continue;
    if (!in_word) tokens.push_back({.place = {.start = at}});
    in_word = true;
    text::Append(tokens.back().word, character);
    // Loose characters join the word but do not move its end. In "to-do" the "d" then carries the
    // end past the hyphen; in "Obst-" the end stays behind the "t".
    if (!loose) tokens.back().place.end = start + text.size() - rest.size();
  }
  for (Token& token : tokens) token.word.erase(token.word.find_last_not_of(kLooseEnds) + 1);
  return tokens;
}

std::string Joined(std::span<const Token> tokens) {
  std::string joined;
  for (const Token& token : tokens) joined.append(joined.empty() ? "" : " ").append(token.word);
  return joined;
}

std::vector<Span> Split(std::string_view text, std::string_view marks) {
  std::vector<Span> sentences;
  const auto add = [&](size_t start, size_t end) {
    const std::string_view sentence = text::Trim(text.substr(start, end - start));
    // Trim must return a view into the same text, or this subtraction would give no offset.
    const auto first = static_cast<size_t>(sentence.data() - text.data());
    if (!sentence.empty()) sentences.push_back({first, first + sentence.size()});
  };
  const std::u32string ends = text::Characters(marks);
  size_t start = 0;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t at = text.size() - rest.size();
    const char32_t character = text::Next(rest);
    std::string_view behind = rest;
    // Looks ahead on a copy, so `rest` stays where it is. In "?!" the first mark is followed by
    // another and not by white space, so the sentence ends only at the second.
    if (!ends.contains(character) || (!behind.empty() && !text::IsSpace(text::Next(behind)))) continue;
    if (character == '.' && !rest.empty() && IsInside(text.substr(start, at - start), rest)) continue;
    add(start, text.size() - rest.size());
    start = text.size() - rest.size();
  }
  // Takes what follows the last mark. If nothing but white space is left, add drops it.
  add(start, text.size());
  return sentences;
}

}  // namespace kesp::pipeline::words
