/*
 * Drives the timer calls through the API against a real clock whose time the tests set by hand.
 * Items go straight into the clock, while changes and lists go through HTTP requests, whose JSON
 * answers are pressed into short strings to compare. Time stands still until a test assigns it, so
 * the milliseconds left are exact.
 */
#include "api/timers.h"

#include <gtest/gtest.h>

#include "api/api_for_tests.h"
#include "clock/clock.h"

namespace kesp::api {
namespace {

using namespace std::chrono_literals;
using clock::Item;

class TimersApi : public testing::Test {
 protected:
  // Gives back the item as the clock holds it, since Do needs its id and the tests name none.
  Item Add(std::string device, Item item) {
    item.device = std::move(device);
    return clock_->Add(std::move(item)).value();
  }

  // "200 running 540000", or the status and the error.
  std::string Do(std::string_view device, const Item& item, std::string_view action) {
    const http::Response response =
        api_.Call(device, {.method = "POST", .url = Format("/v1/timers/{}/{}", item.id, action)});
    const json::Value answer = json::Parse(response.body).value();
    if (response.status != 200) return Format("{} {}", response.status, answer["error"].TextOrEmpty());
    return Format("200 {} {}", answer["state"].TextOrEmpty(), *answer["left_ms"].Int());
  }

  // The names of the items, each with the time that is left, and "now".
  std::string List(std::string_view device) {
    const json::Value answer = json::Parse(api_.Call(device, {.url = "/v1/timers"}).body).value();
    std::string list;
    for (const json::Value& item : *answer["items"].List()) {
      list += Format("{} {}, ", item["name"].TextOrEmpty(), *item["left_ms"].Int());
    }
    return list + answer["now"].TextOrEmpty();
  }

  // The order of these three matters: the clock reads now_, and the API gets a pointer to the
  // clock, so each must be there before the next and go after it.
  Time now_ = *ParseRfc3339("2026-03-02T18:00:00Z");
  const std::unique_ptr<clock::Clock> clock_ = clock::Clock::Open({.now = [this] { return now_; }}).value();
  const ApiForTests api_{[this](Components& components) { components.clock = clock_.get(); }};
};

TEST_F(TimersApi, ShowsEachDeviceItsOwn) {
  const Item egg = Add("kitchen", {.kind = clock::kind::kTimer, .name = "Ei", .duration = 5min});
  Add("kitchen:sat1", {.kind = clock::kind::kTimer, .name = "Tee", .duration = 3min});
  Add("kitchenette", {.kind = clock::kind::kAlarm, .name = "Sport", .at = now_ + 1h});
  EXPECT_EQ(Do("kitchen", egg, "pause"), "200 paused 300000");
  now_ = now_ + 3min;
  // The 3 minutes of "Tee" are over now, but it stays in the list with 0 left. "Ei" was paused at
  // once and keeps its full 300000, and "Sport" has 57 of its 60 minutes left, which is 3420000.
  clock_->Tick();
  EXPECT_EQ(List("kitchen"), "Tee 0, Ei 300000, 2026-03-02T18:03:00Z");
  EXPECT_EQ(List("kitchenette"), "Sport 3420000, 2026-03-02T18:03:00Z");
  EXPECT_EQ(List("owner"), "Tee 0, Ei 300000, Sport 3420000, 2026-03-02T18:03:00Z");
}

TEST_F(TimersApi, ChangesThem) {
  const Item tea = Add("kitchen", {.kind = clock::kind::kTimer, .duration = 3min});
  const Item alarm = Add("kitchen", {.kind = clock::kind::kAlarm, .at = now_ + 1h});
  // Never added to the clock. The kitchen is turned away by the check of its own items, the owner
  // only by the clock, hence the two different texts for the same id.
  const Item unknown = {.id = "timer-0-0"};
  const struct {
    std::string_view device;
    const Item& item;
    std::string_view action;
    std::string_view answer;
  } refused[] = {
      {"kitchenette", tea, "pause", "404 unknown timer"},
      {"kitchen", unknown, "pause", "404 unknown timer"},
      {"owner", unknown, "pause", "404 no such timer or alarm"},
      {"kitchen", tea, "explode", "404 unknown action"},
      {"kitchen", tea, "stop", "409 not possible in this state"},
      {"kitchen", alarm, "pause", "409 not possible in this state"},
  };
  for (const auto& [device, item, action, answer] : refused) EXPECT_EQ(Do(device, item, action), answer) << action;

  for (const auto& [parameter, left] : std::initializer_list<std::pair<std::string_view, int64_t>>{
           {"", 540000}, {"?minutes=121", 540000}, {"?minutes=two", 540000}, {"?minutes=120", 7200000}}) {
    // Goes to the end of the tea timer, so that it has run out before each snooze. It ends 3, 12,
    // 21 and 30 minutes after the start, each time before the alarm at 60, and so stays the first
    // item.
    now_ = clock_->Active().front().end;
    clock_->Tick();
    EXPECT_EQ(Do("kitchen", tea, Format("snooze{}", parameter)), Format("200 running {}", left)) << parameter;
  }
  EXPECT_EQ(Do("owner", tea, "cancel"), "200 cancelled 0");
  // A cancelled timer is gone from the clock, so the second try finds nothing.
  EXPECT_EQ(Do("owner", tea, "cancel"), "404 no such timer or alarm");
}

TEST(Timers, NeedAClock) {
  const ApiForTests api;
  const http::Response list = api.Call("kitchen", {.url = "/v1/timers"});
  EXPECT_EQ(json::Parse(list.body).value()["items"], json::Array());
  // The missing clock is noticed before the id is looked at, so "x" need not exist.
  EXPECT_EQ(api.Call("kitchen", {.method = "POST", .url = "/v1/timers/x/stop"}).status, 501);
}

}  // namespace
}  // namespace kesp::api
