/*
 * Adds features to a message by matching its text, and in places the verb that asked for it,
 * against word lists. Features reads text and verb, marks one feature after the other and notes
 * them together under V02; the helpers judge how the text begins or whether it only refers to
 * something. The text itself is not changed.
 */
#include "pipeline/verify/features.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/shared.h"

namespace kesp::pipeline::verify {
namespace {

// Each has a word list of its own.
constexpr std::string_view kListed[] = {
    "price", "commitment",   "cancellation", "complaint",     "emotion",
    "legal", "confidential", "attachment",   "time_critical",
};

using Tokens = std::span<const Token>;

// "Schick Anna" [den neuen Vertrag].
bool BeginsWithDocument(const Scene& scene, Tokens text) {
  constexpr size_t kNear = 3;
  const words::Phrases& command = scene.words["command"];
  // Nothing but command words and determiners may come before the noun. In "ich suche den Vertrag"
  // it is the fourth word, beyond the three that are looked at.
  for (const Token& token : text.first(std::min(text.size(), kNear))) {
    if (scene.words["verify:doc_noun"].Is(token.word)) return true;
    if (!command.Is(token.word) && !Contains(kDeterminers, token.word)) return false;
  }
  return false;
}

// "Schreib Anna" [das]: what that is, kesp would have to find out.
bool OnlyRefers(const Scene& scene, Tokens text) {
  const words::Phrases& references = scene.words["verify:reference_text"];
  // Without this an empty text would pass the loop and count as a reference.
  if (text.empty()) return false;
  while (!text.empty()) {
    const size_t count = references.At(text);
    if (count == 0) return false;
    text = text.subspan(count);
  }
  return true;
}

// "Max" [ist krank, ich hole ihn ab].
bool BeginsWithPerson(Scene& scene, std::string_view text, Tokens tokens) {
  // Needs at least one token. Features asks only after a pronoun was found in the text.
  return !scene.words["verify:self"].Is(tokens.front().word) &&
         PersonAt(scene, text, tokens, core::PersonPurpose::kMention) > 0;
}

}  // namespace

void Features(Scene& scene, Intent& message, std::string_view verb) {
  constexpr std::string_view kAsking[] = {"ask", "frag", "frage"};  // the recipient, who will know
  const std::string_view text = Said(message, "text");
  const std::vector<Token> tokens = words::Tokens(text);
  const bool asks = text.contains('?');
  const auto has = [&](std::string_view key) { return scene.words[key].In(text); };

  std::string added;
  const auto mark = [&](std::string_view feature, bool holds) {
    // A feature that the message has already is neither doubled nor noted, so "commitment" may be
    // tried twice.
    if (!holds || message.Has(feature)) return;
    message.features.emplace_back(feature);
    added.append(added.empty() ? "+" : ",+").append(feature);
  };
  for (const std::string_view feature : kListed) mark(feature, has(Format("feature:{}", feature)));
  // "Das passt" agrees to something, "Passt das?" does not.
  mark("commitment", !asks && has("feature:agreement"));
  mark("appointment", (has("verify:day") && has("verify:clock")) || (asks && has("verify:event_word")));
  mark("attachment", scene.words["verify:send_verb"].Is(verb) && BeginsWithDocument(scene, tokens));
  // A calculation is left to a recipient who is asked: "wie viel 3 mal 4 ist" needs new facts
  // after "schreib", but not after "frag".
  mark("new_facts", scene.words["verify:free_wording"].At(tokens) > 0 || OnlyRefers(scene, tokens) ||
                        (has("verify:calc_request") && !Contains(kAsking, verb)));
  // The order matters: the pronoun comes first, as BeginsWithPerson reads the first token.
  mark("wording_unsure",
       has("verify:recipient_pronoun") && !BeginsWithPerson(scene, text, tokens) && !NamesPerson(scene, text));
  if (!added.empty()) scene.Note("V02", added);
}

}  // namespace kesp::pipeline::verify
