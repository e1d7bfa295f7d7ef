/*
 * Finds out whether an utterance corrects what was done just before, and what it puts in its
 * place. JustDone supplies the card to correct, and Instead cuts the words of correction from the
 * front of the utterance. Neither calls the other or changes anything, so a caller needs both
 * answers before it may redo an action.
 */
#include "pipeline/road/just_done.h"

#include <algorithm>
#include <vector>

#include "base/expression.h"
#include "core/request.h"
#include "core/session.h"
#include "pipeline/words/answer.h"

namespace kesp::pipeline {

// The context must hold both the request and the session, as both are dereferenced unchecked.
store::Cards::CardPtr JustDone(const Parts& parts, const Context& ctx) {
  const core::Request& request = *ctx.Get<core::Request>();
  const store::Cards::CardPtr last = parts.cards.Card(ctx.Get<core::Session>()->last_card);
  if (last == nullptr || !last->trace || !last->trace->understood) return nullptr;
  // An age of exactly the dialog window still counts.
  const bool is_own =
      request.recorded_at - last->recorded_at <= parts.windows.dialog && last->speaker == request.speaker;
  // Equal counts let a caller pair actions with intents by position.
  return is_own && last->actions.size() == last->trace->understood->intents.size() ? last : nullptr;
}

std::string Instead(std::string_view utterance, const words::Lexicon& lexicon) {
  // Takes several sighs in a row, as in "Ach, warte, nein". White space must follow each, so a
  // bare "Halt" stays.
  static const Expression kSigh(
      R"((?i)^\s*(?:(?:ach|oh|ups|äh|ähm|halt|moment|warte|sorry|oops|hm|um|uh|wait)\b[,.!]*\s+)+)");
  static const Expression kWithoutNo(
      R"((?i)^\s*(?:ich\s+mein(?:t)?e|(?:doch|lieber|besser)|i\s+meant?|actually|make\s+(?:it|that))[,:]?\s)");
  const std::optional<Match> sigh = kSigh.Find(utterance);
  const std::string_view said = utterance.substr(sigh ? (*sigh)[0].size() : 0);
  const std::string_view behind = words::BehindNo(said);
  // An unchanged length means that no "no" was found; then one of the openers above must show that
  // it is a correction. These are not cut off here: that is left to the skip words below.
  if (behind.size() == said.size() && !kWithoutNo.In(said)) return "";
  const std::vector<words::Token> tokens = words::Tokens(behind);
  const auto first = std::ranges::find_if_not(
      tokens, [&](const words::Token& token) { return lexicon["verify:correction_skip"].Is(token.word); });
  // Cuts at the place of the first word that is no skip word, so the rest keeps its spelling and
  // punctuation: "doch lieber um elf" gives "um elf".
  if (first != tokens.end()) return std::string(behind.substr(first->place.start));
  return tokens.size() == 1 && tokens[0].word == "an" ? "an" : "";  // "Nein, an" of a lamp
}

}  // namespace kesp::pipeline
