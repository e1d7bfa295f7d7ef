/*
 * Checks the loading, validation and name resolution of the directory, on small inline JSON texts
 * and on the example file. The Resolve tests render a whole Resolution as one line with Describe
 * and compare it with the expected text, which pins certainty, stage, scores, order of candidates
 * and reason together. A change to a score or threshold can thus show in several rows at once. A
 * Resolution points into its Directory, so the directory has to live until that line is made.
 */
#include "people/directory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::people {
namespace {

using core::PersonPurpose;
using testing::ElementsAre;
using testing::StartsWith;

// Takes the inside of the "entities" array; the doubled braces are literal ones to Format. If the
// text cannot be read, the test is marked as failed and goes on with an empty directory, so
// callers need no check of their own.
Directory FromJson(std::string_view entities) {
  Result<Directory> directory = Directory::Read(Format(R"({{"entities": [{}]}})", entities));
  if (!directory) ADD_FAILURE() << directory.error().text();
  return directory ? *std::move(directory) : *Directory::New({});
}

Entity MakeEntity(std::string id, std::string kind, std::string name, std::string company = "") {
  Entity entity;
  entity.id = std::move(id);
  entity.kind = std::move(kind);
  entity.name = std::move(name);
  entity.company = std::move(company);
  return entity;
}

// Keeps the given order, so that comparisons test the sorting too.
std::vector<std::string> Ids(const std::vector<const Entity*>& entities) {
  std::vector<std::string> ids;
  for (const Entity* entity : entities) ids.push_back(entity->id);
  return ids;
}

// "anna sure exact: anna 95 exact, otto 70 fuzzy", with a reason in brackets; "-" stands for nobody.
std::string Describe(const Resolution& resolution) {
  std::vector<std::string> candidates;
  // These names bind by position and must follow the order of the members of Candidate.
  for (const auto& [entity, score, stage] : resolution.candidates) {
    candidates.push_back(Format("{} {} {}", entity->id, score, ToText(stage)));
  }
  std::string text = Format("{} {} {}", resolution.entity == nullptr ? "-" : resolution.entity->id,
                            resolution.certainty, ToText(resolution.stage));
  if (!candidates.empty()) text += ": " + text::Join(candidates, ", ");
  if (!resolution.reason.empty()) text += " (" + resolution.reason + ")";
  return text;
}

TEST(Directory, LoadsTheExampleFile) {
  // The path is relative, so the test has to run in the directory that holds config/.
  const Result<Directory> directory = Directory::Load("config/directory.example.json");
  ASSERT_TRUE(directory) << directory.error().text();
  const struct {
    std::string_view spoken, id;
  } cases[] = {{"für mich", "alex"}, {"meine Frau", "mira"},     {"Mama", "helga"},
               {"Joni", "jonas"},    {"Frau Keller", "siobhan"}, {"der Druckerei", "siobhan"}};
  for (const auto& [spoken, id] : cases) {
    // The speaker gives "für mich" its meaning; without one it is not understood.
    const Resolution resolution = directory->Resolve(spoken, kind::kPerson, {.speaker = "alex"});
    // Ends the test on a null entity, which the next line would read.
    ASSERT_NE(resolution.entity, nullptr) << spoken << ": " << Describe(resolution);
    EXPECT_EQ(resolution.entity->id, id) << spoken;
  }
  EXPECT_TRUE(directory->Get("alex")->HasRole(role::kSelf));
  EXPECT_EQ(directory->Get("siobhan")->phones.at(0).number, "+49 40 66969002");
}

TEST(Directory, KeepsInactiveEntriesOutOfTheIndexAlone) {
  // The entity c has its kind under an upper-case key, an unknown key, and null for "active",
  // which leaves the default of true. That is why it turns up as a contact of b below.
  const Directory directory = FromJson(R"(
      {"id": "c", "KIND": "person", "name": "Cleo", "company": "b", "active": null, "unknown": [1]},
      {"id": "a", "kind": "person", "name": "Anna", "company": "b", "active": false},
      {"id": "b", "kind": "company", "name": "Bau AG"})");
  EXPECT_THAT(Ids(directory.Entities()), ElementsAre("a", "b", "c"));
  EXPECT_THAT(Ids(directory.Entities(kind::kPerson)), ElementsAre("a", "c"));
  EXPECT_EQ(directory.Get("a")->name, "Anna");
  EXPECT_EQ(directory.Get("Anna"), nullptr);
  EXPECT_EQ(Describe(directory.Resolve("Anna", "", {})), "- not_understood none (no candidate)");
  // The entity a belongs to b as well, but being inactive it is no contact. That leaves c alone,
  // and therefore sure.
  EXPECT_EQ(Describe(directory.Resolve("Bau", kind::kPerson, {})), "c sure company_contact: c 95 company_contact");
  // Get finds a, yet as a speaker it counts as absent because it is inactive.
  EXPECT_EQ(Describe(directory.Resolve("ich", "", {.speaker = "a"})),
            "- not_understood self (speaker not in directory)");
}

TEST(Directory, RefusesWhatIsNoSoundDirectory) {
  // `error` is how the message must start; an empty one means that the text is accepted. The rows
  // also fix the order of the checks: the second "a" lacks a kind too, yet its duplicate id is
  // what gets reported, and an inactive entity still needs a known company.
  const struct {
    std::string_view text, error;
  } cases[] = {
      {R"({"version": "3"})", ""},
      {R"({"Entities": []} and what follows)", ""},
      {"", "invalid JSON: the text is empty"},
      {R"({"entities": [)", "invalid JSON"},
      {R"({"entities": [], "people": []})", "people: unknown key"},
      {R"({"entities": [{"id": 7}]})", "entities[0].id: expected a string"},
      {R"({"entities": [null]})", "entry without id"},
      {R"({"entities": [{"id": "a", "kind": "person"}, {"id": "a"}]})", "duplicate id \"a\""},
      {R"({"entities": [{"id": "a", "company": "x"}]})", "\"a\" has no kind"},
      {R"({"entities": [{"id": "a", "kind": "person", "active": false, "company": "x"}]})",
       "\"a\" refers to unknown company \"x\""},
  };
  for (const auto& [text, error] : cases) {
    const Result<Directory> directory = Directory::Read(text);
    EXPECT_EQ(directory.has_value(), error.empty()) << text;
    if (!directory) EXPECT_THAT(directory.error().text(), StartsWith(std::string(error)));
  }
  EXPECT_FALSE(Directory::Load("/nowhere/directory.json"));
}

TEST(Resolve, GradesWhomANameMeans) {
  // "Weber" is both the surname and a learned alias of weber. Both stages score 85, and partial
  // wins as the earlier one. Asked for a person, bau gives a tie between its two contacts, while
  // alone has no contacts and stands for itself.
  const Directory directory = FromJson(R"(
      {"id": "me", "kind": "person", "name": "Robin Adler", "roles": ["self"]},
      {"id": "mum", "kind": "person", "name": "Inge Adler", "relations": ["meine Mutter"]},
      {"id": "wife", "kind": "person", "name": "Selma Linde", "aliases": ["Frau"]},
      {"id": "weber", "kind": "person", "name": "Dr. Paul Weber", "learned_aliases": ["Paulchen", "Weber"]},
      {"id": "koch", "kind": "person", "name": "Anna Koch"},
      {"id": "roth", "kind": "person", "name": "Anna Roth"},
      {"id": "saoirse", "kind": "person", "name": "Saoirse", "pronunciations": ["Sirscha"]},
      {"id": "meier", "kind": "person", "name": "Meier", "roles": ["customer"]},
      {"id": "bau", "kind": "company", "name": "Bauhof GmbH & Co. KG"},
      {"id": "one", "kind": "person", "name": "Tilda Quast", "company": "bau"},
      {"id": "two", "kind": "person", "name": "Ugo Zander", "company": "bau"},
      {"id": "alone", "kind": "company", "name": "Kiosk"},
      {"id": "team", "kind": "list", "name": "Fußball"})");
  // Query holds a mere span of these, so they must outlive the table of cases.
  const std::vector<std::string> weber = {"weber"}, meier = {"meier"}, both = {"weber", "koch"};
  // Scores start from the stage and shift with the query. Being recent adds 10: weber goes from
  // 85, an assumption, to 95, which is sure, and meier from 70, ambiguous, to 80, an assumption.
  // For a message meier gains 10 as well, but for an assignment the 40 points of "Mehr" drop to
  // 10, too few for any match. A lead of 10 does not settle it: koch with 95 against roth with 85
  // stays ambiguous.
  const struct {
    std::string_view spoken, kind, expected;
    Query query = {};
  } cases[] = {
      {" ... ", "person", "- not_understood none (empty name)"},
      {"ihm", "person", "- not_understood pronoun (reference to an earlier object; resolve via the action log)"},
      {"den von gestern", "", "- not_understood pronoun (reference to an earlier object; resolve via the action log)"},
      {"ihm Anna Koch", "person", "- not_understood none (no candidate)"},
      {"niemand sonst", "person", "- not_understood none (no candidate)"},

      {"für mich", "person", "- not_understood self (self reference but speaker unknown)"},
      {"für mich", "person", "- not_understood self (speaker not in directory)", {.speaker = "you"}},
      {"Mir selbst!", "company", "me sure self: me 100 self", {.speaker = "me"}},
      {"for myself", "", "me sure self: me 100 self", {.speaker = "me"}},

      {"auch für meine Mama", "person", "mum sure alias: mum 95 alias"},
      {"my mother", "person", "mum sure alias: mum 95 alias"},
      {"meine Frau", "person", "wife sure alias: wife 95 alias"},
      {"Herrn Doktor Paul Weber", "person", "weber sure exact: weber 95 exact"},
      {"Herr Weber", "person", "weber assumption_relevant partial: weber 85 partial (assumption)"},
      {"Herr Weber", "person", "weber sure partial: weber 95 partial", {.recent = weber}},
      {"Paulchen", "person", "weber assumption_relevant learned_alias: weber 85 learned_alias (assumption)"},
      {"Sirscha", "person", "saoirse sure pronunciation: saoirse 90 pronunciation"},
      {"Anna", "person", "- ambiguous partial: koch 85 partial, roth 85 partial (candidates too close or too weak)"},
      {"Anna",
       "person",
       "- ambiguous partial: koch 95 partial, roth 85 partial (candidates too close or too weak)",
       {.recent = both}},

      {"Maier", "person", "- ambiguous phonetic_fuzzy: meier 70 phonetic_fuzzy (candidates too close or too weak)"},
      {"Maier",
       "person",
       "meier assumption_relevant phonetic_fuzzy: meier 80 phonetic_fuzzy (assumption)",
       {.recent = meier}},
      {"Maier",
       "person",
       "meier assumption_relevant phonetic_fuzzy: meier 80 phonetic_fuzzy (assumption)",
       {.purpose = PersonPurpose::kMessage}},
      {"Mehr",
       "person",
       "- not_understood none: meier 10 phonetic (no candidate)",
       {.purpose = PersonPurpose::kAssign}},
      {"Robin", "person", "me sure partial: me 95 partial", {.purpose = PersonPurpose::kAssign}},

      {"Bauhof", "person",
       "- ambiguous company_contact: two 95 company_contact, one 95 company_contact (candidates too close or too "
       "weak)"},
      {"Bauhof", "company", "bau sure exact: bau 95 exact"},
      {"Kiosk", "person", "alone sure exact: alone 95 exact"},
      {"Fussball", "person", "- not_understood none (no candidate)"},
      {"Fussball", "list", "team sure exact: team 95 exact"},
  };
  for (const auto& [spoken, kind, expected, query] : cases) {
    EXPECT_EQ(Describe(directory.Resolve(spoken, kind, query)), expected) << spoken;
  }
}

TEST(Resolve, IsCarefulWithNamesThatSoundAlike) {
  const Directory directory = FromJson(R"(
      {"id": "a", "kind": "person", "name": "Meier"},
      {"id": "b", "kind": "person", "name": "Rita Maier"})");
  // "Meier" is the whole name of a, so 95 against 70 is sure in spite of the similar surname.
  EXPECT_EQ(Describe(directory.Resolve("Meier", "person", {})), "a sure exact: a 95 exact, b 70 phonetic_fuzzy");
  // "Maier" is the surname of b, with 85 against 70. An 85 without a rival is an assumption, as
  // for "Herr Weber" above; the twin that sounds the same makes it ambiguous.
  EXPECT_EQ(Describe(directory.Resolve("Maier", "person", {})),
            "- ambiguous partial: b 85 partial, a 70 phonetic_fuzzy "
            "(candidates too close or too weak; phonetic twin Meier)");
}

TEST(Resolve, HearsNoShortNameInAnyOther) {
  const Directory directory = FromJson(R"(
      {"id": "anna", "kind": "person", "name": "Anna Berg"},
      {"id": "jonas", "kind": "person", "name": "Jonas Wieland", "aliases": ["Joni"]},
      {"id": "tom", "kind": "person", "name": "Tom"})");
  // "Oma" and "Anna" agree in one letter, 25% of the longer name, which is below the 50% asked of
  // names with so few consonants.
  for (const char* name : {"Oma", "Ines", "Emma"}) {
    EXPECT_EQ(Describe(directory.Resolve(name, "person", {})), "- not_understood none (no candidate)") << name;
  }
  // "Tim" and "Tom" agree in two letters of three, about 66%. That passes the 50% for short codes
  // but not the 75% for phonetic_fuzzy, so the stage is phonetic with its 40 points.
  EXPECT_EQ(Describe(directory.Resolve("Tim", "person", {})),
            "- ambiguous phonetic: tom 40 phonetic (candidates too close or too weak)");
}

TEST(Resolve, ListsTheBestFive) {
  std::vector<Entity> people;
  for (const char* name : {"Eva Zimmermann", "Eva Ott", "Eva Ott", "Eva Reh", "Eva Lang", "Eva Brandt", "Eva"}) {
    // The size before the push numbers the people from p0 to p6 in the order of the names.
    people.push_back(MakeEntity(Format("p{}", people.size()), kind::kPerson, name));
  }
  // "Eva" is the whole name of p6 and the first name of the others. Among equal scores the
  // expected list has shorter names first and then lower ids, so p5 with 10 characters and p0 with
  // 14 fall out. Describe must run within this expression, because the candidates point into a
  // temporary directory.
  EXPECT_EQ(Describe(Directory::New(people)->Resolve("Eva", "", {})),
            "- ambiguous exact: p6 95 exact, p1 85 partial, p2 85 partial, p3 85 partial, p4 85 partial "
            "(candidates too close or too weak)");
}

// A person can be reached by a name like the one spoken and through a company with such a name. Which of the two counts
// decides between "sure" and "ambiguous" here.
TEST(Resolve, DoesNotDependOnTheOrderOfEntries) {
  // The list starts sorted by id, which lets next_permutation go through all six orders before it
  // reports false.
  std::vector<Entity> entities = {
      MakeEntity("firm", kind::kCompany, "Meier GmbH"),
      MakeEntity("otto", kind::kPerson, "Otto Meier", "firm"),
      MakeEntity("paul", kind::kPerson, "Paul Maier"),
  };
  // Both gain 10 for being recent: paul has 85 + 10 by his surname, otto 70 + 10 by the sound of
  // his. The company "Meier GmbH" leads to otto too, but his own name has to decide the stage in
  // each order.
  const std::vector<std::string> recent = {"otto", "paul"};
  do {
    EXPECT_EQ(Describe(Directory::New(entities)->Resolve("Maier", kind::kPerson, {.recent = recent})),
              "- ambiguous partial: paul 95 partial, otto 80 phonetic_fuzzy "
              "(candidates too close or too weak; phonetic twin Otto Meier)");
  } while (std::ranges::next_permutation(entities, {}, &Entity::id).found);
}

}  // namespace
}  // namespace kesp::people
