// Client and server as each other's peers.
#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "base/http/certificate_for_tests.h"
#include "base/http/client.h"
#include "base/http/router.h"
#include "base/http/server.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/text.h"

namespace kesp::http {
namespace {

using namespace std::chrono_literals;

class HttpPeers : public testing::Test {
 protected:
  HttpPeers() {
    Router router;
    router.Add("POST /echo", [](const Context&, Incoming& request, Reply& reply) {
      request.body_limit = 1 << 20;
      Result<std::string> body = request.ReadAll();
      if (body) {
        reply.body = *std::move(body);
      } else {
        reply.status = body.error().Is<BodyTooLarge>() ? 413 : 400;
      }
    });
    router.Add("GET /wait", [this](const Context& ctx, Incoming&, Reply& reply) {
      begun.TryPush(1);
      const Result<int> released = release.Pop(ctx);
      if (!released) ended.TryPush(released.error().Is<Cancelled>());
      reply.body = "done";
    });
    router.Add("GET /stream/{end}", [this](const Context& ctx, Incoming& request, Reply& reply) {
      reply.body = "first";
      if (!reply.Flush()) return;
      begun.TryPush(1);
      if (request.Value("end") == "broken") throw std::runtime_error("no luck");
      while (request.Value("end") == "never") {
        reply.body.assign(100'000, 'x');
        if (reply.Flush()) continue;
        ended.TryPush(Sleep(ctx, 20s).error().Is<Cancelled>());
        return;
      }
      reply.body = "last";
    });
    server.emplace(std::move(router));
    address = Format("http://127.0.0.1:{}", server->Listen("127.0.0.1:0").value());
    secure_address = Format("https://127.0.0.1:{}", server->Listen("127.0.0.1:0", certificate.files).value());
  }

  const Context patience = Context().Within(20s);
  const TestCertificate certificate;
  const Client client{{.authorities = certificate.files.chain}};
  Queue<int> begun{100};
  Queue<int> release{100};
  Queue<bool> ended{100};
  std::optional<Server> server;
  std::string address;
  std::string secure_address;
};

TEST_F(HttpPeers, BodiesArriveWhole) {
  for (const size_t size : {0, 1, 70'000, 1 << 20}) {
    const std::string body(size, 'x');
    const Result<Response> response = client.Fetch(patience, {"POST", address + "/echo", {}, body});
    ASSERT_TRUE(response) << response.error().text();
    EXPECT_EQ(response->status, 200);
    EXPECT_EQ(response->body, body);
  }
  const Result<Response> large = client.Fetch(patience, {"POST", address + "/echo", {}, std::string(3 << 20, 'x')});
  ASSERT_TRUE(large) << large.error().text();
  EXPECT_EQ(large->status, 413);
}

TEST_F(HttpPeers, CancelledCallEndsItsHandler) {
  Cancellation call(patience);
  std::thread caller(
      [&] { EXPECT_TRUE(client.Fetch(call.context(), {.url = address + "/wait"}).error().Is<Cancelled>()); });
  ASSERT_TRUE(begun.Pop(patience));
  call.Cancel();
  caller.join();
  EXPECT_TRUE(ended.Pop(patience).value());

  for (const std::string& server_address : {address, secure_address}) {
    {
      Result<Reader> reader = client.Open(patience, {.url = server_address + "/stream/never"});
      ASSERT_TRUE(reader) << reader.error().text();
      EXPECT_TRUE(reader->Read());
    }
    EXPECT_TRUE(ended.Pop(patience).value());
  }
}

TEST_F(HttpPeers, StreamsBreakOffAudibly) {
  const log::Capture quiet;
  for (const std::string_view end : {"whole", "broken"}) {
    Result<Reader> reader = client.Open(patience, {.url = Format("{}/stream/{}", address, end)});
    ASSERT_TRUE(reader) << reader.error().text();
    std::string body;
    Result<std::string> piece = reader->Read();
    for (; piece && !piece->empty(); piece = reader->Read()) body += *piece;
    EXPECT_EQ(piece.has_value(), end == "whole");
    EXPECT_EQ(body, end == "whole" ? "firstlast" : "first");
  }
}

TEST_F(HttpPeers, AnswersEndWithTheirTime) {
  const Handler endless = [](const Context&, Incoming&, Reply& reply) {
    do {
      reply.body.assign(100'000, 'x');
    } while (reply.Flush());
  };
  Server hasty(endless, {.answer = 200ms});
  const std::string url = Format("http://127.0.0.1:{}", hasty.Listen("127.0.0.1:0").value());
  Result<Reader> reader = client.Open(patience, {.url = url});
  ASSERT_TRUE(reader) << reader.error().text();
  Result<std::string> piece = reader->Read();
  while (piece && !piece->empty()) piece = reader->Read();
  EXPECT_FALSE(piece) << "a body that was cut off is not whole";
  EXPECT_TRUE(patience.Alive()) << "although the client never keeps the server waiting";
}

TEST_F(HttpPeers, TrailersMayFollowAnEmptyBody) {
  Server server([](const Context&, Incoming&, Reply& reply) { reply.trailers = {{"X-Total", "0"}}; });
  const std::string url = Format("http://127.0.0.1:{}", server.Listen("127.0.0.1:0").value());
  for (const bool follow_redirects : {false, true}) {
    const Result<Response> response = Client({.follow_redirects = follow_redirects}).Fetch(patience, {.url = url});
    EXPECT_TRUE(response) << response.error().text();
  }
}

TEST_F(HttpPeers, StopLetsCallsFinish) {
  Queue<std::string> answers(10);
  Tasks callers;
  for (int i = 0; i < 10; ++i) {
    callers.Go("caller", [&](const Context&) {
      const Result<Response> response = client.Fetch(patience, {.url = address + "/wait"});
      answers.TryPush(response ? response->body : response.error().text());
    });
  }
  for (int i = 0; i < 10; ++i) ASSERT_TRUE(begun.Pop(patience));
  callers.Go("stop", [&](const Context&) { EXPECT_TRUE(server->Stop(patience)); });
  while (client.Fetch(patience, {"POST", address + "/echo", {}, ""})) std::this_thread::sleep_for(1ms);
  for (int i = 0; i < 10; ++i) release.TryPush(1);
  for (int i = 0; i < 10; ++i) EXPECT_EQ(answers.Pop(patience).value(), "done");
  callers.Join();
}

TEST_F(HttpPeers, ManyAtOnce) {
  std::atomic<int> echoed = 0;
  Tasks callers;
  for (int caller = 0; caller < 16; ++caller) {
    callers.Go("caller", [&, caller](const Context&) {
      const std::string url = (caller % 2 == 0 ? secure_address : address) + "/echo";
      for (int i = 0; i < 50; ++i) {
        const std::string body(static_cast<size_t>(i * 1000), static_cast<char>('a' + caller));
        const Result<Response> response = client.Fetch(patience, {"POST", url, {}, body});
        EXPECT_TRUE(response) << response.error().text();
        if (response && response->body == body) ++echoed;
      }
    });
  }
  callers.Join();
  EXPECT_EQ(echoed, 16 * 50);
}

}  // namespace
}  // namespace kesp::http
