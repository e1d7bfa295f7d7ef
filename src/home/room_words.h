// How people call rooms and floors, in all languages at once.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "home/vocabulary.h"

namespace kesp::home {

// Never changes once built, so any thread may use it at any time. Phrases and words are normalized ones
// (people/phonetic.h).
class RoomWords final {
 public:
  // The vocabulary must outlive it.
  explicit RoomWords(const Vocabulary& vocabulary);

  // The phrase without what names no room: "in meiner kueche" is "kueche".
  std::string Bare(std::string_view phrase) const;

  // Whether it means all of the home: "im ganzen haus".
  bool IsEverywhere(std::string_view phrase) const;

  // The words of the phrase with a sign such as "#bath" for each kind of room, also for one that ends a compound:
  // "gaestebad" is "gaste" and "#bath". The others are flat.
  std::vector<std::string> Signs(std::string_view phrase) const;

  // The signs of the kinds that it names, each once and sorted, also of one that begins a compound: "badlampe".
  std::vector<std::string> Kinds(std::string_view phrase) const;

  // A name of the floor that has this one, the same for all its names: "1 og", "oben" and "upstairs" give one. A floor
  // that the vocabulary does not know has its own alone.
  std::string FloorOf(std::string_view name) const;

  // Whether the vocabulary has this name of a floor.
  bool IsFloor(std::string_view name) const { return floors_.contains(name); }

  const Vocabulary& vocabulary() const { return vocabulary_; }

 private:
  struct Phrase {
    std::vector<std::string> words;
    std::string sign;
  };

  void AddFloor(std::string_view name, const std::vector<std::string>& others);
  std::vector<std::string> Words(std::string_view phrase) const;
  const Phrase* PhraseAt(const std::vector<std::string>& words, size_t place) const;

  const Vocabulary& vocabulary_;
  std::map<std::string, std::string, std::less<>> signs_;   // by flat word
  std::vector<Phrase> phrases_;                             // of several words, the longest first
  std::vector<std::pair<std::string, std::string>> parts_;  // of compounds, with their signs, the longest first
  std::map<std::string, std::string, std::less<>> floors_;  // by name
};

bool IsSign(std::string_view word);

// Umlauts as the plain vowels that some recognisers and keyboards make of them: "kuche" for "kueche".
std::string Flat(std::string_view normalized);

}  // namespace kesp::home
