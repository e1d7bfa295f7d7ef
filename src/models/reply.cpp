/*
 * Sorts a model's reply into handing on, failing or answering, by looking for fixed phrases in its
 * normalized form. Judged tests the marks first, then whether anything is left once fillers are
 * taken out, and only then makes the original reply speakable. The normalized text serves for the
 * decision alone; what is spoken comes from the untouched reply.
 */
#include "models/reply.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/text.h"
#include "models/small_talk.h"
#include "models/speakable.h"

namespace kesp::models {
namespace {

// All in the form that Normal gives them.
constexpr std::string_view kForAgent[] = {"[zededa]", "zededa can take", "zededa kann das"};

// Our own orders, given back as an answer.
constexpr std::string_view kNoAnswers[] = {
    "ask whether to hand it over",
    "whether to hand it over",
    "out_of_scope",
    "frag ob du es weitergeben sollst",
    "fragen ob du es weitergeben sollst",
    "i'm here to help with tasks",
    "ich bin hier um dir bei aufgaben",
    "but i can't tell one",
};

// Of those that begin alike, the longest stands first.
constexpr std::string_view kFillers[] = {
    "great thanks what can i do for you",
    "how are you",
    "how can i assist you today",
    "how can i assist you",
    "how can i help you today",
    "how can i help you",
    "what can i do for you",
    "gut danke was kann ich für dich tun",
    "wie geht's",
    "wie gehts",
    "wie kann ich dir heute helfen",
    "wie kann ich dir helfen",
    "was kann ich für dich tun",
    "can i help you with something else",
    "need help with something else",
    "hey there",
    "is there anything else",
    "anything else i can help with",
    "kann ich dir sonst helfen",
    "sonst noch was",
};

std::string WithoutFillers(std::string_view normal) {
  std::string rest;
  while (!normal.empty()) {
    const std::string_view filler = PhraseAt(normal, kFillers);
    // Relies on a space after every word, the last one too: without it find would give npos, the
    // length would wrap to 0 and the loop would never end.
    const size_t length = filler.empty() ? normal.find(' ') + 1 : filler.size() + 1;
    if (filler.empty()) rest += normal.substr(0, length);
    normal.remove_prefix(length);
  }
  return rest;
}

// One word says something ("Paris.", "8."), unless it is a mark or merely polite.
bool SaysSomething(const std::string& normal) {
  const std::string rest = WithoutFillers(normal);
  // An empty rest passes as a word as well, since npos + 1 is 0; the last line then turns it down.
  const bool is_word = rest.find(' ') + 1 == rest.size();
  if (!is_word || rest.find_first_of("0123456789") != std::string::npos) return true;
  // A lone word counts only if it was the whole reply: "gerne wie kann ich dir helfen " leaves
  // "gerne ", which differs from what came in, so it says nothing.
  return !rest.empty() && rest == normal && !rest.starts_with('[') && !IsSmallTalk(rest);
}

}  // namespace

core::Answer Judged(std::string_view reply, std::string_view question) {
  const std::string normal = Normal(reply);
  const auto holds = [&](std::string_view words) { return normal.contains(words); };
  // The marks go before all else, so a reply that has text beside "[live]" is still handed on and
  // its text dropped.
  if (holds("[live]") || normal == "live ") return {.kind = "live"};
  if (std::ranges::any_of(kForAgent, holds) || normal == "zededa ") return {.kind = "agent"};
  const bool answers =
      !normal.empty() && std::ranges::none_of(kNoAnswers, holds) && (IsSmallTalk(question) || SaysSomething(normal));
  const std::string_view said = text::Trim(reply);
  const bool is_list = said.ends_with(']');  // "[2, 5]" is no mark of sources: somebody asked for numbers
  std::string text = is_list ? std::string(said) : Speakable(said, SIZE_MAX);
  // Text can be empty even for a reply that passed, when Speakable leaves nothing of it, as of a
  // bare link.
  if (!answers || text.empty()) return {.kind = "cannot"};
  return {.kind = "answer", .text = std::move(text)};
}

}  // namespace kesp::models
