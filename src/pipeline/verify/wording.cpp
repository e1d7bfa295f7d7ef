#include "pipeline/verify/wording.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

// What a command cannot do without.
struct Licence {
  std::string_view capability;
  std::string_view words;  // the key of their list
  std::string_view missing;
  bool doubted = true;  // or dropped: whoever said it wanted something else
};
constexpr Licence kLicences[] = {
    {"agent.delegate", "verify:delegate_word", "no task for the agent"},
    {"device.off", "verify:device_word", "no device word"},
    {"device.on", "verify:device_word", "no device word"},
    {"feedback", "verify:feedback_word", "no feedback word: not feedback", false},
    {"light.set", "verify:device_word", "no device word"},
    {"list.add", "verify:list_word", "no list named"},
    {"message.send", "verify:message_verb", "no message verb"},
    {"query.device_state", "verify:device_word", "no device word: answered", false},
};

// Whether such a word was said, and not in the words of another intent: "Schreib Anna, dass das Licht an ist".
bool WasSaid(Scene& scene, const Intent& intent, const words::Phrases& phrases) {
  return std::ranges::any_of(phrases.Find(scene.utterance.text), [&](const Span& place) {
    const Intent* const holder = Holder(scene, place);
    return holder == nullptr || holder == &intent;
  });
}

// "Grüß Anna von mir", "Wish Mom a happy birthday".
bool Greets(Scene& scene, const Intent& intent) {
  constexpr std::string_view kVerbs[] = {"gratulier", "gratuliere", "grüß",  "grüße", "wünsch",
                                         "wünsche",   "say",        "thank", "wish"};
  static const words::Phrases verbs(kVerbs);
  return intent.capability == "message.send" && WasSaid(scene, intent, verbs);
}

// "Kauf Milch und Brot"
bool Buys(Scene& scene, const Intent& intent) {
  constexpr std::string_view kVerbs[] = {"besorg", "besorge", "buy",   "get",    "hol",
                                         "hole",   "kauf",    "kaufe", "kaufen", "pick up"};
  static const words::Phrases verbs(kVerbs);
  return intent.capability == "list.add" && WasSaid(scene, intent, verbs);
}

// "Starte Robby", "Close the skylight": what people call their devices no list knows.
bool Steers(Scene& scene, const Intent& intent) {
  constexpr std::string_view kVerbs[] = {"arm",     "close",    "fahr",   "fahre",  "lock",  "open",   "play",
                                         "schließ", "schließe", "spiel",  "spiele", "start", "starte", "stop",
                                         "stopp",   "stoppe",   "unlock", "zieh",   "ziehe", "öffne"};
  static const words::Phrases verbs(kVerbs);
  return intent.capability.starts_with("device.") && !scene.Places(Said(intent, "target")).empty() &&
         WasSaid(scene, intent, verbs);
}

bool IsLicensed(Scene& scene, const Intent& intent, const Licence& licence) {
  if (intent.capability == "list.add" && (scene.utterance.capture || IsNamed(scene, scene.background.lists)))
    return true;
  if (intent.capability == "agent.delegate" && IsNamed(scene, scene.background.agents)) return true;
  return WasSaid(scene, intent, scene.words[licence.words]) || Greets(scene, intent) || Buys(scene, intent) ||
         Steers(scene, intent);
}

// A room that the model guessed. It may stand within a word: "Mach das Küchenlicht an".
void SpokenRoom(Scene& scene, Intent& intent) {
  constexpr std::string_view kInRooms[] = {"device.off", "device.on", "light.set"};
  if (!Contains(kInRooms, intent.capability)) return;
  const std::string area = text::Lower(Said(intent, "area"));
  if (text::Lower(scene.utterance.text).contains(area)) return;
  intent.spans.erase("area");
  intent.spans.erase("where");
  scene.Note("V47", "room not in the utterance: dropped");
}

}  // namespace

bool Licensed(Scene& scene, Intent& intent) {
  const auto* const licence = std::ranges::find(kLicences, intent.capability, &Licence::capability);
  if (licence == std::end(kLicences)) return true;
  if (!IsLicensed(scene, intent, *licence)) {
    if (licence->doubted) return scene.Demote(intent, "V03", licence->missing);
    scene.Note("V03", licence->missing);
    return false;
  }
  SpokenRoom(scene, intent);
  return true;
}

}  // namespace kesp::pipeline::verify
