/*
 * Reduces a spoken search text to the words worth searching for. SearchTerms splits the text, Bare
 * strips each word, and what remains is kept if it is longer than one character and no filler.
 * Spelling and repeated words stay as they were said.
 */
#include "pipeline/mail/terms.h"

#include "base/contains.h"
#include "base/text.h"

namespace kesp::pipeline {
namespace {

// clang-format off
constexpr std::string_view kFillers[] = {
    "der", "die", "das", "den", "dem", "des", "ein", "eine", "einen", "einem", "einer", "eines", "und", "oder", "mit",
    "von", "vom", "an", "zu", "zum", "zur", "im", "in", "am", "auf", "für", "über", "aus", "bei", "mail", "mails",
    "e-mail", "e-mails", "email", "emails", "alle", "meine", "meinen", "mir", "mich", "bitte", "mal", "noch", "schon",
    "bereits", "was", "wann", "wo", "wie", "welche", "welcher", "welches", "wer", "hat", "haben", "ist", "sind",
    "gibt", "es", "kommt", "kam", "war", "wurde", "habe", "hab", "ich", "du", "er", "sie", "wir", "ihr", "mein",
    "dein", "sein", "ihre", "unser", "euer",
    "the", "a", "and", "or", "with", "from", "to", "of", "on", "at", "for", "about", "my", "me", "please", "all", "did",
    "does", "do", "is", "are", "were", "has", "have", "when", "what", "where", "which", "who", "how", "any", "some",
    "there", "yet", "already", "that", "this", "it", "its"};
// clang-format on

// Without the marks around it, and "Tom" for "Tom's".
std::string_view Bare(std::string_view word) {
  // The marks have to go first: in "Tom's," the comma would hide the ending.
  word = text::Bare(word);
  for (const std::string_view ending : {"'s", "’s"}) {
    if (word.ends_with(ending)) word.remove_suffix(ending.size());
  }
  return word;
}

}  // namespace

std::vector<std::string> SearchTerms(std::string_view text) {
  std::vector<std::string> terms;
  for (const std::string_view word : text::Words(text)) {
    const std::string_view term = Bare(word);
    // Counts characters and not bytes, so a lone "ä" is dropped like a lone "x". Only the
    // comparison is in lower case, which is why new fillers must be written that way. A text of
    // nothing but fillers gives an empty list.
    if (text::CountCharacters(term) > 1 && !Contains(kFillers, text::Lower(term))) terms.emplace_back(term);
  }
  return terms;
}

}  // namespace kesp::pipeline
