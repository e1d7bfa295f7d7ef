#include "models/backed.h"

#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"

namespace kesp::models {
namespace {

// What is left of an intent, and behind "!" what was dropped.
std::string Left(std::string_view sentence, std::string_view told) {
  static const capability::Catalog kCatalog = capability::DefaultCatalog();
  const core::Intent intent = core::Read(told);
  const Backed backed = Back(intent, kCatalog.at(intent.capability), sentence);
  std::string left = core::Told(backed.intent);
  for (const std::string& slot : backed.dropped) left += " ! " + slot;
  return left;
}

TEST(Backed, KeepsWhatWasSaidAsItWasSaid) {
  const struct {
    std::string_view sentence;
    std::string_view intent;
    std::string_view left;
  } cases[] = {
      // Letter case, apostrophes, quotation marks, blanks, dashes and full stops may differ.
      {"ÄPFEL kaufen", "todo.create | title äpfel Kaufen", "todo.create | title ÄPFEL kaufen"},
      {"Tell Anna I’m late", "message.send | person anna | text I'm late",
       "message.send | person Anna | text I’m late"},
      {"Schreib Anna: „Komm  bald“ reicht", "message.send | text \"Komm bald\" reicht",
       "message.send | text „Komm  bald“ reicht"},
      {"Notiz: Milch, Eier – und Brot", "note.create | content Milch Eier - und Brot.",
       "note.create | content Milch, Eier – und Brot"},
      {"Pizza-Timer 12 Minuten", "clock.timer | name Pizza | duration 12 Minuten",
       "clock.timer | duration 12 Minuten | name Pizza"},

      {"Ich muss noch Milch kaufen.", "todo.create | title Milch kaufen.", "todo.create | title Milch kaufen"},

      // Numbers are the same in digits and in words, but each is another one.
      {"Ein Timer auf fünf Minuten und einer auf zehn Minuten", "clock.timer | duration 10 Minuten",
       "clock.timer | duration zehn Minuten"},
      {"Ein Timer auf fünf und einer auf zehn Minuten", "clock.timer | duration 5 Minuten",
       "clock.timer | duration fünf Minuten"},
      {"Give me a shout in twenty-five minutes", "clock.timer | duration 25 minutes",
       "clock.timer | duration twenty-five minutes"},
      {"Der Kuchen braucht eine Stunde", "clock.timer | duration 1 Stunde", "clock.timer | duration eine Stunde"},
      {"Ein Timer auf 100 Minuten", "clock.timer | duration zehn Minuten", "clock.timer ! clock.timer.duration"},
      {"Um acht muss ich los", "reminder.create | time um 8 Uhr", "reminder.create | time Um acht"},

      // What a model corrected stays as it was said.
      {"Morgen zum Zahnartz gehen", "todo.create | title zum Zahnarzt gehen", "todo.create | title zum Zahnartz gehen"},
      {"Vergiss nicht, Hannah anzurufen", "todo.create | title Hanna anrufen", "todo.create | title Hannah anzurufen"},

      // Other words are no words of the sentence.
      {"Rechnung prüfen", "todo.create | title Rechnung bezahlen | time morgen",
       "todo.create ! todo.create.title ! todo.create.time"},
      {"Milch kaufen", "todo.create | title … | time .", "todo.create ! todo.create.title ! todo.create.time"},
      {"Ruf an", "call.start | person Anna", "call.start ! call.start.person"},
      {"Wir haben Hunger", "message.send | person Ben", "message.send ! message.send.person"},

      // A title may leave out what stands elsewhere, but nothing that turns it around; what goes to others, nothing.
      {"Ruf Mama morgen an", "todo.create | title Ruf Mama an | time morgen",
       "todo.create | time morgen | title Ruf Mama an"},
      {"Den Müll nicht rausbringen", "todo.create | title Den Müll rausbringen", "todo.create ! todo.create.title"},
      {"Schreib Anna, dass ich heute komme", "message.send | text dass ich komme", "message.send ! message.send.text"},

      // "me" is who speaks.
      {"Can you make sure I call Tom?", "reminder.create | person me | title call Tom",
       "reminder.create | person me | title call Tom"},
      {"Anna soll Tom anrufen", "todo.create | person mir", "todo.create ! todo.create.person"},

      // Slots with choices take these alone.
      {"Wie komme ich am besten zu Fuß zum Rathaus?", "nav.route | destination Rathaus | mode walk",
       "nav.route | destination Rathaus | mode walk"},
      {"Wie komme ich zu Fuß zum Rathaus?", "nav.route | destination Rathaus | mode zu Fuß",
       "nav.route | destination Rathaus ! nav.route.mode"},
      {"Mach den Wecker für morgen doch wieder weg", "clock.cancel | kind Alarm | time für morgen",
       "clock.cancel | kind alarm | time für morgen"},
      {"Abendmodus an", "scene.activate | mode Abendmodus", "scene.activate | mode Abendmodus"},

      // Neighbouring names; one that the capability has stays with its own slot.
      {"Idee: ein Brett", "idea.create | text ein Brett", "idea.create | content ein Brett"},
      {"Milch kaufen", "list.add | event Milch", "list.add | title Milch"},
      {"Milch kaufen", "todo.create | title Milch |  kaufen", "todo.create | title Milch"},
      {"Milch morgen", "todo.create | duration morgen | title Milch", "todo.create | time morgen | title Milch"},
      {"Anna fragen", "event.move | title Anna | colour rot", "event.move | event Anna"},
  };
  for (const auto& [sentence, intent, left] : cases) EXPECT_EQ(Left(sentence, intent), left) << sentence;
}

}  // namespace
}  // namespace kesp::models
