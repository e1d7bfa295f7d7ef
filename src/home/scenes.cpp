/*
 * Finds what a spoken mode means in two passes: the modes of the settings by equal name and, only
 * when none matches, the scenes and scripts of the home by score. SceneOf runs both over the forms
 * that Forms makes of the phrase, and ends in one thing, a question between close ones or the
 * refusal "no_mode". ModeNamed uses the first pass alone and does not try the phrase without its
 * mode word.
 */
#include "home/scenes.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "home/guard.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

constexpr std::string_view kScenes[] = {"scene", "script"};
constexpr double kMayBeMeant = 0.6;

// The phrase, and without the word for a mode that it ends in: "abendmodus" and "abend".
std::vector<std::string> Forms(const Vocabulary& words, std::string_view phrase) {
  std::vector<std::string> forms = {words.WithoutFillers(people::Normalize(phrase))};
  // The first suffix that fits ends the search, so the order of mode_suffixes counts. A phrase
  // that is nothing but the suffix keeps its one form.
  for (const std::string& suffix : words.mode_suffixes) {
    if (!forms.front().ends_with(suffix)) continue;
    const std::string_view base = std::string_view(forms.front()).substr(0, forms.front().size() - suffix.size());
    if (!text::Trim(base).empty()) forms.emplace_back(text::Trim(base));
    break;
  }
  return forms;
}

const std::pair<const std::string, Mode>* ModeCalled(const Request& request, const std::vector<std::string>& forms) {
  // The full form is tried on each mode before the shorter one, so a mode called "abendmodus" wins
  // over one called "abend".
  for (const std::string& form : forms) {
    const auto is_it = [&](const auto& mode) { return people::Joined(mode.first) == people::Joined(form); };
    const auto mode = std::ranges::find_if(request.settings.modes, is_it);
    if (mode != request.settings.modes.end()) return &*mode;
  }
  return nullptr;
}

}  // namespace

const Mode* ModeNamed(const Request& request, std::string_view phrase) {
  const auto* const mode = ModeCalled(request, {request.words().WithoutFillers(people::Normalize(phrase))});
  return mode != nullptr ? &mode->second : nullptr;
}

Step<Found> SceneOf(const Request& request, std::string_view phrase) {
  const std::vector<std::string> forms = Forms(request.words(), phrase);
  Found found = {.label = std::string(phrase)};
  if (const auto* const named = ModeCalled(request, forms)) {
    const Mode& mode = named->second;
    const Thing* const thing = request.home.Find(mode.light.empty() ? mode.entity : mode.light);
    // A mode that names something the home lacks is refused here and does not fall through to the
    // scenes.
    if (thing == nullptr) return Refuse("no_mode", found);
    found.things = {thing};
    if (!mode.light.empty() && mode.kelvin > 0) found.data.Set("color_temp_kelvin", mode.kelvin);
    if (!mode.light.empty() && mode.brightness > 0) found.data.Set("brightness_pct", mode.brightness);
    return found;
  }

  const Calling calling(request, forms);
  std::vector<std::pair<double, const Thing*>> scenes;
  for (const Thing& thing : request.home.things()) {
    if (!Contains(kScenes, thing.entity->Domain())) continue;
    if (const double score = calling.ScoreOf(thing); score >= kMayBeMeant) scenes.emplace_back(score, &thing);
  }
  std::ranges::stable_sort(scenes, std::ranges::greater(), [](const auto& scene) { return scene.first; });
  // Scores from 0.6 up only make a rival; the best has to reach kWellNamed as well.
  if (scenes.empty() || scenes.front().first < kWellNamed) return Refuse("no_mode", found);

  const auto& [best, thing] = scenes.front();
  // A single candidate is still asked about when MayAct denies it.
  if ((scenes.size() == 1 || best - scenes[1].first >= kClearGap) && calling.MayAct(*thing)) {
    return Found{.things = {thing}, .label = thing->entity->name};
  }
  std::vector<const Thing*> close;
  for (const auto& [score, scene] : scenes) {
    if (score >= best - kClearGap) close.push_back(scene);
  }
  return AskWhich(close, found);
}

}  // namespace kesp::home
