/*
 * Checks how a spoken change moves an existing appointment: what the words leave out, be it day,
 * hour or length, is kept from the old one.
 */
#include <gtest/gtest.h>

#include "lang/en/time.h"
#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::en {
namespace {

// The old span lasts two hours, so "3 pm" gives 15:00 to 17:00; "2 to 3 pm" sets a new length.
// Vague times give "?".
TEST(EnglishMoves, KeepWhatIsNotSaid) {
  time::ExpectMoves(Moved, "2026-03-11T10:00:00-04:00", "2026-03-12T09:00", "2026-03-12T11:00",
                    {
                        {"2026-03-12T15:00..T17:00", {"3 pm", "3", "3 o'clock"}},
                        {"2026-03-13T09:00..T11:00", {"Friday", "this Friday", "March 13th"}},
                        {"2026-03-20T09:00..T11:00", {"next Friday", "Friday next week"}},
                        {"2026-03-19T09:00..T11:00", {"next week"}},
                        {"2026-03-13T14:00..T15:00", {"Friday from 2 to 3 pm"}},
                        {"?", {"tomorrow afternoon", "this evening", "next month"}},
                    });
  // A bare "8" means 20:00 here.
  time::ExpectMoves(Moved, "2026-03-11T10:00:00-04:00", "2026-04-01T19:00", "2026-04-01T20:00",
                    {{"2026-04-02T19:00..T20:00", {"Thursday"}}, {"2026-04-01T20:00..T21:00", {"8", "8 o'clock"}}});
}

}  // namespace
}  // namespace kesp::lang::en
