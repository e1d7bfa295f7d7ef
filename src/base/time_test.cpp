/*
 * Checks that times survive writing and reading, that arithmetic stops at the limits and that
 * zones follow their rules. Most expectations are written as RFC 3339 text, so a fault in Rfc3339
 * or ParseRfc3339 shows up in tests of other things too. The zones are loaded by name, and only
 * the last test looks at the settings of the machine.
 */
#include "base/time.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace kesp {
namespace {

using namespace std::chrono_literals;

// These texts are already in the form that Rfc3339 writes, so they must return character for
// character.
TEST(Time, ReadsBackAsWritten) {
  for (const std::string_view text : {
           "2026-12-31T12:42:10Z",
           "2026-12-31T12:42:10.5+01:00",
           "2024-02-29T23:59:59.000000001-09:30",
           "0001-01-01T00:00:00Z",
           "9999-12-31T23:59:59.999999999Z",
       }) {
    const Result<Time> time = ParseRfc3339(text);
    ASSERT_TRUE(time) << text;
    EXPECT_EQ(Rfc3339(*time), text);
  }
  // The tenth digit is dropped and not rounded, which would give 790 at the end. An offset of zero
  // comes back as Z.
  EXPECT_EQ(Rfc3339(ParseRfc3339("2026-01-01T00:00:00.1234567899+00:00").value()), "2026-01-01T00:00:00.123456789Z");
  // Both are midnight UTC; equality ignores the zone.
  EXPECT_EQ(ParseRfc3339("2026-01-01T01:00:00+01:00").value(), ParseRfc3339("2025-12-31T19:00:00-05:00").value());
}

TEST(Time, RefusesWhatIsNoTime) {
  // Among the less obvious: 2026 is no leap year, second 60 is refused even though leap seconds
  // exist, and a sign cannot stand in for a digit of the year.
  for (const std::string_view text :
       {"", "2026-12-31", "2026-12-31T12:42:10", "2026-12-31 12:42:10Z", "2026-02-29T00:00:00Z", "2026-00-01T00:00:00Z",
        "2026-13-01T00:00:00Z", "2026-01-00T00:00:00Z", "2026-01-01T24:00:00Z", "2026-01-01T00:60:00Z",
        "2026-01-01T00:00:60Z", "2026-01-01T00:00:00.Z", "2026-01-01T00:00:00+24:00", "2026-01-01T00:00:00+01",
        "2026-01-01T00:00:00ZZ", "26-01-01T00:00:00Z", "+026-01-01T00:00:00Z"}) {
    EXPECT_FALSE(ParseRfc3339(text)) << text;
  }
  EXPECT_EQ(ParseRfc3339("now").error().text(), R"(invalid time "now")");
}

// A file that holds a time must read back, whatever zone the time was shown in.
TEST(Time, KeepsTheInstantInEveryZone) {
  const Time last = ParseRfc3339("9999-12-31T23:59:59Z").value();
  for (const char* name : {"Europe/Berlin", "America/New_York", "Pacific/Kiritimati"}) {
    const Zone zone = Zone::Load(name).value();
    // The first and last instants show as year 0 or 10000 in some of these zones. The second lies
    // in 1874, when the local times of Berlin and New York were off by odd seconds.
    for (const Time& time : {Time(), Time(-3'000'000'000), Time(1'800'000'000, 5), last}) {
      const Result<Time> read = ParseRfc3339(Rfc3339(time.In(zone)));
      ASSERT_TRUE(read) << Rfc3339(time.In(zone));
      EXPECT_EQ(*read, time) << Rfc3339(time.In(zone));
    }
  }
}

TEST(Time, ArithmeticStopsAtTheLimits) {
  const Time time = ParseRfc3339("2026-01-01T00:00:00.25Z").value();
  EXPECT_EQ(Rfc3339(time + 750ms), "2026-01-01T00:00:01Z");
  EXPECT_EQ(Rfc3339(time - 500ms), "2025-12-31T23:59:59.75Z");
  EXPECT_EQ((time + 90min) - time, 90min);
  EXPECT_EQ((time - 1ns) - time, -1ns);

  // More than 2000 years do not fit into 64 bits of nanoseconds, so the difference stops at the
  // end of the range.
  EXPECT_EQ(time - Time(), Duration::max());
  EXPECT_EQ(Time() - time, Duration::min());
  // The sum is one second before the limit with 999,999,999 ns. The constructor moves it up to the
  // limit and drops the fraction; otherwise the result would be later than the start.
  EXPECT_EQ(Time() - 1ns, Time());
  // What is clamped to the lower limit equals the unset time.
  EXPECT_FALSE(Time(INT64_MIN).IsSet());
  EXPECT_EQ(Rfc3339(Time(INT64_MAX, 5) + Duration::max()), "9999-12-31T23:59:59Z");
}

// On 29 March 2:15 does not exist in Berlin. Read with the offset before the jump, +01:00, it is
// 1:15 UTC, which clocks show as 3:15. In October the first of the two, still in summer time,
// wins.
TEST(Zone, FollowsTheClockChanges) {
  const Zone berlin = Zone::Load("Europe/Berlin").value();
  const struct {
    CivilSecond reading;
    std::string_view time;
  } cases[] = {
      {CivilSecond(2026, 7, 1, 9), "2026-07-01T09:00:00+02:00"},
      {CivilSecond(2026, 3, 29, 2, 15), "2026-03-29T03:15:00+02:00"},   // skipped
      {CivilSecond(2026, 10, 25, 2, 15), "2026-10-25T02:15:00+02:00"},  // shown twice
      {CivilSecond(2076, 1, 15, 9), "2076-01-15T09:00:00+01:00"},       // beyond the listed changes
  };
  for (const auto& [reading, time] : cases) EXPECT_EQ(Rfc3339(Time::At(reading, berlin)), time);
  EXPECT_EQ(Time(1'800'000'000, 0, berlin).Reading(), CivilSecond(2027, 1, 15, 9));
  EXPECT_EQ(Time::At(CivilSecond(2026, 1, 1), Zone::Fixed(-90min)).Reading(), CivilSecond(2026, 1, 1));
}

TEST(Zone, ComesFromTheProgramAlone) {
  // The variable stays set for the rest of the process.
  setenv("TZDIR", "/nowhere", 1);  // where a reader of files would look
  EXPECT_EQ(Zone::Load("Pacific/Chatham").value().OffsetAt(0), 12h + 45min);
  // Names under Etc count the other way round: GMT+5 is five hours behind UTC.
  EXPECT_EQ(Zone::Load("Etc/GMT+5").value().OffsetAt(0), -5h);
  // Names must match an entry exactly, including case, so paths and names from other systems find
  // nothing.
  for (const char* name : {"", ".", "../zoneinfo/UTC", "/etc/localtime", "/etc/passwd", "localtime", "posix/UTC",
                           "tzdata.zi", "europe/berlin", "W. Europe Standard Time"}) {
    EXPECT_FALSE(Zone::Load(name)) << name;
  }
  EXPECT_EQ(Zone::Load("Mars").error().text(), R"(unknown time zone "Mars")");
}

TEST(Zone, NamesItselfOnlyAsOthersKnowIt) {
  EXPECT_EQ(Zone::Load("Europe/Berlin").value().Name(), "Europe/Berlin");
  EXPECT_EQ(Zone().Name(), "UTC");
  EXPECT_EQ(Zone::Fixed(2h).Name(), "");
  // The name of the local zone is taken from the target of this link, so it can be expected only
  // where TZ does not override the link.
  const bool is_linked = std::getenv("TZ") == nullptr && std::filesystem::is_symlink("/etc/localtime");
  if (is_linked) EXPECT_NE(Zone::Local().Name(), "");
}

}  // namespace
}  // namespace kesp
