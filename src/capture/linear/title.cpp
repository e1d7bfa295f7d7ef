/*
 * Decides whether a proposed title stays within what was said. Both texts are split into
 * lower-case words, and each title word must be a link word or akin to a spoken one. At least one
 * has to name the matter itself.
 */
#include "capture/linear/title.h"

#include <algorithm>
#include <string>
#include <vector>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::capture::linear {
namespace {

constexpr size_t kLongestTitle = 120;  // characters

// Words that a title may add.
constexpr std::u32string_view kLinkWords[] = {
    U"der",   U"die", U"das", U"den",  U"dem", U"des", U"ein",  U"eine", U"einen", U"einem", U"einer",
    U"eines", U"von", U"vom", U"zu",   U"zum", U"zur", U"für",  U"mit",  U"und",   U"oder",  U"an",
    U"am",    U"im",  U"in",  U"auf",  U"aus", U"bei", U"nach", U"über", U"als",   U"the",   U"a",
    U"of",    U"to",  U"for", U"with", U"and", U"or",  U"on",   U"at",   U"by",    U"from",  U"as",
};

// Words that are said around the matter and do not tell what it is.
constexpr std::u32string_view kCommandWords[] = {
    U"to-do",    U"todo",    U"to",      U"do",       U"idee",   U"idea",     U"notiz", U"note",
    U"notieren", U"notiere", U"aufgabe", U"task",     U"merken", U"remember", U"für",   U"for",
    U"mich",     U"me",      U"morgen",  U"tomorrow", U"heute",  U"today",
};

// The runs of letters, digits and hyphens, in lower case.
std::vector<std::u32string> WordsOf(std::string_view text) {
  std::vector<std::u32string> words;
  bool inside = false;
  for (const char32_t character : text::Characters(text::Lower(text))) {
    const bool belongs = text::IsLetter(character) || text::IsDigit(character) || character == U'-';
    // A word starts where a run begins, so several separators in a row make no empty words.
    if (belongs && !inside) words.emplace_back();
    if (belongs) words.back() += character;
    inside = belongs;
  }
  return words;
}

// Whether one word can be a form of the other.
bool AreAkin(std::u32string_view a, std::u32string_view b) {
  // Compares beginnings. "plumber" and "plumbing" share five letters and pass; "tyre" and "tyres"
  // share four, enough because one word ends there; "tyred" and "tyres" share four and fail.
  const size_t common = static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
  return a == b || common >= 5 || (common == 4 && (a.size() == 4 || b.size() == 4));
}

}  // namespace

bool IsFaithful(std::string_view title, std::string_view utterance) {
  if (text::CountCharacters(text::Trim(title)) > kLongestTitle) return false;
  const std::vector<std::u32string> said = WordsOf(utterance);
  bool has_matter = false;
  for (const std::u32string& word : WordsOf(title)) {
    // Stands before the link words, so even "a" is rejected, while "2" goes on and must have been
    // said.
    if (word.size() == 1 && !text::IsDigit(word.front())) return false;
    if (Contains(kLinkWords, word)) continue;
    if (std::ranges::none_of(said, [&word](const std::u32string& other) { return AreAkin(word, other); })) return false;
    // Command words must have been spoken, too, but do not count as the matter. A title without
    // any words also ends up false.
    has_matter = has_matter || !Contains(kCommandWords, word);
  }
  return has_matter;
}

}  // namespace kesp::capture::linear
