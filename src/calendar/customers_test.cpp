/*
 * Checks both ways of telling customers apart: by names and keywords, and by a model that a lambda
 * stands in for. The second test also checks the question that the model gets, and what happens
 * when its answer is useless.
 */
#include "calendar/customers.h"

#include <gmock/gmock.h>

namespace kesp::calendar {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> Titles(const Customers& customers, const std::vector<core::Event>& events) {
  std::vector<std::string> titles;
  for (const core::Event& event : customers.Among({}, events)) titles.push_back(event.title);
  return titles;
}

TEST(Customers, AreKnownByNamesAndKeywords) {
  // "AG" is below the shortest length and becomes no sign, which is why "AG Garten" is not found
  // below.
  const Customers customers({.names = {"Zumbo", "Müller & Söhne", "AG"}});
  const std::vector<core::Event> with = {
      {.title = "Kundentermin"},
      {.title = "Call with client"},
      {.title = "Termin bei Zumbo"},
      {.title = "Zumbo-Treffen"},
      {.title = "Angebot", .attendees = {"Mueller & Soehne"}},
      {.title = "Rundgang", .location = "Halle 3 (Zumbo)"},
      {.title = "Besuch", .kind = "customer"},
      {.title = "Abnahme", .customer = "Nordlicht"},
  };
  // Asked one by one, so that a miss names the event it concerns.
  for (const core::Event& event : with) EXPECT_THAT(Titles(customers, {event}), ElementsAre(event.title));
  EXPECT_THAT(Titles(customers, {{.title = "Sekundentakt"}, {.title = "Zumbomann"}, {.title = "AG Garten"}}),
              IsEmpty());

  // Own keywords replace the built-in ones, so "Kunde" no longer counts. The empty one must not
  // match everything.
  const Customers own({.keywords = {"mandant", ""}});
  EXPECT_THAT(Titles(own, {{.title = "Mandantin Meier"}, {.title = "Kunde"}}), ElementsAre("Mandantin Meier"));
}

TEST(Customers, AreAskedOfAModel) {
  // Captured by reference: assigning to it later changes what the model says.
  json::Value answer = json::Array{2, 9, 0};
  std::string asked;
  const Customers customers({.model = [&](const Context&, const std::string& question) -> Result<json::Value> {
    asked = question;
    return answer;
  }});
  const std::vector<core::Event> events = {
      {.title = "Kundenparkplatz\nstreichen", .start = ParseRfc3339("2026-05-04T09:05:00+02:00").value()},
      {.title = "Lunch", .location = "Luigi", .attendees = {"Anna", "Ben"}},
      {.title = "Messe", .customer = "Nordlicht"}};
  // The first title begins with a keyword, but the model's answer outweighs that. "Messe" is not
  // among the numbers and is found by its customer member.
  EXPECT_THAT(Titles(customers, events), ElementsAre("Lunch", "Messe"));
  EXPECT_THAT(asked, testing::HasSubstr("if none.\n1. Mon 09:05 Kundenparkplatz streichen\n2. Mon 00:00 Lunch @ Luigi "
                                        "(with Anna, Ben)\n3. "));

  // No list at all, and a list with a text in it: both leave the decision to the keywords.
  for (const json::Value& useless : {json::Value("none"), json::Value(json::Array{2, "x"})}) {
    answer = useless;
    EXPECT_THAT(Titles(customers, events), ElementsAre("Kundenparkplatz\nstreichen", "Messe"));
  }
  EXPECT_THAT(Titles(customers, {}), IsEmpty());
}

}  // namespace
}  // namespace kesp::calendar
