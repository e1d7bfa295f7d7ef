/*
 * Decides whether a text is small talk by matching whole words against a fixed list of English and
 * German phrases. Normal first brings the text into words with one blank behind each, and the
 * matching relies on that form: IsSmallTalk walks it from the front and takes off a phrase, a
 * joining word or one other word at each step.
 */
#include "models/small_talk.h"

#include <algorithm>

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
    "schönen abend noch",
    "schönen abend",
    "schönen tag noch",
    "schönen tag",
    "bis später",
    "bis morgen",
    "tschüss",
    "ciao",
    "bye",
    "goodbye",
    "see you later",
    "see you",
    "have a nice",
    "ich hab dich lieb",
    "ich habe dich lieb",
    "ich liebe dich",
    "mir ist langweilig",
    "du bist",
    "you are",
    "alles gute zum geburtstag",
    "i love you",
    "i'm bored",
    "alles klar",
    "okay",
    "ok",
    "entschuldigung",
    "sorry",
};

// "Danke und tschüss"
constexpr std::string_view kBetween[] = {"und", "and"};

// What somebody is thanked for belongs to the thanks.
constexpr std::string_view kThanksFor[] = {"danke für ", "danke fürs ", "vielen dank für ", "thanks for ",
                                           "thank you for "};

bool IsPartOfWord(char32_t character) {
  return text::IsLetter(character) || text::IsDigit(character) || std::u32string_view(U"'[]_").contains(character);
}

}  // namespace

std::string Normal(std::string_view text) {
  std::string normal;
  while (!text.empty()) {
    char32_t character = text::Lower(text::Next(text));
    if (character == U'’') character = U'\'';
    if (IsPartOfWord(character)) {
      text::Append(normal, character);
    } else if (!normal.empty() && normal.back() != ' ') {
      // Only a word can be followed by a blank, so the result neither begins with one nor holds
      // two in a row: "– Hi, you" becomes "hi you ".
      normal += ' ';
    }
  }
  if (!normal.empty() && normal.back() != ' ') normal += ' ';
  return normal;
}

// The blank behind the phrase is demanded too, so "danken " does not match "danke". The view
// returned points into `phrases`, not into the text.
std::string_view PhraseAt(std::string_view normal, std::span<const std::string_view> phrases) {
  const auto found = std::ranges::find_if(phrases, [normal](std::string_view words) {
    return normal.starts_with(words) && normal.substr(words.size()).starts_with(' ');
  });
  return found != phrases.end() ? *found : "";
}

bool IsSmallTalk(std::string_view text, size_t others) {
  const std::string normal = Normal(text);
  // Returns before `others` is looked at: "Danke für die Info" passes with 1, though three words
  // follow the thanks.
  if (std::ranges::any_of(kThanksFor, [&](std::string_view words) { return normal.starts_with(words); })) return true;
  bool found = false;
  for (std::string_view rest = normal; !rest.empty();) {
    const std::string_view phrase = PhraseAt(rest, kPhrases);
    if (!phrase.empty()) {
      found = true;
      rest.remove_prefix(phrase.size() + 1);
    } else if (const std::string_view between = PhraseAt(rest, kBetween); found && !between.empty()) {
      // Free only behind small talk; an "und" at the start counts as another word.
      rest.remove_prefix(between.size() + 1);
    } else {
      // With 1 allowed, "rasen" in "rasen mähen bis morgen " uses it up, and "mähen" ends the
      // search before "bis morgen" is reached.
      if (others-- == 0) return false;
      // Normal puts a blank behind the last word too, so one is found here.
      rest.remove_prefix(rest.find(' ') + 1);
    }
  }
  return found;
}

}  // namespace kesp::models
