/*
 * Checks how answers in German and English pick among labelled choices. Most tests go through
 * Picking, which turns the result of PickCandidate into a label or a sign, and hand tables of
 * expected results and answers to core::Expect. The last ones call PickCandidate or PickNamed
 * directly, where values, indexes or the missing result matter.
 */
#include "pipeline/words/choice.h"

#include "core/corpus_for_tests.h"

namespace kesp::pipeline::words {
namespace {

// The label picked, "?" for an unclear answer, "-" for none.
std::function<std::string(std::string_view)> Picking(const std::vector<std::string>& labels, size_t read_out = 9) {
  std::vector<core::Choice> choices;
  // The label is also the value, so differing labels are different things and equal scores make a
  // tie.
  for (const std::string& label : labels) choices.push_back({label, label});
  // The choices are captured by copy, as the returned function outlives this vector.
  return [choices, read_out](std::string_view answer) -> std::string {
    const Pick pick = PickCandidate(answer, choices, read_out);
    return pick.choice ? choices[*pick.choice].label : pick.unclear ? "?" : "-";
  };
}

TEST(Choices, ByName) {
  // "Wohnz" is picked as the start of a word, while "Lampe" finds nothing, since it is only the
  // end of "Stehlampe". "Fünf" lies beyond the three places.
  core::Expect(Picking({"Stehlampe Wohnzimmer", "Stehlampe Küche", "Deckenlicht Küche"}),
               {{"Stehlampe Wohnzimmer", {"Die im Wohnzimmer", "Wohnz", "Stehlampe im Wohnzimmer bitte"}},
                {"Deckenlicht Küche", {"Das Deckenlicht", "Das letzte", "Die dritte", "3", "Nein warte, die dritte"}},
                {"?",
                 {"Die Stehlampe", "Küche", "Ja genau bitte", "Nicht die erste", "Beide", "Die erste und die letzte",
                  "Das andere"}},
                {"-", {"", "Lampe", "Wie spät ist es", "Fünf"}}});
  core::Expect(Picking({"Erste Rate zahlen", "Milch kaufen", "Zweite Rate zahlen"}),
               {{"Zweite Rate zahlen", {"Die zweite Rate"}}, {"Milch kaufen", {"Die Milch"}}});
}

TEST(Choices, ByNumber) {
  // "5" is a name before it is a place, and does not match "25". "Nummer zwei" is in no label and
  // so counts as the second place. In "Der um 7 in der Früh" the 7 alone scores, which is enough.
  core::Expect(Picking({"Timer über 5 Minuten", "Timer über 25 Minuten", "Wecker morgen 7 Uhr"}),
               {{"Timer über 5 Minuten", {"Der mit fünf Minuten", "5", "Der über 5 Minuten"}},
                {"Timer über 25 Minuten", {"Timer über 25 Minuten", "Nummer zwei"}},
                {"Wecker morgen 7 Uhr", {"Den um 7", "Den um sieben", "Der um 7 in der Früh"}}});
}

TEST(Choices, HalfHours) {
  // Left unconverted, the 7 in "halb sieben" would point to the other alarm.
  core::Expect(
      Picking({"Wecker 6:30", "Wecker 7 Uhr"}),
      {{"Wecker 6:30", {"Den um halb sieben", "Half past six", "Number one"}}, {"Wecker 7 Uhr", {"Um sieben"}}});
}

TEST(Choices, FullHours) {
  // A 7 is in the first two labels, but the first also has a 30 that "Den um sieben" does not say.
  core::Expect(Picking({"Wecker morgen 7:30", "Wecker morgen 7 Uhr", "Wecker morgen 8 Uhr"}),
               {{"Wecker morgen 7 Uhr", {"Den um sieben", "7 Uhr"}},
                {"Wecker morgen 7:30", {"Den um halb acht", "7:30"}},
                {"Wecker morgen 8 Uhr", {"Den um acht"}},
                {"?", {"Wecker"}}});
}

TEST(Choices, WithAndWithoutNumbers) {
  core::Expect(Picking({"Timer über 5 Minuten", "Pizza-Timer"}), {{"?", {"Den Timer"}}, {"Pizza-Timer", {"Pizza"}}});
}

TEST(Choices, AllOfThem) {
  for (const char* all : {"Alle", "Alle beide", "Beide bitte", "alle drei", "All of them"}) EXPECT_TRUE(MeansAll(all));
  // "Drei" is a number without a word for all, and "ersten" narrows "beiden" down to a part.
  for (const char* other : {"", "Alle Timer aus der Küche", "Drei", "Die beiden ersten"}) EXPECT_FALSE(MeansAll(other));
}

TEST(Choices, TurnedDown) {
  core::Expect(Picking({"Anna Weber", "Hannah Meyer"}),
               {{"Anna Weber", {"Nein, Anna Weber"}}, {"?", {"Nein, Anna Müller"}}});
  // With a single choice a correction never picks it: Katja is not in the label, so this is no
  // answer, while "Anna" is and leaves it unclear.
  core::Expect(Picking({"Anna Weber"}), {{"-", {"Nein, Katja"}}, {"?", {"Nein", "Nein, die andere Anna"}}});
}

TEST(Choices, OneThingHasSeveralNames) {
  // Three names share the value "2", so "Laden" fits two labels equally well and is still no tie.
  const std::vector<core::Choice> choices = {{"WhatsApp", "1"}, {"Signal Laden", "2"}, {"Laden", "2"}, {"Büro", "2"}};
  EXPECT_EQ(choices[PickCandidate("Vom Laden", choices, 2).choice.value()].value, "2");
  EXPECT_EQ(choices[PickCandidate("Das Büro", choices, 2).choice.value()].value, "2");
  // The last of the two read out is index 1, although four names are given.
  EXPECT_EQ(PickCandidate("Die letzte", choices, 2).choice, 1);
}

TEST(Choices, PlacesCountWhatWasReadOut) {
  // "Salz" was not read out: it can be named, but no place leads to it.
  core::Expect(Picking({"Brot", "Milch", "Eier", "Salz"}, 3),
               {{"Eier", {"Das letzte"}}, {"Milch", {"Die vorletzte"}}, {"Salz", {"Salz"}}});
}

TEST(Choices, NamedAloneByWordsOfTheirOwn) {
  // The values play no part here, as PickNamed looks at labels only.
  const std::vector<core::Choice> choices = {{"Erste Rate zahlen", ""}, {"Zweite Rate zahlen", ""}};
  EXPECT_EQ(PickNamed("Die zweite Rate", choices), 1);
  EXPECT_EQ(PickNamed("Rate zahlen", choices), std::nullopt);
  // One word that the label lacks, "morgen", is enough to rule it out.
  EXPECT_EQ(PickNamed("Zweite Rate morgen zahlen", choices), std::nullopt);
  EXPECT_EQ(PickNamed("Ja bitte", choices), std::nullopt);
}

}  // namespace
}  // namespace kesp::pipeline::words
