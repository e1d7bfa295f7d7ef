/*
 * Carries an understanding through one of two ordered lists of checks. Both entry points differ
 * only in the list they hand to Run, which builds a Scene, lets the checks change its intents and
 * actions in place, and moves what is left into the result.
 */
#include "pipeline/verify/verify.h"

#include "pipeline/verify/order.h"
#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {
namespace {

void Ask(Scene& scene, const Check& check) {
  if (const auto* all = std::get_if<void (*)(Scene&)>(&check)) return (*all)(scene);
  // The iterator is held across the call, so a check of a single intent must not add to or remove
  // from scene.intents itself. It returns false to have its intent erased here.
  for (auto intent = scene.intents.begin(); intent != scene.intents.end();) {
    bool stays = true;
    if (const auto* repair = std::get_if<void (*)(Scene&, Intent&)>(&check)) {
      (*repair)(scene, *intent);
    } else {
      stays = std::get<bool (*)(Scene&, Intent&)>(check)(scene, *intent);
    }
    intent = stays ? intent + 1 : scene.intents.erase(intent);
  }
}

Verified Run(std::span<const Check> order, const core::Understanding& understanding, const Background& background,
             core::Trace& trace) {
  Scene scene(understanding, background, trace);
  for (const Check& check : order) {
    // Once the scene has ended the remaining checks are skipped, but the result is still put
    // together below.
    if (!scene.ended()) Ask(scene, check);
  }
  Verified verified{understanding, std::move(scene.actions)};
  verified.understanding.intents = std::move(scene.intents);
  // Set anew from what is left: an understanding that lost its last intent is out of scope, even
  // if actions remain.
  verified.understanding.out_of_scope = verified.understanding.intents.empty();
  // The model's reply is for an utterance of which nothing was understood.
  if (!verified.understanding.out_of_scope || !verified.actions.empty()) verified.understanding.reply.clear();
  return verified;
}

}  // namespace

Verified GuardContent(const core::Understanding& understanding, const Background& background, core::Trace& trace) {
  return Run(kContentOrder, understanding, background, trace);
}

Verified CaptureChecks(const core::Understanding& understanding, const Background& background, core::Trace& trace) {
  return Run(kCaptureOrder, understanding, background, trace);
}

}  // namespace kesp::pipeline::verify
