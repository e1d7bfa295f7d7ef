/*
 * Checks where Things cuts an utterance and where it leaves an "and" or a comma alone. Told joins
 * the parts with " | ", so each expected string shows the cuts at a glance. The list name matters
 * as well: the shopping lists allow cuts at "and", while lists of titles need a comma first.
 */
#include "pipeline/words/things.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

std::string Told(std::string_view said, std::string_view list, const Lexicon& lexicon) {
  std::string told;
  for (const std::string_view thing : Things(said, list, lexicon)) told.append(told.empty() ? "" : " | ").append(thing);
  return told;
}

TEST(Things, AreToldApart) {
  // In "1,5 Liter frische Milch und 6 Eier" the comma stands between digits and does not cut, but
  // "und" does. "Auto waschen und Müll rausbringen" is cut because both sides end in a verb; in
  // "Milch und Brot kaufen" only the second does, so the verb belongs to both things.
  core::Expect([](std::string_view said) { return Told(said, "Einkaufsliste", German()); },
               {{"Milch | Brot", {"Milch und Brot", "Milch, Brot", "Milch,Brot"}},
                {"milch | brot", {"milch und brot"}},
                {"Brot | Eier | Salz", {"Brot, Eier und Salz", "Brot, Eier, und Salz", "Brot und Eier und Salz"}},
                {"Pfeffer | Salz", {"Pfeffer und Salz"}},
                {"1,5 Liter frische Milch | 6 Eier", {"1,5 Liter frische Milch und 6 Eier"}},
                {"Auto waschen | Müll rausbringen", {"Auto waschen und Müll rausbringen"}},
                {"Brot | Mac and Cheese", {"Brot und Mac and Cheese", "Brot, Mac and Cheese"}},

                {"Obst- und Gemüsereiniger", {"Obst- und Gemüsereiniger"}},
                {"roten und weißen Wein", {"roten und weißen Wein"}},
                {"ein Geschenk für Anna und Max", {"ein Geschenk für Anna und Max"}},
                {"Erbsen und Möhren", {"Erbsen und Möhren"}},
                {"Milch und Brot kaufen", {"Milch und Brot kaufen"}},
                {"Fenster putzen und streichen", {"Fenster putzen und streichen"}}});
  // "ham and cheese" is cut, but "sandwiches" behind it keeps both together. In "bread, mac and
  // cheese, and milk" the last comma and its "and" are one mark, so no empty thing arises between
  // them.
  core::Expect([](std::string_view said) { return Told(said, "shopping list", English()); },
               {{"milk | eggs", {"milk and eggs"}},
                {"Cheerios | orange juice", {"Cheerios and orange juice"}},
                {"ham | cheese", {"ham and cheese"}},
                {"bread | mac and cheese | milk", {"bread, mac and cheese, and milk"}},

                {"mac and cheese", {"mac and cheese"}},
                {"ham and cheese sandwiches", {"ham and cheese sandwiches"}},
                {"red and white wine", {"red and white wine"}},
                {"one and a half pounds of beef", {"one and a half pounds of beef"}},
                {"buy milk and eggs", {"buy milk and eggs"}}});
}

// "Leseliste" contains "lese" and "reading list" contains "read", which keeps text without a comma
// whole. "Dumbo, Bambi und Aladdin" has one, so its "und" cuts again.
TEST(Things, WithTitlesStayWhole) {
  EXPECT_EQ(Told("Krieg und Frieden", "Leseliste", German()), "Krieg und Frieden");
  EXPECT_EQ(Told("Pride and Prejudice", "reading list", English()), "Pride and Prejudice");
  EXPECT_EQ(Told("Dumbo, Bambi und Aladdin", "Filmliste", German()), "Dumbo | Bambi | Aladdin");
}

}  // namespace
}  // namespace kesp::pipeline::words
