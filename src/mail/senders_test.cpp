/*
 * Fills a mailbox with a few mails, starts a service on it and asks who is meant by a spoken name.
 * The first test adds people of the directory and checks which addresses FindRecipients offers and
 * what source it names. The other two check how FindSenders turns mails into candidates: by
 * person, by firm, or apart when a stranger bears the name.
 */
#include "mail/senders.h"

#include <gmock/gmock.h>

#include "mail/mailbox_for_tests.h"

namespace kesp::mail {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The address doubles as the id, so two mails from one address would share it. Fields are filled
// in the order written: `id` copies the address before `from` moves it away.
Message From(std::string name, std::string email) {
  return {.id = email, .from = {std::move(name), std::move(email)}, .date = TestTime() - std::chrono::days(3)};
}

Message To(Address address) {
  return {.id = "to " + address.email, .to = {std::move(address)}, .date = TestTime(), .own = true};
}

people::Entity Person(std::string id, std::string name, std::vector<people::Channel> channels) {
  return {.id = std::move(id), .kind = "person", .name = std::move(name), .channels = std::move(channels)};
}

TEST(Recipients, AreThoseOfTheDirectoryOrOfEarlierMails) {
  TestMail mail(
      "", {Person("one", "Paula Adler",
                  {{.kind = "mail", .address = "Old@adler.example"},
                   {.kind = "email", .address = "new@adler.example", .preferred = true},
                   {.kind = "signal", .address = "+49 171 3920009"}}),
           Person("two", "Emil Adler",
                  {{.kind = "mail", .address = "a@adler.example"}, {.kind = "mail", .address = "b@adler.example"}}),
           Person("carla", "Carla Lenz", {}), Person("mother", "Helga Sommer", {})});
  // Carla Weber has written and been written to, yet her address must come out once. One address
  // of Jan Kuhn has no name beside it and must be recognised by itself, while the noreply one that
  // bears his name is left out.
  mail.mailbox->messages = {From("Carla Weber", "carla@weber.example"),
                            From("Mama", "helga@rosenweg.example"),
                            From("", "jan.kuhn@post.example"),
                            From("Jan Kuhn", "noreply@post.example"),
                            From("Eva-Maria Groß (Dach AG)", "emg@dach.example"),
                            To({"Dr. Jörg Weiß", "weiss@praxis.example"}),
                            To({"Carla Weber", "carla@weber.example"})};
  // A preferred address wins; without one, both of Emil's are a choice. Carla Lenz has no address,
  // and Carla Weber's must not pass for hers, though the first name fits. Part of a word (Web) or
  // the second half of a double name (Maria) finds nobody.
  const struct {
    std::string_view person;
    std::string_view spoken;
    std::vector<std::string> emails;
  } cases[] = {
      {"one", "Paula", {"new@adler.example"}},
      {"two", "Emil", {"a@adler.example", "b@adler.example"}},
      {"carla", "Carla", {}},
      {"carla", "Frau Lenz", {}},
      {"mother", "Mama", {"helga@rosenweg.example"}},
      {"", "Carla", {"carla@weber.example"}},
      {"", "Frau Weber", {"carla@weber.example"}},
      {"", "Jan Kuhn", {"jan.kuhn@post.example"}},
      {"", "Jan", {"jan.kuhn@post.example"}},
      {"", "Herr Doktor Weiss", {"weiss@praxis.example"}},
      {"", "Joerg Weiß", {"weiss@praxis.example"}},
      {"", "Eva Maria", {"emg@dach.example"}},
      {"", "Maria", {}},
      {"", "Web", {}},
      {"", " ", {}},
  };
  const Service service = mail.Start();
  for (const auto& [person, spoken, emails] : cases) {
    const Recipients found = FindRecipients({}, service, "a", person, spoken).value();
    std::vector<std::string> addresses;
    for (const Address& address : found.addresses) addresses.push_back(address.email);
    EXPECT_EQ(addresses, emails) << spoken;
    // Finding nobody counts as history too, as for Carla Lenz.
    EXPECT_EQ(found.source, person == "one" || person == "two" ? "directory" : "history");
  }
  EXPECT_EQ(FindRecipients({}, service, "a", "one", "")->addresses.front().name, "Paula Adler");
}

TEST(Senders, AreOnePersonOrTheFirmThatIsNamed) {
  TestMail mail;
  mail.mailbox->messages = {From("Anna Berg", "anna@nordwind.example"),   From("Anna Berg", "berg@nordwind.example"),
                            From("Peter Voss", "peter@nordwind.example"), From("Anna Kraus", "kraus@gmail.com"),
                            From("Tim Kraus", "tim.kraus@gmail.com"),     From("Rechnungen", "post@stadtbad.example")};
  // Two addresses in one domain make one Anna Berg. A firm's name gives one candidate for the
  // whole domain, but people at Gmail stay apart. Stadtbad has a single address, which is looked
  // for instead of its domain.
  const struct {
    std::string_view spoken;
    std::vector<std::string> labels;
    std::vector<std::string> first;  // what a search must look for
  } cases[] = {
      {"Anna Berg", {"Anna Berg (nordwind.example)"}, {"anna@nordwind.example", "berg@nordwind.example"}},
      {"Anna",
       {"Anna Berg (nordwind.example)", "Anna Kraus (gmail.com)"},
       {"anna@nordwind.example", "berg@nordwind.example"}},
      {"Firma Nordwind", {"Anna Berg (nordwind.example)"}, {"nordwind.example"}},
      {"Kraus", {"Anna Kraus (gmail.com)", "Tim Kraus (gmail.com)"}, {"kraus@gmail.com"}},
      {"Gmail", {"Anna Kraus (gmail.com)", "Tim Kraus (gmail.com)"}, {"kraus@gmail.com"}},
      {"das Stadtbad", {"Rechnungen (stadtbad.example)"}, {"post@stadtbad.example"}},
      {"No", {}, {}},
  };
  const Service service = mail.Start();
  for (const auto& [spoken, labels, first] : cases) {
    const std::vector<SenderCandidate> found = FindSenders({}, service, "a", spoken).value();
    std::vector<std::string> names;
    for (const SenderCandidate& candidate : found) names.push_back(candidate.Label());
    EXPECT_EQ(names, labels) << spoken;
    if (!found.empty()) EXPECT_EQ(found.front().match, first) << spoken;
  }
  // A blank name makes no label, so the addresses take its place.
  EXPECT_EQ((SenderCandidate{.name = " ", .match = {"a@b.example", "c@d.example"}}).Label(),
            "a@b.example, c@d.example");
}

TEST(Senders, AreNotJoinedByStrangersOfTheirName) {
  TestMail mail;
  Message stranger = From("Anna Berg", "anna@post.example");
  // The mark must keep the two apart, whether the first name or the full name is spoken.
  stranger.from.stranger = true;
  mail.mailbox->messages = {stranger, From("Anna Berg", "anna@berg.example")};
  const Service service = mail.Start();
  for (const char* spoken : {"Anna", "Anna Berg"}) {
    std::vector<std::vector<std::string>> found;
    for (const SenderCandidate& each : FindSenders({}, service, "a", spoken).value()) found.push_back(each.match);
    EXPECT_THAT(found, ElementsAre(ElementsAre("anna@post.example"), ElementsAre("anna@berg.example"))) << spoken;
  }
}

}  // namespace
}  // namespace kesp::mail
