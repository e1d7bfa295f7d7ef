#include "bus/nats.h"

#include <gmock/gmock.h>

#include <chrono>
#include <string>

#include "base/http/certificate_for_tests.h"
#include "base/log.h"
#include "base/tasks.h"
#include "bus/server_for_tests.h"

// The client library reads and writes a TLS connection from two threads.
extern "C" const char* __tsan_default_suppressions() { return "race:libssl.so"; }

namespace kesp::bus {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

Context Soon() { return Context().Within(10s); }

std::unique_ptr<Nats> Join(const ServerForTests& server) {
  return Nats::Connect({.url = server.Url(), .pause = 50ms}).value();
}

// Answers each message on the subject with its text and its header "Key", until nothing comes for a while.
class Echo final {
 public:
  Echo(Nats& nats, const std::string& subject) : nats_(nats), queue_(nats.Subscribe(subject).value()) {
    tasks_.Go("echo", [this](const Context& ctx) {
      while (Result<Message> heard = queue_.Pop(ctx)) {
        ++count;
        const std::string key = heard->headers.empty() ? "" : heard->headers.front().second;
        if (!heard->reply.empty()) (void)nats_.Publish(ctx, {.subject = heard->reply, .data = heard->data + key});
      }
    });
  }

  std::atomic<int> count = 0;

 private:
  Nats& nats_;
  Queue<Message> queue_;
  Tasks tasks_;
};

// What became of a request.
std::string Ask(Nats& nats, const std::string& subject, Duration patience = 10s) {
  const Result<Message> answer =
      nats.Request(Context().Within(patience), {.subject = subject, .data = "hallo ", .headers = {{"Key", "k1"}}});
  if (answer) return answer->data;
  std::string kind = answer.error().Is<NotConnected>() ? "not connected" : "other";
  if (answer.error().Is<NobodyListens>()) kind = "nobody";
  if (answer.error().Is<Refused>()) kind = "refused";
  if (answer.error().Is<DeadlinePassed>()) kind = "late";
  return kind + ": " + answer.error().text();
}

TEST(Nats, RequestsAreAnsweredOrEnd) {
  const ServerForTests server;
  const auto nats = Join(server);
  const auto peer = Join(server);
  const Echo echo(*peer, "say");
  const auto mute = peer->Subscribe("mute").value();
  EXPECT_EQ(Ask(*nats, "say"), "hallo k1");
  EXPECT_EQ(Ask(*nats, "nowhere"), "nobody: nats: nobody listens on nowhere");
  EXPECT_THAT(Ask(*nats, "mute", 50ms), HasSubstr("late"));
  EXPECT_EQ(Ask(*nats, "say\r\nPUB x 1"), "other: nats: invalid subject \"say\\r\\nPUB x 1\"");
  EXPECT_EQ(nats->Health()["requests_in_flight"], json::Value(0));
}

// Nothing that was asked while the server was away or hung happens later.
TEST(Nats, NobodyIsAskedLater) {
  ServerForTests server;
  const auto nats = Join(server);
  const auto peer = Join(server);
  const Echo echo(*peer, "call");
  EXPECT_EQ(Ask(*nats, "call"), "hallo k1");

  server.Hang();
  EXPECT_EQ(Ask(*nats, "call"), "not connected: nats: the server does not answer");
  server.GoOn();
  EXPECT_EQ(Ask(*nats, "call"), "hallo k1");

  server.Kill();
  EXPECT_THAT(Ask(*nats, "call"), HasSubstr("not connected: "));
  server.Start();
  ASSERT_TRUE(nats->Connected(Soon()));
  ASSERT_TRUE(peer->Connected(Soon()));
  EXPECT_EQ(Ask(*nats, "call"), "hallo k1");
  EXPECT_EQ(echo.count, 3);
}

// An answer comes also when the connection is another one by then.
TEST(Nats, WhatIsInFlightOutlivesAConnection) {
  ServerForTests server;
  const auto nats = Join(server);
  const auto peer = Join(server);
  Queue<Message> questions = peer->Subscribe("work").value();
  std::string answer;
  Tasks tasks;
  tasks.Go("request", [&](const Context&) { answer = Ask(*nats, "work"); });
  const Message question = questions.Pop(Soon()).value();

  server.Kill();
  while (nats->Health()["ok"] == json::Value(true) || peer->Connected(Context().Within(0ms))) std::this_thread::yield();
  EXPECT_EQ(nats->Health()["status"], json::Value("reconnecting"));
  EXPECT_FALSE(nats->Health()["down_since"].TextOrEmpty().empty());
  server.Start();
  ASSERT_TRUE(nats->Connected(Soon()));
  ASSERT_TRUE(peer->Connected(Soon()));
  ASSERT_TRUE(peer->Publish(Soon(), {.subject = question.reply, .data = "fertig"}));
  tasks.Join();
  EXPECT_EQ(answer, "fertig");
  EXPECT_EQ(nats->Health()["reconnects"], json::Value(1));
  EXPECT_EQ(nats->Health()["server"].TextOrEmpty(), server.Url());
}

std::string Login(std::string_view password) {
  return Format("authorization {{ user: kesp, password: \"{}\" }}", password);
}

TEST(Nats, ANewPasswordIsReadForTheNextConnection) {
  const TempFolder folder;
  const std::string file = folder.Path("password");
  ServerForTests server(Login("alt"));
  const bus::Login login = {.url = server.Url(), .user = "kesp", .password_file = file, .pause = 50ms};
  EXPECT_THAT(Nats::Connect(login).error().text(), HasSubstr("nats password file: "));
  file::Replace(file, "falsch").value();
  EXPECT_THAT(Nats::Connect(login).error().text(), HasSubstr("Authorization Violation"));
  file::Replace(file, "alt\n").value();
  const auto nats = Nats::Connect(login).value();

  server.Kill();
  server.Set(Login("neu"));
  server.Start();
  while (!nats->Health()["last_error"].TextOrEmpty().contains("Authorization")) std::this_thread::sleep_for(10ms);
  std::this_thread::sleep_for(500ms);  // more than the two refusals after which the library itself gives up
  file::Replace(file, "neu").value();
  ASSERT_TRUE(nats->Connected(Soon()));
}

TEST(Nats, WhatTheServerForbidsIsSaidAtOnce) {
  const ServerForTests server(R"(authorization { users: [
      { user: a, password: x, permissions: { publish: [ "ok", "*.*.*" ], subscribe: [ "ok", "_INBOX_kesp.>" ] } },
      { user: deaf, password: x, permissions: { publish: ">", subscribe: "other" } },
      { user: all, password: x } ] })");
  const auto peer = Nats::Connect({.url = server.Url("all:x@")}).value();
  const Echo echo(*peer, "ok");

  const auto nats = Nats::Connect({.url = server.Url("a:x@")}).value();
  EXPECT_EQ(nats->Health()["server"].TextOrEmpty(), server.Url());
  EXPECT_EQ(Ask(*nats, "ok"), "hallo k1");
  EXPECT_EQ(Ask(*nats, "secret"), "refused: nats: permissions violation: not allowed to publish to secret");
  EXPECT_TRUE(nats->Subscribe("secret").error().Is<Refused>());

  const auto deaf = Nats::Connect({.url = server.Url("deaf:x@")}).value();
  EXPECT_EQ(
      Ask(*deaf, "ok"),
      "refused: nats: permissions violation: not allowed to subscribe to the reply inbox _INBOX_kesp.> (check the "
      "inbox prefix)");
}

TEST(Nats, OnlyTheRightServerIsTrusted) {
  const http::TestCertificate certificate;  // for 127.0.0.1
  const http::Certificate& files = certificate.files;
  const ServerForTests server(Format("tls {{ cert_file: \"{0}\", key_file: \"{1}\", ca_file: \"{0}\", verify: true }}",
                                     files.chain, files.key));
  bus::Login login = {.url = server.Url(), .tls_cert = files.chain, .tls_key = files.key};
  EXPECT_THAT(Nats::Connect(login).error().text(), HasSubstr("self-signed certificate"));
  login.tls_ca = files.chain;
  EXPECT_TRUE(Nats::Connect(login));
  login.url.replace(login.url.find("127.0.0.1"), 9, "localhost");
  EXPECT_THAT(Nats::Connect(login).error().text(), HasSubstr("hostname mismatch"));
}

TEST(Nats, ALoginThatCannotWorkIsRefused) {
  const ServerForTests server;
  const std::string url = server.Url();
  const struct {
    bus::Login login;
    std::string error;
  } kCases[] = {
      {{}, "nats: no URL"},
      {{.url = "nats://me:secret@127.0.0.1:1"}, "nats at nats://127.0.0.1:1: No server available"},
      {{.url = "127.0.0.1:1"}, "nats at 127.0.0.1:1: No server available"},
      {{.url = url, .creds = "/nowhere"}, "nats creds: open /nowhere: No such file or directory"},
      {{.url = url, .user = "kesp"}, "nats: user and password file go together"},
      {{.url = url, .tls_ca = "/nowhere"}, "nats tls: Error loading trusted certificates '/nowhere'"},
      {{.url = url, .tls_ca = "packages.txt"}, "no certificate"},
      {{.url = url, .inbox_prefix = "all.>"}, "nats: Invalid inbox prefix"},
      {{.url = url, .inbox_prefix = "ends."}, "nats: Invalid inbox prefix"},
  };
  for (const auto& [login, error] : kCases) {
    const auto nats = Nats::Connect(login);
    ASSERT_FALSE(nats) << error;
    EXPECT_THAT(nats.error().text(), HasSubstr(error));
  }
}

}  // namespace
}  // namespace kesp::bus
