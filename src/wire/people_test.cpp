/*
 * Resolves names, ids and pronouns against a small made-up directory and checks who is found, how
 * surely and at which stage. All tests share one directory and one resolver, which they only read.
 * Find asks on behalf of the speaker "ben", so expectations about "self" depend on him. The last
 * test feeds the offered choices back into the resolver, as happens when somebody picks one.
 */
#include "wire/people.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "base/text.h"

namespace kesp::wire {
namespace {

using people::Entity;
using testing::ElementsAre;

// The entries are chosen for their clashes: "anna" is an id and also the first name of two people,
// Carl has two roles, "p17" resembles no name, and "milk" is the id of a list, not of a person.
people::Directory Family() {
  return people::Directory::New(
             {
                 {.id = "anna", .kind = "person", .name = "Anna Berg", .roles = {"team"}},
                 {.id = "anna_2", .kind = "person", .name = "Anna Vogel", .roles = {"friend"}},
                 {.id = "ben",
                  .kind = "person",
                  .name = "Ben Adler",
                  .aliases = {"Benni"},
                  .channels = {{.kind = "WhatsApp"}, {.kind = "E-Mail"}}},
                 {.id = "carl", .kind = "person", .name = "Carl Otto", .roles = {"team", "customer"}},
                 {.id = "dora", .kind = "person", .name = "Dora Keller", .roles = {"supplier"}},
                 {.id = "p17", .kind = "person", .name = "Emil Frank", .aliases = {"Papa"}},
                 {.id = "milk", .kind = "list", .name = "Milk"},
             })
      .value();
}

// Must stand before the resolver, which keeps a reference to it: objects of one file are built in
// this order and destroyed in reverse.
const people::Directory kDirectory = Family();
const People kPeople(kDirectory);

core::PersonValue Find(std::string_view name, const std::vector<std::string>& recent = {}) {
  return kPeople.Resolve(name, core::PersonPurpose::kMessage, "ben", recent);
}

// Covers the plain cases, where at most one person is meant, and those where nobody is found.
TEST(People, AreToldByTheirNames) {
  EXPECT_THAT(kPeople.Names(), ElementsAre("Anna Berg", "Anna Vogel", "Ben Adler", "Benni", "Carl Otto", "Dora Keller",
                                           "Emil Frank", "Papa"));
  // An expectation that begins with a blank has an empty id: nobody was chosen.
  const struct {
    std::string_view name;
    std::vector<std::string> recent;
    std::string_view told;  // id, class, certainty, stage
  } cases[] = {
      {"Anna Berg", {}, "anna team sure exact"},
      {"mir", {}, "ben self sure self"},
      {"Carl Otto", {}, "carl team sure exact"},
      {"Dora Keller", {}, "dora customer sure exact"},
      {"Papa", {}, "p17 private sure alias"},
      {"ihr", {"dora", "anna"}, "dora customer assumption_minor pronoun_log"},
      {"ihr", {"gone"}, " unknown not_understood pronoun"},
      {"ihr", {}, " unknown not_understood pronoun"},
      {"Zacharias", {}, " unknown not_understood none"},

      // Ids are names, too, but those of a list mean nobody.
      {"p17", {}, "p17 private sure exact"},
      {"anna_2", {}, "anna_2 private_trusted sure exact"},
      {"milk", {}, " unknown not_understood none"},
  };
  for (const auto& [name, recent, told] : cases) {
    const core::PersonValue person = Find(name, recent);
    // Four fields in one string make a row short to write, and a failure shows all of them at
    // once.
    EXPECT_EQ(Format("{} {} {} {}", person.id, person.person_class, person.certainty, person.stage), told) << name;
    // Holds for any sure result, however it was found.
    if (person.certainty == core::certainty::kSure) EXPECT_TRUE(person.candidates.empty()) << name;
  }
  // "WhatsApp" and "E-Mail" from the directory come out in canonical form and in the same order.
  EXPECT_THAT(Find("Ben Adler").channels, ElementsAre("whatsapp", "mail"));
}

// A typed "anna" is no id as long as two people are called so. Whoever is picked of them is found again.
TEST(People, OfOneNameAreToldApart) {
  for (const char* const name : {"Anna", "anna"}) {
    const core::PersonValue anna = Find(name);
    EXPECT_EQ(anna.id, "") << name;
    EXPECT_EQ(anna.certainty, core::certainty::kAmbiguous);
    // Stops the test here if the number is wrong, before the choices are followed.
    ASSERT_EQ(anna.candidates.size(), 2U);
    for (const core::Choice& choice : anna.candidates) {
      // The value is what goes back as typed text, and it must now lead to one person without
      // doubt, the one whose name the label showed.
      const core::PersonValue picked = Find(choice.value);
      EXPECT_EQ(picked.name, choice.label);
      EXPECT_EQ(picked.certainty, core::certainty::kSure);
    }
  }
}

}  // namespace
}  // namespace kesp::wire
