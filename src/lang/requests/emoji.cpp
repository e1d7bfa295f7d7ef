/*
 * Turns a spoken description into an emoji: fillers are dropped, the remaining words are joined by
 * single blanks, and the result is looked up as a whole among the known names.
 */
#include "lang/requests/emoji.h"

#include <algorithm>

#include "base/text.h"
#include "lang/requests/expressions.h"

namespace kesp::lang::requests {

std::optional<std::string> FindEmoji(std::string_view phrase, const EmojiWords& words) {
  std::string name;
  const std::string lower = text::Lower(text::Trim(phrase, " .,!"));
  for (const std::string_view word : text::Words(lower)) {
    if (IsOneOf(word, words.fillers)) continue;
    if (!name.empty()) name += ' ';
    name += word;
  }
  const auto find = [&words](std::string_view key) -> std::optional<std::string> {
    const auto found = std::ranges::find(words.names, key, &std::pair<std::string_view, std::string_view>::first);
    if (found == words.names.end()) return std::nullopt;
    return std::string(found->second);
  };
  if (auto emoji = find(name)) return emoji;
  // Only after the name as spoken has failed, so one that really ends in "s" is found first. With
  // "daumen" listed, "Daumens" is found on the second try.
  if (!name.ends_with('s')) return std::nullopt;
  name.pop_back();
  return find(name);
}

}  // namespace kesp::lang::requests
