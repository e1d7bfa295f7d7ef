/*
 * Checks when one to-do becomes several, when it must stay whole, and when a possessive is taken
 * off a name. The first tests pass whole utterances to ExpectVerified, with true for the German
 * rows and false for the English ones. The last calls Possessive directly, because it needs a
 * resolver that knows exactly two names.
 */
#include "pipeline/verify/enumeration.h"

#include "base/contains.h"
#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// In the first row no to-do covers "Oma anrufen", only a call, so the three to-dos are built anew
// from the items. In the last row the two given to-dos already cover all three items and are kept;
// the second only gains the time of the heading.
TEST(Enumeration, BehindAColon) {
  ExpectVerified(
      true,
      {{"Aufgaben bis Freitag: Müll rausbringen, Auto waschen und Oma anrufen",
        {"todo.create | title Müll rausbringen, Auto waschen", "call.start | person Oma"},
        {"todo.create | time bis Freitag | title Müll rausbringen",
         "todo.create | time bis Freitag | title Auto waschen", "todo.create | time bis Freitag | title Oma anrufen"}},
       {"Bis 8:30 die Aufgaben: Müll, Steuer",
        {"todo.create | title Müll, Steuer"},
        {"todo.create | title Müll, Steuer"}},
       {"To-dos: Müll, Steuer und Wäsche. Mach das Licht aus.",
        {"todo.create | title Müll, Steuer und Wäsche", "device.off | target das Licht"},
        {"todo.create | title Müll", "todo.create | title Steuer", "todo.create | title Wäsche",
         "device.off | target das Licht"}},
       {"Aufgaben für morgen: Brot und Butter kaufen, Auto waschen",
        {"todo.create | time morgen | title Brot und Butter kaufen", "todo.create | title Auto waschen"},
        {"todo.create | time morgen | title Brot und Butter kaufen",
         "todo.create | time morgen | title Auto waschen"}}});
  // "To-do list" is taken out of the heading before the time is looked for, which leaves "for
  // tomorrow" to give the deadline.
  ExpectVerified(
      false,
      {{"To-do list for tomorrow: mow the lawn, clean the garage",
        {"todo.create | title mow the lawn, clean the garage"},
        {"todo.create | time tomorrow | title mow the lawn", "todo.create | time tomorrow | title clean the garage"}}});
}

// Each of these has a separator and still must not be parted: one has a single noun before the
// colon, one mixes lone words with a longer item, one corrects itself, and one goes on with a
// subordinate clause.
TEST(Enumeration, OfOneTodo) {
  for (const auto& [utterance, title] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {"Bitte noch eine Aufgabe: Fenster putzen und Blumen gießen", "Fenster putzen und Blumen gießen"},
           {"To-dos: Brot, Butter und Milch kaufen", "Brot, Butter und Milch kaufen"},
           {"To-dos: Milch kaufen, nein, Butter kaufen", "Butter kaufen"},
           {"To-dos: Papa sagen, dass Anna kommt", "Papa sagen, dass Anna kommt"}}) {
    // The same line serves as given and as expected intent, so any change fails the test.
    const std::string todo = Format("todo.create | title {}", title);
    ExpectVerified(true, {{utterance, {todo}, {todo}}});
  }
}

// "Ruf Anna an" and "kauf Milch" stand alone, and neither keeps the person of the joined to-do.
// The second row stays whole because "es" refers to the parcel named before.
TEST(Coordination, OfTwoCommands) {
  ExpectVerified(true, {{"Ruf Anna an und kauf Milch",
                         {"todo.create | person Anna | title Ruf Anna an und kauf Milch"},
                         {"todo.create | title Ruf Anna an", "todo.create | title kauf Milch"}},
                        {"Hol das Paket ab und bring es zu Peter",
                         {"todo.create | title Hol das Paket ab und bring es zu Peter"},
                         {"todo.create | title Hol das Paket ab und bring es zu Peter"}}});
  // "ask" names nobody here, so the question belongs to the bank of the first command.
  ExpectVerified(false, {{"Call the bank and ask about the fees",
                          {"todo.create | title Call the bank and ask about the fees"},
                          {"todo.create | title Call the bank and ask about the fees"}}});
}

// Knows names as they are listed, and no other.
class ByName final : public core::PersonResolver {
 public:
  // No names are listed, so a name can only be known through Resolve.
  std::vector<std::string> Names() const override { return {}; }
  core::PersonValue Resolve(std::string_view name, core::PersonPurpose, std::string_view,
                            std::span<const std::string>) const override {
    // Compared as a whole: "meine Anna" is unknown until the possessive is gone, while "Unser
    // Laden" is known only with it.
    constexpr std::string_view kNames[] = {"Anna", "Unser Laden"};
    return {.certainty = Contains(kNames, name) ? core::certainty::kSure : core::certainty::kNotUnderstood};
  }
};

// Covers the three outcomes: the possessive goes when only the shorter name is known, stays when
// the full name is known, and stays when neither is, as in "mein Arzt".
TEST(Possessive, StandsBeforeAName) {
  const Household household(true);
  const core::Request request = household.Request("Schreib ihr");
  const Background known = household.BackgroundOf(request);
  const ByName people;
  core::Trace trace;
  // Takes the words and times of the household but the resolver from above. The first argument
  // stays empty, since Possessive gets its intent separately.
  Scene scene(
      {}, {.request = request, .words = known.words, .times = known.times, .people = people, .catalog = known.catalog},
      trace);
  // Each row has the expected person first and then the inputs that must lead to it.
  core::Expect(
      [&](std::string_view person) {
        core::Intent message = core::Read(Format("message.send | person {}", person));
        Possessive(scene, message);
        return message.spans["person"];
      },
      {{"Anna", {"meine Anna", "Anna"}}, {"Unser Laden", {"Unser Laden"}}, {"mein Arzt", {"mein Arzt"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
