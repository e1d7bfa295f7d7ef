#include "lang/en/mail_when.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "core/corpus_for_tests.h"

namespace kesp::lang::en {
namespace {

std::string Day(const Time& time) { return time.IsSet() ? Rfc3339(time).substr(0, 10) : ""; }

// What phrases mean at a time in New York.
auto SaidAt(const CivilSecond& reading) {
  return [now = Time::At(reading, *Zone::Load("America/New_York"))](std::string_view phrase) {
    const auto window = MailWhen(phrase, now);
    return window ? Format("{}..{}", Day(window->from), Day(window->to)) : "-";
  };
}

TEST(EnglishMailWhen, CountsByTheCalendar) {
  core::Expect(SaidAt(CivilSecond(2026, 3, 18, 10)),  // a Wednesday
               {
                   {"2026-03-18..2026-03-19", {"today", " Today "}},
                   {"2026-03-17..2026-03-18", {"yesterday", "from yesterday"}},
                   {"2026-03-16..2026-03-23", {"this week"}},
                   {"2026-03-09..2026-03-16", {"last week", "from last week", "in the last week"}},
                   {"2026-03-09..", {"since last week"}},
                   {"2026-03-17..", {"since yesterday"}},
                   {"2026-03-16..", {"since monday"}},
                   {"2026-03-11..2026-03-12", {"last Wednesday"}},
                   {"2026-03-18..", {"since Wednesday"}},
                   {"2026-03-12..",
                    {"since thursday", "the last 7 days", "from the last seven days", "within the last seven days"}},
                   {"2026-03-05..", {"in the past two weeks"}},
                   {"2026-03-11..", {"the last eight days"}},
                   {"2026-03-01..2026-04-01", {"this month", "in march", "from March 2026"}},
                   {"2026-02-01..2026-03-01", {"last month"}},
                   {"2026-01-01..2027-01-01", {"this year"}},
                   {"2025-01-01..2026-01-01", {"last year"}},
                   {"2025-04-01..2025-05-01", {"april"}},
                   {"2024-03-01..2024-04-01", {"march 2024"}},
                   {"-",
                    {"", "since today", "since", "tomorrow", "next week", "the last 0 days", "two weeks ago", "March 3",
                     "March 3rd", "the last twenty-two days", "the last 99999999999999999999 days", "\xFF"}},
               });
  core::Expect(SaidAt(CivilSecond(2026, 3, 22, 12)), {{"2026-03-16..2026-03-23", {"this week"}}});  // a Sunday
  core::Expect(SaidAt(CivilSecond(2026, 1, 5, 12)), {{"2025-12-01..2026-01-01", {"last month"}}});
}

// Clocks went forward on the Sunday of that week.
TEST(EnglishMailWhen, BeginsAndEndsAtMidnightOfTheZone) {
  const Time tuesday = Time::At(CivilSecond(2026, 3, 10, 12), *Zone::Load("America/New_York"));
  const auto week = MailWhen("last week", tuesday);
  ASSERT_TRUE(week);
  EXPECT_EQ(Rfc3339(week->from), "2026-03-02T00:00:00-05:00");
  EXPECT_EQ(Rfc3339(week->to), "2026-03-09T00:00:00-04:00");
}

}  // namespace
}  // namespace kesp::lang::en
