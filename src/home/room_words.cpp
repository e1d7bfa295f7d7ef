#include "home/room_words.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

constexpr char kSign = '#';  // in no normalized word

// A shorter word or rest of a compound is one by chance.
constexpr size_t kPart = 3;

bool IsCompound(std::string_view word, std::string_view part) {
  return part.size() >= kPart && word.size() >= part.size() + kPart;
}

// "2 og" is a floor "og", too.
std::string_view WithoutNumber(std::string_view name) {
  const size_t blank = name.find(' ');
  const bool numbered = blank != name.npos && name.find_first_not_of("0123456789") == blank;
  return numbered ? name.substr(blank + 1) : name;
}

}  // namespace

RoomWords::RoomWords(const Vocabulary& vocabulary) : vocabulary_(vocabulary) {
  std::vector<std::pair<std::string, std::string>> phrases;
  for (const auto& [kind, names] : vocabulary.room_words) {
    const std::string sign = kSign + kind;
    for (const std::string& written : names) {
      const std::string name = people::Normalize(written);
      if (name.contains(' ')) {
        phrases.emplace_back(name, sign);
      } else if (!name.empty()) {
        signs_[Flat(name)] = sign;
        parts_.emplace_back(Flat(name), sign);
      }
    }
  }
  for (const auto& [name, sign] : phrases) phrases_.push_back({Words(name), sign});
  std::ranges::stable_sort(phrases_, std::ranges::greater(), [](const Phrase& each) { return each.words.size(); });
  std::ranges::stable_sort(parts_, std::ranges::greater(), [](const auto& each) { return each.first.size(); });
  for (const auto& [name, others] : vocabulary.floor_words) AddFloor(name, others);
}

// Floors that share one name are the same.
void RoomWords::AddFloor(std::string_view name, const std::vector<std::string>& others) {
  const std::string floor = FloorOf(name);
  floors_.emplace(name, floor);
  for (const std::string& other : others) {
    const std::string old = FloorOf(other);
    floors_.emplace(other, floor);
    for (auto& [known, known_floor] : floors_) {
      if (known_floor == old) known_floor = floor;
    }
  }
}

std::string RoomWords::Bare(std::string_view phrase) const {
  std::vector<std::string> bare;
  for (const std::string_view word : text::Words(phrase)) {
    if (!Contains(vocabulary_.fillers, word) && !Contains(vocabulary_.possessives, word)) bare.emplace_back(word);
  }
  return text::Join(bare, " ");
}

bool RoomWords::IsEverywhere(std::string_view phrase) const {
  const std::string bare = Bare(phrase);
  std::vector<std::string> words;
  for (const std::string_view word : text::Words(bare)) {
    if (!Contains(vocabulary_.all, word)) words.emplace_back(word);
  }
  const bool is_all = !bare.empty() && words.empty();  // "In welchem Raum?" – "Alle"
  return is_all || Contains(vocabulary_.everywhere, bare) || Contains(vocabulary_.everywhere, text::Join(words, " "));
}

// The flat words. The "s" that normalizing cuts off "Anna's" belongs to her name.
std::vector<std::string> RoomWords::Words(std::string_view phrase) const {
  std::vector<std::string> words;
  for (const std::string_view word : text::Words(phrase)) {
    if (word == "s" && !words.empty() && !signs_.contains(words.back())) {
      words.back() += word;
    } else {
      words.push_back(Flat(word));
    }
  }
  return words;
}

const RoomWords::Phrase* RoomWords::PhraseAt(const std::vector<std::string>& words, size_t place) const {
  const auto found = std::ranges::find_if(phrases_, [&](const Phrase& phrase) {
    return phrase.words.size() <= words.size() - place &&
           std::equal(phrase.words.begin(), phrase.words.end(), words.begin() + static_cast<ptrdiff_t>(place));
  });
  return found == phrases_.end() ? nullptr : &*found;
}

std::vector<std::string> RoomWords::Signs(std::string_view phrase) const {
  const std::vector<std::string> words = Words(phrase);
  std::vector<std::string> signs;
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    const auto ends = [&](const auto& part) { return IsCompound(word, part.first) && word.ends_with(part.first); };
    if (const Phrase* const phrase_here = PhraseAt(words, i)) {
      signs.push_back(phrase_here->sign);
      i += phrase_here->words.size() - 1;
    } else if (const auto room = signs_.find(word); room != signs_.end()) {
      signs.push_back(room->second);
    } else if (const auto part = std::ranges::find_if(parts_, ends); part != parts_.end()) {
      signs.push_back(word.substr(0, word.size() - part->first.size()));
      signs.push_back(part->second);
    } else {
      signs.push_back(word);
    }
  }
  return signs;
}

std::vector<std::string> RoomWords::Kinds(std::string_view phrase) const {
  std::vector<std::string> kinds = Signs(phrase);
  for (std::string& word : kinds) {
    const auto begins = [&](const auto& part) { return IsCompound(word, part.first) && word.starts_with(part.first); };
    if (const auto part = std::ranges::find_if(parts_, begins); part != parts_.end()) word = part->second;
  }
  std::erase_if(kinds, [](std::string_view word) { return !IsSign(word); });
  std::ranges::sort(kinds);
  const auto [first, last] = std::ranges::unique(kinds);
  kinds.erase(first, last);
  return kinds;
}

std::string RoomWords::FloorOf(std::string_view name) const {
  for (const std::string_view each : {name, WithoutNumber(name)}) {
    if (const auto floor = floors_.find(each); floor != floors_.end()) return floor->second;
  }
  return std::string(name);
}

bool IsSign(std::string_view word) { return word.starts_with(kSign); }

std::string Flat(std::string_view normalized) {
  std::string flat;
  flat.reserve(normalized.size());
  while (!normalized.empty()) {
    const std::string_view pair = normalized.substr(0, 2);
    flat += normalized.front();
    normalized.remove_prefix(pair == "ae" || pair == "oe" || pair == "ue" || pair == "ss" ? 2 : 1);
  }
  return flat;
}

}  // namespace kesp::home
