/*
 * Decides by four tests, the cheapest first: too few letters, one word repeated, a known phrase, a
 * known beginning. The transcript is cut into lower-case words twice, without apostrophes for
 * counting and with them for comparing. Joined again by single blanks, it no longer depends on
 * case or punctuation, and the tables are written in that form.
 */
#include "voice/invented.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::voice {
namespace {

constexpr std::string_view kWhole[] = {
    "vielen dank",
    "vielen dank fürs zuschauen",
    "danke fürs zuschauen",
    "danke schön fürs zuschauen",
    "vielen dank für ihre aufmerksamkeit",
    "bis zum nächsten mal",
    "untertitelung des zdf",
    "untertitel im auftrag des zdf",
    "untertitel der amara org community",
    "thanks for watching",
    "thank you for watching",
    "thank you so much for watching",
    "thank you",
    "please subscribe",
    "like and subscribe",
    "you",
    "bye",
    "see you next time",
};

constexpr std::string_view kBeginnings[] = {
    "untertitel der ", "untertitel im auftrag", "untertitel von ", "untertitelung ",    "subtitles by ",
    "subtitled by ",   "captions by ",          "transcribed by ", "transcription by ", "copyright ",
};

constexpr size_t kLongestCredit = 12;  // words

// The words of a text in lower case, each a run of letters, digits and `others`.
std::vector<std::string> WordsOf(std::string_view text, std::u32string_view others) {
  // The last word is the one being built. A separator opens another only when that one has
  // characters, so a run of them leaves no empty words.
  std::vector<std::string> words(1);
  while (!text.empty()) {
    const char32_t character = text::Lower(text::Next(text));
    if (text::IsLetter(character) || text::IsDigit(character) || others.contains(character)) {
      text::Append(words.back(), character);
    } else if (!words.back().empty()) {
      words.emplace_back();
    }
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

// Whether more than half of the words are the same one.
bool IsLoop(const std::vector<std::string>& words) {
  std::map<std::string_view, size_t> counts;
  size_t most = 0;
  for (const std::string& word : words) most = std::max(most, ++counts[word]);
  // "ja ja ja nein" is a loop, as 4 < 6; "ja ja nein nein nein ja" is not, as 6 < 6 fails.
  return most >= 3 && words.size() < 2 * most;
}

}  // namespace

bool IsInvented(std::string_view transcript) {
  if (std::ranges::count_if(text::Characters(transcript), text::IsLetter) < 2) return true;
  const std::vector<std::string> words = WordsOf(transcript, U"");
  if (IsLoop(words)) return true;

  std::vector<std::string> phrase = WordsOf(transcript, U"'");
  while (!phrase.empty() && text::IsNumber(phrase.back())) phrase.pop_back();  // a year behind a credit
  const std::string text = text::Join(phrase, " ");
  // Sought anywhere and before the length is looked at, so speech in front of this credit does not
  // save it.
  if (Contains(kWhole, text) || text.contains("amara org")) return true;
  if (words.size() > kLongestCredit) return false;
  return std::ranges::any_of(kBeginnings,
                             [line = text + " "](std::string_view begin) { return line.starts_with(begin); });
}

}  // namespace kesp::voice
