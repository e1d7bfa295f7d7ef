/*
 * Indexes names by their normalized text and finds the holders of a spoken one, by equal text or
 * by similar sound and spelling. Each distinct text is stored once, with its characters, its sound
 * code and a key for each time it was added. Both searches lower a holder's entry in `found` to
 * the earliest stage met, so they can share one table in either order. They take the spoken name
 * as it is, so it must be normalized beforehand.
 */
#include "people/names.h"

#include <algorithm>

#include "base/text.h"
#include "people/phonetic.h"
#include "people/similarity.h"

namespace kesp::people {
namespace {

// In whole percent of the longer text.
constexpr int kAlikeWhenSameSound = 75;
// For names that sound different: one wrong letter in seven passes, as 6 of 7 is over 85%, but one
// in six does not, at 83%.
constexpr int kAlike = 85;
constexpr int kAlikeWhenShort = 50;  // "Oma" is no Anna, though both are one n to a code of sounds

// Whether the code of a name's sounds tells little: one or two consonants.
bool IsShort(std::string_view code) {
  return std::ranges::count_if(code, [](char sound) { return sound != '0' && sound != ' '; }) <= 2;
}

struct StageRow {
  std::string_view text;
  int score;
};

// Indexed by the value of Stage, so the rows must keep the order of the enum. That order also
// ranks the stages: the earlier one wins in the searches, even at equal scores such as partial and
// learned_alias.
constexpr StageRow kStages[] = {
    {"self", 100},         {"exact", 95},    {"alias", 95},         {"company_contact", 0},
    {"pronunciation", 90}, {"partial", 85},  {"learned_alias", 85}, {"phonetic_fuzzy", 70},
    {"fuzzy", 60},         {"phonetic", 40}, {"pronoun", 0},        {"none", 0},
};

}  // namespace

std::string_view ToText(Stage stage) { return kStages[static_cast<size_t>(stage)].text; }

int Score(Stage stage) { return kStages[static_cast<size_t>(stage)].score; }

void NameIndex::Add(std::string_view name, size_t holder, Stage stage) {
  const std::string text = Normalize(name);
  if (text.empty()) return;
  // The size is the place that the new entry gets by the push below. A text already known gains
  // another key and no second entry.
  const auto [place, is_new] = by_text_.try_emplace(text, names_.size());
  if (is_new) names_.push_back({text::Characters(text), PhoneticCode(text), {}});
  names_[place->second].keys.push_back({holder, stage});
}

void NameIndex::FindExact(const std::string& name, Found& found) const {
  const auto place = by_text_.find(name);
  if (place == by_text_.end()) return;
  // For a holder not met yet, `found` must contain a later stage such as kNone, or the minimum
  // would hide this match.
  for (const Key& key : names_[place->second].keys) found[key.holder] = std::min(found[key.holder], key.stage);
}

void NameIndex::FindSimilar(const std::string& name, Found& found) const {
  const std::u32string characters = text::Characters(name);
  const std::string code = PhoneticCode(name);
  for (const Name& known : names_) {
    // Names without any code never count as sounding the same; they can still match by spelling.
    const bool same_sound = !code.empty() && code == known.code &&
                            (!IsShort(code) || RatioAtLeast(kAlikeWhenShort, characters, known.characters));
    // With the same sound, "Maier" and "Meier" agree in 4 of 5 letters, and 80% makes them
    // phonetic_fuzzy. "Mehr" reaches 60% of "Meier" and stays phonetic.
    const bool alike = RatioAtLeast(same_sound ? kAlikeWhenSameSound : kAlike, characters, known.characters);
    if (!same_sound && !alike) continue;
    const Stage stage = !same_sound ? Stage::kFuzzy : alike ? Stage::kPhoneticFuzzy : Stage::kPhonetic;
    for (const Key& key : known.keys) found[key.holder] = std::min(found[key.holder], stage);
  }
}

}  // namespace kesp::people
