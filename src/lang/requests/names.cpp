/*
 * Cuts a person's name out of a matched phrase and builds the expressions for a text that names
 * several people. FindNamed takes the first match and hands its group "p" to NameIn; when NameIn
 * turns the words down, the match is given up too and no further phrase is tried. NameIn works on
 * views into the phrase and copies the name only at the end.
 */
#include "lang/requests/names.h"

#include <utility>

#include "base/text.h"

namespace kesp::lang::requests {
namespace {

// Words whose dot is their own, even at the end of a sentence.
const std::vector<std::string_view> kAbbreviations = {"co.", "corp.", "e.v.", "inc.", "jr.", "ltd.", "sr."};

// The word is compared with its dot still on: "inc." stays as it is, "Anna." becomes "Anna".
std::string_view WithoutFullStop(std::string_view word) {
  return IsOneOf(word, kAbbreviations) ? word : text::TrimEnd(word, ".");
}

}  // namespace

std::optional<std::string> NameIn(std::string_view phrase, const Sentence& sentence, const NameWords& words) {
  std::vector<std::string_view> parts = text::Words(phrase);
  if (parts.empty()) return "";
  std::string_view last;
  // Takes words off the end until one is no follower: "Anna bekommen" leaves "Anna". A word of
  // nothing but dots trims to an empty one and is dropped too. When the words run out, there was
  // no name.
  while (last.empty() || IsOneOf(last, words.followers)) {
    if (parts.empty()) return std::nullopt;
    last = WithoutFullStop(parts.back());
    parts.pop_back();
  }
  // `last` still points into `phrase`, so its end gives the length to keep: 5 + 4 = 9 for "Anna
  // Lena.", without the dot.
  const size_t length = static_cast<size_t>(last.data() + last.size() - phrase.data());
  const std::string_view name = text::Trim(phrase.substr(0, length));
  // Checked after the followers are gone, so that none of them can spoil a good name.
  if (words.no_names.In(sentence.Part(name))) return std::nullopt;
  return std::string(name);
}

std::optional<Named> FindNamed(const Phrases& phrases, const Sentence& sentence, const NameWords& words) {
  std::optional<Match> match = phrases.Find(sentence);
  if (!match) return std::nullopt;
  std::optional<std::string> person = NameIn((*match)["p"], sentence, words);
  if (!person) return std::nullopt;
  return Named{.match = *std::move(match), .person = *std::move(person)};
}

std::vector<std::string> SeveralNames(const std::string& conjunction) {
  const std::string capitals = R"(\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*){0,2})";
  // `conjunction` goes into the expressions as it stands, so alternatives in it need a group of
  // their own.
  return {
      "(?i)^" + kName + R"((?:(?:\s*,\s*|\s+)" + conjunction + R"(\s+|\s*,\s*))" + kName + R"()+\s*:)",
      // Without a colon only capital letters tell names from a text: "Anna, come and see".
      "^" + capitals + R"((?:\s*,\s*)" + capitals + R"()*\s*,?\s+)" + conjunction + R"(\s+)" + capitals + kRequestEnd,
      "^" + capitals + R"((?:\s*,\s*)" + capitals + ")+" + kRequestEnd,
      R"((?i)^[^:,]*,\s*(?:cc|copy|kopie)\b)",
      R"((?i)^\S+\s+)" + conjunction + R"(\s+\S+$)",
  };
}

}  // namespace kesp::lang::requests
