/*
 * Sorts an utterance into question, statement, a mix of both or small talk, by counting words.
 * Classify splits it into sentences, drops greetings at the start, and adds the words of each
 * sentence to those that ask or those that tell. IsClearQuestion is stricter: it builds on
 * Classify and then refuses names of captures, polite requests and labels.
 */
#include "pipeline/words/sentence.h"

#include <algorithm>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "models/small_talk.h"
#include "pipeline/words/answer_words.h"

namespace kesp::pipeline::words {
namespace {

// A colon that parts a label from what follows, unlike that of "8:30".
bool HasLabel(std::string_view sentence) {
  // A colon counts when at least one side is no digit or the edge of the text.
  static const Expression label(R"((?:^|\D):|:(?:\D|$))");
  return label.In(sentence);
}

bool OpensQuestion(std::string_view sentence, std::span<const Token> tokens, const Lexicon& lexicon) {
  if (lexicon["question"].At(tokens) > 0 && HasLabel(sentence)) return false;  // "Was wir noch brauchen: Milch"
  constexpr std::string_view kOpeners[] = {"question", "question:opener", "request"};
  // `tokens` must not be empty here; Classify skips such sentences. Behind a lone "please" word
  // they may be, and then no list fits.
  if (Contains(kPlease, tokens.front().word)) tokens = tokens.subspan(1);
  // A verb of this list asks only with a subject behind it; otherwise the sentence is no question,
  // whatever the other lists say.
  if (lexicon["verb_first:note"].At(tokens) > 0) return lexicon["verb_first:subject"].At(tokens.subspan(1)) > 0;
  return lexicon["verb_first"].At(tokens) > 0 ||
         std::ranges::any_of(kOpeners, [&](std::string_view key) { return lexicon[key].At(tokens) > 0; });
}

}  // namespace

std::string_view ToText(SentenceClass sentence_class) {
  constexpr std::string_view kTexts[] = {"question", "mixed", "statement", "small_talk"};
  // The class is the index, so these texts must stay in the order of the enumerators.
  return kTexts[static_cast<size_t>(sentence_class)];
}

SentenceClass Classify(std::string_view utterance, const Lexicon& lexicon) {
  constexpr size_t kExplanation = 6;  // the most words beside a question that leave it one
  constexpr size_t kTooFew = 2;       // words to tell anything
  size_t all = 0;                     // words, and those that ask or tell something
  size_t asking = 0;
  size_t telling = 0;
  for (const Span& place : Split(utterance)) {
    const std::string_view sentence = place.In(utterance);
    const std::vector<Token> tokens = Tokens(sentence);
    // Greetings are dropped until a word has counted, so one that is a sentence of its own does
    // not keep the next from being stripped.
    const std::span<const Token> said = all == 0 ? lexicon.WithoutGreeting(tokens) : tokens;
    all += said.size();
    if (said.empty()) continue;
    if (sentence.ends_with('?') || OpensQuestion(sentence, said, lexicon)) {
      asking += said.size();
    } else if (!IsSmallTalk(sentence)) {
      // Small talk counts in `all` but on neither side.
      telling += said.size();
    }
  }
  if (telling == 0) return asking > 0 ? SentenceClass::kQuestion : SentenceClass::kSmallTalk;
  if (all <= kTooFew) return SentenceClass::kSmallTalk;
  if (asking == 0) return SentenceClass::kStatement;
  // A question with six telling words beside it stays a question; with seven it is mixed.
  return telling <= kExplanation ? SentenceClass::kQuestion : SentenceClass::kMixed;
}

bool IsClearQuestion(std::string_view utterance, const Lexicon& lexicon) {
  if (Classify(utterance, lexicon) != SentenceClass::kQuestion || lexicon.CaptureKeyword(utterance)) return false;
  const std::vector<Token> tokens = Tokens(utterance);
  const std::span<const Token> said = lexicon.WithoutGreeting(tokens);
  // An opener decides before the check for politeness, and needs no question mark.
  if (lexicon["question:opener"].At(said) > 0) return true;
  if (said.empty() || lexicon["question:polite"].At(said) > 0) return false;  // "Kannst du das Licht ausmachen?"
  return text::Trim(utterance).ends_with('?') && !HasLabel(utterance);        // "Notiz für Anna: …"
}

bool IsSmallTalk(std::string_view sentence, size_t others) {
  constexpr size_t kMostWords = 4;
  // The count comes first, so longer sentences never reach the model.
  return Tokens(sentence).size() <= kMostWords && models::IsSmallTalk(sentence, others);
}

bool IsTimeWord(std::string_view word) {
  constexpr std::string_view kTimeWords[] = {"clock", "date",    "datum", "day",     "o'clock",   "spät", "tag",
                                             "time",  "weekday", "uhr",   "uhrzeit", "wochentag", "zeit"};
  return Contains(kTimeWords, word);
}

}  // namespace kesp::pipeline::words
