/*
 * Drives one Health object through a fixed series of successes and failures and compares what it
 * reports, as JSON and as log records. A scripted clock moves on one second per reading, so each
 * timestamp in the expected text tells which report set it. The steps build on each other: counts,
 * times and the last message carry over, and a changed order would shift every later expectation.
 */
#include "models/health.h"

#include <gtest/gtest.h>

#include "base/context.h"
#include "base/log.h"
#include "models/failure.h"

namespace kesp::models {
namespace {

TEST(ModelHealth, RemembersTheLastFailure) {
  // Stands before the first report, so that the records counted at the end include those of the
  // whole run.
  log::Capture log;
  // Declared ahead of `health`, whose clock holds a reference to it and so must not outlive it.
  int second = 0;
  // 1'800'000'000 is 2027-01-15T08:00:00Z. The first report gets second 0, the next one second 1,
  // and so on. The expected times hold only while each report for "llm" reads the clock once and
  // Roles() does not read it.
  Health health([&second] { return Time(1'800'000'000 + second++); });
  const auto shown = [&health] { return json::Write(health.Roles().at("llm")); };

  health.Succeeded("llm");
  EXPECT_EQ(shown(), R"({"status":"ok","last_ok":"2027-01-15T08:00:00Z","failures":0})");
  health.Failed("llm", Error("late", DeadlinePassed()));
  health.Failed("llm", Error("late again", DeadlinePassed()));
  // The message expected below, "Who are you?", is taken out of this JSON body.
  health.Failed("llm", Refusal("translator", 401, R"({"error":{"message":"Who are you?"}})", ""));
  // Goes back to a kind that this run of failures has already logged. It counts as the fourth
  // failure but adds no record, and neither does the refusal after it.
  health.Failed("llm", Error("late again", DeadlinePassed()));
  health.Failed("llm", Refusal("translator", 401, R"({"error":{"message":"Who are you?"}})", ""));
  EXPECT_EQ(shown(), R"({"status":"failing","last_ok":"2027-01-15T08:00:00Z","last_failure":"2027-01-15T08:00:05Z",)"
                     R"("kind":"auth","http":401,"failures":5,"message":"Who are you?"})");
  // Ends the run: the count falls from 5 to 0 and the status turns to "ok", while time, kind and
  // message of the last failure stay readable.
  health.Succeeded("llm");
  EXPECT_EQ(shown(), R"({"status":"ok","last_ok":"2027-01-15T08:00:06Z","last_failure":"2027-01-15T08:00:05Z",)"
                     R"("kind":"auth","http":401,"failures":0,"message":"Who are you?"})");
  // A plain error has neither an HTTP status nor a message to show, so those of the earlier
  // refusal must disappear instead of lingering beside the new kind.
  health.Failed("llm", Error("lost"));
  EXPECT_EQ(shown(), R"({"status":"failing","last_ok":"2027-01-15T08:00:06Z","last_failure":"2027-01-15T08:00:07Z",)"
                     R"("kind":"other","failures":1})");

  // One of the two errors is a real failure, yet the cancellation beside it decides: the role
  // "mail" does not even get an entry.
  health.Failed("mail", AllFailed({Error("server"), Error("our own end", Cancelled())}));
  EXPECT_EQ(health.Roles().size(), 1u) << "a call that we ended says nothing";

  const std::vector<log::Record> records = log.Take();
  // An assertion that ends the test, because the lines below index into the records.
  ASSERT_EQ(records.size(), 4u) << "two kinds, their end, and a new one";
  // The third failure is the first of kind "auth", hence 3 in a row: the count runs on across
  // kinds.
  const log::Record second_failure = {
      log::Level::kWarn,
      "provider failure",
      {{"role", "llm"}, {"kind", "auth"}, {"http", 401}, {"in_a_row", 3}, {"message", "Who are you?"}}};
  EXPECT_EQ(records[1], second_failure);
  // Carries the length of the run that has ended, 5, and not the count after the reset.
  const log::Record end = {log::Level::kInfo, "provider answers again", {{"role", "llm"}, {"failures", 5}}};
  EXPECT_EQ(records[2], end);
}

}  // namespace
}  // namespace kesp::models
