/*
 * Cuts each sentence wherever a joining word or mark is followed by words that begin a new command
 * or question. Clauses walks the gaps between tokens, IsBeside skips the words that merely join,
 * and Opens decides whether the rest starts a clause. A joint without such an opening stays inside
 * its clause, so "Milch und Brot" is not torn apart.
 */
#include "pipeline/verify/clauses.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

// With these and further words a command or question begins.
constexpr std::string_view kOpeners[] = {
    "question",
    "request",
    "title:lead",
    "verb_first",
    "verify:call_verb",
    "verify:delete_verb",
    "verify:event_verb",
    "verify:imperative",
    "verify:message_verb",
    "verify:polite",
    "verify:reminder_word",
};
// German and English verbs are tried together, whichever lexicon is passed in.
constexpr std::string_view kVerbs[] = {
    "dimm",   "dimme",   "dreh",   "drehe",  "fahr",    "fahre",   "füg",      "füge",     "merk",      "merke",
    "notier", "notiere", "öffne",  "schalt", "schalte", "schließ", "schließe", "speicher", "speichere", "spiel",
    "spiele", "start",   "starte", "stopp",  "stoppe",  "weck",    "wecke",    "zeig",     "zeige",

    "close",  "dim",     "lock",   "open",   "pause",   "play",    "read",     "remind",   "resume",    "save",
    "show",   "shut",    "stop",   "switch", "turn",    "unlock",  "wake",
};

bool Joins(const Token& token) {
  constexpr std::string_view kConjunctions[] = {"aber", "and", "anschließend", "but",  "danach",  "dann",
                                                "oder", "or",  "plus",         "then", "sondern", "und"};
  return Contains(kConjunctions, token.word);
}

// "…, just tell Bob"
bool IsBeside(const Token& token) {
  constexpr std::string_view kBeside[] = {"einfach", "instead", "just", "lieber", "nur", "rather", "stattdessen"};
  return Joins(token) || Contains(kConnectors, token.word) || Contains(kBeside, token.word);
}

// `rest` must not be empty, as its first token is read at once.
bool Opens(std::span<const Token> rest, const Utterance& utterance, const words::Lexicon& lexicon) {
  static const words::Phrases verbs(kVerbs);
  constexpr size_t kEnough = 10;  // words that tell how a clause begins
  const Span& first = rest.front().place;
  // Ends at the tenth word, or at the last one when fewer are left.
  const Span start = {first.start, rest[std::min(rest.size(), kEnough) - 1].place.end};
  // Comes before the test for capitals, so that "Notiz: Anna kommt" can open a clause although its
  // first word is a capitalized noun.
  if (lexicon.CaptureKeyword(start.In(utterance.text))) return true;
  return !text::IsCapitalized(first.In(utterance.text)) &&  // "Brief und Mail", "Anna and Will"
         (verbs.At(rest) > 0 ||
          std::ranges::any_of(kOpeners, [&](std::string_view key) { return lexicon[key].At(rest) > 0; }));
}

}  // namespace

std::vector<Span> Clauses(const Utterance& utterance, std::span<const Span> together, const words::Lexicon& lexicon) {
  std::vector<Span> clauses;
  for (const Span& sentence : utterance.sentences) {
    clauses.push_back(sentence);
    const std::span<const Token> tokens = utterance.Within(sentence);
    // Starts at the second token, since a cut needs a word on each side.
    for (size_t i = 1; i < tokens.size(); ++i) {
      // Taken before the joining words are skipped. In "Licht aus und ruf Anna an" it lies between
      // "aus" and "und", so the left clause ends at "aus", the right one starts at "ruf", and
      // "und" falls to neither.
      const Span gap = {tokens[i - 1].place.end, tokens[i].place.start};
      if (!HasMark(gap.In(utterance.text), U",;–") && !Joins(tokens[i])) continue;
      while (i + 1 < tokens.size() && IsBeside(tokens[i])) ++i;
      const bool inside = std::ranges::any_of(together, [&](const Span& place) { return place.Holds(gap); });
      if (inside || !Opens(tokens.subspan(i), utterance, lexicon)) continue;
      // The last clause reaches to the end of its sentence until a cut shortens it; the new one
      // takes over that end.
      clauses.back().end = gap.start;
      clauses.push_back({tokens[i].place.start, sentence.end});
    }
  }
  return clauses;
}

}  // namespace kesp::pipeline::verify
