/*
 * Tests Memory as a calendar: which events a window shows, what writes do and how they are noted,
 * and what a read-only calendar refuses. The middle test is one story, in which each step builds
 * on the events and ids of those before it.
 */
#include "calendar/memory.h"

#include <gmock/gmock.h>

namespace kesp::calendar {
namespace {

using testing::ElementsAre;

Time At(std::string_view text) { return ParseRfc3339(text).value(); }

std::vector<std::string> Ids(const std::vector<core::Event>& events) {
  std::vector<std::string> ids;
  for (const core::Event& event : events) ids.push_back(event.id);
  return ids;
}

TEST(Memory, ShowsWhatTouchesTheWindow) {
  Memory calendar;
  const Time nine = At("2026-05-04T09:00:00Z");
  using std::chrono::minutes;
  using std::chrono::seconds;
  // The window goes from 9:00 up to, but not including, 9:30. "over" ends at 9:00 sharp and is
  // out, while "ending" reaches one second into it. "without an end" starts at 8:59:30 and counts
  // as a minute long, so it is in. "next" starts at 9:30 and is out.
  calendar.Add({.start = nine + minutes(10), .id = "late"});
  calendar.Add({.start = nine - minutes(60), .end = nine, .id = "over"});
  calendar.Add({.start = nine - minutes(60), .end = nine + seconds(1), .id = "ending"});
  calendar.Add({.start = nine - seconds(30), .id = "without an end"});
  calendar.Add({.start = nine + minutes(10), .id = "late, too"});
  calendar.Add({.start = nine + minutes(30), .id = "next"});
  EXPECT_THAT(Ids(calendar.List({}, {nine, nine + minutes(30)}).value()),
              ElementsAre("ending", "without an end", "late", "late, too"));
  // With no end to the window "next" is in as well, and just "over" is missing. With neither bound
  // set all six are there.
  EXPECT_EQ(calendar.List({}, {nine, {}})->size(), 5u);
  EXPECT_EQ(calendar.List({}, {})->size(), 6u);
}

TEST(Memory, KeepsABookOfWhatIsWritten) {
  Memory calendar("eval");
  // Brings its own id but still uses up the first number, so the event created below is "mem-2".
  const core::Event foreign = calendar.Add({.title = "Team", .id = "t", .read_only = true});
  EXPECT_EQ(foreign.source, "eval");
  const Draft draft = {.title = "Kino", .start = At("2026-05-04T20:00:00+02:00")};
  const core::Event cinema = calendar.Create({}, "a", draft).value();
  EXPECT_EQ(calendar.Create({}, "a", draft)->id, cinema.id);
  EXPECT_EQ(Rfc3339(cinema.end), "2026-05-04T21:00:00+02:00");

  // `cinema` is a copy from before the move, and its id is enough to find the event. A whole day
  // without an end lasts until the next midnight, and the title stays because the change has none.
  const core::Event moved =
      calendar.Update({}, cinema, {.start = At("2026-05-05T00:00:00+02:00"), .all_day = true, .notify = true}).value();
  EXPECT_EQ(moved.title + " " + Rfc3339(moved.end), "Kino 2026-05-06T00:00:00+02:00");
  EXPECT_TRUE(calendar.Delete({}, cinema, true));
  EXPECT_TRUE(calendar.Delete({}, cinema, true));
  // The key "a" belongs to an event that is gone, so the same call now creates another one.
  EXPECT_EQ(calendar.Create({}, "a", draft)->id, "mem-3");

  EXPECT_EQ(calendar.Update({}, cinema, {.title = "x"}).error().text(),
            "calendar: not_found (HTTP 404): no such event");
  EXPECT_EQ(calendar.Update({}, foreign, {.title = "x"}).error().text(),
            "calendar: forbidden (HTTP 403): only the organizer can change this event");
  EXPECT_EQ(calendar.Delete({}, foreign, false).error().text(),
            "calendar: forbidden (HTTP 403): only the organizer can delete this event");
  // The repeated create, the second delete and the refused writes leave no line.
  EXPECT_THAT(calendar.Writes(),
              ElementsAre("create mem-2", "update mem-2 notify", "delete mem-2 notify", "create mem-3"));
}

TEST(Memory, CanRefuseAllWrites) {
  Memory calendar("eval", true);
  const core::Event event = calendar.Add({.title = "Team"});
  // Refused before the arguments are looked at: the draft and the change are empty, and the event
  // does exist.
  for (const Error& error : {calendar.Create({}, "a", {}).error(), calendar.Update({}, event, {}).error(),
                             calendar.Delete({}, event, false).error()}) {
    EXPECT_EQ(error.text(), "calendar: read_only: the calendar is read-only");
    EXPECT_TRUE(capability::IsFinal(error));
  }
  EXPECT_FALSE(calendar.Caps().create);
  EXPECT_EQ(calendar.List({}, {})->size(), 1u);
}

}  // namespace
}  // namespace kesp::calendar
