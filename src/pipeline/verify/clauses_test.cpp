/*
 * Checks the cuts made by Clauses by writing its spans as one string with " | " between them.
 * Words that belong to no clause are missing from that string, so a wrong border shows up as well
 * as a wrong number of parts.
 */
#include "pipeline/verify/clauses.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

// The returned function keeps a reference to the lexicon and a view of `dictated`; both must
// outlive it.
std::function<std::string(std::string_view)> Parting(const words::Lexicon& lexicon, std::string_view dictated) {
  return [&lexicon, dictated](std::string_view text) {
    const Utterance utterance(text, lexicon);
    std::string told;
    for (const Span& clause : Clauses(utterance, words::Places(text, dictated), lexicon)) {
      told.append(told.empty() ? "" : " | ").append(clause.In(text));
    }
    return told;
  };
}

TEST(Clauses, HaveOneCommandEach) {
  // The expected parting comes first, then the utterances that lead to it. "Brief und Mail" stays
  // whole because "Mail" is capitalized, and the "und" before "ruf Oma an" because it lies in the
  // dictated place.
  core::Expect(
      Parting(words::German(), "kauf Milch und ruf Oma an"),
      {{"Mach das Licht aus | ruf Anna an", {"Mach das Licht aus und ruf Anna an", "Mach das Licht aus, ruf Anna an"}},
       {"Erinnere mich an den Ofen | was steht an?", {"Erinnere mich an den Ofen, und was steht an?"}},
       {"Licht aus. | Milch und Brot kaufen", {"Licht aus. Milch und Brot kaufen"}},
       {"Stell den Wecker | Notiz: Anna kommt", {"Stell den Wecker und dann noch Notiz: Anna kommt"}},
       {"Schreib Anna: kauf Milch und ruf Oma an | mach das Licht aus",
        {"Schreib Anna: kauf Milch und ruf Oma an, und mach das Licht aus"}},
       {"Schick Max einen Brief und Mail", {"Schick Max einen Brief und Mail"}},
       {"", {""}}});
  core::Expect(Parting(words::English(), ""), {{"Text Anna and Will that I'm late | turn off the lights",
                                                {"Text Anna and Will that I'm late and turn off the lights"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
