/*
 * Checks the captures of a scene together and notes each change under V60. Two of the checks file
 * an utterance whose beginning is missing; they act only when every intent is a capture, and then
 * clear them all. The other two drop repeated captures and shorten titles, working on whatever
 * intents are left.
 */
#include "pipeline/verify/captures.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/need.h"

namespace kesp::pipeline::verify {
namespace {

std::string_view CapturedText(const Intent& intent) {
  return Said(intent, words::BuiltInCaptureSlot(intent.capability));
}

// No intents count as no captures. This also keeps GoesOn from filing an utterance again whose
// intents LostBeginning has cleared.
bool HasOnlyCaptures(const Scene& scene) {
  return !scene.intents.empty() && std::ranges::none_of(scene.intents, [](const Intent& intent) {
    return words::BuiltInCaptureSlot(intent.capability).empty();
  });
}

// Whether two captures have the same words, and neither says that it is another one by its person, time or list.
bool IsSame(const Intent& a, const Intent& b) {
  // A slot tells two captures apart only when both fill it. "Milch" for "morgen" and "Milch"
  // without a time are the same; "morgen" and "Montag" make two.
  constexpr std::string_view kTellsApart[] = {"list", "person", "time"};
  const auto is_other = [&](std::string_view slot) {
    const std::string_view in_a = Said(a, slot);
    const std::string_view in_b = Said(b, slot);
    return !in_a.empty() && !in_b.empty() && !text::EqualIgnoringCase(in_a, in_b);
  };
  return text::EqualIgnoringCase(text::OneLine(CapturedText(a)), text::OneLine(CapturedText(b))) &&
         std::ranges::none_of(kTellsApart, is_other);
}

// How much a capture says beside its words.
int Weight(const Intent& intent) {
  // A to-do with a time weighs 0 + 1 + 1 = 2, with a person as well 4; a note with none of these
  // weighs 0.
  const bool is_task = intent.capability == "reminder.create" || intent.capability == "todo.create";
  const bool is_addressed = !Said(intent, "list").empty() || !Said(intent, "person").empty();
  return 2 * is_addressed + !Said(intent, "time").empty() + is_task;
}

}  // namespace

void LostBeginning(Scene& scene) {
  constexpr std::string_view kReason = "the recording lost its beginning";
  const std::string_view text = text::Trim(scene.utterance.text);
  if (scene.background.request.mode != core::mode::kOneWay || !HasOnlyCaptures(scene)) return;
  // A colon with a space behind it, as in "... Aufgabe: Milch kaufen", leaves the captures alone.
  // The colon in "10:30" does not count.
  if ((!text.starts_with("...") && !text.starts_with("…")) || text.contains(": ")) return;
  const Intent& first = scene.intents.front();
  // Built before the intents are cleared, since it reads the first of them. The whole utterance
  // goes along, so the words of further captures are kept too.
  core::Action action{.capability = first.capability,
                      .params = {{"text", scene.utterance.text}},
                      .status = core::status::kInbox,
                      .reason = Format("V60: {}", kReason)};
  if (const std::string_view said = CapturedText(first); !said.empty()) {
    action.params.Set(std::string(words::BuiltInCaptureSlot(first.capability)), said);
  }
  scene.actions.push_back(std::move(action));
  scene.intents.clear();
  scene.Note("V60", kReason);
}

void GoesOn(Scene& scene) {
  constexpr std::string_view kReason = "continues something not heard";
  const std::span<const Token> tokens = scene.utterance.tokens;
  // For "Und Milch" one token is the conjunction, and "Milch" alone is no command, so it is filed.
  // A lone "Und" has nothing behind it and is filed without that question.
  const size_t count = scene.words["fragment:conjunction"].At(tokens);
  if (scene.background.may_continue || count == 0 || !HasOnlyCaptures(scene)) return;
  // "Und erinnere mich …" says all that it needs to.
  if (count < tokens.size() && OwnCommand(scene, scene.utterance.text.substr(tokens[count].place.start))) return;
  scene.intents.clear();
  scene.Note("V60", kReason);
  scene.ToInbox(Format("V60: {}", kReason));
}

void CapturedTwice(Scene& scene) {
  std::vector<Intent> kept;
  for (Intent& intent : scene.intents) {
    // Intents without captured words are never compared, so two device orders both stay.
    const auto first = CapturedText(intent).empty()
                           ? kept.end()
                           : std::ranges::find_if(kept, [&](const Intent& other) { return IsSame(other, intent); });
    if (first == kept.end()) {
      kept.push_back(std::move(intent));
      continue;
    }
    // The heavier one takes the place of the earlier, which keeps the order; on a tie the earlier
    // stays.
    if (Weight(intent) > Weight(*first)) *first = std::move(intent);
    scene.Note("V60", "second capture of the same words dropped");
  }
  scene.intents = std::move(kept);
}

void NeedPhrase(Scene& scene) {
  for (Intent& intent : scene.intents) {
    if (intent.capability != "reminder.create" && intent.capability != "todo.create") continue;
    // A copy, because the span is overwritten below while the shortened task is still in use.
    const std::string title(Said(intent, "title"));
    const std::string_view task = words::WithoutNeed(title, scene.words);
    if (task == title) continue;
    intent.spans["title"] = task;
    scene.Note("V60", "need phrase cut from the title");
  }
}

}  // namespace kesp::pipeline::verify
