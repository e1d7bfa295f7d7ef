/*
 * Runs pairs of said and given names through Score and compares the result with the expected
 * value, from equal names down to neighbours that must come to 0.
 */
#include "home/name.h"

#include <gtest/gtest.h>

#include "home/words_for_tests.h"

namespace kesp::home {
namespace {

// Both names are built with the same room words; `said` stays first, because Score is not
// symmetric.
double Compare(std::string_view said, std::string_view name) {
  const RoomWords words(SomeWords());
  return Score(Name(said, words), Name(name, words));
}

TEST(Name, ScoresWhatWasSaid) {
  struct Case {
    std::string_view said;
    std::string_view name;
    double score;
  };
  // The products show the path taken: 0.9 * 0.92 is a spelling ratio of 92 percent, 5 / 19 the
  // share of the name that was said.
  for (const auto& [said, name, score] : {
           Case{"Stehlampe", "stehlampe", 1},
           Case{"Kuchenlicht", "Küchenlicht", 1},
           Case{"Steckdose fünf", "Steckdose 5", 1},
           Case{"steh lampe", "Stehlampe", 0.98},
           Case{"Lampe Flur", "Flur große Lampe", 0.9},
           Case{"Lampe", "Stehlampe Wohnzimmer", 0.6 + 0.3 * 5 / 19},
           Case{"Hallogenlampe", "Halogenlampe", 0.9 * 0.92},
           Case{"Meierlicht", "Mayrlicht", 0.85},

           // What is nearly the same is often the thing beside it.
           Case{"Steckdose 3", "Steckdose 1", 0},
           Case{"Steckdose drei", "Steckdose zwei", 0},
           Case{"Lampe B", "Lampe A", 0},
           Case{"Anna's Leselampen", "Annas Leselampe", 0.9 * 0.93},
           Case{"bathroom light", "bedroom light", 0},
           Case{"Badlicht", "Bettlicht", 0},

           Case{"", "", 0},
           Case{"?", "Lampe", 0},
           Case{"Sofa", "Lampe", 0},
       }) {
    EXPECT_NEAR(Compare(said, name), score, 1e-9) << said << " / " << name;
  }
}

}  // namespace
}  // namespace kesp::home
