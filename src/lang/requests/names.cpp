#include "lang/requests/names.h"

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace kesp::lang::requests {
namespace {

// Words whose dot is their own, even at the end of a sentence.
constexpr std::string_view kAbbreviations[] = {"co.", "corp.", "e.v.", "inc.", "jr.", "ltd.", "sr."};

std::string_view WithoutFullStop(std::string_view word) {
  if (std::ranges::find(kAbbreviations, text::Lower(word)) != std::end(kAbbreviations)) return word;
  return word.substr(0, word.find_last_not_of('.') + 1);
}

}  // namespace

std::string_view WithoutFollowers(std::string_view phrase, const NameWords& words) {
  const std::vector<std::string_view> all = text::Words(phrase);
  for (size_t count = all.size(); count > 0; --count) {
    const std::string_view last = WithoutFullStop(all[count - 1]);
    if (last.empty() || std::ranges::find(words.followers, text::Lower(last)) != words.followers.end()) continue;
    return phrase.substr(0, static_cast<size_t>(last.data() + last.size() - phrase.data()));
  }
  return "";
}

std::optional<Named> FindNamed(const Phrases& phrases, const Sentence& sentence, const NameWords& words) {
  std::optional<Match> match = phrases.Find(sentence);
  if (!match) return std::nullopt;
  const std::string_view person = WithoutFollowers((*match)["p"], words);
  if (!person.empty() && words.times.In(sentence.Part(person))) return std::nullopt;
  return Named{.match = std::move(*match), .person = std::string(person)};
}

// Without a colon only capital letters tell names from a text: "Anna, come and see".
std::vector<std::string> SeveralNames(const std::string& conjunction) {
  const std::string name = kPerson + "?";
  const std::string capitals = R"(\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*){0,2})";
  return {
      "(?i)^" + name + R"((?:(?:\s*,\s*|\s+)" + conjunction + R"(\s+|\s*,\s*))" + name + R"()+\s*:)",
      "^" + capitals + R"((?:\s*,\s*)" + capitals + R"()*\s*,?\s+)" + conjunction + R"(\s+)" + capitals + kRequestEnd,
      R"((?i)^\S+\s+)" + conjunction + R"(\s+\S+$)",
  };
}

}  // namespace kesp::lang::requests
