#include "pipeline/verify/web.h"

#include <algorithm>

#include "pipeline/verify/shared.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kMessages = "query.messages";
constexpr std::string_view kNews = "query.news";

// Whether such a word was said, and not with another command: "Setz Milch auf meine Liste, und was gibt es Neues?"
bool IsSaid(Scene& scene, const Intent& intent, std::string_view key) {
  return std::ranges::any_of(scene.words[key].Find(scene.utterance.text), [&](const Span& place) {
    const Span clause = scene.ClauseOf(place.start);
    return std::ranges::none_of(
        scene.intents, [&](const Intent& other) { return &other != &intent && StandsIn(scene, other, clause); });
  });
}

}  // namespace

bool WebChecks(Scene& scene, Intent& intent) {
  const auto is_understood = [&](std::string_view capability) {
    return std::ranges::any_of(scene.intents, [&](const Intent& other) { return other.capability == capability; });
  };
  const bool is_search = intent.capability == kNews || intent.capability == "query.web";
  // Only what is asked alone gets another answer instead.
  if (is_search && scene.intents.size() == 1 && !scene.words["verify:news"].In(scene.utterance.text)) {
    scene.Note("V32", "no news or search word: answered instead");
    return false;
  }
  if (is_understood(kMessages) == is_understood(kNews)) return true;  // who asks for both was understood

  const bool personal = IsSaid(scene, intent, "verify:personal_messages");
  const bool world = IsSaid(scene, intent, "verify:world_news");
  if (intent.capability == kMessages && world && !personal && Said(intent, "person").empty() &&
      Said(intent, "account").empty()) {
    intent = {.capability = std::string(kNews)};
    scene.Note("V33", "the news, not personal messages");
  } else if (intent.capability == kNews && personal && !world && Said(intent, "topic").empty()) {
    intent = {.capability = std::string(kMessages), .spans = {{"scope", "new"}}};
    scene.Note("V33", "personal messages, not the news");
  }
  return true;
}

}  // namespace kesp::pipeline::verify
