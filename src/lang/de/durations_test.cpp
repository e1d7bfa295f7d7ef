/*
 * Holds SpokenDuration to what it must and must not understand. Different wordings of one length
 * share a case, so a new wording belongs beside its equals. The second test lists near misses,
 * which have to give nothing at all rather than a wrong length.
 */
#include "lang/de/durations.h"

#include <gtest/gtest.h>

#include <string_view>
#include <vector>

namespace kesp::lang::de {
namespace {

using namespace std::chrono_literals;

struct Case {
  Duration length;
  std::vector<std::string_view> texts;
};

TEST(GermanDurations, AreUnderstoodInAllTheirForms) {
  // A clock form of two parts without a unit begins with minutes: "2:30" is 150 seconds and
  // "65:00" is 65 minutes. With an hour word behind it the first part counts hours, so "1:30
  // Stunden" is 90 minutes. "23 Stunden und 60 Minuten" adds up to 24 hours, the longest length
  // allowed.
  const Case cases[] = {
      {10min, {"zehn Minuten", " Zehn minuten! ", "10 min.", "10-minütigen", "... 10 Minuten"}},
      {30min, {"halbe Stunde", "1/2 Stunde", "eine halbe Stunde", "einer halben Stunde", "0,5 h", ".5 Stunden"}},
      {15min, {"Viertelstunde", "eine Viertelstunde"}},
      {45min, {"Dreiviertelstunde", "einer Dreiviertelstunde", "null Stunden und 45 Minuten"}},
      {90min,
       {"anderthalb Stunden", "eineinhalb Stunden", "1,5 Stunden", "1 Stunde und 30 Minuten",
        "eine Stunde , dreißig Minuten", "1:30 Stunden", "1:30 h", "1:30 Stunde", "1:30:00"}},
      {150s, {"zweieinhalb Minuten", "2:30", "2:30 Minuten", "zwei Minuten dreißig Sekunden"}},
      {25min, {"fünfundzwanzig Minuten", "FÜNFUNDZWANZIG MINUTEN"}},
      {65min, {"1:05:00", "65:00"}},
      {100s, {"hundert Sekunden"}},
      {24h, {"24 Stunden", "24:00 Stunden", "23 Stunden und 60 Minuten"}},
  };
  for (const auto& [length, texts] : cases) {
    for (const std::string_view text : texts) EXPECT_EQ(SpokenDuration(text), length) << text;
  }
}

TEST(GermanDurations, RefuseAllElse) {
  // A zero may be part of a sum, as in "null Stunden und 45 Minuten" above, but a sum of zero is
  // refused. "1:60" fails although "65:00" passes, since the part after the colon must stay below
  // 60.
  for (const std::string_view text : {"",
                                      " ?",
                                      "5",
                                      "zehn",
                                      "halbe",
                                      "halbe Portion",
                                      "eine halbe",
                                      "einhalb Stunden",
                                      "und 5 Minuten",
                                      "Minuten",
                                      "1 Stunde, 30 Minuten",
                                      "1:5",
                                      "1:60",
                                      ":30",
                                      "1:2:3:4",
                                      "-1:30:",
                                      "0 Minuten",
                                      "0:00",
                                      "25 Stunden",
                                      "24 Stunden und 1 Sekunde",
                                      "24:01 Stunden",
                                      "zwölf Uhr",
                                      "hundertundfünf Minuten"}) {
    EXPECT_EQ(SpokenDuration(text), std::nullopt) << text;
  }
}

}  // namespace
}  // namespace kesp::lang::de
