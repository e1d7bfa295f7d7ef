/*
 * Checks how failures are read out of nested errors, how bindings are replaced, what mocks store
 * and answer, and how a spoken title finds its place. The tests of queries first fill a mock
 * through Execute and then run a table of cases against it. Expected lines and titles are compared
 * in order, so these tables also fix the order of the answers.
 */
#include "capability/target.h"

#include <gmock/gmock.h>

#include <cerrno>

#include "base/file.h"
#include "base/text.h"
#include "capability/mock.h"
#include "capability/stored.h"

namespace kesp::capability {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The other fields of the action keep their defaults.
core::Action Action(std::string capability, core::Params params = {}) {
  return {.capability = std::move(capability), .params = std::move(params)};
}

TEST(Failure, IsFoundAnywhereInTheError) {
  // A payload derived from Failure, as services have them: the "401" case shows that it is found
  // through the base type, even inside a wrapped error.
  struct Refused : Failure {
    Refused() : Failure("auth", true) {}
  };
  const Error timeout("too late", DeadlinePassed());
  const Error busy("busy", Failure("unavailable"));
  // Final but without a kind, so it can make a joined error final and yet leave the naming to
  // another part.
  const Error nothing_matches("no open issue matches", Failure("", true));
  // A named kind beats a passed deadline, even one that stands first: timeout and busy together
  // give "unavailable". The last two cases swap their parts and expect the same, since an empty
  // kind is passed over and one final part is enough.
  const struct {
    Error error;
    std::string kind;
    bool final;
  } cases[] = {
      {Error("broken"), "", false},
      {Error("given up", Cancelled()), "", false},
      {Wrap("calendar", timeout), "timeout", false},
      {Wrap("journal", Error("No space left on device", file::Failure(ENOSPC))), "disk_full", false},
      {Final(Error("No space left on device", file::Failure(ENOSPC))), "disk_full", true},
      {Wrap("calendar", Error("401", Refused())), "auth", true},
      {Error::Because("two legs failed", {timeout, busy}), "unavailable", false},
      {Error::Because("two legs failed", {busy, nothing_matches}), "unavailable", true},
      {Error::Because("two legs failed", {nothing_matches, busy}), "unavailable", true},
  };
  for (const auto& [error, kind, final] : cases) {
    EXPECT_EQ(FailureKind(error), kind) << error.text();
    EXPECT_EQ(IsFinal(error), final) << error.text();
  }
}

TEST(Registry, ServesTheLastBindingOfExactlyThisCapability) {
  const auto journal = std::make_shared<Mock>("journal");
  Registry registry;
  DefaultMocks(registry);
  registry.Bind("todo.create", journal);
  EXPECT_EQ(registry.For("todo.create"), journal);
  EXPECT_EQ(registry.For("todo.complete")->Name(), "todo") << "the rest of the group stays";
  // The name of a group is no capability, and a prefix of one finds nothing.
  EXPECT_EQ(registry.For("todo"), nullptr);
  EXPECT_EQ(registry.For(""), nullptr);
}

TEST(Mocks, ServeTheEverydayCapabilitiesWithAllTheyNeed) {
  Registry registry;
  const Mocks mocks = DefaultMocks(registry);
  int bound = 0;
  for (const auto& [id, capability] : DefaultCatalog()) {
    const std::shared_ptr<Target> target = registry.For(id);
    // Capabilities that no mock serves are passed over. The count below keeps this from hiding a
    // binding that got lost.
    if (target == nullptr) continue;
    EXPECT_THAT(MissingTraits(*target, capability.needs), IsEmpty()) << id;
    ++bound;
  }
  // The sum over the groups: 4 + 7 + 1 + 2 + 2 + 1 + 1. A capability added to a group and to the
  // catalog changes it.
  EXPECT_EQ(bound, 18);
  EXPECT_EQ(mocks.size(), 7u);
  EXPECT_EQ(registry.For("event.delete"), mocks.at("calendar"));
  EXPECT_EQ(registry.For("device.on"), nullptr) << "no light may seem to be switched";
  // "due" is offered and drops out; the rest keeps its order, and the second "device" stays.
  EXPECT_THAT(MissingTraits(*mocks.at("todo"), {"device", "due", "location", "device"}),
              ElementsAre("device", "location", "device"));
}

TEST(Mocks, CarryAnActionOutOnce) {
  Mock mock("todo");
  EXPECT_EQ(mock.Execute({}, "r1#0", Action("todo.create", {{"title", "Blumen gießen"}})).value(), "todo-1");
  EXPECT_EQ(mock.Execute({}, "r1#1", Action("reminder.create")).value(), "todo-2");
  // The key is known, so this other action is ignored: the id is the first one, no third item
  // appears, and the stored title stays.
  EXPECT_EQ(mock.Execute({}, "r1#0", Action("reminder.create")).value(), "todo-1");
  ASSERT_EQ(mock.Items().size(), 2u);
  EXPECT_EQ(mock.Items()[0].action.params.Text("title"), "Blumen gießen");
}

TEST(Mocks, AnswerFromWhatTheyHold) {
  Mock mock("all");
  // Several entries test which line is read out. The second to-do has an empty title and a number
  // as content, so its "text" is used. The first "list.add" has only an "item", which is not among
  // the keys looked at, so the capability itself is its line.
  const core::Action stored[] = {
      Action("todo.create", {{"title", "Reifen wechseln"}, {"person", "anna"}}),
      Action("todo.create", {{"title", ""}, {"content", 7}, {"text", "Blumen gießen"}}),
      Action("reminder.create", {{"title", "Müll"}}),
      Action("list.add", {{"item", "Milch"}}),
      Action("list.add", {{"title", "Schrauben"}, {"list", "Baumarktliste"}}),
      Action("event.create", {{"title", "Friseur"}, {"time", json::Object{{"start", "2026-03-13T15:00:00+01:00"}}}}),
      Action("event.create", {{"title", "Urlaub"}, {"time", json::Object{{"date", "2026-03-12"}}}}),
  };
  for (const core::Action& action : stored) {
    // The number of items so far is the key, "0" to "6", so no action is taken for a repeat.
    ASSERT_TRUE(mock.Execute({}, std::to_string(mock.Items().size()), action));
  }

  // An empty person means everybody, but names must match to the letter, so "Anna" does not find
  // "anna". The entry without a list answers for both lists, while "Schrauben" answers only for
  // its own, whatever the capitals. "Urlaub" on the 12th ends as the window of the 13th begins,
  // and so stays out.
  const struct {
    core::Action query;
    std::vector<std::string> lines;
  } cases[] = {
      {Action("query.todos"), {"Reifen wechseln", "Blumen gießen"}},
      {Action("query.todos", {{"person", ""}}), {"Reifen wechseln", "Blumen gießen"}},
      {Action("query.todos", {{"person", "anna"}}), {"Reifen wechseln"}},
      {Action("query.todos", {{"person", "Anna"}}), {}},
      {Action("query.list", {{"person", "ben"}}), {"list.add", "Schrauben"}},
      {Action("query.list", {{"list", "Einkaufsliste"}}), {"list.add"}},
      {Action("query.list", {{"list", "baumarktliste"}}), {"list.add", "Schrauben"}},
      {Action("query.calendar"), {"Friseur", "Urlaub"}},
      {Action("query.calendar", {{"from", "2026-03-13T00:00:00+01:00"}, {"to", "2026-03-14T00:00:00+01:00"}}),
       {"Friseur"}},
      {Action("query.messages"), {}},
      {Action(""), {}},
  };
  for (const auto& [query, lines] : cases) {
    EXPECT_EQ(mock.Query({}, query).value(), lines) << query.capability << " " << query.params.Text("person");
  }
}

TEST(Mocks, TellTheAppointmentsOfATime) {
  Mock mock("calendar");
  const auto add = [&](const char* title, json::Object time) {
    // The title is also the key below, so each title may be added only once.
    const core::Action event = Action("event.create", {{"title", title}, {"time", std::move(time)}});
    ASSERT_TRUE(mock.Execute({}, title, event));
  };
  add("Friseur", {{"start", "2026-03-13T15:00:00+01:00"}, {"end", "2026-03-13T16:00:00+01:00"}});
  add("Urlaub", {{"date", "2026-03-13"}});
  add("Yoga", {{"start", "2026-03-17T18:00:00+01:00"}, {"rrule", "FREQ=WEEKLY"}});
  add("Radtour", {{"date", "2026-10-25"}});
  // This day is there for the last case. Days are laid out in the zone of "from", here +02:00, so
  // as an instant it starts an hour before the window ends at midnight +01:00. Only comparing
  // clock readings keeps it out.
  add("Reise", {{"date", "2026-10-26"}});

  // "Urlaub" comes before "Friseur", though added later, because a whole day starts at midnight.
  // The windows around "Friseur", 15:00 to 16:00, test both edges: one from 15:30 holds it, one
  // from 16:00 does not, nor does one that ends at 15:00.
  const struct {
    const char* from;
    const char* to;
    std::string events;
  } cases[] = {
      {"", "", "Urlaub Friseur Yoga Radtour Reise"},
      {"2026-03-13T00:00:00+01:00", "2026-03-14T00:00:00+01:00", "Urlaub Friseur"},
      {"2026-03-13T15:30:00+01:00", "2026-03-13T18:00:00+01:00", "Urlaub Friseur"},
      {"2026-03-13T16:00:00+01:00", "2026-03-14T00:00:00+01:00", "Urlaub"},
      {"2026-03-14T00:00:00+01:00", "", "Yoga Radtour Reise"},
      {"", "2026-03-13T15:00:00+01:00", "Urlaub"},
      {"2026-10-25T00:00:00+02:00", "2026-10-26T00:00:00+01:00", "Radtour"},  // clocks went back that night
  };
  for (const auto& [from, to, events] : cases) {
    std::vector<std::string> titles;
    for (const core::Event& event :
         mock.QueryEvents({}, Action("query.calendar", {{"from", from}, {"to", to}})).value()) {
      titles.push_back(event.title);
      // These two were given a "start" and no "all_day" flag; the others have only a "date".
      EXPECT_EQ(event.all_day, event.title != "Friseur" && event.title != "Yoga");
    }
    EXPECT_EQ(text::Join(titles, " "), events) << from << " to " << to;
  }
}

TEST(FindTitle, TakesTheSameOrTheOnlyOneThatHoldsIt) {
  // The last two differ only in capitals and so count as equal titles.
  const std::vector<std::string> titles = {"Milch kaufen", "Milch kaufen gehen", "Müll rausbringen", "Post", "post"};
  // The first case is trimmed and put in lower case, and then wins as the equal title although a
  // longer one holds it too. "Milch" equals none and is held by two, which is an error.
  const struct {
    std::string_view spoken;
    std::string found;
  } cases[] = {
      {" milch KAUFEN ", "0"},
      {"müll", "2"},
      {"Milch", "2 open to-dos match \"Milch\""},
      {"Post", "2 open to-dos match \"Post\""},
      {"Brot", "no open to-do matches \"Brot\""},
      {" ", "no open to-do matches \" \""},
  };
  for (const auto& [spoken, found] : cases) {
    const Result<size_t> place = FindTitle(titles, spoken, "to-do");
    // A place and an error text are compared as one string, so that one column serves both
    // outcomes.
    EXPECT_EQ(place ? std::to_string(*place) : place.error().text(), found);
  }
}

}  // namespace
}  // namespace kesp::capability
