/*
 * Checks the index's search for similar names against the plain rule it must obey. Random names
 * fill an index; a misheard form of one of them is then looked up there and also compared in full
 * with all 600 names, and both lists of stages must be equal. The generator starts from a fixed
 * seed, so that a failing round can be run again.
 */
#include "people/names.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "people/phonetic.h"
#include "people/similarity.h"

namespace kesp::people {
namespace {

// Few letters and a long tail of lengths give many near misses.
std::string RandomName(std::mt19937& random) {
  constexpr std::string_view kLetters = "aeimnrstdhc";
  std::string name(1, kLetters[random() % kLetters.size()]);
  const size_t length = random() % (random() % 4 == 0 ? 40 : 9);
  for (size_t i = 0; i < length; ++i) name += random() % 8 == 0 ? ' ' : kLetters[random() % kLetters.size()];
  return Normalize(name);
}

std::string Misheard(std::string name, std::mt19937& random) {
  // Stops at one character: the remainder by size - 1 would divide by zero. The range also keeps
  // place + 1 inside the name for the swap.
  for (size_t edits = random() % 4; edits > 0 && name.size() > 1; --edits) {
    const size_t place = random() % (name.size() - 1);
    switch (random() % 4) {
      case 0: name.erase(place, 1); break;
      case 1: name.insert(place, 1, 'e'); break;
      case 2: name[place] = 'n'; break;
      default: std::swap(name[place], name[place + 1]);
    }
  }
  // An edit can leave two blanks together or one at the end, and FindSimilar takes normalized
  // names only.
  return Normalize(name);
}

// The rule itself: every name is compared in full.
Stage CompareInFull(const std::string& spoken, const std::string& name) {
  const int ratio = Ratio(spoken, name);
  const std::string code = PhoneticCode(spoken);
  const auto consonants = std::ranges::count_if(code, [](char sound) { return sound != '0' && sound != ' '; });
  // Equal codes with few consonants prove little: "67" has two, so the spelling must also reach
  // 50, while three consonants are enough alone.
  const bool is_same = !code.empty() && code == PhoneticCode(name) && (consonants > 2 || ratio >= 50);
  if (is_same) return ratio >= 75 ? Stage::kPhoneticFuzzy : Stage::kPhonetic;
  return ratio >= 85 ? Stage::kFuzzy : Stage::kNone;
}

TEST(NameIndex, FindsExactlyWhomAFullComparisonFinds) {
  std::mt19937 random(7);
  std::vector<std::string> names;
  NameIndex index;
  for (size_t i = 0; i < 600; ++i) {
    names.push_back(RandomName(random));
    // Three names in a row share a holder, so 600 names make 200 holders and the best of three
    // stages must win.
    index.Add(names.back(), i / 3, Stage::kExact);
  }
  std::vector<int> times_found(static_cast<size_t>(Stage::kNone) + 1);
  for (int round = 0; round < 150; ++round) {
    const std::string spoken = Misheard(names[random() % names.size()], random);
    NameIndex::Found expected(200, Stage::kNone), found(200, Stage::kNone);
    for (size_t i = 0; i < names.size(); ++i) {
      expected[i / 3] = std::min(expected[i / 3], CompareInFull(spoken, names[i]));
    }
    index.FindSimilar(spoken, found);
    ASSERT_EQ(found, expected) << spoken;
    for (const Stage stage : found) ++times_found[static_cast<size_t>(stage)];
  }
  // Equal lists would prove nothing if hardly anybody were found, so each stage has to turn up
  // more than 20 times.
  for (const Stage stage : {Stage::kPhoneticFuzzy, Stage::kFuzzy, Stage::kPhonetic}) {
    EXPECT_GT(times_found[static_cast<size_t>(stage)], 20) << ToText(stage);
  }
}

}  // namespace
}  // namespace kesp::people
