/*
 * Checks how Times converts answers and finds phrases, with a tiny made-up grammar in place of a
 * real language. Parse maps fixed words to fixed kinds of Result, and Find looks for one of these
 * words inside a text.
 */
#include "lang/time/times.h"

#include <gmock/gmock.h>

namespace kesp::lang::time {
namespace {

using testing::ElementsAre;

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00+01:00");

// A language in which a phrase names its kind of answer.
Result Parse(std::string_view phrase, const Time& now, core::TimeKind, const Options&) {
  const CivilDay day(2026, 3, 13);
  if (phrase == "allday") return AlldayRes(day, day + 1);
  if (phrase == "deadline") return {.type = type::kDeadline, .from = "2026-03-13"};
  if (phrase == "series") return {.type = type::kRecurrence, .rrule = "FREQ=DAILY", .dtstart = now};
  Result point = AmbiguousOf("unclear", "U3", {PointRes(now), DateRes(day), AlldayRes(day, day)});
  // The first reading now has both a start and a date, which shows that the start wins when it is
  // told.
  point.alternatives.front().date = "2026-03-11";
  return point;
}

std::optional<Extraction> Find(std::string_view text, const Time& now, core::TimeKind kind, const Options& options) {
  const size_t start = text.find("allday");
  if (start == text.npos) return std::nullopt;
  // The piece is a view into the text itself, as the offsets of FindTime require.
  return Extraction{text.substr(start, 6), Parse("allday", now, kind, options)};
}

// The window and moved pointers stay null, so a test with this object must not call WindowOf or
// Moved.
const Times kTimes({.parse = Parse, .extract = Find});

TEST(Times, TellWhatAPhraseMeans) {
  const auto resolve = [](std::string_view phrase) { return kTimes.Resolve(phrase, kNow, core::TimeKind::kDeadline); };
  EXPECT_EQ(resolve("allday").date, "2026-03-13");
  // The first day of a deadline does not become its date; that is done for all-day answers alone.
  EXPECT_EQ(resolve("deadline").date, "");
  EXPECT_EQ(resolve("series").start, kNow);
  // Three readings go in and two come out: the all-day one has neither a start nor a date.
  EXPECT_THAT(resolve("?").alternatives, ElementsAre("2026-03-11 10:00", "2026-03-13"));
}

TEST(Times, StandInsideATextOrDoNot) {
  const std::string_view text = "  Holiday \t allday, in  Rome ";
  const auto found = kTimes.Extract(text, kNow, core::TimeKind::kAppointment);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->phrase, "allday");
  // Runs of blanks and the tab shrink to one blank, while the comma stays where it was.
  EXPECT_EQ(found->rest, "Holiday , in Rome");
  EXPECT_EQ(found->value.type, "allday");
  const auto place = kTimes.FindTime(text, core::TimeKind::kAppointment, kNow);
  ASSERT_TRUE(place);
  EXPECT_EQ(text.substr(place->start, place->end - place->start), "allday");
  EXPECT_FALSE(kTimes.Extract("Holiday in Rome", kNow, core::TimeKind::kAppointment));
  EXPECT_FALSE(kTimes.FindTime("Holiday in Rome", core::TimeKind::kAppointment, kNow));
}

}  // namespace
}  // namespace kesp::lang::time
