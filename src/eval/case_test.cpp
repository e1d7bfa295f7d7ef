/*
 * Checks the way from a card's JSON through FeedbackCase to the JSON of the case, in a single
 * comparison.
 */
#include "eval/case.h"

#include <gtest/gtest.h>

namespace kesp::eval {
namespace {

// Covers both branches of the time handling: one action with a time, one with null params.
TEST(Case, IsDraftedFromWhatTheCardSays) {
  // The speaker is missing, "list" is empty, "note" is no parameter that drafts keep, and the
  // start has seconds. Each of these must show in the result as a default, an omission or a cut.
  const auto card = json::Read<core::Card>(R"({
    "text": "Erinnere mich morgen um 8 an den Müll und schreib Anna", "device": "watch",
    "recorded_at": "2026-03-11T10:00:00+01:00", "status": "partial",
    "actions": [
      {"capability": "reminder.create", "status": "scheduled", "params": {
        "title": "Müll", "list": "", "note": "x", "time": {"start": "2026-03-12T08:00:30+01:00", "date": "2026-03-12"}}},
      {"capability": "message.send", "status": "draft", "message_level": "J", "params": null}]})");
  // Must stop the test here, since the next statement dereferences the card.
  ASSERT_TRUE(card) << card.error().text();
  // Compares the whole text, so the order of the keys and every omitted field count too.
  EXPECT_EQ(json::Write(FeedbackCase("0123456789abcdef", *card)),
            R"({"id":"FB-01234567","phase":"P0","priority":"P0","mode":"one-way","device":"watch","speaker":"unknown",)"
            R"("recorded_at":"2026-03-11T10:00:00+01:00",)"
            R"("text":"Erinnere mich morgen um 8 an den Müll und schreib Anna","expect":[)"
            R"({"capability":"reminder.create",)"
            R"("params":{"due":"2026-03-12","start":"2026-03-12T08:00","title":"Müll"},"status":"scheduled"},)"
            R"({"capability":"message.send","status":"draft","message_level":"J"}],"card_status":"partial"})");
}

}  // namespace
}  // namespace kesp::eval
