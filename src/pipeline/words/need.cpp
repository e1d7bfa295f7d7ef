/*
 * Cuts the words that say who must do something from a title, either a listed lead at its start or
 * a German clause with its verb at the end.
 */
#include "pipeline/words/need.h"

#include <vector>

#include "base/contains.h"

namespace kesp::pipeline::words {

std::string_view WithoutNeed(std::string_view title, const Lexicon& lexicon) {
  constexpr std::string_view kWho[] = {"ich", "wir"};
  constexpr std::string_view kMust[] = {"muss", "müssen", "soll", "sollen", "sollte", "sollten"};
  constexpr size_t kLeast = 2;  // words that tell what
  const std::vector<Token> tokens = Tokens(title);
  const size_t lead = lexicon["title:lead"].At(tokens);
  if (lead > 0) return tokens.size() < lead + kLeast ? title : title.substr(tokens[lead].place.start);

  // Behind "dass" the verb comes last.
  if (tokens.size() < kLeast + 2 || !Contains(kWho, tokens.front().word) || !Contains(kMust, tokens.back().word)) {
    return title;
  }
  // "ich noch Milch kaufen muss" gives "Milch kaufen"; in "ich noch einkaufen muss", with four
  // tokens, "noch" stays so that two words are left.
  const size_t first = tokens[1].word == "noch" && tokens.size() > kLeast + 2 ? 2 : 1;
  return Span{tokens[first].place.start, tokens[tokens.size() - 2].place.end}.In(title);
}

}  // namespace kesp::pipeline::words
