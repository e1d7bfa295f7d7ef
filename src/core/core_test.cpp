#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/card.h"
#include "core/event.h"
#include "core/request.h"
#include "core/session.h"

namespace kesp::core {
namespace {

TEST(Grades, TheWorseOfTwoCertaintiesWins) {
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
    EXPECT_EQ(Aggregate(actions), expected) << testing::PrintToString(statuses);
  }
}

TEST(Actions, AParameterOfAnotherKindCountsAsAbsent) {
  const Event event{.title = "Zahnarzt", .start = Time(1'800'000'000)};
  const Params params = {{"title", "Milch"},
                         {"count", 3},
                         {"all", true},
                         {"items", json::Array{"a", 1, "b"}},
                         {"event", json::ToValue(event)}};
  EXPECT_EQ(params.Text("title"), "Milch");
  EXPECT_EQ(params.Text("count"), "");
  EXPECT_EQ(params.Int("count"), 3);
  EXPECT_EQ(params.Int("title"), 0);
  EXPECT_TRUE(params.Flag("all"));
  EXPECT_FALSE(params.Flag("title"));
  EXPECT_THAT(params.Texts("items"), testing::ElementsAre("a", "b"));
  EXPECT_THAT(params.Texts("event"), testing::IsEmpty());
  EXPECT_EQ(params.As<Event>("event")->start, event.start);
  EXPECT_FALSE(params.As<Event>("title"));
  EXPECT_FALSE(params.As<Event>("nothing"));
}

// Stored files, peers and the evaluation read this form.
TEST(Card, KeepsItsWrittenForm) {
  Card card;
  EXPECT_EQ(json::Write(card), R"({"request_id":"","at":"0001-01-01T00:00:00Z","recorded_at":"0001-01-01T00:00:00Z",)"
                               R"("status":"","path":"","actions":[]})");

  card.request_id = "r-1";
  card.status = status::kDone;
  card.actions = {{.capability = "todo.create", .params = {{"title", "Milch <3"}}, .status = status::kDone}};
  card.trace = Trace{.understood = Understanding{.intents = {{.capability = "todo.create"}}, .path = path::kFastPath}};
  card.timings = {{"total", std::chrono::milliseconds(2)}, {"answer", std::chrono::nanoseconds(7)}};
  const std::string text = json::Write(card);
  EXPECT_EQ(text,
            R"({"request_id":"r-1","at":"0001-01-01T00:00:00Z","recorded_at":"0001-01-01T00:00:00Z",)"
            R"("status":"done","path":"","actions":[{"capability":"todo.create",)"
            R"("params":{"title":"Milch \u003c3"},"status":"done"}],"trace":{"understood":{"intents":[)"
            R"({"capability":"todo.create","spans":{}}],"path":"fastpath"}},"timings":{"answer":7,"total":2000000}})");
  EXPECT_EQ(json::Write(json::Read<Card>(text).value()), text);
}

TEST(Session, DevicesBehindOneTokenKeepApart) {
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
