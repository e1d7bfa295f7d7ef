/*
 * Runs the client against a small service on the loopback and checks both what it returns and how
 * many requests it sends. The fixture's clock is moved by hand through `minute`, which decides
 * when the client asks for its team again. Failures are set up with service.line.Fail for requests
 * that contain a given text, and the call under test follows. Counting "teams(" shows when the
 * team was kept, shared or renewed.
 */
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
  const Context patience = Context().Within(20s);
  // This and the service stand before the client, whose clock reads the one and whose options take
  // the address of the other.
  std::atomic<int> minute = 0;
  TestService service;
  Client client{{.key = TestService::kKey, .team = TestService::kTeam, .url = service.url()},
                [this] { return Time(1'800'000'000 + 60 * minute); }};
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
    // Exactly ten minutes suffice, as the client renews a team whose age has reached the limit.
    minute += 10;  // the team is looked at again
    // The ids come out as "id-c", "id-b" and "id-", all different, since the service refuses an id
    // it already has.
    ASSERT_TRUE(client.Create(patience, {.id = "id-" + start, .title = "Milk"}));
    EXPECT_EQ(service.Issues().back().state, start);
  }
}

TEST_F(LinearClient, AsksForTheTeamEveryTenMinutes) {
  // Pairs of the minute and the requests so far. The team found at 0 still serves at 9; at 11 it
  // is renewed, and at 0 the clock lies before that, so it is asked for a third time.
  const std::pair<int, long> cases[] = {{0, 1}, {9, 1}, {11, 2}, {0, 3}};  // the last: the clock was set back
  for (const auto& [time, requests] : cases) {
    minute = time;
    ASSERT_TRUE(client.Open(patience, ""));
    EXPECT_EQ(service.line.Count("teams("), requests) << time;
  }
}

TEST_F(LinearClient, SaysWhatWentWrongButNotTheKey) {
  const log::Capture quiet;
  service.Add({.id = "i1", .identifier = "HOME-1", .title = "Milk"});
  // Runs twice with the same id, first into the fault and then for real; the second run would be
  // refused if the first had stored an issue.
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
  // Each fault strikes the request that contains `at`. In the 502 case the shown text is cut to
  // 300 characters: 23 for the start, with the key replaced by one "…", and 277 of the 400 x's.
  const struct {
    std::string at;
    http::Fault fault;
    std::function<Result<>(const Context&)> call;
    std::string text;
  } cases[] = {
      {"issues(", kRefusal, open, "linear: no entry with …"},
      {"teams(", http::Refusal(400, kProblems), open, "linear: no entry with …"},
      {"issues(", http::Refusal(500, "{}"), open, "linear: HTTP 500"},
      {"issues(", kPage, open, "linear: HTTP 502: <html>Authorization: … " + std::string(277, 'x')},
      {"issues(", http::Refusal(302), open, "linear: HTTP 302: "},
      {"issues(", kEmpty, open, "linear: answer without its list"},
      {"issueCreate", kUnwilling, create, "linear: issueCreate failed"},
      {"issueUpdate", kUnwilling, update, "linear: issueUpdate failed"},
      {"issueUpdate", kUnwilling, complete, "linear: issueUpdate failed"},
  };
  for (const auto& [at, fault, call, text] : cases) {
    service.line.Fail(at, fault);
    const Result<> result = call(patience);
    ASSERT_FALSE(result) << text;
    EXPECT_EQ(result.error().text(), text);
    EXPECT_TRUE(call(patience)) << "the next one goes well";
    // Ages the team, so that the next case asks for it again; a fault at "teams(" would otherwise
    // meet no request.
    minute += 10;
  }
  service.SetStates({TestService::State("b", "Todo", "unstarted")});
  EXPECT_EQ(complete(patience).error().text(), "linear: no completed state");
}

TEST_F(LinearClient, TellsBrokenConnectionsFromTimeOuts) {
  const log::Capture quiet;
  service.line.Fail("issues(", http::kCut);
  EXPECT_TRUE(client.Open(patience, "").error().Is<http::ConnectionFailed>());

  // The limit of 50ms is far below the 20s of patience, so it is the client's own limit that
  // passes.
  Client hasty({.key = TestService::kKey, .team = TestService::kTeam, .url = service.url(), .limit = 50ms});
  service.line.Fail("teams(", http::kSilence);
  EXPECT_TRUE(hasty.Open(patience, "").error().Is<DeadlinePassed>());

  Client stray({.key = TestService::kKey, .team = TestService::kTeam, .url = "http://127.0.0.1:1/"});
  EXPECT_TRUE(stray.Open(patience, "").error().Is<http::ConnectionFailed>());

  // The service answers an unknown team with an empty list and no error, and the client turns that
  // into "not found".
  Client foreign({.key = TestService::kKey, .team = "WORK", .url = service.url()});
  EXPECT_EQ(foreign.Open(patience, "").error().text(), "linear: team \"WORK\" not found");
}

TEST_F(LinearClient, WaitingCallersShareTheTeam) {
  // One round in which the team is found and one in which the first request for it is refused.
  for (const bool found : {true, false}) {
    const long before = service.line.Count("teams(");
    http::Event released;
    http::Fault late = found ? http::Fault() : kRefusal;
    // The answer is held back until `released` is set, which keeps the other callers waiting for
    // the team meanwhile.
    late.wait = 20s;
    late.until = &released;
    service.line.Fail("teams(", late);
    std::atomic<int> successes = 0;
    Tasks tasks;
    for (int i = 0; i < 5; ++i) {
      tasks.Go("caller", [&](const Context&) { successes += client.Open(patience, "").has_value(); });
    }
    // From here on one caller is known to be asking, so the impatient one below has to wait and
    // runs out of time.
    ASSERT_TRUE(service.line.Await(patience, "teams(", before + 1));
    EXPECT_TRUE(client.Open(patience.Within(10ms), "").error().Is<DeadlinePassed>());
    released.Set();
    tasks.Join();
    // If found, one request serves all five. If refused, the first caller fails, the second asks
    // anew and the other three share its answer: four successes, two requests.
    EXPECT_EQ(successes, found ? 5 : 4) << "after a refusal the next one asks";
    EXPECT_EQ(service.line.Count("teams("), before + (found ? 1 : 2));
    minute += 10;
  }
}

TEST_F(LinearClient, SendsIssuesWithoutAnIdOnce) {
  service.line.Fail("issueCreate", http::kHangUp);
  EXPECT_TRUE(client.Create(patience, {.title = "Work"}).error().Is<http::ConnectionFailed>());
  // The connection failed, yet the request was not sent again, as a draft without an id demands.
  EXPECT_EQ(service.line.Count("issueCreate"), 1);
}

}  // namespace
}  // namespace kesp::capture::linear
