/*
 * Runs the limiter inside a real HTTP server on the local machine, with a clock that the tests
 * move by hand. Guarded sends requests as a proxy would and knows the single token "good". The
 * tests cover the block from its start to its end, the search for the client in forwarded
 * addresses, and the refusal of wrong proxy lists.
 */
#include "api/limiter.h"

#include <gmock/gmock.h>

#include "api/call.h"
#include "base/http/client.h"
#include "base/http/server.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {
namespace {

using std::chrono::seconds;

// A server that knows one token, behind proxies that tell for whom they call.
class Guarded final {
 public:
  explicit Guarded(int most) : most_(most) {}

  http::Response Get(std::string_view path, std::string_view token = "", std::string_view client = "") const {
    http::Request request = {.url = Format("http://127.0.0.1:{}{}", *port_, path)};
    http::Authorize(request, token);
    if (!client.empty()) request.headers.push_back({"X-Forwarded-For", std::string(client)});
    // Status 0 stands for a request that got no response at all.
    return http::Client().Fetch({}, request).value_or(http::Response{.status = 0});
  }

  // The limiter reads its time from here, so a test passes a minute by adding to it.
  Monotonic::time_point now = Monotonic::now();

 private:
  static void Answer(const Context&, http::Incoming& request, http::Reply& reply) {
    const std::string_view token = BearerToken(request);
    // Without a token, all but the paths under "/v1/" are open; a wrong token is refused
    // everywhere.
    const bool needs_none = token.empty() && !request.Path().contains("/v1/");
    if (token != "good" && !needs_none) reply.status = 401;
  }

  // The order of these members matters: the limiter needs the limit, the server calls the limiter,
  // and the port comes from the server. They are destroyed the other way round, the server before
  // the limiter it uses.
  const int most_;
  Limiter limiter_{Answer,
                   {.proxies = *ParseProxies("127.0.0.1, 10.0.0.0/8,"), .most = most_, .now = [this] { return now; }}};
  http::Server server_{
      [this](const Context& ctx, http::Incoming& request, http::Reply& reply) { limiter_.Serve(ctx, request, reply); }};
  const Result<uint16_t> port_ = server_.Listen("127.0.0.1:0");
};

TEST(Limiter, BlocksWhoTriesTokens) {
  Guarded server(10);
  const log::Capture log;
  for (int i = 0; i < 9; ++i) EXPECT_EQ(server.Get("/v1/cards", "bad").status, 401);
  // A good request in between does not reset the count: the next bad one is the tenth and blocks.
  EXPECT_EQ(server.Get("/v1/cards", "good").status, 200);
  server.now += seconds(10);
  EXPECT_EQ(server.Get("/healthz", "bad").status, 401);

  const http::Response refusal = server.Get("/v1/cards", "good");
  EXPECT_EQ(refusal.status, 429);
  // The window began 10 seconds ago, so 50 of its 60 remain, and one is added for rounding.
  EXPECT_EQ(Find(refusal.headers, "Retry-After"), "51");
  EXPECT_EQ(Find(refusal.headers, "X-Frame-Options"), "DENY");
  const std::pair<std::string_view, int> open[] = {{"/ui", 200},           {"/healthz", 200},       {"/test/ui", 200},
                                                   {"/test/healthz", 200}, {"/test/v1/cards", 429}, {"/", 429}};
  for (const auto& [path, status] : open) EXPECT_EQ(server.Get(path).status, status) << path;
  // Its answer would tell whether a token is good.
  EXPECT_EQ(server.Get("/healthz", "good").status, 429);
  EXPECT_EQ(server.Get("/healthz", "bad").status, 429);
  // Another client behind the same proxy is not blocked.
  EXPECT_EQ(server.Get("/v1/cards", "good", "192.0.2.1").status, 200);

  // Now exactly 60 seconds have passed since the first refusal, and the block is over. The bad
  // token is then refused as the first of a new count, so the good one still works.
  server.now += seconds(50);
  EXPECT_EQ(server.Get("/v1/cards", "bad").status, 401);
  EXPECT_EQ(server.Get("/v1/cards", "good").status, 200);
}

// Otherwise one client could block all that come through the proxy, or pretend to be another each time.
TEST(Limiter, FindsTheClientBehindProxies) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"", "127.0.0.1"},
      {"203.0.113.7", "203.0.113.7"},
      {"203.0.113.7, 10.0.0.2", "203.0.113.7"},
      {"198.51.100.1, 203.0.113.7,10.0.0.2", "203.0.113.7"},
      {"10.0.0.3, 10.0.0.2", "10.0.0.3"},
      {"203.0.113.7, unknown", "127.0.0.1"},
      {"::ffff:203.0.113.7", "203.0.113.7"},
      {"2001:DB8:0::1", "2001:db8::1"},
  };
  for (const auto& [forwarded, client] : cases) {
    // With a limit of one, a single refusal logs the blocked address, which shows which client was
    // found.
    const Guarded server(1);
    log::Capture log;
    server.Get("/v1/cards", "bad", forwarded);
    const std::vector<log::Record> records = log.Take();
    ASSERT_EQ(records.size(), 1u) << forwarded;
    EXPECT_EQ(records.front().fields.front(), log::Field("ip", client)) << forwarded;
  }
}

TEST(Limiter, RefusesProxiesThatAreNone) {
  // The valid address before it must not be blamed: the error has to quote the wrong part.
  for (const std::string_view wrong : {"10.0.0.1/33", "proxy.example"}) {
    const auto proxies = ParseProxies("10.0.0.1, " + std::string(wrong));
    ASSERT_FALSE(proxies);
    EXPECT_EQ(proxies.error().text(), Format("trusted proxy \"{}\": not an IP address or CIDR range", wrong));
  }
}

}  // namespace
}  // namespace kesp::api
