/*
 * Finds the clause of a dictated message and has the language turn it into direct speech.
 * InDirectSpeech takes the clause from the spans of the message or, without them, from the first
 * word of the text. If the language cannot turn it, the text goes out without that first word and
 * is marked unsure; without a clause it stays as it was.
 */
#include "pipeline/words/reported.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline::words {
namespace {

std::optional<ReportedClause> ClauseOf(const core::Intent& message, std::string_view text, const Lexicon& lexicon) {
  const std::string word(Said(message, "clause"));
  if (word.empty()) return LeadingClause(text, lexicon);
  // A word in neither list means no clause, and the text is not searched for another.
  if (!lexicon["verify:reported"].Is(word) && !lexicon["verify:asked"].Is(word)) return std::nullopt;
  const std::string content(Said(message, "reported"));
  return ReportedClause{word, content.empty() ? std::string(text) : content};
}

}  // namespace

std::optional<ReportedClause> LeadingClause(std::string_view text, const Lexicon& lexicon) {
  const std::vector<Token> tokens = Tokens(text);
  if (tokens.empty() || !lexicon["verify:reported"].Is(tokens.front().word)) return std::nullopt;
  std::string_view content = text.substr(tokens.front().place.end);
  // For "dass," nothing is left and the find gives npos, more than remove_prefix may take; hence
  // the minimum.
  content.remove_prefix(std::min(content.find_first_not_of(",: "), content.size()));
  content = text::Trim(content);
  if (content.empty()) return std::nullopt;
  return ReportedClause{tokens.front().word, std::string(content)};
}

Wording InDirectSpeech(const core::Intent& message, std::string_view text, bool informal, const Lexicon& lexicon,
                       const core::ReportedSpeech& language) {
  const std::optional<ReportedClause> clause = ClauseOf(message, text, lexicon);
  if (!clause) return {std::string(text)};
  if (auto direct = language.Direct(clause->word, clause->content, Said(message, "person"), informal)) {
    return {*std::move(direct)};
  }
  const std::optional<ReportedClause> leading = LeadingClause(text, lexicon);
  const std::string_view rest = leading ? std::string_view(leading->content) : text::Trim(text);
  // The rest is empty only for a blank text, when the clause came from the spans.
  return {.text = rest.empty() ? clause->content : std::string(rest), .unsure = true};
}

bool IsInformal(std::string_view person_class) {
  constexpr std::string_view kInformal[] = {"self", "team", "private_trusted"};
  return Contains(kInformal, person_class);
}

}  // namespace kesp::pipeline::words
