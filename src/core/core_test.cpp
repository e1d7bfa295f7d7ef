/*
 * Pins down the rules that the core records share: how grades combine, how action statuses fold
 * into one card status, how loosely typed parameters are read, how records look as JSON, and how
 * sessions are keyed. Most tests walk a table of inputs and expected results. The JSON test
 * instead reads a full text and writes it again, which catches a lost key, a changed order and a
 * changed number or time format at once.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/card.h"
#include "core/event.h"
#include "core/request.h"
#include "core/session.h"
#include "core/task.h"

namespace kesp::core {
namespace {

TEST(Grades, TheWorseOfTwoCertaintiesWins) {
  // Both unknown words rank 5, one past "not_understood" at 4. So "unsupported" beats
  // "not_understood", and between "unsupported" and "other" the tie goes to the first.
  const std::vector<std::array<Certainty, 3>> cases = {
      // first, second, worse
      {"sure", "ambiguous", "ambiguous"},
      {"", "assumption_minor", "assumption_minor"},
      {"assumption_relevant", "", "assumption_relevant"},
      {"unsupported", "not_understood", "unsupported"},
      {"unsupported", "other", "unsupported"},
  };
  for (const auto& [a, b, worse] : cases) EXPECT_EQ(Worst(a, b), worse) << a << ", " << b;
}

TEST(Actions, StatusOfTheCard) {
  // Mixed outcomes give "partial" only when something succeeded, and "inbox" counts as success
  // here. A single "clarify" outweighs "done", "error" outweighs "rejected", and "rejected"
  // outweighs "discarded". No actions at all, or an unknown status beside a discarded one, give
  // "discarded".
  const std::vector<std::pair<std::vector<Status>, Status>> cases = {
      {{}, "discarded"},
      {{"scheduled"}, "scheduled"},
      {{"done", "done"}, "done"},
      {{"done", "error"}, "partial"},
      {{"discarded", "inbox"}, "partial"},
      {{"done", "clarify"}, "clarify"},
      {{"error", "rejected"}, "error"},
      {{"rejected", "discarded"}, "rejected"},
      {{"discarded", "unheard of"}, "discarded"},
  };
  for (const auto& [statuses, expected] : cases) {
    std::vector<Action> actions;
    for (const Status& status : statuses) actions.push_back({.status = status});
    // The printed list tells which case failed, since all of them share this line.
    EXPECT_EQ(Aggregate(actions), expected) << testing::PrintToString(statuses);
  }
}

TEST(Actions, AParameterOfAnotherKindCountsAsAbsent) {
  // The event goes in as a JSON value, not as an Event, so the typed getters below must parse it
  // back.
  const Event event{.title = "Zahnarzt", .start = Time(1'800'000'000)};
  const Params params = {{"title", "Milch"},
                         {"empty", ""},
                         {"count", 3},
                         {"all", true},
                         {"degrees", 21.5},
                         {"items", json::Array{"a", 1, "b"}},
                         {"events", json::Array{json::ToValue(event), "none"}},
                         {"event", json::ToValue(event)}};
  // A getter of the wrong kind gives its empty value instead of failing: "" for text, 0 for an
  // integer.
  EXPECT_EQ(params.Text("title"), "Milch");
  EXPECT_EQ(params.Text("count"), "");
  EXPECT_EQ(params.Int("count"), 3);
  EXPECT_EQ(params.Int("title"), 0);
  // Int drops the fraction, 21.5 to 21, whereas Number also takes the integer 3. Number can tell
  // absence from zero, since it returns nullopt.
  EXPECT_EQ(params.Int("degrees"), 21);
  EXPECT_EQ(params.Number("degrees"), 21.5);
  EXPECT_EQ(params.Number("count"), 3);
  EXPECT_EQ(params.Number("title"), std::nullopt);
  // Has asks for the key alone, so an empty text is still present.
  EXPECT_TRUE(params.Has("empty"));
  EXPECT_FALSE(params.Has("nothing"));
  // The text "none" in the array cannot be read as an Event and is skipped, which leaves one of
  // two.
  EXPECT_EQ(params.List<Event>("events").size(), 1) << "without what is no event";
  EXPECT_TRUE(params.Flag("all"));
  EXPECT_FALSE(params.Flag("title"));
  // The number between the two texts is skipped, and a lone text counts as a list of one.
  EXPECT_THAT(params.Texts("items"), testing::ElementsAre("a", "b"));
  EXPECT_THAT(params.Texts("title"), testing::ElementsAre("Milch"));
  for (const char* other : {"empty", "event", "nothing"}) EXPECT_THAT(params.Texts(other), testing::IsEmpty()) << other;
  EXPECT_EQ(params.As<Event>("event")->start, event.start);
  EXPECT_FALSE(params.As<Event>("title"));
  EXPECT_FALSE(params.As<Event>("nothing"));
}

// Reads a record and writes it back. A text that cannot be read yields the error's words, so the
// comparison in the test shows the reason.
template <class T>
std::string Rewritten(std::string_view text) {
  const Result<T> record = json::Read<T>(text);
  return record ? json::Write(*record) : record.error().text();
}

// Stored files and peers read these forms, so no key may get lost or change its place.
TEST(Records, KeepTheirWrittenForms) {
  // An unset time is written as year 1 rather than left out, and "actions" as an empty array, so
  // readers can rely on these six keys.
  EXPECT_EQ(json::Write(Card()), R"({"request_id":"","at":"0001-01-01T00:00:00Z","recorded_at":"0001-01-01T00:00:00Z",)"
                                 R"("status":"","path":"","actions":[]})");
  constexpr std::string_view kCard =
      R"({"request_id":"r-1","at":"2026-10-02T09:00:01.5+02:00","text":"Milch \u003c3","audio":"r-1.wav","device":"hub",)"
      R"("speaker":"ann","recorded_at":"2026-10-02T09:00:00+02:00","status":"done","path":"fastpath","actions":[)"
      R"({"capability":"todo.create","params":{"count":3,"title":"Milch"},"status":"done","certainty":"sure",)"
      R"("assumptions":[{"slot":"time","chosen":"9","rule":"R2","certainty":"sure","alternatives":["21"]}],)"
      R"("message_level":"S","reason":"ok","target_id":"j-1","rules":["M06"],"retry":true}],"spoken":"Gut.",)"
      R"("question":"Wann?","expects_reply":true,"trace":{"fast_guard":"G03","understood":{"intents":[)"
      R"({"capability":"todo.create","spans":{"title":"Milch"},"features":["reply"],"verbatim":true}],)"
      R"("path":"fastpath","out_of_scope":true,"reply":"Nein."},"refers_to":"r-0","by":{"understood":"fastpath"},)"
      R"("utterance":"chat","checks":["V57:x"],"uncovered":["bitte"],"tier":{"tier":"T2","plan":"p","steps":["s"],)"
      R"("model_calls":1,"tokens_est":2,"step_ms":{"s":3},"fastpath_candidate":{"capability":"calc","spans":{}}}},)"
      R"("versions":{"kesp":"1"},"timings":{"answer":7,"total":2000000},"test":true})";
  EXPECT_EQ(Rewritten<Card>(kCard), kCard);
  // The unset deadline stays in the text, and the request that led to the task is nested whole
  // under "from".
  constexpr std::string_view kTask =
      R"({"id":"r-1-0","name":"Ann: Hallo","agent":"zededa","conversation":"kesp-r-1-0","speaker":"ann",)"
      R"("device":"hub","request":"Sag Ann Hallo","status":"running","last_message":"SENT 7",)"
      R"("created":"2026-10-02T09:00:00Z","updated":"2026-10-02T09:00:01Z","kind":"message",)"
      R"("deadline":"0001-01-01T00:00:00Z","asked":true,"from":{"id":"r-1","text":"Sag Ann Hallo","language":"de",)"
      R"("device":"hub","speaker":"ann","mode":"one-way","recorded_at":"2026-10-02T09:00:00Z","room":"Flur",)"
      R"("room_public":true,"origin":{"connector":"nats","device_id":"sat1","name":"Flur","area":"flur",)"
      R"("session":"s","features":["late"]},"audio":"r-1.wav"},"request_id":"r-1","action":1,"person":"ann",)"
      R"("channel":"signal"})";
  EXPECT_EQ(Rewritten<Task>(kTask), kTask);
}

TEST(Session, DevicesBehindOneTokenKeepApart) {
  // A device name that already ends in the originating id does not get it twice: "hub:sat1" with
  // "sat1" shares the key of "hub" with "sat1".
  const std::vector<std::array<std::string, 3>> cases = {
      // device, id of the originating device, key
      {"kitchen", "", "device:kitchen"},
      {"hub", "sat1", "device:hub:sat1"},
      {"hub:sat1", "sat1", "device:hub:sat1"},
  };
  for (const auto& [device, id, key] : cases) {
    EXPECT_EQ(SessionKey({.device = device, .origin = {.device_id = id}}), key);
  }
}

}  // namespace
}  // namespace kesp::core
