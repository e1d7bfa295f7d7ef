// How alike a spoken name and a given one are: the one place where rooms, devices, doors, floors and scenes are
// compared.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "home/room_words.h"

namespace kesp::home {

// A name made ready to be compared. That takes far longer than comparing: make the given ones once a snapshot, and the
// spoken one once a request. Case, punctuation, umlauts and the spelling of numbers do not matter.
class Name final {
 public:
  Name(std::string_view text, const RoomWords& words);

  // The same words in the same order.
  bool operator==(const Name& other) const { return text_ == other.text_; }

  // How well `said` fits `name`, from 0 to 1:
  //   1 and 0.98  the same, and the same but for blanks
  //   0.9         the name has all words of what was said
  //   less        they look or sound alike, or the name holds what was said
  // What only looks or sounds alike has the numbers that were said and no other kind of room: "Steckdose 3" is not
  // "Steckdose 1", and a bathroom is no bedroom.
  friend double Score(const Name& said, const Name& name);

 private:
  std::string text_;
  std::string joined_;  // without blanks
  std::u32string letters_;
  std::string sound_;
  std::vector<std::string> words_;    // each once and sorted, as the lists below
  std::vector<std::string> numbers_;  // among the words, with letters that count: "Lampe B"
  std::vector<std::string> kinds_;    // of rooms
};

// A score from which on a name counts as said in full.
inline constexpr double kFullName = 0.97;

// The best score among several names of one thing; 0 for none.
double Score(const Name& said, std::span<const Name> names);

}  // namespace kesp::home
