/*
 * Shows what is left when the utterance as a whole speaks against its intents. Most tests run the
 * full verification and compare the remaining intents, followed by the actions, where "none" with
 * a status and a reason tells of a refusal. Corrections are tested on a Scene directly, since they
 * are only gathered there and would not show in a result.
 */
#include "pipeline/verify/whole.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// What only repeats or strays goes without a refusal, which is why "Stopp, zurück" leaves nothing
// at all. The empty utterance is refused instead. "Wie spät ist es?" shows that a question for the
// time stays when it comes alone.
TEST(Whole, Noise) {
  ExpectVerified(true, {{"Erinnere mich um 8 an den Müll",
                         {"reminder.create | time um 8 | title den Müll", "query.time | what time", "system.help"},
                         {"reminder.create | time um 8 | title den Müll"}},
                        {"Wann ist der Zahnarzt?",
                         {"query.event_search | event der Zahnarzt", "query.time | what time"},
                         {"query.event_search | event der Zahnarzt"}},
                        {"Den Müll hab ich erledigt",
                         {"todo.complete | title Den Müll", "query.todos | topic den müll"},
                         {"todo.complete | title Den Müll"}},
                        {"Wie spät ist es?", {"query.time | what time"}, {"query.time | what time"}},
                        {"Stopp, zurück", {"system.stop", "system.undo"}, {}},
                        {"...", {"todo.create | title Milch"}, {"none discarded: V15: empty utterance"}}});
}

// Pairs that differ in little: "nicht" negates the command in one sentence and opens the
// reminder's title in another, and a command can be taken back where a question cannot. "Leg
// keinen Termin an" comes without intents and is refused all the same, while "Vergiss es" alone is
// not.
TEST(Whole, Cancelled) {
  const std::string negated = "none discarded: V12: negated command";
  const std::string taken_back = "none discarded: V12: cancelled at the end";
  ExpectVerified(true,
                 {{"Bitte erinner mich nicht an den Müll", {"reminder.create | title den Müll"}, {negated}},
                  {"Leg keinen Termin an", {}, {negated}},
                  {"Mach das Licht aus und erinner mich nicht an den Müll",
                   {"device.off | target das Licht", "reminder.create | title den Müll"},
                   {"device.off | target das Licht"}},
                  {"Erinnere mich, nicht zu spät zu kommen",
                   {"reminder.create | title nicht zu spät zu kommen"},
                   {"reminder.create | title nicht zu spät zu kommen"}},
                  {"Erinner mich an den Müll, ach, vergiss es", {"reminder.create | title den Müll"}, {taken_back}},
                  {"Aufgabe Milch kaufen, vergiss es", {"todo.create | title Milch kaufen, vergiss es"}, {taken_back}},
                  {"Schreib Anna, dass ich komme, ach, vergiss es",
                   {"message.send | person Anna | text dass ich komme, ach, vergiss es"},
                   {taken_back}},
                  {"Vergiss es", {}, {}},
                  {"Was steht an, ach, vergiss es", {"query.calendar"}, {"query.calendar"}}});
  // "No reminder needed" drops nothing, because the only intent belongs to the other clause. In
  // "no wait, forget it" two sighs are stepped over before "milk" is reached.
  ExpectVerified(false, {{"Don't remind me to call Bob", {"reminder.create | title call Bob"}, {negated}},
                         {"No reminder needed, just add milk", {"list.add | title milk"}, {"list.add | title milk"}},
                         {"Add milk, no wait, forget it", {"list.add | title milk"}, {taken_back}}});
}

// A refusal does not end the other commands: the light is still switched off, and the refusal
// stands behind it. The last row has a verb of deletion and a to-do noun, but a comma between
// them.
TEST(Whole, TodosAreNotDeleted) {
  const std::string refused = "none rejected: V14: deleting to-dos is not supported";
  ExpectVerified(true, {{"Hey, lösche bitte alle To-dos", {"todo.create | title alle To-dos"}, {refused}},
                        {"Lösche die Aufgabe Müll und mach das Licht aus",
                         {"todo.complete | title Müll", "device.off | target das Licht"},
                         {"device.off | target das Licht", refused}},
                        {"Streich den Zaun, das ist eine Aufgabe für Max",
                         {"todo.create | person Max | title Streich den Zaun"},
                         {"todo.create | person Max | title Streich den Zaun"}}});
}

// The corrections that the order of the checks finds, each with what stands behind it.
std::string Corrections(bool german, std::string_view utterance, const std::vector<core::Intent>& intents) {
  const Household household(german);
  // Kept in a variable because Background holds the request by reference.
  const core::Request request = household.Request(utterance);
  core::Trace trace;
  Scene scene({.intents = intents}, household.BackgroundOf(request), trace);
  FindCorrections(scene);
  std::string told;
  // Brackets keep several places apart and show whether a mark belongs to the phrase; no
  // correction gives an empty string.
  for (const Span& place : scene.corrections) told.append("[").append(place.In(utterance)).append("]");
  return told;
}

TEST(Whole, Corrections) {
  // One intent serves all German sentences. Its text occurs only in "Schreib Anna: nein, ich
  // komme", where it makes "nein" a part of the message instead of a correction.
  const std::vector<core::Intent> message = {core::Read("message.send | person Anna | text nein, ich komme")};
  core::Expect(
      [&](std::string_view text) { return Corrections(true, text, message); },
      {{"[nein]",
        {"Termin um 9, nein, um 10", "Termin um 9 nein um 10", "Ruf Max nein Lena an", "Schreib Anna, nein, Peter"}},
       {"[Korrektur]", {"Termin um 9, Korrektur: um 10"}},
       {"",
        {"Aufgabe: bei der Messe nein sagen", "Milch kaufen, Korrektur lesen und Auto waschen", "Nein, ruf Anna an",
         "Schreib Anna: nein, ich komme"}}});
  // Without intents nothing counts as dictated, so the words around the phrase decide alone. In
  // "at 9 no, at 10" the comma is part of the phrase found and serves as its mark; "Actually, call
  // Bob" has no command before it.
  core::Expect([&](std::string_view text) { return Corrections(false, text, {}); },
               {{"[no,]", {"Dentist at 9 no, at 10"}},
                {"[make that]", {"Dentist at 9, make that 10"}},
                {"", {"Ask Anna if she actually likes sushi", "Actually, call Bob"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
