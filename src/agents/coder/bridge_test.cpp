/*
 * Checks both bridges for the one thing a caller must know after a failure: whether the work may
 * have been taken. The HTTP bridge talks to a local test service that is told how to fail, the bus
 * bridge to a transport that returns prepared answers. Told puts the kind of each error in
 * brackets, so "[]" stands for an open outcome.
 */
#include "agents/coder/bridge.h"

#include <gmock/gmock.h>

#include <functional>
#include <memory>

#include "base/http/service_for_tests.h"
#include "bus/nats.h"
#include "capability/target.h"

namespace kesp::agents::coder {
namespace {

using testing::HasSubstr;

// Serves as the whole body over HTTP and inside "receipt" over the bus.
constexpr char kTaken[] = R"({"kind": "issue", "project": "Shop", "ref": "ABC-7"})";
// The null list must be readable too, as Look is expected to succeed with it.
constexpr char kSeen[] =
    R"({"at": "2026-03-11T09:00:00Z", "projects": [{"name": "Shop", "new": 1}], "sessions": null})";

// What became of some work: its reference, or the error with its kind in front.
std::string Told(const Result<Receipt>& receipt) {
  if (receipt) return receipt->ref;
  return Format("[{}] {}", capability::FailureKind(receipt.error()), receipt.error().text());
}

TEST(HttpBridge, SaysWhetherWorkWasTaken) {
  // Tells the two calls apart by method alone: GET is a look, anything else hands over work.
  http::TestService service(
      [](const http::Request& request) { return http::Response{.body = request.method == "GET" ? kSeen : kTaken}; });
  // Two slashes at the end must not show in the path, which is checked further down.
  const std::unique_ptr<Provider> bridge = OverHttp({.url = service.url() + "//", .key = "secret"});
  const Request work{.id = "r1#0", .project = "Shop", .text = "repariere die Tests"};
  const Context ctx = Context().Within(std::chrono::seconds(5));

  EXPECT_EQ(bridge->Look(ctx)->projects.front().name, "Shop");
  // The first row has no fault, so the service's own answer comes through. The refusals have a
  // kind because the server said no; for 503 the status counts and not the code.
  const struct {
    http::Fault fault;
    std::string told;
  } cases[] = {
      {{}, "ABC-7"},
      {http::Refusal(404, R"({"code": "unknown_project", "error": "x"})"), "[unknown_project] unknown project: x"},
      {http::Refusal(409, R"({"code": "no_requests", "error": "x"})"),
       "[no_requests] no requests accepted for this project: x"},
      {http::Refusal(503, R"({"code": "unknown_project", "error": "x"})"),
       "[unreachable] coding agent not reachable: unknown project: x"},
      {http::Refusal(502), "[unreachable] coding agent not reachable: coder bridge: HTTP 502 (internal)"},
      {http::Refusal(400, "<html>"), "[unreachable] coder bridge: HTTP 400 (internal)"},
      // It may have been taken.
      {http::kMute, "[] coding agent not reachable"},
      {http::kCut, "[] coding agent not reachable"},
      {{.instead = http::Response{.body = "<html>"}}, "[] coder bridge: invalid answer"},
      {{.instead = http::Response{.body = std::string((1 << 20) + 1, ' ')}}, "[] coding agent not reachable"},
  };
  for (const auto& [fault, told] : cases) {
    // Counted anew for each case, since the service keeps earlier requests. One more afterwards
    // proves that even a cut connection does not lead to a second try.
    const long before = service.Count("repariere");
    service.Fail("POST", fault);
    EXPECT_THAT(Told(bridge->Submit(ctx, work)), HasSubstr(told));
    EXPECT_EQ(service.Count("repariere"), before + 1) << told;
  }
  service.Fail("POST", http::kSilence);
  // A silent server would use up the whole five seconds; the shorter limit makes the context end
  // the wait, and the kind is then a timeout.
  EXPECT_THAT(Told(bridge->Submit(ctx.Within(std::chrono::milliseconds(50)), work)), HasSubstr("[timeout]"));

  // The last recorded request is the one that timed out, so it did reach the server in full.
  const http::Request sent = service.Requests().back();
  EXPECT_EQ(sent.url, "/v1/requests");
  EXPECT_EQ(http::Find(sent.headers, "Authorization"), "Bearer secret");
  EXPECT_EQ(sent.body, R"({"id":"r1#0","project":"Shop","text":"repariere die Tests"})");

  // Nothing is expected to listen on this port. Without a connection the work cannot have been
  // taken, hence the kind.
  const std::unique_ptr<Provider> nobody = OverHttp({.url = "http://127.0.0.1:1", .key = "secret"});
  EXPECT_THAT(Told(nobody->Submit(ctx, work)), HasSubstr("[unreachable] coding agent not reachable"));
}

// An agent on the bus that answers as a test says.
class TransportForTests final : public Transport {
 public:
  explicit TransportForTests(std::function<Result<std::string>(const Turn&)> answer) : answer_(std::move(answer)) {}
  Result<std::string> Ask(const Context&, const Turn& turn) const override { return answer_(turn); }

 private:
  const std::function<Result<std::string>(const Turn&)> answer_;
};

TEST(BusBridge, SaysWhetherWorkWasTaken) {
  // The transport holds references to both variables, so they are declared before the bridge and
  // outlive it.
  Result<std::string> answer = "";
  std::string asked;
  const std::unique_ptr<Provider> bridge = OverBus(std::make_unique<TransportForTests>([&](const Turn& turn) {
    asked = turn.conversation + " " + turn.input;
    return answer;
  }));
  // A code without text and a text without a code are both refusals. An empty object is neither
  // refusal nor receipt. Where nobody listens the work was not taken, while a passed deadline
  // keeps its own kind.
  const std::pair<Result<std::string>, std::string> cases[] = {
      {Format(R"({{"receipt": {}}})", kTaken), "ABC-7"},
      {R"({"code": "unknown_project"})", "[unknown_project] unknown project: "},
      {R"({"error": "busy"})", "[unreachable] coder bridge: busy ()"},
      {"{}", "[] coder bridge: no receipt in answer"},
      {Error("coder: nobody answers", bus::NobodyListens()),
       "[unreachable] coding agent not reachable: coder: nobody answers"},
      {Error("coder: no answer", DeadlinePassed()), "[timeout] coding agent not reachable: coder: no answer"},
  };
  for (const auto& [said, told] : cases) {
    answer = said;
    EXPECT_EQ(Told(bridge->Submit({}, {.id = "r1", .project = "Shop", .text = "x"})), told);
  }
  // Holds what the last case sent: the conversation, a space and the JSON.
  EXPECT_EQ(asked, R"(coder {"op":"submit","request":{"id":"r1","project":"Shop","text":"x"}})");

  answer = Format(R"({{"snapshot": {}}})", kSeen);
  EXPECT_EQ(bridge->Look({})->projects.size(), 1);
  // The operation stands alone, without an empty "request" beside it.
  EXPECT_EQ(asked, R"(coder {"op":"snapshot"})");
}

}  // namespace
}  // namespace kesp::agents::coder
