/*
 * Runs Task over pairs of a spoken title and the entry it should leave, first those that change,
 * then those that must come back as they were.
 */
#include <gtest/gtest.h>

#include <string_view>
#include <utility>

#include "lang/de/speech.h"

namespace kesp::lang::de {
namespace {

TEST(GermanTasks, StandOnAListAsPeopleWriteThem) {
  using Cases = std::pair<std::string_view, std::string_view>[];
  // The unchanged titles rest on different guards in Task: "Fenster" makes the "zu" mean shut,
  // "weihnachten" is listed as no verb, the noun behind "abzugebenden" keeps the phrase open, and
  // the comma in "klären, wer Zeit hat" keeps its last verb in place.
  for (const auto& [said, task] : Cases{
           {"Wäsche aufzuhängen", "Wäsche aufhängen"},
           {"Tür zuzumachen", "Tür zumachen"},
           {"Oma zu besuchen", "Oma besuchen"},
           {"Anna anzurufen und den Müll rauszubringen", "Anna anrufen und den Müll rausbringen"},
           {"Anna anzurufen, bevor sie geht", "Anna anrufen, bevor sie geht"},
           {"etwas zu essen zu kaufen", "etwas zu essen kaufen"},
           {"Salz hinzuzufügen", "Salz hinzufügen"},
           {"Kuchen raus muss", "Kuchen muss raus"},
           {"Müll und an die Wäsche", "Müll und Wäsche"},
           // A "zu" of their own.
           {"Salz hinzufügen", "Salz hinzufügen"},
           {"Kunden zurufen", "Kunden zurufen"},
           {"Fenster zu machen", "Fenster zu machen"},
           {"Karten zu weihnachten", "Karten zu weihnachten"},
           {"die abzugebenden Bücher", "die abzugebenden Bücher"},
           {"klären, wer Zeit hat", "klären, wer Zeit hat"},
           {"Müll", "Müll"},
       }) {
    EXPECT_EQ(Task(said), task) << said;
  }
}

}  // namespace
}  // namespace kesp::lang::de
