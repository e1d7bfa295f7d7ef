/*
 * Runs the service against a bridge and a clock that the tests set by hand, and collects all news
 * in one string. After puts sessions on the bridge, polls once and returns what was heard, so each
 * call stands for one round of the watcher. Further tests cover the watcher on a thread of its
 * own, the quiet hours, and the errors of configuration and fixture files.
 */
#include "agents/coder/service.h"

#include <gtest/gtest.h>

#include <memory>

#include "agents/coder/config.h"
#include "agents/coder/fixture.h"
#include "base/file.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::agents::coder {
namespace {

using namespace std::chrono_literals;

// Shows what a test puts there.
class BridgeForTests final : public Provider {
 public:
  explicit BridgeForTests(const Result<Snapshot>& seen) : seen_(seen) {}
  Result<Snapshot> Look(const Context&) override { return seen_; }
  Result<Receipt> Submit(const Context&, const Request&) override { return Receipt(); }

 private:
  // A reference, since the service owns the bridge: the tests change the fixture's value and the
  // next look shows it.
  const Result<Snapshot>& seen_;
};

class ServiceTest : public testing::Test {
 protected:
  ServiceTest() { seen_->projects = {{.name = "Shop"}}; }

  // The clock is read from now_ at each call, so a test can move time after the service is made.
  // The service holds a mutex and cannot be moved; it is built directly in the caller's variable.
  Service Make(bool proactive) {
    Service::Options options = {.provider = std::make_unique<BridgeForTests>(seen_),
                                .aliases = {{"shop", {"Laden"}}},
                                .quiet = QuietHours::Parse("22:00-07:00").value(),
                                .now = [this] { return now_; }};
    if (proactive) options.proactive = Hear("news");
    return Service(std::move(options));
  }

  News Hear(std::string who) {
    return
        [this, who](const Session& session) { heard_ += Format("{}: {} {}; ", who, session.project, session.state); };
  }

  // What is heard of a look at these sessions.
  std::string After(Service& service, std::vector<Session> sessions) {
    // Without this, news of earlier rounds would show up again in the result.
    heard_.clear();
    seen_->at = now_;
    seen_->sessions = std::move(sessions);
    service.Poll({});
    return heard_;
  }

  Time now_ = ParseRfc3339("2026-03-11T12:00:00Z").value();
  Result<Snapshot> seen_ = Snapshot();
  std::string heard_;
};

TEST_F(ServiceTest, TellsWhoWaitsOnce) {
  Service service = Make(false);
  const Session before = {.project = "Shop", .id = "1", .state = state::kNeedsInput, .since = now_ - 1min};
  const Session done = {.project = "shop", .id = "1", .state = state::kFailed, .since = now_ + 1min};
  const Session asks = {.project = "Kasse", .id = "2", .state = state::kNeedsInput, .since = now_ + 1min};
  service.Add({"Shop", event::kDone, now_, Hear("a")});
  service.Add({"", event::kNeeds, now_, Hear("b")});
  service.Add({"Garten", event::kDone, now_, Hear("c")});
  // This session has needed input since a minute before the watches were added, so "b" must not
  // hear of it.
  EXPECT_EQ(After(service, {before}), "");

  // A failed look must not use up the watches: "a" and "b" still hear of the next one.
  const Result<Snapshot> all = std::exchange(seen_, Error("away"));
  service.Poll({});
  seen_ = all;
  // "a" waits for "Shop" and gets "shop", as case does not matter. "b" takes any project, but
  // passes over the older session and gets Kasse.
  EXPECT_EQ(After(service, {before, done, asks}), "a: shop failed; b: Kasse needs_input; ");
  EXPECT_EQ(After(service, {done, asks}), "");

  // The watch for Garten is now exactly 12 hours old, which is enough to drop it in the empty look
  // that follows. The finished session then finds nobody waiting.
  now_ = now_ + 12h;
  After(service, {});
  EXPECT_EQ(After(service, {{.project = "Garten", .state = state::kFinished, .since = now_}}), "");
}

TEST_F(ServiceTest, TellsUnaskedWhatIsNewExceptAtNight) {
  Service service = Make(true);
  const auto session = [](std::string id, State state) { return Session{.project = "Shop", .id = id, .state = state}; };
  // The first look is the starting point, so even a session that needs input is no news.
  EXPECT_EQ(After(service, {session("1", state::kNeedsInput), session("2", state::kWorking)}), "");
  EXPECT_EQ(After(service, {session("1", state::kNeedsInput), session("2", state::kNeedsApproval)}),
            "news: Shop needs_approval; ");
  // Finished is not among the states told by default; only the new session 3 is.
  EXPECT_EQ(After(service, {session("1", state::kFinished), session("3", state::kNeedsInput)}),
            "news: Shop needs_input; ");
  // Nobody has to give them ids.
  const std::vector<Session> nameless = {session("", state::kNeedsInput), session("", state::kNeedsApproval)};
  // Without ids the two still differ by their state, as the service compares project, id and state
  // together.
  EXPECT_EQ(After(service, nameless), "news: Shop needs_input; news: Shop needs_approval; ");
  EXPECT_EQ(After(service, nameless), "");
  // It is 23:00 now, within the quiet hours. Session 1 is new against the last look, but stays
  // untold.
  now_ = now_ + 11h;
  EXPECT_EQ(After(service, {session("1", state::kNeedsInput)}), "");
  // At 08:00 the quiet hours are over, but the state was already recorded at night.
  now_ = now_ + 9h;
  EXPECT_EQ(After(service, {session("1", state::kNeedsInput)}), "");
}

TEST_F(ServiceTest, KnowsProjectsWithoutWaiting) {
  Service service = Make(false);
  EXPECT_FALSE(service.IsProject("Shop"));  // nobody has looked yet
  // Declared after the service, so it is destroyed first, while the service its task refers to
  // still exists.
  Tasks tasks;
  tasks.Go("watcher", [&service](const Context& ctx) { service.Run(ctx); });
  // The view comes from the other thread, so this tries for about five seconds. That is less than
  // the 30 seconds between polls: the watcher must look at once, though nobody waits for news.
  for (int i = 0; i < 1'000 && !service.IsProject("Shop"); ++i) EXPECT_TRUE(Sleep({}, 5ms));
  // "Laden" comes from the options, where it stands under the lower-case "shop", while the bridge
  // says "Shop".
  EXPECT_TRUE(service.IsProject("im Laden"));
  EXPECT_FALSE(service.IsProject("Garten"));
}

TEST(QuietHours, MayGoOverMidnight) {
  const auto holds = [](std::string_view span, std::string_view clock) {
    // The offset must not shift the result: the span is compared with the clock as written, not
    // with UTC.
    return QuietHours::Parse(span)->Holds(ParseRfc3339(Format("2026-03-11T{}:00+01:00", clock)).value());
  };
  EXPECT_TRUE(holds("22:00-07:00", "23:30") && holds("22:00 - 7:00", "06:59") && holds("09:00-17:00", "09:00"));
  EXPECT_FALSE(holds("22:00-07:00", "07:00") || holds("09:00-17:00", "17:00"));
  // Equal ends and a blank text both give an empty span, which does not even hold its own first
  // minute.
  EXPECT_FALSE(holds("07:00-07:00", "07:00") || holds(" ", "00:00"));
  EXPECT_FALSE(QuietHours::Parse("22:00") || QuietHours::Parse("22:00-24:00") || QuietHours::Parse("2200-0700"));
}

TEST(CoderFiles, SayWhatIsWrongWithThem) {
  const TempFolder folder;
  // Gives the error's text, or an empty one when the file loads.
  const auto load = [&](auto load_file, std::string_view content) {
    const std::string path = folder.Path("f");
    file::Replace(path, content).value();
    const auto loaded = load_file(path);
    return loaded ? "" : loaded.error().text();
  };
  const auto config = [&](std::string_view content) { return load(Config::Load, content); };
  EXPECT_EQ(config(R"({"url": "http://dev:1", "notify": {"poll": "5s"}})"), "");
  EXPECT_EQ(config(R"({"url": " "})"), "url is required");
  EXPECT_EQ(config(R"({"url": "x", "request": "jira"})"), R"(request "jira": want "" or "linear")");
  EXPECT_EQ(config(R"({"url": "x", "timeout": "0s"})"), "timeout: a duration such as 3s");
  // Together with the 5s accepted above, this pins the exact limit.
  EXPECT_EQ(config(R"({"url": "x", "notify": {"poll": "4s"}})"), "notify.poll: a duration of at least 5s");
  EXPECT_EQ(config(R"({"url": "x", "notify": {"quiet_hours": "22:00"}})"), R"(quiet_hours "22:00": want HH:MM-HH:MM)");
  EXPECT_EQ(config(R"({"url": "x", "notify": {"states": ["idle"]}})"), R"(notify state "idle" unknown)");
  // Here and in the fixtures below only the failure is checked, not its words.
  EXPECT_NE(config(R"({"url": "x", "projects": [{"alias": "y"}]})"), "");

  const auto fixture = [&](std::string_view session) {
    return load([](const std::string& path) { return Fixture::Load(path); },
                Format(R"({{"sessions": [{}]}})", session));
  };
  EXPECT_EQ(fixture(R"({"project": "x", "state": "working", "ago": "5m"})"), "");
  EXPECT_NE(fixture(R"({"project": "x", "state": "paused", "ago": "5m"})"), "");
  EXPECT_NE(fixture(R"({"project": "x", "state": "working"})"), "");
}

}  // namespace
}  // namespace kesp::agents::coder
