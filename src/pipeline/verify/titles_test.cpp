/*
 * Pins what is left of a title once command words are cut, copied bodies are dropped and people
 * are joined to events. Rows read as utterance, intents from the model, intents expected. Several
 * come in pairs that differ in one word or mark, one changed and one left alone, so loosening a
 * condition in the title checks breaks the second of the pair.
 */
#include "pipeline/verify/titles.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Titles, CommandsAreCut) {
  // "Aufgabe für Max: Rasen mähen. Den hinteren auch." passes through all of CommandTitle:
  // "Aufgabe" is cut, Max becomes the person, the colon goes, and the second sentence fills the
  // empty body. With "Max und Lena" WithoutFor sees the connector behind the first name and gives
  // up, so "für" stays. "Aufgabe 3" is kept for its digit and "To-dos" for its final s.
  ExpectVerified(true,
                 {{"Neue Aufgabe Milch kaufen und mach das Licht aus",
                   {"todo.create | title Neue Aufgabe Milch kaufen", "device.off | target das Licht"},
                   {"todo.create | title Milch kaufen", "device.off | target das Licht"}},
                  {"Aufgabe für Max: Rasen mähen. Den hinteren auch.",
                   {"todo.create | title Aufgabe für Max: Rasen mähen. Den hinteren auch."},
                   {"todo.create | body Den hinteren auch. | person Max | title Rasen mähen"}},
                  {"Aufgabe für Max und Lena: Zimmer aufräumen",
                   {"todo.create | person Max | title Aufgabe für Max und Lena: Zimmer aufräumen"},
                   {"todo.create | person Max | title für Max und Lena: Zimmer aufräumen"}},
                  {"Erinnere mich daran, dass Anna kommt",
                   {"reminder.create | person mich | title dass Anna kommt"},
                   {"reminder.create | person mich | title Anna kommt"}},
                  {"Aufgabe für Lena Zimmer aufräumen",
                   {"todo.create | title für Lena Zimmer aufräumen"},
                   {"todo.create | person Lena | title Zimmer aufräumen"}},
                  {"Ich muss heute noch Aufgabe 3 rechnen",
                   {"todo.create | time heute | title Aufgabe 3 rechnen"},
                   {"todo.create | time heute | title Aufgabe 3 rechnen"}},
                  {"To-dos mit Anna besprechen und Ideen für Max sammeln",
                   {"todo.create | title To-dos mit Anna besprechen", "todo.create | title Ideen für Max sammeln"},
                   {"todo.create | title To-dos mit Anna besprechen", "todo.create | title Ideen für Max sammeln"}},
                  {"Dringend: Steuer machen, und zwar sofort",
                   {"todo.create | title Dringend: Steuer machen"},
                   {"todo.create | title Steuer machen"}},
                  {"Wichtig finde ich neue Reifen, notier das",
                   {"note.create | content Wichtig finde ich neue Reifen"},
                   {"note.create | content Wichtig finde ich neue Reifen"}}});
  // "that" is also a determiner, so IsLead cuts it only right behind the person: "me that Anna"
  // loses it, "about that book" does not. In "Remind me to call Bob" the third word is "to", so
  // the title starts at the fourth.
  ExpectVerified(false, {{"Remind me that Anna comes tomorrow",
                          {"reminder.create | person me | time tomorrow | title that Anna comes"},
                          {"reminder.create | person me | time tomorrow | title Anna comes"}},
                         {"Remind me to call Bob",
                          {"reminder.create | title Remind me to call Bob"},
                          {"reminder.create | title call Bob"}},
                         {"Remind me tomorrow about that book",
                          {"reminder.create | person me | time tomorrow | title that book"},
                          {"reminder.create | person me | time tomorrow | title that book"}}});
}

TEST(Titles, BodiesSayMore) {
  // The first body has only "Neue Aufgabe:" beside the title and is dropped. The second repeats
  // the title too, but "wir nur bei Rewe" is no command, so it stays. Without a title, the body
  // moves into its slot.
  ExpectVerified(
      true,
      {{"Neue Aufgabe: Milch kaufen",
        {"todo.create | title Milch kaufen | body Neue Aufgabe: Milch kaufen."},
        {"todo.create | title Milch kaufen"}},
       {"Milch kaufen, aber Milch kaufen wir nur bei Rewe",
        {"todo.create | title Milch kaufen | body Milch kaufen wir nur bei Rewe"},
        {"todo.create | body Milch kaufen wir nur bei Rewe | title Milch kaufen"}},
       {"Den Zaun streichen", {"todo.create | body Den Zaun streichen"}, {"todo.create | title Den Zaun streichen"}}});
}

TEST(Titles, EventsHaveTheirPeople) {
  // Behind "Max," the loop in JoinCompanions follows the second "und", finds no name in "kauf" and
  // keeps the end at Max. "bei Oma" joins the title because Oma is a known person; Garten is none
  // and stays the location. For the Meeting, BehindTime stops at "und" and drops the last "ein",
  // which belongs to "Trag".
  ExpectVerified(
      true, {{"Morgen um 12 Essen mit Anna und Max, und kauf Blumen",
              {"event.create | time Morgen um 12 | title Essen", "todo.create | title kauf Blumen"},
              {"event.create | time Morgen um 12 | title Essen mit Anna und Max", "todo.create | title kauf Blumen"}},
             {"Am Samstag um 3 Kaffee bei Oma",
              {"event.create | location bei Oma | time Am Samstag um 3 | title Kaffee"},
              {"event.create | time Am Samstag um 3 | title Kaffee bei Oma"}},
             {"Am Samstag um 3 Kaffee im Garten",
              {"event.create | location im Garten | time Am Samstag um 3 | title Kaffee"},
              {"event.create | location im Garten | time Am Samstag um 3 | title Kaffee"}},
             {"Trag morgen um 9 ein Meeting ein und mach das Licht aus",
              {"event.create | time morgen um 9", "device.off | target das Licht"},
              {"event.create | time morgen um 9 | title ein Meeting", "device.off | target das Licht"}},
             {"Zahnarzttermin morgen um 9",
              {"event.create | time morgen um 9"},
              {"event.create | time morgen um 9 | title Zahnarzttermin"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
