/*
 * Checks when a capture is doubted and when it is left alone. Most rows go through ExpectDoubts,
 * which expects the understood intent back unchanged except for the mark. Notes use ExpectVerified
 * directly, because they are dropped instead of marked.
 */
#include "pipeline/verify/plausibility.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// What is understood, and the code of the doubt; empty for none.
struct Doubt {
  std::string_view utterance, understood, code;
};

void ExpectDoubts(bool german, const std::vector<Doubt>& doubts) {
  for (const auto& [utterance, understood, code] : doubts) {
    // With code V24 the expectation is the understood intent followed by " | +unsure:V24". Without
    // a code it is the intent itself.
    const std::string mark = code.empty() ? "" : Format(" | +unsure:{}", code);
    ExpectVerified(german, {{utterance, {understood}, {Format("{}{}", understood, mark)}}});
  }
}

TEST(Plausibility, OfTitles) {
  // "das erledigen" only refers to something, while "Auto" gives a title content. The leading dots
  // count only as long as the to-do covers all that follows them.
  ExpectDoubts(true, {{"Max soll das erledigen", "todo.create | person Max | title das erledigen", "V24"},
                      {"Das Auto waschen", "todo.create | title Das Auto waschen", ""},
                      {"… Brot kaufen", "todo.create | title Brot kaufen", "V13"},
                      {"… Brot kaufen, Anna hat Hunger", "todo.create | title Brot kaufen", ""}});
}

TEST(Plausibility, OfQuestions) {
  // "Soll ich …?" asks for advice and is doubted. "Erinnerst du mich …?" is a request in the form
  // of a question, and there even "vielleicht" raises no doubt.
  ExpectDoubts(
      true,
      {{"Soll ich Milch kaufen?", "todo.create | title Milch kaufen", "V11"},
       {"Kann ich den Zahnarzt auf Freitag verschieben?", "event.move | event den Zahnarzt | time Freitag", "V11"},
       {"Ist die Steuer schon erledigt?", "todo.complete | title die Steuer", ""},
       {"Erinnerst du mich um 8 an den Müll?", "reminder.create | time um 8 | title den Müll", ""},
       {"Kannst du mich vielleicht um 8 an den Müll erinnern?", "reminder.create | time um 8 | title den Müll", ""}});
}

TEST(Plausibility, OfHedges) {
  // The hedge must concern the intent: not another sentence, not the rounding of a time, and not a
  // clause within the title.
  ExpectDoubts(
      true, {{"Trag um 8 Grillen ein, Anna kommt vielleicht auch", "event.create | time um 8 | title Grillen", ""},
             {"Erinnere mich um 8 oder so an den Müll", "reminder.create | time um 8 | title den Müll", ""},
             {"Vielleicht Milch kaufen", "todo.create | title Vielleicht Milch kaufen", "V11"},
             {"Der Zahnarzt ist am Freitag um 10, glaube ich", "event.create | time am Freitag um 10 | title Zahnarzt",
              "V11"},
             {"Anna fragen, ob sie vielleicht kommt", "todo.create | title Anna fragen, ob sie vielleicht kommt", ""}});
  // "might" stands in a part of the sentence that holds nothing of the reminder.
  ExpectDoubts(false, {{"I might be late, remind Max at 6 to feed the cat",
                        "reminder.create | person Max | time at 6 | title feed the cat", ""}});
}

TEST(Plausibility, OfNotes) {
  const std::string tower = "note.create | content wie hoch der Turm ist";
  // The same note is dropped after "sagen" and kept after "notieren", so the verb decides, not the
  // question mark.
  ExpectVerified(true, {{"Kannst du mir sagen, wie hoch der Turm ist?", {tower}, {}},
                        {"Hast du eine Idee, was ich kochen kann?", {"idea.create | content was ich kochen kann"}, {}},
                        {"Kannst du bitte notieren, wie hoch der Turm ist?", {tower}, {tower}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
