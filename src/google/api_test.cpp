/*
 * Runs Api against a service on the loopback that can be told to fail, and compares the text of
 * each outcome together with the number of requests it took. The fixture pairs that service with a
 * login service of its own, so tokens are fetched and refused as in real use. Faults are queued
 * with Fail before a call, and each is used up by one request; after them the service answers
 * normally again.
 */
#include "google/api.h"

#include <gtest/gtest.h>

#include <chrono>

#include "capability/target.h"
#include "google/login_for_tests.h"

namespace kesp::google {
namespace {

using namespace std::chrono_literals;

// Puts all that Api passes on into one line, with "!" for a final failure: "auth! 400: said" is
// final, "auth 401: no reason given" is not.
Error Failed(std::string_view kind, std::string_view message, bool final, int status) {
  return Error(Format("{}{} {}: {}", kind, final ? "!" : "", status, message), capability::Failure(kind));
}

class GoogleApi : public testing::Test {
 protected:
  Api::Options Options() {
    return {.url = service_.url() + "/v1",
            .tokens = TokensOf(login_.account()),
            .service = "the mailbox",
            .failed = Failed,
            .refusals = {{410, "gone", true}}};
  }

  // What came of the call, with the number of requests that it took.
  std::string Ask(const Api& api, const Api::Call& call, const Context& ctx = {}) {
    // Counts requests to this service only. Those for tokens go to the login service and do not
    // show in the number.
    const long before = service_.Count();
    const Result<json::Value> answer = api.Ask(ctx, call);
    return Format("{} ({})", answer ? json::Write(*answer) : answer.error().text(), service_.Count() - before);
  }

  // Stands before the service, whose handler uses it: members are destroyed in reverse order, so
  // the service is gone before the login is.
  TestLogin login_;
  http::TestService service_{[this](const http::Request& request) {
    return login_.Admits(request) ? http::Response{.body = R"({"done":true})"} : http::Response{.status = 401};
  }};
};

TEST_F(GoogleApi, TellsFailuresApart) {
  const auto refusal = [](int status, std::string_view reason) {
    return http::Refusal(status, Format(R"({{"error":{{"message":"said","errors":[{{"reason":"{}"}}]}}}})", reason));
  };
  // The first row that is not JSON shows that the status alone is enough for a kind. The last one
  // ends in the middle of an address because the port differs from run to run.
  const std::pair<http::Fault, std::string> cases[] = {
      {refusal(400, "invalid"), "bad_request! 400: said"},
      {refusal(400, "accountSignInRequired"), "auth! 400: said"},
      {refusal(302, ""), "bad_request! 302: said"},
      {refusal(403, "quotaExceeded"), "rate_limited 403: said"},
      {refusal(403, "forbidden"), "forbidden! 403: said"},
      {refusal(404, ""), "not_found! 404: said"},
      {refusal(409, "duplicate"), "bad_request! 409: said"},
      {refusal(410, "deleted"), "gone! 410: said"},
      {refusal(429, ""), "rate_limited 429: said"},
      {refusal(500, ""), "unavailable 500: said"},
      {http::Refusal(502, "<p>Bad gateway"), "unavailable 502: no reason given"},
      {http::Refusal(200, "<p>Sign in"), "unavailable 200: reply not understood"},
      {http::Refusal(200, ""), "unavailable 200: reply not understood"},
      {http::Refusal(200, "[]"), "unavailable 200: reply not understood"},
      {http::kCut, "unavailable 200: reply cut off"},
      {http::kHangUp, "unavailable 0: the mailbox is not reachable: POST http://127.0.0.1"},
  };
  const Api api(Options());
  for (const auto& [fault, error] : cases) {
    service_.Fail("POST /v1/send", fault);
    // A POST is not repeated after these failures, so " (1)" holds for passing kinds such as
    // "unavailable" as well.
    const std::string came = Ask(api, {.method = "POST", .path = "send", .body = json::Object{{"raw", "x"}}});
    EXPECT_TRUE(came.starts_with(error) && came.ends_with(" (1)")) << came << "\ninstead of " << error;
  }
  // The reply breaks off after its status, but this caller wants no answer, so the call succeeds
  // with null.
  service_.Fail("DELETE", http::kCut);
  EXPECT_EQ(Ask(api, {.method = "DELETE", .path = "a", .answered = false}), "null (1)");
}

TEST_F(GoogleApi, AsksAgainWhereThatMayHelp) {
  const Api api(Options());
  const http::Fault later = {.instead = http::Response{.status = 429, .headers = {{"Retry-After", "1"}}, .body = "{}"}};
  // Each row lists the faults in the order in which the requests meet them. The 450 ms are the
  // pauses of 150 and 300 ms. A wish of one second replaces the first pause. A 401 costs no pause
  // and no retry, so 401 and then 503 take three requests but only 150 ms.
  const struct {
    std::vector<http::Fault> faults;
    std::string came;
    Duration at_least;
  } cases[] = {
      {{http::Refusal(503), http::kCut}, R"({"done":true} (3))", 450ms},
      {{http::Refusal(503), http::Refusal(503), http::Refusal(503)}, "unavailable 503: no reason given (3)", 450ms},
      {{later}, R"({"done":true} (2))", 1s},
      {{http::Refusal(404)}, "not_found! 404: no reason given (1)", 0s},
      {{http::Refusal(401), http::Refusal(503)}, R"({"done":true} (3))", 150ms},
      {{http::Refusal(401), http::Refusal(401)}, "auth 401: no reason given (2)", 0s},
  };
  for (const auto& [faults, came, at_least] : cases) {
    for (const http::Fault& fault : faults) service_.Fail("", fault);
    const Monotonic::time_point start = Monotonic::now();
    EXPECT_EQ(Ask(api, {.path = "a"}), came);
    EXPECT_GE(Monotonic::now() - start, at_least);
  }
}

TEST_F(GoogleApi, TakesANewTokenWhenTheOldOneIsRefused) {
  const Api api(Options());
  EXPECT_EQ(Ask(api, {.path = "a"}), R"({"done":true} (1))");
  login_.Expire();
  // Even a POST goes out twice here: the first was refused with 401, the second carries the new
  // token.
  EXPECT_EQ(Ask(api, {.method = "POST", .path = "a"}), R"({"done":true} (2))");

  login_.Expire();
  login_.Write("refresh_token", "revoked");
  // The one request is that with the old token. The login then refuses the changed secret, so
  // there is no token to send a second one with, and the status is 0.
  EXPECT_EQ(Ask(api, {.path = "a"}), "auth 0: token refresh refused (HTTP 400): invalid_grant (1)");
  Api::Options options = Options();
  options.tokens = nullptr;
  EXPECT_EQ(Ask(Api(options), {.path = "a"}), "auth! 0: no token configured (0)");
}

TEST_F(GoogleApi, WaitsNoLongerThanItsLimitAndItsCaller) {
  Api::Options options = Options();
  options.limit = 50ms;
  const Api api(options);
  // One silence for the POST and three for the GET with its two retries.
  for (int i = 0; i < 4; ++i) service_.Fail("", http::kSilence);
  EXPECT_EQ(Ask(api, {.method = "POST", .path = "a"}), "timeout 0: the mailbox did not answer in time (1)");
  EXPECT_EQ(Ask(api, {.path = "a"}), "timeout 0: the mailbox did not answer in time (3)");

  service_.Fail("", http::Refusal(503));
  // The first pause would be 150 ms, so the caller's 100 ms end while Ask sleeps, and the 503 is
  // reported as a timeout.
  const Context soon = Context().Within(100ms);  // ends before the next attempt
  EXPECT_EQ(Ask(api, {.path = "a"}, soon), "timeout 0: the mailbox did not answer in time (1)");

  Cancellation left{Context()};
  left.Cancel();
  // Cancelling must come back as it is, not dressed up as a failure of the service.
  EXPECT_TRUE(api.Ask(left.context(), {.path = "a"}).error().Is<Cancelled>());
}

}  // namespace
}  // namespace kesp::google
