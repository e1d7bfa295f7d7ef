/*
 * Tests both ways to an agent against a bus server and HTTP services that the tests start
 * themselves. Nearly all cases send the same turn and compare the answer or the error as one
 * string. Beyond that they look at what went over the wire, what reached the log, and how often a
 * request was sent when the server broke down.
 */
#include "agents/turn.h"

#include <gmock/gmock.h>

#include <chrono>
#include <string>
#include <utility>

#include "base/http/client.h"
#include "base/http/service_for_tests.h"
#include "base/log.h"
#include "base/time.h"
#include "bus/nats.h"
#include "bus/server_for_tests.h"
#include "core/ports/agent.h"

namespace kesp::agents {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

const Turn kTurn = {.conversation = "kesp-7", .input = "Such ein Hotel", .instructions = "Kurz."};

// Puts "! " before errors, so that one table can hold answers and errors alike.
std::string Said(const Result<std::string>& answer) { return answer ? *answer : "! " + answer.error().text(); }

TEST(Turns, NeedASubjectAndABus) {
  EXPECT_FALSE(IsOnBus("https://agent.example"));
  EXPECT_FALSE(IsOnBus("NATS:agents.zededa"));
  // All of these count as addresses of the bus but name no subject to ask: it is empty, or has a
  // space or a wildcard. As the bus is null too, the message also shows which check comes first.
  for (const char* const address : {"nats:", "nats://", "nats:a b", "nats:agents.*", "nats:agents.>"}) {
    EXPECT_TRUE(IsOnBus(address));
    EXPECT_THAT(OverBus("zededa", address, nullptr).error().text(),
                HasSubstr("is not a NATS subject (nats:<subject>)"));
  }
  EXPECT_EQ(OverBus("zededa", "nats:agents.zededa", nullptr).error().text(),
            "zededa: nats:agents.zededa needs a NATS connection (KESP_NATS_URL)");
}

TEST(Turns, GoOverTheBus) {
  const bus::ServerForTests server;
  const auto bus = bus::Nats::Connect({.url = server.Url()}).value();
  const auto agent = OverBus("zededa", "nats://agents.zededa", bus.get()).value();
  // Nobody has subscribed to the subject yet, so the bus itself turns the request down.
  EXPECT_EQ(Said(agent->Ask(Context().Within(10s), kTurn)),
            "! zededa: agent not reachable: nobody answers on agents.zededa");

  // What the agent replies, and how the outcome must begin. A beginning is enough, because the
  // parser's own words follow "invalid reply: ".
  const std::pair<std::string_view, std::string_view> answers[] = {
      {R"({"text": " Das Roma. "})", "Das Roma."},
      {R"({"text": " "})", "! zededa: no message in response"},
      {R"({"error": "kein Zugriff", "code": "denied"})", "! zededa: kein Zugriff (denied)"},
      {"hallo", "! zededa: invalid reply: "},
  };
  // Subscribed before the first request is sent, which would otherwise find nobody listening.
  Queue<bus::Message> heard = bus->Subscribe("agents.zededa").value();
  Queue<bus::Message> turns(10);
  Tasks tasks;
  // Plays the agent: takes one request for each row, keeps it for the checks below, and publishes
  // the answer to the subject that the request names for replies.
  tasks.Go("agent", [&](const Context& ctx) {
    for (const auto& [answer, said] : answers) {
      const bus::Message message = heard.Pop(ctx).value();
      turns.TryPush(message);
      EXPECT_TRUE(bus->Publish(ctx, {.subject = message.reply, .data = std::string(answer)}));
    }
  });
  for (const auto& [answer, said] : answers) {
    EXPECT_THAT(Said(agent->Ask(Context().Within(10s), kTurn)), testing::StartsWith(said));
  }
  // The first of the four requests kept. It has no "model", since kTurn leaves that empty.
  const bus::Message turn = turns.Pop({}).value();
  EXPECT_EQ(turn.data, R"({"conversation":"kesp-7","input":"Such ein Hotel","instructions":"Kurz."})");
  std::map<std::string, std::string> headers(turn.headers.begin(), turn.headers.end());
  EXPECT_EQ(headers["Agent-Session-Key"], "kesp-7");
  // The header holds a point in time, so it is compared with the system clock: some of the 10 s
  // must be left, but not all.
  const Duration left = ParseRfc3339(headers["Agent-Deadline"]).value() - SystemNow();
  EXPECT_TRUE(left > 0s && left < 10s) << ToText(left);

  // The subscription still stands, but the task has given its four answers, so this request is
  // heard and never answered.
  const Result<std::string> late = agent->Ask(Context().Within(50ms), kTurn);
  EXPECT_EQ(Said(late), "! zededa: no answer within the maximum turn time");
  EXPECT_TRUE(late.error().Is<DeadlinePassed>());
}

http::Response Says(std::string body) { return {.body = std::move(body)}; }

TEST(Turns, GoOverHttp) {
  std::string answer;
  // Reads `answer` anew for each request, so the loop below sets the next response by assigning to
  // it.
  http::TestService server([&](const http::Request&) { return Says(answer); });
  // The slash at the end of the URL must not be doubled: the path checked below is
  // "/v1/responses".
  const auto agent = OverHttp({.name = "zededa",
                               .url = server.url() + "/",
                               .key = "top-secret",
                               .conversation_header = "X-Zededa-Session-Key"});
  // In the first body the search passes over the tool and the message that holds only a refusal,
  // then joins "Das " and "Roma." from the message before them, without the image. The list in
  // place of an object has no "output" and counts as an answer without a message.
  const std::pair<std::string_view, std::string_view> answers[] = {
      {R"({"output": [{"type": "message", "content": [{"type": "output_text", "text": "Das "}, {"type": "image"},
                                                      {"type": "text", "text": "Roma."}]},
                      {"type": "message", "content": [{"type": "refusal", "text": "no"}]}, {"type": "tool"}]})",
       "Das Roma."},
      {R"({"output": []})", "! zededa: no message in response"},
      {R"([])", "! zededa: no message in response"},
      {"hallo", "! zededa: response: "},
  };
  for (const auto& [body, said] : answers) {
    answer = body;
    EXPECT_THAT(Said(agent->Ask({}, kTurn)), testing::StartsWith(said));
  }
  const http::Request request = server.Requests().front();
  EXPECT_EQ(request.method + " " + request.url, "POST /v1/responses");
  EXPECT_EQ(http::Find(request.headers, "Authorization"), "Bearer top-secret");
  EXPECT_EQ(http::Find(request.headers, "X-Zededa-Session-Key"), "kesp-7");
  // The keys come in alphabetical order, not in the order in which RequestFor sets them.
  EXPECT_EQ(request.body, R"({"conversation":"kesp-7","input":"Such ein Hotel","instructions":"Kurz.","store":true})");
}

TEST(Turns, TellNoErrorPagesAndNoKeys) {
  http::TestService server([](const http::Request&) { return Says("{}"); });
  const auto agent = OverHttp({.name = "zededa", .url = server.url(), .key = "top-secret"});
  // The page has a line break, the key and a long tail, one for each step that Ask takes before it
  // logs a page.
  server.Fail("", http::Refusal(502, "<h1>Bad gateway</h1>\nwas given top-secret" + std::string(1000, 'x')));
  log::Capture log;
  EXPECT_EQ(Said(agent->Ask({}, kTurn)), "! zededa: HTTP 502");
  const std::vector<log::Record> told = log.Take();
  ASSERT_EQ(told.size(), 1u);
  // The body is the last field that Ask gives to the log.
  const std::string& page = told.front().fields.back().value;
  // The line break has become a space and the key an ellipsis. The page is cut at 300 characters,
  // but size() counts bytes, of which an ellipsis takes three in UTF-8, hence the wider limit of
  // 320.
  EXPECT_THAT(page, testing::StartsWith("<h1>Bad gateway</h1> was given …xxx"));
  EXPECT_LT(page.size(), 320u);
}

// The agent may have sent a message before its server broke.
TEST(Turns, AreNeverSentTwice) {
  http::TestService server([](const http::Request&) { return Says("{}"); });
  const auto agent = OverHttp({.name = "zededa", .url = server.url()});
  EXPECT_FALSE(agent->Ask({}, kTurn));  // leaves a connection that could be used again
  // The server counts one more request for each fault, so the turn did arrive and its answer is
  // lost. A count of two more would mean that the client had sent it again.
  for (const http::Fault& fault : {http::kHangUp, http::kMute, http::kCut, http::Refusal(504)}) {
    server.Fail("", fault);
    const long before = server.Count();
    EXPECT_TRUE(agent->Ask({}, kTurn).error().Is<core::AnswerLost>());
    EXPECT_EQ(server.Count(), before + 1);
  }
  // Here no connection comes about, so the agent cannot have got the turn.
  EXPECT_FALSE(
      OverHttp({.name = "zededa", .url = "http://127.0.0.1:1"})->Ask({}, kTurn).error().Is<core::AnswerLost>());
  // The payload of the context must still be found after Explain has wrapped the error.
  server.Fail("", http::kSilence);
  EXPECT_TRUE(agent->Ask(Context().Within(50ms), kTurn).error().Is<DeadlinePassed>());
}

}  // namespace
}  // namespace kesp::agents
