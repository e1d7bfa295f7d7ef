/*
 * Checks what the German home words answer once home::Merge has prepared them, by asking phrases
 * and comparing the levels, colors, nouns, states, properties and directions of change that come
 * back. The three tests share one vocabulary from German() and only read it, so they can run in
 * any order. In the tables an empty optional, an empty string or 0 stands for "no answer", which
 * counts as much as a hit.
 */
#include "lang/de/home_words.h"

#include <gtest/gtest.h>

#include "home/palette.h"

namespace kesp::lang::de {
namespace {

// The local static is built on the first call and lives to the end of the run, so the returned
// reference stays valid.
const home::Vocabulary& German() {
  static const home::Vocabulary vocabulary = home::Merge({{HomeWords()}});
  return vocabulary;
}

TEST(GermanHomeWords, TellLevels) {
  struct Case {
    std::string_view phrase;
    std::optional<int> percent;
  };
  // A level has to be the one clear reading: "zwanzig dreißig" offers two numbers and gives none,
  // and "30 Grad" carries another unit. "150" comes back as 150, so a caller can't rely on 100 as
  // the upper limit.
  for (const auto& [phrase, percent] : {
           Case{"50 %", 50},
           Case{"fünfzig Prozent", 50},
           Case{"halb", 50},
           Case{"bitte 30", 30},
           Case{"150", 150},
           Case{"fünfundzwanzig", 25},
           Case{"zwanzig dreißig", {}},
           Case{"30 Grad", {}},
           Case{"12.5", {}},
           Case{"", {}},
       }) {
    EXPECT_EQ(German().PercentOf(phrase), percent) << phrase;
  }
  // HasPercent wants the sign or the word itself. A bare number word fails here, although
  // PercentOf reads one, as with "fünfundzwanzig".
  EXPECT_TRUE(German().HasPercent("50%"));
  EXPECT_TRUE(German().HasPercent("fünfzig Prozent"));
  EXPECT_FALSE(German().HasPercent("fünfzig"));
}

TEST(GermanHomeWords, TellColors) {
  using namespace home::palette;
  struct Case {
    std::string_view phrase;
    std::optional<home::Color> color;
  };
  // 1500 is still a color temperature and 1499 is not, while 10000 is already too high. The
  // twenty-digit number doesn't fit into 64 bits and must give no color instead of a wrapped one.
  for (const auto& [phrase, color] : {
           Case{"warmweiß", kWarmWhite},
           Case{"warm weiß", kWarmWhite},
           Case{"warmes Licht", kWarmWhite},
           Case{"in Rot", kRed},
           Case{"hell blau", kLightBlue},
           Case{"Türkis", kTurquoise},
           Case{"2700 Kelvin", home::Color{.kelvin = 2700}},
           Case{"2700 k", home::Color{.kelvin = 2700}},
           Case{"1500k", home::Color{.kelvin = 1500}},
           Case{"1499 k", {}},
           Case{"10000 k", {}},
           Case{"99999999999999999999 Kelvin", {}},
           Case{"bunt", {}},
       }) {
    EXPECT_EQ(German().ColorOf(phrase), color) << phrase;
  }
}

TEST(GermanHomeWords, TellDevicesAndTheirStates) {
  for (const std::string_view device : {"Deckenlampe", "Nachtlichter", "Lampen", "Wohnzimmer Licht", "Lüfter"}) {
    EXPECT_TRUE(German().IsDeviceNoun(device)) << device;
  }
  // The device has to end the word: "Lampenladen" begins with a lamp but is a shop.
  for (const std::string_view other : {"Sofa", "Lampenladen", ""}) EXPECT_FALSE(German().IsDeviceNoun(other)) << other;

  for (const std::string_view opening : {"Tür", "Badfenster", "Garagentor"}) {
    EXPECT_TRUE(German().IsOpeningNoun(opening)) << opening;
  }
  // "Motor" ends in the letters of "Tor" without being a gate, so a plain comparison of endings
  // would be too loose.
  for (const std::string_view other : {"Motor", "Ventilator", "Lampe"})
    EXPECT_FALSE(German().IsOpeningNoun(other)) << other;

  using Cases = std::pair<std::string_view, std::string_view>[];
  for (const auto& [phrase, state] :
       Cases{{"ist das Licht an", "on"}, {"aus", "off"}, {"eingeschaltet", "on"}, {"", ""}}) {
    EXPECT_EQ(German().StateOf(phrase), state) << phrase;
  }
  for (const auto& [phrase, property] :
       Cases{{"wie warm ist es", "temperature"}, {"Luftfeuchtigkeit", "humidity"}, {"laut", ""}}) {
    EXPECT_EQ(German().PropertyOf(phrase), property) << phrase;
  }
  // "lauter" is a comparative too, but names neither direction known here, hence 0.
  for (const auto& [phrase, change] :
       {std::pair{"etwas heller", 1}, {"dunkler", -1}, {"runter", -1}, {"hoch", 1}, {"lauter", 0}}) {
    EXPECT_EQ(German().ChangeOf(phrase), change) << phrase;
  }
}

}  // namespace
}  // namespace kesp::lang::de
