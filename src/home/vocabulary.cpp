/*
 * Answers what a short phrase says from lists of words, and merges the lists of several languages
 * into the one vocabulary that is asked. A question first normalizes, joins or splits the phrase
 * and then compares it with the words as they are stored. That works because Merge has normalized
 * them beforehand: "Türen" is stored as "tueren" and would otherwise not be found. Rooms are the
 * exception: Merge copies them as written, and IsPlaceWord normalizes them when it compares.
 */
#include "home/vocabulary.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using people::Joined;
using people::Normalize;
using people::Tokens;
using Words = Vocabulary::Words;

// Merge walks these members, so a list of words that is not named here stays empty in the merged
// vocabulary. The maps are merged one by one in Merge itself.
constexpr Words Vocabulary::* kLists[] = {
    &Vocabulary::generic,      &Vocabulary::all,           &Vocabulary::fillers,    &Vocabulary::device_nouns,
    &Vocabulary::light_nouns,  &Vocabulary::percent,       &Vocabulary::kelvin,     &Vocabulary::brighter,
    &Vocabulary::darker,       &Vocabulary::mode_suffixes, &Vocabulary::on,         &Vocabulary::off,
    &Vocabulary::pronouns,     &Vocabulary::everywhere,    &Vocabulary::here,       &Vocabulary::ceiling_words,
    &Vocabulary::helper_words, &Vocabulary::possessives,   &Vocabulary::anything,   &Vocabulary::open,
    &Vocabulary::closed,       &Vocabulary::front_door,    &Vocabulary::dark_nouns, &Vocabulary::any,
    &Vocabulary::lamp_kinds,
};

constexpr int kColdest = 9000;  // kelvin
constexpr int kWarmest = 1500;

// Of words that end in a noun for an opening by chance: "Ventilator", "Monitor", "Motor", "Projektor", "outdoor".
constexpr std::string_view kNoOpenings[] = {"ator", "itor", "otor", "ktor", "ctor", "outdoor"};

// A number of any length; what no int can hold is the highest one.
std::optional<int> Number(std::string_view digits) {
  int number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // The empty check is needed, as parsing nothing also ends at the end of the text. The "a" of
  // "25a" stops the parser early, so that is refused. Too many digits are still read to the end,
  // so they pass here and become the highest int below.
  if (digits.empty() || end != digits.data() + digits.size()) return std::nullopt;
  return error == std::errc::result_out_of_range ? std::numeric_limits<int>::max() : number;
}

void Append(Words& merged, const Words& words) {
  std::ranges::transform(words, std::back_inserter(merged), [](std::string_view word) { return Normalize(word); });
}

template <class Value>
void Put(std::map<std::string, Value>& merged, const std::map<std::string, Value>& words) {
  for (const auto& [word, value] : words) merged[Normalize(word)] = value;
}

}  // namespace

std::optional<Color> Vocabulary::ColorOf(std::string_view phrase) const {
  const std::string name = WithoutFillers(Normalize(phrase));
  for (const std::string& spelling : {name, Joined(name)}) {
    if (const auto color = colors.find(spelling); color != colors.end()) return color->second;
  }
  const size_t blank = name.find(' ');
  // "2700k" has no blank and gives the unit "k" and the digits "2700"; "2700 kelvin" is split at
  // the blank; "2700" alone gives an empty unit.
  const bool joined = blank == name.npos && name.ends_with('k');
  const std::string_view unit = joined ? "k" : blank == name.npos ? "" : std::string_view(name).substr(blank + 1);
  const std::string_view digits = std::string_view(name).substr(0, joined ? name.size() - 1 : blank);
  // 0 stands for what is no number and lies below kWarmest, so the range check refuses it too. A
  // number beyond int is the highest int and fails at the other end.
  const int temperature = Number(digits).value_or(0);
  if ((unit != "k" && !Contains(kelvin, unit)) || temperature < kWarmest || temperature > kColdest) return std::nullopt;
  return Color{.rgb = {}, .kelvin = temperature};
}

std::optional<int> Vocabulary::PercentOf(std::string_view phrase) const {
  std::optional<int> found;
  const std::vector<std::string> words = Tokens(phrase);
  for (size_t i = 0; i < words.size(); ++i) {
    if (Contains(percent, words[i]) || Contains(fillers, words[i])) continue;
    std::optional<int> number = Number(words[i]);
    // The pair is looked up before the single word, or "twenty five" would count as two numbers,
    // which are refused.
    auto spoken = i + 1 < words.size() ? numbers.find(words[i] + " " + words[i + 1]) : numbers.end();
    if (spoken != numbers.end()) {
      ++i;  // "twenty five" is one number
    } else {
      spoken = numbers.find(words[i]);
    }
    if (spoken != numbers.end()) number = spoken->second;
    // One unknown word or a second number spoils the whole phrase. If all words were skipped, the
    // result stays empty.
    if (!number || found) return std::nullopt;
    found = number;
  }
  return found;
}

int Vocabulary::ChangeOf(std::string_view phrase) const {
  for (const std::string& word : Tokens(phrase)) {
    if (Contains(brighter, word)) return 1;
    if (Contains(darker, word)) return -1;
  }
  return 0;
}

std::string_view Vocabulary::StateOf(std::string_view phrase) const {
  for (const std::string& word : Tokens(phrase)) {
    // The first word that is in a list decides, and a word in both counts as on.
    if (Contains(on, word)) return "on";
    if (Contains(off, word)) return "off";
  }
  return "";
}

std::string_view Vocabulary::PropertyOf(std::string_view phrase) const {
  for (const std::string& word : Tokens(phrase)) {
    if (const auto property = properties.find(word); property != properties.end()) return property->second;
  }
  return "";
}

std::string Vocabulary::WithoutFillers(std::string_view phrase) const {
  std::vector<std::string_view> words = text::Words(phrase);
  // Only the fillers in front go; one after the first other word stays. Nothing but fillers gives
  // an empty string.
  const auto first = std::ranges::find_if_not(words, [&](std::string_view word) { return Contains(fillers, word); });
  return text::Join(std::vector<std::string>(first, words.end()), " ");
}

bool Vocabulary::IsDeviceNoun(std::string_view phrase) const {
  const std::string noun = Joined(phrase);
  // Every string ends in an empty word, so one in the lists would make each phrase a device.
  const auto ends = [&](std::string_view word) { return !word.empty() && noun.ends_with(word); };
  return Contains(generic, noun) || std::ranges::any_of(device_nouns, ends) ||
         std::ranges::any_of(plurals, ends, &std::pair<const std::string, std::string>::first);
}

bool Vocabulary::IsDarkNoun(std::string_view phrase) const {
  const std::string noun = Joined(phrase);
  return std::ranges::any_of(dark_nouns, [&](std::string_view word) { return noun.ends_with(word); });
}

const std::pair<const std::string, std::string>* Vocabulary::OpeningNounOf(std::string_view word) const {
  const std::string noun = Joined(word);
  // An exact match comes first, so a listed noun holds even if it has one of the endings in
  // kNoOpenings.
  if (const auto exact = opening_nouns.find(noun); exact != opening_nouns.end()) return &*exact;
  if (std::ranges::any_of(kNoOpenings, [&](std::string_view ending) { return noun.ends_with(ending); })) return nullptr;

  // Three characters more make a compound such as a bathroom window.
  const std::pair<const std::string, std::string>* longest = nullptr;
  for (const auto& opening : opening_nouns) {
    const size_t size = opening.first.size();
    // "badfenster" has 10 characters and "fenster" 7, so this compound just passes.
    if (size < 3 || noun.size() < size + 3 || !noun.ends_with(opening.first)) continue;
    if (longest == nullptr || size > longest->first.size()) longest = &opening;
  }
  return longest;
}

bool Vocabulary::IsAnything(std::string_view phrase) const { return Contains(anything, Normalize(phrase)); }

bool Vocabulary::IsPlaceWord(std::string_view word) const {
  const std::string place = Normalize(word);
  const auto is_it = [&](const std::string& room) { return Normalize(room) == place; };
  return Contains(everywhere, place) ||
         std::ranges::any_of(room_words, [&](const auto& kind) { return std::ranges::any_of(kind.second, is_it); });
}

bool Vocabulary::HasPercent(std::string_view phrase) const {
  return phrase.contains('%') ||
         std::ranges::any_of(Tokens(phrase), [&](const std::string& word) { return Contains(percent, word); });
}

Vocabulary Merge(std::span<const Vocabulary> languages) {
  Vocabulary merged;
  for (const Vocabulary& language : languages) {
    for (const auto list : kLists) Append(merged.*list, language.*list);
    // Here the value is a word as well, so both sides are normalized; Put does so for the key
    // alone.
    for (const auto& [plural, singular] : language.plurals) merged.plurals[Normalize(plural)] = Normalize(singular);
    for (const auto& [room, words] : language.room_words) {
      Words& all = merged.room_words[room];
      all.insert(all.end(), words.begin(), words.end());
    }
    // Normalizing the key lets "Keller" of one language and "keller" of another fill the same
    // list.
    for (const auto& [floor, words] : language.floor_words) Append(merged.floor_words[Normalize(floor)], words);
    Put(merged.colors, language.colors);
    Put(merged.numbers, language.numbers);
    Put(merged.properties, language.properties);
    Put(merged.opening_nouns, language.opening_nouns);
  }
  return merged;
}

}  // namespace kesp::home
