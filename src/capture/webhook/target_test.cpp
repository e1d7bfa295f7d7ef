/*
 * Runs the webhook target against real sockets on the loopback and checks what it sends, which id
 * it returns and how its errors read. The fixture's server records each call in calls_ and then
 * lets answer_ shape the reply, so a test sets answer_ before it executes. Its Execute builds a
 * new target, and with it an empty key log, each time; that is why repeated calls with the same
 * key reach the server again. The test for calling once keeps a single target instead, and the one
 * for broken answers writes raw bytes from a listener of its own.
 */
#include "capture/webhook/target.h"

#include <gmock/gmock.h>

#include <thread>

#include "base/http/server.h"
#include "base/text.h"
#include "core/request.h"

namespace kesp::capture::webhook {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

const core::Action kMilk = {.capability = "todo.create", .params = {{"title", "Milch"}}};

// An endpoint on the loopback that answers as `answer` says.
class Webhook : public testing::Test {
 protected:
  struct Call {
    http::Headers headers;
    std::string path;
    std::string body;
  };

  // The 20 seconds replace the default of 5, so that a slow machine does not turn into a timeout.
  Target::Options Options(std::string name = "hook") const {
    return {.name = std::move(name), .url = Format("http://127.0.0.1:{}/in", port_), .timeout = 20s};
  }

  Result<std::string> Execute(Target::Options options, const core::Action& action = kMilk) const {
    return Target::New(std::move(options)).value()->Execute(Context(), "r1#0", action);
  }

  // Leaves the reply as it is, which counts as a success without an id.
  http::Handler answer_ = [](const Context&, http::Incoming&, http::Reply&) {};
  std::vector<Call> calls_;  // complete once Execute has returned
  // Declared after answer_ and calls_, which its handler uses: members are destroyed in reverse
  // order, so the server goes before them. The port comes last because it needs the server.
  http::Server server_{[this](const Context& ctx, http::Incoming& request, http::Reply& reply) {
    // Recorded before answer_ runs, so an answer that looks at calls_ already counts the current
    // call.
    calls_.push_back({request.headers, request.Path(), request.ReadAll().value_or("cut off")});
    answer_(ctx, request, reply);
  }};
  const uint16_t port_ = server_.Listen("127.0.0.1:0").value();
};

TEST_F(Webhook, GetsTheWholeCapture) {
  const core::Request request = {.id = "r1",
                                 .text = "Anna soll <bald> zahlen",
                                 .language = "de",
                                 .device = "phone-token",
                                 .speaker = "ben",
                                 .recorded_at = ParseRfc3339("2026-05-04T01:30:00.75+02:00").value(),
                                 .origin = {.connector = "app", .name = "Bens Telefon"}};
  // The title arrives trimmed and also fills "text", as no text is given. The "time" object is
  // spread over due, end and rrule, and the "capability" parameter does not show up for this
  // capability.
  const core::Action action = {
      .capability = "capture.expense",
      .params = {{"title", " Kino "},
                 {"person", "anna"},
                 {"time", json::Object{{"date", "2026-05-09"}, {"end", "2026-05-10"}, {"rrule", "FREQ=WEEKLY"}}},
                 {"fields", json::Object{{"amount", "12"}}},
                 {"capability", "todo.create"}}};
  Target::Options options = Options();
  options.token = "secret";
  options.names = [](const std::string& id) { return id == "anna" ? "Anna Berg" : ""; };
  ASSERT_TRUE(Target::New(std::move(options)).value()->Execute(Context().With(request), "r1#0", action));

  ASSERT_EQ(calls_.size(), 1);
  // Compares the whole text, so the order of the fields and the absence of empty ones are checked
  // too. "device" is the name of the origin, not the device of the request, and the recorded time
  // has become UTC without its fraction.
  EXPECT_EQ(calls_[0].body,
            R"({"version":1,"capability":"capture.expense","kind":"expense","key":"r1#0","target":"hook",)"
            R"("params":{"title":"Kino","text":"Kino","person":"anna","person_name":"Anna Berg","due":"2026-05-09",)"
            R"("end":"2026-05-10","rrule":"FREQ=WEEKLY","fields":{"amount":"12"}},)"
            R"("request_id":"r1","utterance":"Anna soll \u003cbald\u003e zahlen","speaker":"ben",)"
            R"("device":"Bens Telefon","connector":"app","language":"de","at":"2026-05-03T23:30:00Z"})");
  const std::pair<std::string_view, std::string_view> headers[] = {{"Content-Type", "application/json"},
                                                                   {"User-Agent", "kesp"},
                                                                   {"Idempotency-Key", "r1#0"},
                                                                   {"Authorization", "Bearer secret"}};
  for (const auto& [name, value] : headers) EXPECT_EQ(http::Find(calls_[0].headers, name), value);
}

TEST_F(Webhook, GetsAnEmptyCaptureWhole) {
  Target::Options options = Options();
  // There is no request with a recorded time in this context, so the capture takes its time from
  // here.
  options.now = [] { return Time(0); };
  ASSERT_TRUE(Execute(std::move(options), {.capability = "note.create"}));
  EXPECT_EQ(calls_.at(0).body, R"({"version":1,"capability":"note.create","key":"r1#0","target":"hook","params":{},)"
                               R"("at":"1970-01-01T00:00:00Z"})");
  EXPECT_EQ(http::Find(calls_[0].headers, "Authorization"), "");
}

TEST_F(Webhook, NamesTheResult) {
  // Thirty digits fit no 64-bit integer, yet they must come back unchanged. A negative number,
  // null, a list, an answer that is no object and one that is no JSON at all name no id, and none
  // of them makes the call fail.
  const std::pair<std::string, std::string> cases[] = {
      {R"({"id":"T-\u0031"})", "T-1"},
      {R"({"id":42})", "42"},
      {R"({"id":123456789012345678901234567890})", "123456789012345678901234567890"},
      {R"({"id":-42})", ""},
      {R"({"id":null})", ""},
      {R"({"id":["T-1"]})", ""},
      {R"(["T-1"])", ""},
      {"ok", ""},
      {"", ""},
  };
  for (const auto& [body, id] : cases) {
    answer_ = [&body](const Context&, http::Incoming&, http::Reply& reply) { reply.status = 201, reply.body = body; };
    const Result<std::string> result = Execute(Options());
    ASSERT_TRUE(result) << result.error().text();
    EXPECT_EQ(*result, id) << body;
  }
}

TEST_F(Webhook, ThatRefusesIsAnError) {
  answer_ = [](const Context&, http::Incoming&, http::Reply& reply) {
    reply.status = 500;
    // The line break in front must not show up in the error.
    reply.body = "\n";
    for (int i = 0; i < 300; ++i) reply.body += "ä";
  };
  std::string first = "webhook hook: HTTP 500: ";
  // 200 of the 300 letters are left. Each takes two bytes in UTF-8, so the limit counts characters
  // and not bytes.
  for (int i = 0; i < 200; ++i) first += "ä";
  EXPECT_EQ(Execute(Options()).error().text(), first);

  answer_ = [](const Context&, http::Incoming& request, http::Reply& reply) {
    reply.status = 401;
    // Sends the token back, which must not get into the error text from there.
    reply.body = Format("not for {}!", http::Find(request.headers, "Authorization"));
  };
  Target::Options options = Options();
  options.token = "secret";
  EXPECT_EQ(Execute(std::move(options)).error().text(), "webhook hook: HTTP 401: not for Bearer …!");
}

// A client that follows would repeat the call without its body, and the capture would be lost.
TEST_F(Webhook, ThatHasMovedIsAnError) {
  for (const int status : {301, 302, 303, 307, 308}) {
    answer_ = [status](const Context&, http::Incoming& request, http::Reply& reply) {
      // Any other path gets a plain success, so a client that followed the redirect would fail the
      // test below.
      if (request.Path() != "/in") return;
      reply.status = status;
      reply.headers = {{"Location", "/new"}};
    };
    // The server and its record stay the same for all five statuses; without this the count below
    // would grow.
    calls_.clear();
    const Result<std::string> result = Execute(Options());
    ASSERT_FALSE(result);
    EXPECT_THAT(result.error().text(), HasSubstr(Format("webhook hook: HTTP {}", status)));
    EXPECT_EQ(calls_.size(), 1);
  }
}

TEST_F(Webhook, ThatIsOutOfReachIsAnError) {
  Target::Options slow = Options();
  // Far shorter than the 20 seconds that the handler sleeps.
  slow.timeout = 50ms;
  answer_ = [](const Context& ctx, http::Incoming&, http::Reply&) { (void)Sleep(ctx, 20s); };
  const Result<std::string> late = Execute(std::move(slow));
  ASSERT_FALSE(late);
  // The name in front of the text must not hide the type of the error from callers.
  EXPECT_TRUE(late.error().Is<DeadlinePassed>());
  EXPECT_THAT(late.error().text(), testing::StartsWith("webhook hook: "));

  // From here on the port refuses connections, so this has to follow the part that needs an
  // answer.
  ASSERT_TRUE(server_.Stop(Context().Within(20s)));
  const Result<std::string> refused = Execute(Options());
  ASSERT_FALSE(refused);
  EXPECT_TRUE(refused.error().Is<http::ConnectionFailed>());
}

// The status says whether the capture was taken: to send it again for the rest of the answer would make two of it.
TEST(WebhookAnswer, CountsFromItsStatusOn) {
  // `outcome` is the id for a success, the error text for a refusal, or "broken" where the
  // connection has to count as failed. Three answers promise 100 bytes and send fewer: the first
  // breaks off within its id and gives none, the second holds its whole object and gives T-1. The
  // last two end before the head is complete, so there is no status to go by.
  const struct {
    std::string sent;
    std::string outcome;
  } cases[] = {
      {"HTTP/1.1 201 Created\r\nContent-Length: 100\r\n\r\n{\"id\":\"T-1", ""},
      {"HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n{\"id\":\"T-1\"}", "T-1"},
      {"HTTP/1.1 500 Oh\r\nContent-Length: 100\r\n\r\nno disk", "webhook hook: HTTP 500: no disk"},
      {"HTTP/1.1 200 OK\r\nContent-Le", "broken"},
      {"", "broken"},
  };
  http::Listener listener = http::Listener::Open("127.0.0.1:0", {}).value();
  const http::Event closing;
  for (const auto& [sent, outcome] : cases) {
    // Joined at the end of each round, after the target is gone, so the listener serves one peer
    // at a time.
    std::jthread peer([&] {
      http::Stream stream = std::move(*listener.Accept(closing).value());
      const auto patience = Monotonic::now() + 20s;
      std::string request(4096, '\0');
      EXPECT_TRUE(stream.Read(request, patience));
      EXPECT_TRUE(stream.Write(sent, patience));
      stream.Close(patience);
    });
    const auto target = Target::New({.name = "hook", .url = Format("http://127.0.0.1:{}", listener.port())}).value();
    const Result<std::string> result = target->Execute(Context(), "r1#0", kMilk);
    if (outcome == "broken") {
      EXPECT_TRUE(!result && result.error().Is<http::ConnectionFailed>()) << sent;
    } else {
      EXPECT_EQ(result ? *result : result.error().text(), outcome) << sent;
    }
  }
}

TEST_F(Webhook, IsCalledOnceForACaptureThatItTook) {
  // One target for the whole test, since the key log that remembers the calls belongs to it.
  const std::unique_ptr<Target> target = Target::New(Options()).value();
  answer_ = [this](const Context&, http::Incoming&, http::Reply& reply) {
    // The first call is refused and later ones succeed, without a body and so without an id.
    reply.status = calls_.size() < 2 ? 503 : 204;
  };
  EXPECT_FALSE(target->Execute(Context(), "r1#0", kMilk));
  EXPECT_EQ(target->Execute(Context(), "r1#0", kMilk).value(), "");
  EXPECT_EQ(target->Execute(Context(), "r1#0", kMilk).value(), "");
  // The refused call was made again; the third Execute was answered without the endpoint.
  EXPECT_EQ(calls_.size(), 2);
  {
    // The block joins the four threads before the calls are counted. They share a new key, which
    // adds a single call to the two before.
    std::vector<std::jthread> callers;
    for (int i = 0; i < 4; ++i) {
      callers.emplace_back([&] { EXPECT_EQ(target->Execute(Context(), "r1#1", kMilk).value(), ""); });
    }
  }
  EXPECT_EQ(calls_.size(), 3) << "also when it comes several times at once";
}

TEST_F(Webhook, ClaimsTheTraitsOfItsConfiguration) {
  EXPECT_THAT(Target::New(Options()).value()->Traits(),
              ElementsAre("due", "assignable", "body", "duration", "recurrence", "attendees", "location"));
  Target::Options options = Options();
  options.traits = {"reminder", "complete", "query"};
  EXPECT_THAT(Target::New(std::move(options)).value()->Traits(), ElementsAre("reminder", "complete", "query"));
  options = Options();
  // A list that is present but empty, unlike the absent one at the top, which stands for the usual
  // traits.
  options.traits.emplace();
  EXPECT_THAT(Target::New(std::move(options)).value()->Traits(), IsEmpty());
  options = Options();
  // Names are compared by case: "due" passes and "Due" is the one refused.
  options.traits = {"due", "Due"};
  EXPECT_EQ(Target::New(std::move(options)).error().text(), "unknown trait \"Due\"");
}

}  // namespace
}  // namespace kesp::capture::webhook
