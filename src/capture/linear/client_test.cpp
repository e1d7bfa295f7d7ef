#include "capture/linear/client.h"

#include <gmock/gmock.h>

#include <atomic>
#include <functional>

#include "base/log.h"
#include "base/tasks.h"
#include "capture/linear/service_for_tests.h"

namespace kesp::capture::linear {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

class LinearClient : public testing::Test {
 protected:
  // Waits until `count` more callers have come for the team.
  void AwaitCallers(int count) {
    for (; count > 0; --count) ASSERT_TRUE(callers.Pop(patience));
  }

  const Context patience = Context().Within(20s);
  std::atomic<int> minute = 0;
  Queue<int> callers{100};  // each one looks at the clock first
  TestService service;
  Client client{{.key = TestService::kKey, .team = TestService::kTeam, .url = service.url}, [this] {
                  callers.TryPush(1);
                  return Time(1'800'000'000 + 60 * minute);
                }};
};

TEST_F(LinearClient, NewIssuesStartAmongTheTeamsToDos) {
  const auto state = TestService::State;
  const struct {
    json::Array states;
    std::string start;
  } cases[] = {
      {{state("a", "Backlog", "backlog"), state("b", "Next", "unstarted"), state("c", "Todo", "unstarted")}, "c"},
      {{state("b", "Next", "unstarted"), state("c", "Later", "unstarted")}, "b"},
      {{state("a", "Backlog", "backlog")}, ""},
  };
  for (const auto& [states, start] : cases) {
    service.SetStates(states);
    minute += 10;  // the team is looked at again
    ASSERT_TRUE(client.Create(patience, {.id = "id-" + start, .title = "Milk"}));
    EXPECT_EQ(service.Issues().back().state, start);
  }
}

TEST_F(LinearClient, AsksForTheTeamEveryTenMinutes) {
  const std::pair<int, long> cases[] = {{0, 1}, {9, 1}, {11, 2}, {0, 3}};  // the last: the clock was set back
  for (const auto& [time, requests] : cases) {
    minute = time;
    ASSERT_TRUE(client.Open(patience, ""));
    EXPECT_EQ(service.Count("teams("), requests) << time;
  }
}

TEST_F(LinearClient, SaysWhatWentWrongButNotTheKey) {
  const log::Capture quiet;
  service.Add({.id = "i1", .identifier = "HOME-1", .title = "Milk"});
  const auto create = [this](const Context& ctx) -> Result<> {
    TRY(client.Create(ctx, {.id = "new", .title = "Milk"}));
    return {};
  };
  const auto update = [this](const Context& ctx) { return client.Update(ctx, "i1", "Oat milk", ""); };
  const auto complete = [this](const Context& ctx) { return client.Complete(ctx, "i1"); };
  const auto open = [this](const Context& ctx) -> Result<> {
    TRY(client.Open(ctx, ""));
    return {};
  };
  const struct {
    std::string at;
    Fault fault;
    std::function<Result<>(const Context&)> call;
    std::string text;
  } cases[] = {
      {"issues(", Fault::kRefusal, open, "linear: no entry with …"},
      {"teams(", Fault::kRejection, open, "linear: no entry with …"},
      {"issues(", Fault::kStatus, open, "linear: HTTP 500"},
      {"issues(", Fault::kPage, open, "linear: HTTP 502: <html>Authorization: … " + std::string(277, 'x')},
      {"issues(", Fault::kRedirect, open, "linear: HTTP 302: "},
      {"issues(", Fault::kEmpty, open, "linear: answer without its list"},
      {"issueCreate", Fault::kUnwilling, create, "linear: issueCreate failed"},
      {"issueUpdate", Fault::kUnwilling, update, "linear: issueUpdate failed"},
      {"issueUpdate", Fault::kUnwilling, complete, "linear: issueUpdate failed"},
  };
  for (const auto& [at, fault, call, text] : cases) {
    service.Fail(at, fault);
    const Result<> result = call(patience);
    ASSERT_FALSE(result) << text;
    EXPECT_EQ(result.error().text(), text);
    EXPECT_TRUE(call(patience)) << "the next one goes well";
    minute += 10;
  }
  service.SetStates({TestService::State("b", "Todo", "unstarted")});
  EXPECT_EQ(complete(patience).error().text(), "linear: no completed state");
}

TEST_F(LinearClient, TellsBrokenConnectionsFromTimeOuts) {
  const log::Capture quiet;
  service.Fail("issues(", Fault::kCut);
  EXPECT_TRUE(client.Open(patience, "").error().Is<http::ConnectionFailed>());

  Client hasty({.key = TestService::kKey, .team = TestService::kTeam, .url = service.url, .limit = 50ms});
  service.Fail("teams(", Fault::kSilence);
  EXPECT_TRUE(hasty.Open(patience, "").error().Is<DeadlinePassed>());

  Client stray({.key = TestService::kKey, .team = TestService::kTeam, .url = "http://127.0.0.1:1/"});
  EXPECT_TRUE(stray.Open(patience, "").error().Is<http::ConnectionFailed>());

  Client foreign({.key = TestService::kKey, .team = "WORK", .url = service.url});
  EXPECT_EQ(foreign.Open(patience, "").error().text(), "linear: team \"WORK\" not found");
}

TEST_F(LinearClient, WaitingCallersShareTheAnswer) {
  for (const bool found : {false, true}) {
    const long before = service.Count("teams(");
    service.Fail("teams(", Fault::kSilence);
    std::atomic<int> successes = 0;
    Tasks tasks;
    for (int i = 0; i < 5; ++i) {
      tasks.Go("caller", [&](const Context&) { successes += client.Open(patience, "").has_value(); });
    }
    AwaitCallers(5);
    service.released.TryPush(found);
    tasks.Join();
    EXPECT_EQ(successes, found ? 5 : 0);
    EXPECT_EQ(service.Count("teams("), before + 1);
  }
}

TEST_F(LinearClient, CallersThatLeaveTakeNobodyWithThem) {
  service.Fail("teams(", Fault::kSilence);
  Tasks tasks;
  Cancellation first(patience);
  tasks.Go("first", [&](const Context&) { EXPECT_TRUE(client.Open(first.context(), "").error().Is<Cancelled>()); });
  ASSERT_TRUE(service.silent.Pop(patience));
  EXPECT_TRUE(client.Open(patience.Within(10ms), "").error().Is<DeadlinePassed>()) << "while the first still waits";
  for (int i = 0; i < 3; ++i) {
    tasks.Go("waiting", [&](const Context&) { EXPECT_TRUE(client.Open(patience, "")); });
  }
  AwaitCallers(5);
  first.Cancel();
  tasks.Join();
  EXPECT_EQ(service.Count("teams("), 2);
}

}  // namespace
}  // namespace kesp::capture::linear
