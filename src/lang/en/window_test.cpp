/*
 * Pins down which stretch of time an English phrase means, seen from one fixed moment. One table
 * pairs each expected window with the phrases that must give it, and the shared helper runs them
 * through WindowOf. Nothing here depends on the real clock.
 */
#include <gtest/gtest.h>

#include "lang/en/time.h"
#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::en {
namespace {

// Phrases in one row are synonyms and must give the very same window, so a new wording belongs in
// the row whose range it shares.
TEST(EnglishWindows, CoverWhatIsAskedAbout) {
  // The end of a window is not part of it: "tomorrow" runs from the 12th to the 13th and covers
  // one day. Windows around the present begin at 10:00 or today, not earlier: "this week" starts
  // on Wednesday the 11th, while "last week" is a whole week from Monday the 2nd to Monday the
  // 9th. "The next three days" keeps the rest of today and adds the 12th, 13th and 14th. A bare
  // "at 3" means 15:00 and lasts an hour. The row under "-" has no range: "2/30" is no date, and
  // "\xFF" is not even valid UTF-8.
  time::ExpectWindows(WindowOf, "2026-03-11T10:00:00-04:00",  // a Wednesday
                      {
                          {"2026-03-12..2026-03-13", {"tomorrow", "for tomorrow", "anytime tomorrow"}},
                          {"2026-03-10..2026-03-11", {"yesterday"}},
                          {"2026-03-11T18:00..2026-03-12", {"tonight", "this evening", "after work"}},
                          {"2026-03-12T05:00..2026-03-12T12:00", {"tomorrow morning"}},
                          {"2026-03-11T10:00..2026-03-12", {"later", "later today", "the rest of the day"}},
                          {"2026-03-13..2026-03-14", {"on Friday", "this Friday"}},
                          {"2026-03-20..2026-03-21", {"next Friday"}},
                          {"2026-03-20T15:00..2026-03-21", {"next Friday after 3pm"}},
                          {"2026-03-11..2026-03-16", {"this week", "all week"}},
                          {"2026-03-16..2026-03-23", {"next week", "sometime next week"}},
                          {"2026-03-17..2026-03-18", {"next week Tuesday", "Tuesday next week"}},
                          {"2026-03-23..2026-03-30", {"in two weeks", "the week after next"}},
                          {"2026-03-02..2026-03-09", {"last week"}},
                          {"2026-03-14..2026-03-16", {"this weekend", "over the weekend"}},
                          {"2026-04-01..2026-05-01", {"in April", "next month"}},
                          {"2026-04-15..2026-04-16", {"4/15", "April 15th"}},
                          {"2026-03-11T10:00..2026-03-15", {"the next three days", "over the next three days"}},
                          {"2026-03-11T10:00..2026-03-11T12:00", {"before noon", "within two hours"}},
                          {"2026-03-11T10:00..2026-03-11T11:00", {"now", "right now", "in the next hour"}},
                          {"2026-03-11T14:00..2026-03-11T16:00", {"between 2 and 4", "from 2 to 4pm"}},
                          {"2026-03-11T15:00..2026-03-11T16:00", {"at 3", "at 3pm"}},
                          {"-", {"", "with Anna", "someday", "when I'm home", "2/30", "since yesterday", "\xFF"}},
                      });
}

}  // namespace
}  // namespace kesp::lang::en
