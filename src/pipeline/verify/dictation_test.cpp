/*
 * Rows give an utterance, the intents understood from it and the intents that should remain, each
 * written as a capability with its slots and its features behind a plus. The tests cover the
 * stages of GuardDictation: giving empty captures their text, making or renaming the capture that
 * is named first, and keeping sentences that no intent covers. An empty second list means that
 * nothing was understood, an empty third one that nothing may be made up.
 */
#include "pipeline/verify/dictation.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// KeepUncovered adds this inbox entry beside the intents and does not replace them, so it is
// expected last in its rows.
const std::string kPartly = "inbox inbox: partly understood";

// Each given capture holds only command words. For "Leg für morgen eine Aufgabe an: Steuer
// abgeben. Die Belege …" the command piece yields the time, the first dictated sentence the title
// and the next one the body. With nothing dictated, a time decides: "Erinnerung morgen um 8" stays
// a reminder, while "Notiz. Bitte." goes to the inbox.
TEST(Dictation, CapturesGetTheirTextBack) {
  ExpectVerified(
      true, {{"Notiz Milch kaufen", {"note.create | content Notiz"}, {"note.create | content Milch kaufen"}},
             {"Idee: ein Baumhaus. Mit Rutsche.",
              {"note.create | content Idee"},
              {"idea.create | content ein Baumhaus. Mit Rutsche."}},
             {"Leg für morgen eine Aufgabe an: Steuer abgeben. Die Belege sind im Schrank.",
              {"todo.create | title eine Aufgabe"},
              {"todo.create | body Die Belege sind im Schrank. | time morgen | title Steuer abgeben"}},
             {"Nein, um neun", {"reminder.create | time um neun"}, {"reminder.create | time um neun"}},
             {"Aufgabe für Max. Rasen mähen.",
              {"todo.create | title Aufgabe | +unsure:V13"},
              {"todo.create | person Max | title Rasen mähen | +unsure:V13"}},
             {"Aufgabe Milch kaufen, nein, Butter kaufen",
              {"todo.create | title Aufgabe"},
              {"todo.create | title Milch kaufen, nein, Butter kaufen | +unsure:V05"}},
             {"Notiz: Milch ist alle, und setz Milch auf die Einkaufsliste",
              {"note.create | content Notiz", "list.add | list Einkaufsliste | title Milch"},
              {"note.create | content Milch ist alle", "list.add | list Einkaufsliste | title Milch"}},
             {"Notiz: Anna kommt später. Aufgabe: Milch kaufen",
              {"note.create | content Notiz", "todo.create | title Aufgabe"},
              {"note.create | content Anna kommt später.", "todo.create | title Milch kaufen"}},
             {"Notiz: Milch kaufen",
              {"note.create | content Notiz", "todo.create | title Milch kaufen"},
              {"note.create | content Milch kaufen"}},
             {"To-dos: Milch kaufen, Brot kaufen",
              {"todo.create | title To-dos", "todo.create | title Milch kaufen", "todo.create | title Brot kaufen"},
              {"todo.create | title Milch kaufen", "todo.create | title Brot kaufen"}},
             {"Erinnerung morgen um 8",
              {"reminder.create | time morgen um 8 | title Erinnerung"},
              {"reminder.create | time morgen um 8 | title "}},
             {"Notiz. Bitte.", {"note.create | content Notiz"}, {"inbox inbox: title was only command words"}}});
}

// A question without a mark behind the name makes no capture. Of two named captures only the first
// is made, because its text ends where the second begins; the second is then reported as partly
// understood.
TEST(Dictation, ACaptureNamedFirstIsOne) {
  // Three rows must end here: with no intent given, with a note that gives way to the named kind,
  // and with the right capability that lacks only its feature.
  const std::string trip = "capture.trips | content 20 Kilometer nach Köln | +kind:trips";
  ExpectVerified(
      true,
      {{"Neue Aufgabe: Rasen mähen", {}, {"todo.create | title Rasen mähen"}},
       {"Ideen für ein Geschenk?", {}, {}},
       {"Notiz: Anna kommt später. Aufgabe: Milch kaufen", {}, {"note.create | content Anna kommt später.", kPartly}},
       {"Fahrtenbuch: 20 Kilometer nach Köln", {}, {trip}},
       {"Fahrtenbuch: 20 Kilometer nach Köln", {"note.create | content 20 Kilometer nach Köln"}, {trip}},
       {"Fahrtenbuch: 20 Kilometer nach Köln, und erinnere mich morgen an das Öl",
        {"capture.trips | content 20 Kilometer nach Köln",
         "reminder.create | person mich | time morgen | title das Öl"},
        {trip, "reminder.create | person mich | time morgen | title das Öl"}}});
}

// A plain statement becomes the body of a lone capture, but a command of its own goes to the
// inbox. Beside a device command there is no body to fill, so "Milch kaufen." goes to the inbox
// for its lower-case verb, while "Es ist viel zu hell." only explains and adds nothing.
TEST(Dictation, NoSentenceIsLost) {
  ExpectVerified(
      true,
      {{"Rasen mähen. Der Mäher steht im Schuppen. Danke schön!",
        {"todo.create | title Rasen mähen"},
        {"todo.create | body Der Mäher steht im Schuppen. | title Rasen mähen"}},
       {"Rasen mähen. Ruf Anna an.", {"todo.create | title Rasen mähen"}, {"todo.create | title Rasen mähen", kPartly}},
       {"Mach das Licht aus. Milch kaufen.",
        {"device.off | target das Licht"},
        {"device.off | target das Licht", kPartly}},
       {"Mach das Licht aus. Es ist viel zu hell.",
        {"device.off | target das Licht"},
        {"device.off | target das Licht"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
