#include "models/small_talk.h"

#include <algorithm>
#include <string>

#include "base/text.h"

namespace kesp::models {
namespace {

// Of those that begin alike, the longest stands first.
constexpr std::string_view kPhrases[] = {
    "how are you doing",
    "how are you",
    "how's it going",
    "how is it going",
    "what's up",
    "hello",
    "hi",
    "hey",
    "good morning",
    "good evening",
    "good afternoon",
    "good night",
    "thanks a lot",
    "thanks so much",
    "thanks",
    "thank you very much",
    "thank you so much",
    "thank you",
    "wie geht es dir",
    "wie geht es ihnen",
    "wie geht",
    "wie geht's dir",
    "wie geht's",
    "wie gehts dir",
    "wie gehts",
    "hallo",
    "moin",
    "servus",
    "guten morgen",
    "guten tag",
    "guten abend",
    "gute nacht",
    "schlaf gut",
    "danke",
    "vielen dank",
    "na du",
    "schönen abend",
    "schönen tag",
    "bis später",
    "bis morgen",
    "tschüss",
    "ciao",
    "bye",
    "goodbye",
    "see you",
    "have a nice",
    "alles klar",
    "okay",
    "ok",
};

// What somebody is thanked for belongs to the thanks.
constexpr std::string_view kThanksFor[] = {"danke für ", "danke fürs ", "vielen dank für ", "thanks for ",
                                           "thank you for "};

bool IsPartOfWord(char32_t character) {
  return text::IsLetter(character) || text::IsDigit(character) || std::u32string_view(U"'[]_").contains(character);
}

// The words in lower case, with straight apostrophes and a blank behind each.
std::string Normal(std::string_view text) {
  std::string normal;
  while (!text.empty()) {
    char32_t character = text::Lower(text::Next(text));
    if (character == U'’') character = U'\'';
    if (IsPartOfWord(character)) {
      text::Append(normal, character);
    } else if (!normal.empty() && normal.back() != ' ') {
      normal += ' ';
    }
  }
  if (!normal.empty() && normal.back() != ' ') normal += ' ';
  return normal;
}

}  // namespace

bool IsSmallTalk(std::string_view text, size_t others) {
  const std::string normal = Normal(text);
  if (std::ranges::any_of(kThanksFor, [&](std::string_view words) { return normal.starts_with(words); })) return true;
  bool found = false;
  for (std::string_view rest = normal; !rest.empty();) {
    const auto phrase = std::ranges::find_if(
        kPhrases, [rest](std::string_view words) { return rest.starts_with(words) && rest[words.size()] == ' '; });
    if (phrase != std::end(kPhrases)) {
      found = true;
      rest.remove_prefix(phrase->size() + 1);
    } else {
      if (others-- == 0) return false;
      rest.remove_prefix(rest.find(' ') + 1);
    }
  }
  return found;
}

}  // namespace kesp::models
