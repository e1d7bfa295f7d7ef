// Many people, for measuring how long it takes to find one among them.
#pragma once

#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "people/entity.h"

namespace kesp::people {

// Joins two to four syllables, as random() % 3 gives 0 to 2. Syllables are drawn with replacement,
// so one may repeat within a name, and two people may get the same name.
inline std::string RandomName(std::mt19937& random) {
  constexpr std::string_view kSyllables[] = {"ma",  "ri",  "ko", "ber", "lin", "son", "ta",  "scha", "el",  "gu",
                                             "ner", "fel", "di", "sto", "wa",  "hu",  "jen", "pe",   "tro", "mann"};
  std::string name;
  for (size_t count = 2 + random() % 3; count > 0; --count) name += kSyllables[random() % std::size(kSyllables)];
  return name;
}

// Each with three aliases.
inline std::vector<Entity> Townspeople(int count) {
  // The fixed seed gives the same town on every run, so that measurements can be compared.
  std::mt19937 random(1);
  std::vector<Entity> people;
  for (int i = 0; i < count; ++i) {
    // The reference holds only until the next emplace_back, which may move the vector.
    Entity& person = people.emplace_back();
    person.id = Format("p{}", i);
    person.kind = kind::kPerson;
    person.name = Format("{} {}", RandomName(random), RandomName(random));
    person.aliases = {RandomName(random), RandomName(random), RandomName(random)};
  }
  return people;
}

}  // namespace kesp::people
