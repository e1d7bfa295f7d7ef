/*
 * Runs ListAll against calendars that answer, fail or hang, and compares the titles it gives.
 * Titles turns a failure into its error text, so the same matchers serve for lists and for errors.
 * The order of the sources matters here, as the first stands for the user's own calendar.
 */
#include "calendar/listing.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "base/text.h"
#include "calendar/source_for_tests.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using Events = std::vector<core::Event>;
using Sources = std::vector<std::shared_ptr<Source>>;

Time At(std::string_view clock) { return ParseRfc3339(Format("2026-05-04T{}+02:00", clock)).value(); }

std::shared_ptr<Source> Having(std::string name, Events events) {
  return std::make_shared<TestSource>(std::move(name), [events](const Context&) { return events; });
}

std::shared_ptr<Source> Failing(std::string name, std::string why) {
  return std::make_shared<TestSource>(std::move(name), [why](const Context&) { return Error(why); });
}

std::shared_ptr<Source> Hanging(std::string name) {
  // Sleep gives up when the deadline of the context passes, and TRY hands that error on, so a test
  // with a short deadline does not wait for the hour.
  return std::make_shared<TestSource>(std::move(name), [](const Context& ctx) -> Result<Events> {
    TRY(Sleep(ctx, 1h));
    return Events();
  });
}

const core::Window kDay = {At("00:00:00"), At("23:00:00")};

std::vector<std::string> Titles(const Result<Events>& events) {
  if (!events) return {events.error().text()};
  std::vector<std::string> titles;
  for (const core::Event& event : *events) titles.push_back(event.title);
  return titles;
}

TEST(Listing, FoldsTheCopiesOfAnEvent) {
  // "Vorbei" ends at midnight, just as the window begins, and must be missing from the list.
  // TestSource ignores the window, so it is ListAll that has to drop it.
  const Events own = {{.title = "Team Meeting", .start = At("10:00:00"), .id = "a"},
                      {.title = "Abendessen", .start = At("20:00:00")},
                      {.title = "Vorbei", .start = At("00:00:00") - 1h, .end = At("00:00:00")}};
  // " team meeting" at 10:00:40 falls into the same minute as the own "Team Meeting" and differs
  // only in case and blanks, so the two become one. The one at 10:01:00 is a minute later and
  // stays an event of its own.
  const Events feed = {{.title = " team meeting", .start = At("10:00:40"), .end = At("11:00:00"), .location = "Büro"},
                       {.title = "Team Meeting", .start = At("10:01:00")},
                       {.title = "Frühstück", .start = At("08:00:00")}};
  const Events events = ListAll({}, Sources{Having("own", own), Having("feed", feed)}, kDay).value();
  EXPECT_THAT(Titles(events), ElementsAre("Frühstück", "Team Meeting", "Team Meeting", "Abendessen"));
  // The folded event keeps the id of the user's own copy and takes from the feed what that copy
  // lacks: the place and the end.
  const core::Event& meeting = events[1];
  EXPECT_EQ(meeting.id, "a");
  EXPECT_EQ(meeting.location, "Büro");
  EXPECT_EQ(meeting.end, At("11:00:00"));
}

// "Tomorrow you have nothing on" must not be said because the user's own calendar is out of reach.
TEST(Listing, NeedsTheUsersOwnCalendar) {
  const auto feed = Having("feed", {{.title = "Feiertag", .start = At("00:00:00")}});
  const auto broken = Failing("google", "login expired");
  EXPECT_THAT(Titles(ListAll({}, Sources{broken, feed}, kDay)), ElementsAre("google: login expired"));

  log::Capture log;
  // The same failure in second place costs a warning and the events of that calendar, not the
  // list.
  EXPECT_THAT(Titles(ListAll({}, Sources{feed, broken}, kDay)), ElementsAre("Feiertag"));
  EXPECT_THAT(log.Take(),
              ElementsAre(log::Record{log::Level::kWarn, "calendar left out", {{"err", "google: login expired"}}}));
  EXPECT_THAT(Titles(ListAll({}, {}, kDay)), IsEmpty());
}

TEST(Listing, EndsWithItsCaller) {
  const Sources sources = {Having("own", {{.title = "Kino", .start = At("20:00:00")}}), Hanging("feed")};
  // The own calendar has answered, so after 20 ms the list comes without the feed. In the next
  // line it is the own one that hangs, and the error must still be recognisable by its type.
  EXPECT_THAT(Titles(ListAll(Context().Within(20ms), sources, kDay)), ElementsAre("Kino"));
  EXPECT_TRUE(ListAll(Context().Within(20ms), Sources{Hanging("own")}, kDay).error().Is<DeadlinePassed>());
}

// A feed that hangs must not keep somebody waiting who asks aloud.
TEST(Listing, IsPatientOnlyWithTheUsersOwnCalendar) {
  const auto leaves = [](Duration least, Duration most) {
    return std::make_shared<TestSource>("source", [least, most](const Context& ctx) -> Result<Events> {
      // Seen from inside the source: the first one is left the caller's whole hour, the second
      // between one and five seconds of it.
      const Duration left = ctx.deadline() - Monotonic::now();
      EXPECT_TRUE(least < left && left < most) << ToText(left);
      return Events();
    });
  };
  EXPECT_TRUE(ListAll(Context().Within(1h), Sources{leaves(59min, 61min), leaves(1s, 5s)}, kDay));
}

}  // namespace
}  // namespace kesp::calendar
