/*
 * Cuts an utterance once into words, sentences, lead and capture, then finds words and sentences
 * by byte offset.
 */
#include "pipeline/verify/utterance.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::pipeline::verify {

Lead LeadPolite(std::span<const Token> tokens, const words::Lexicon& lexicon) {
  const words::Phrases& greetings = lexicon["greeting"];
  const words::Phrases& polite_phrases = lexicon["verify:polite"];
  Lead lead;
  while (true) {
    const std::span<const Token> rest = tokens.subspan(lead.count);
    const size_t polite = polite_phrases.At(rest);
    const size_t count = std::max(polite, greetings.At(rest));
    if (count == 0) return lead;
    lead.count += count;
    // A polite phrase counts even where a longer greeting at the same place sets the length.
    lead.polite = lead.polite || polite > 0;
  }
}

// The lead is read from the tokens, so they must stay declared before it.
Utterance::Utterance(std::string_view text, const words::Lexicon& lexicon)
    : text(text),
      tokens(words::Tokens(text)),
      sentences(words::Split(text)),
      lead(LeadPolite(tokens, lexicon)),
      capture(lexicon.CaptureKeyword(text)) {}

std::span<const Token> Utterance::Within(const Span& part) const {
  const auto first =
      std::ranges::lower_bound(tokens, part.start, {}, [](const Token& token) { return token.place.start; });
  const auto last = std::ranges::upper_bound(tokens, part.end, {}, [](const Token& token) { return token.place.end; });
  // A part inside one word puts first behind last: for a word at 0 to 5 and the part 2 to 3, first
  // is 1 and last is 0. The result views the tokens and must not outlive them.
  return first < last ? std::span(first, last) : std::span<const Token>();
}

Span Utterance::SentenceOf(size_t position) const {
  const auto sentence =
      std::ranges::find_if(sentences, [&](const Span& span) { return span.start <= position && position < span.end; });
  return sentence == sentences.end() ? Span{position, position} : *sentence;
}

}  // namespace kesp::pipeline::verify
