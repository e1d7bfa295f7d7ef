#include "base/http/server.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <array>
#include <cerrno>
#include <cstdio>
#include <list>
#include <thread>

#include "base/http/certificate_for_tests.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/text.h"

namespace kesp::http {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;
using testing::StartsWith;

// A client that says exactly what the test wants, from any address of this machine.
class Caller final {
 public:
  explicit Caller(uint16_t port, in_addr_t from = INADDR_LOOPBACK)
      : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    const sockaddr_in own = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(from)}, .sin_zero = {}};
    bind(socket_.get(), reinterpret_cast<const sockaddr*>(&own), sizeof own);
    const sockaddr_in address = {
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    const timeval patience = {.tv_sec = 20, .tv_usec = 0};
    setsockopt(socket_.get(), SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    connect(socket_.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address);
  }

  void Send(std::string_view text) { send(socket_.get(), text.data(), text.size(), 0); }

  // Reads on until `end` has come, or until the server closes; " (reset)" follows when it did not do so in order.
  std::string Receive(std::string_view end = "\xFF") {
    std::string text;
    while (!text.ends_with(end)) {
      char byte = 0;
      const ssize_t size = recv(socket_.get(), &byte, 1, 0);
      if (size < 0 && errno == ECONNRESET) text += " (reset)";
      if (size <= 0) break;
      text += byte;
    }
    return text;
  }

  void Leave() { (void)socket_.Close("socket"); }

 private:
  file::Handle socket_;
};

// A server and its port. The handler says what it was asked, unless the test gives another one.
class Served final {
 public:
  explicit Served(Handler handler = Echo, Limits limits = {}) : server(std::move(handler), limits) {
    port = server.Listen("127.0.0.1:0").value();
  }

  // What the server answers until it closes the connection.
  std::string Ask(std::string_view message) const {
    Caller caller(port);
    caller.Send(message);
    return caller.Receive();
  }

  static void Echo(const Context&, Incoming& request, Reply& reply) {
    reply.body = request.method + " " + request.Path();
    for (const Parameter& parameter : request.query) reply.body += " " + parameter.name + "=" + parameter.value;
    const Result<std::string> body = request.ReadAll();
    if (!body) reply.status = body.error().Is<BodyTooLarge>() ? 413 : 400;
    reply.body += " " + (body ? *body : body.error().text()) + ".";
  }

  Server server;
  uint16_t port = 0;
};

TEST(HttpServer, UnderstandsRequests) {
  const Served served;
  const std::string rest = " HTTP/1.1\r\nHost: h\r\nConnection: close\r\n";
  const std::pair<std::string, std::string> cases[] = {
      {"GET /a%2Fb/%C3%BC?q=1+2%26&flag" + rest + "\r\n", "GET /a/b/ü q=1 2& flag= ."},
      {"GET http://example.org/a" + rest + "\r\n", "GET /a ."},
      {"GET http://example.org" + rest + "\r\n", "GET / ."},
      {"POST /" + rest + "Content-Length: 5\r\n\r\nhello", "POST / hello."},
      {"POST /" + rest + "Transfer-Encoding: Chunked\r\n\r\n3;a=b\r\nhel\r\n2\r\nlo\r\n0\r\nHost: x\r\n\r\n",
       "POST / hello."},
      {"POST /" + rest + "Transfer-Encoding: chunked\r\n\r\n0\r\n\r\n", "POST / ."},
      {"GET / HTTP/1.0\r\n\r\n", "GET / ."},
  };
  for (const auto& [message, body] : cases) {
    SCOPED_TRACE(message);
    const std::string answer = served.Ask(message);
    EXPECT_THAT(answer, StartsWith("HTTP/1.1 200 OK\r\n"));
    EXPECT_THAT(answer, EndsWith("\r\n\r\n" + body));

    Caller slow(served.port);
    for (const char byte : message) {
      slow.Send({&byte, 1});
      std::this_thread::sleep_for(20us);  // so that most bytes arrive alone
    }
    EXPECT_THAT(slow.Receive(), EndsWith("\r\n\r\n" + body));
  }
}

TEST(HttpServer, RefusesWhatItCannotTrust) {
  const Served served(Served::Echo, {.header_size = 1000});
  const std::string start = "POST / HTTP/1.1\r\nHost: h\r\n";
  const std::pair<std::string, int> cases[] = {
      {"nonsense\r\n\r\n", 400},
      {"\x16\x03\x01\x02\x01\xFC\x03\x03", 400},
      {"GET / HTTP/1.1\nHost: h\n\n", 400},
      {"PRI * HTTP/2.0\r\n\r\nSM\r\n\r\n", 400},
      {"GET / HTTP/1.1\r\n\r\n", 400},
      {start + "Host: other\r\n\r\n", 400},
      {start + "Two words: 1\r\n\r\n", 400},
      {"GET /%2 HTTP/1.1\r\nHost: h\r\n\r\n", 400},
      {"GET /?q=%zz HTTP/1.1\r\nHost: h\r\n\r\n", 400},
      {"GET elsewhere HTTP/1.1\r\nHost: h\r\n\r\n", 400},
      {start + "Content-Length: -1\r\n\r\n", 400},
      {start + "Content-Length: 1\r\nContent-Length: 2\r\n\r\nab", 400},
      {start + "Content-Length: 5\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n", 400},
      {start + "Transfer-Encoding: chunked\r\nContent-Length: 5\r\n\r\n0\r\n\r\n", 400},
      {start + "Transfer-Encoding: gzip\r\n\r\n", 400},
      {start + "Transfer-Encoding: gzip, chunked\r\n\r\n0\r\n\r\n", 400},
      {"POST / HTTP/1.0\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n", 400},
      {start + "Transfer-Encoding: chunked\r\n\r\nhello\r\n", 400},
      {start + "Transfer-Encoding: chunked\r\n\r\n5;" + std::string(3000, 'x'), 400},
      {"GET /" + std::string(1000, 'x') + " HTTP/1.1\r\nHost: h\r\n\r\n", 431},
      {start + "A: " + std::string(1000, 'x') + "\r\n\r\n", 431},
      {start + std::string(1000, 'x'), 431},
  };
  for (const auto& [message, status] : cases) {
    SCOPED_TRACE(message);
    const std::string answer = served.Ask(message);
    EXPECT_THAT(answer, StartsWith(Format("HTTP/1.1 {} ", status)));
    EXPECT_THAT(answer, HasSubstr("\r\nConnection: close\r\n"));
  }
}

TEST(HttpServer, KeepsTheConnectionAndTheOrder) {
  const Served served;
  Caller caller(served.port);
  caller.Send(
      "POST /1 HTTP/1.1\r\nHost: h\r\nContent-Length: 1\r\n\r\na"
      "GET /2 HTTP/1.1\r\nHost: h\r\n\r\nGET /3 HTTP/1.1\r\nHo");
  EXPECT_THAT(caller.Receive("/1 a."), HasSubstr("200 OK"));
  EXPECT_THAT(caller.Receive("/2 ."), HasSubstr("200 OK"));
  caller.Send("st: h\r\n\r\n");
  EXPECT_THAT(caller.Receive("/3 ."), HasSubstr("200 OK"));
  caller.Send("GET /4 HTTP/1.0\r\nConnection: keep-alive\r\n\r\n");
  EXPECT_THAT(caller.Receive("/4 ."), HasSubstr("Connection: keep-alive"));
  caller.Send("GET /5 HTTP/1.0\r\n\r\n");
  EXPECT_THAT(caller.Receive(), EndsWith("/5 ."));
}

TEST(HttpServer, SendsAnswersOfEveryForm) {
  const Served served([](const Context&, Incoming& request, Reply& reply) {
    const std::string kind = request.Path();
    if (kind == "/empty") return;
    if (kind == "/none") reply.status = 204;
    if (kind == "/broken") throw std::runtime_error("no luck");
    reply.headers = {{"X-Id", "a\r\nX-Evil: 1"}};
    reply.body = "one";
    if (kind != "/stream") return;
    EXPECT_TRUE(reply.Flush());
    reply.body = "two";
    reply.trailers = {{"X-Total", "2"}};
    if (request.Query("end") == "broken") throw std::runtime_error("no luck");
  });
  const log::Capture log;
  const auto ask = [&](std::string_view line) {
    return served.Ask(Format("{}\r\nHost: h\r\nConnection: close\r\n\r\n", line));
  };
  EXPECT_THAT(ask("GET /empty HTTP/1.1"), AllOf(StartsWith("HTTP/1.1 200 OK\r\n"), HasSubstr("Content-Length: 0\r\n")));
  EXPECT_THAT(ask("HEAD /empty HTTP/1.1"), Not(HasSubstr("Content-Length"))) << "its GET may have a body";
  EXPECT_THAT(ask("GET /none HTTP/1.1"),
              AllOf(StartsWith("HTTP/1.1 204 No Content\r\n"), Not(HasSubstr("Content-Length"))));
  EXPECT_THAT(ask("GET / HTTP/1.1"),
              AllOf(HasSubstr("\r\nX-Id: a  X-Evil: 1\r\n"), HasSubstr("\r\nDate: "), EndsWith("\r\n\r\none")));
  EXPECT_THAT(ask("HEAD / HTTP/1.1"), AllOf(HasSubstr("Content-Length: 3\r\n"), EndsWith("\r\n\r\n")));
  EXPECT_THAT(ask("GET /broken HTTP/1.1"), StartsWith("HTTP/1.1 500 Internal Server Error\r\n"));
  EXPECT_THAT(ask("GET /stream HTTP/1.1"), EndsWith("\r\n\r\n3\r\none\r\n3\r\ntwo\r\n0\r\nX-Total: 2\r\n\r\n"));
  EXPECT_THAT(ask("HEAD /stream HTTP/1.1"), EndsWith("\r\n\r\n"));
  EXPECT_THAT(ask("GET /stream HTTP/1.0"), EndsWith("\r\n\r\nonetwo"));
  EXPECT_THAT(ask("GET /stream?end=broken HTTP/1.1"), EndsWith("\r\n\r\n3\r\none\r\n"));
}

TEST(HttpServer, FramesAnswersItself) {
  const Served served([](const Context&, Incoming& request, Reply& reply) {
    request.method = "GET";  // so that the next handler answers both alike
    reply.headers = {{"content-length", "7"}, {"Transfer-Encoding", "chunked"}, {"Connection", "close"}, {"X-Id", "a"}};
    reply.body = "one";
  });
  Caller caller(served.port);
  caller.Send("HEAD / HTTP/1.1\r\nHost: h\r\n\r\nGET / HTTP/1.1\r\nHost: h\r\n\r\n");
  const std::string header = "HTTP/1.1 200 OK\r\nX-Id: a\r\nContent-Length: 3\r\nDate: [^\r]+\r\n\r\n";
  EXPECT_THAT(caller.Receive("one"), MatchesRegex(header + header + "one"));
}

TEST(HttpServer, KeepsToTheLengthThatItTold) {
  const Served served([](const Context&, Incoming& request, Reply& reply) {
    reply.length = 6;
    reply.body = "one";
    EXPECT_TRUE(reply.Flush());
    if (request.Path() == "/short") return;
    reply.body = request.Path() == "/long" ? "two and more" : "two";
  });
  const auto get = [](std::string_view path) { return Format("GET {} HTTP/1.1\r\nHost: h\r\n\r\n", path); };
  const std::string header = "HTTP/1.1 200 OK\r\nContent-Length: 6\r\nDate: [^\r]+\r\n\r\n";
  EXPECT_THAT(served.Ask("HEAD / HTTP/1.1\r\nHost: h\r\n\r\n" + get("/") + get("/long") + get("/short") + get("/")),
              MatchesRegex(header + header + "onetwo" + header + "onetwo" + header + "one"));
}

// A client of HTTP/1.0 takes the end of the connection for that of the body.
TEST(HttpServer, HalfAnAnswerNeverPassesForAll) {
  const log::Capture quiet;
  constexpr int kCallers = 20;
  Queue<int> begun(1 + kCallers);
  Served served([&](const Context& ctx, Incoming& request, Reply& reply) {
    reply.body = "half";
    EXPECT_TRUE(reply.Flush());
    begun.TryPush(1);
    if (request.Path() == "/fails") throw std::runtime_error("no luck");
    EXPECT_TRUE(Sleep(ctx, 1min).error().Is<Cancelled>());
  });
  EXPECT_THAT(served.Ask("GET /fails HTTP/1.0\r\n\r\n"), EndsWith("\r\n\r\nhalf (reset)"));

  std::list<Caller> callers;
  for (int i = 0; i < kCallers; ++i) callers.emplace_back(served.port).Send("GET /hangs HTTP/1.0\r\n\r\n");
  for (int i = 0; i < 1 + kCallers; ++i) ASSERT_TRUE(begun.Pop(Context().Within(20s)));
  EXPECT_FALSE(served.server.Stop(Context().Within(10ms)));
  for (Caller& caller : callers) EXPECT_THAT(caller.Receive(), EndsWith("\r\n\r\nhalf (reset)"));
}

TEST(HttpServer, TakesBodiesUpToTheHandlersLimit) {
  const Served served([](const Context& ctx, Incoming& request, Reply& reply) {
    request.body_limit = 5;
    Served::Echo(ctx, request, reply);
  });
  const std::string start = "POST / HTTP/1.1\r\nHost: h\r\nConnection: close\r\n";
  EXPECT_THAT(served.Ask(start + "Content-Length: 5\r\n\r\nhello"), StartsWith("HTTP/1.1 200 "));
  EXPECT_THAT(served.Ask(start + "Transfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n3\r\ndef\r\n0\r\n\r\n"),
              StartsWith("HTTP/1.1 413 "));
  // The answer arrives although the client sends more than anybody reads.
  EXPECT_THAT(served.Ask(start + "Content-Length: 300000\r\n\r\n" + std::string(300'000, 'x')),
              StartsWith("HTTP/1.1 413 "));

  Caller asking(served.port);
  asking.Send("POST / HTTP/1.1\r\nHost: h\r\nExpect: 100-continue\r\nContent-Length: 5\r\n\r\n");
  EXPECT_EQ(asking.Receive("\r\n\r\n"), "HTTP/1.1 100 Continue\r\n\r\n");
  asking.Send("hello");
  EXPECT_THAT(asking.Receive("hello."), StartsWith("HTTP/1.1 200 "));
  asking.Send("POST / HTTP/1.1\r\nHost: h\r\nExpect: 100-continue\r\nContent-Length: 6\r\n\r\n");
  EXPECT_THAT(asking.Receive(), StartsWith("HTTP/1.1 413 "));
}

TEST(HttpServer, EveryWaitHasItsLimit) {
  Queue<Result<>> ends(3);
  const Served served(
      [&ends](const Context& ctx, Incoming& request, Reply& reply) {
        if (request.Path() == "/work") ends.TryPush(Sleep(ctx, 1min));
        if (request.Path() == "/read") ends.TryPush(request.ReadAll().error());
        while (request.Path() == "/flood") {
          reply.body.assign(1 << 20, 'x');
          const Result<> sent = reply.Flush();
          if (!sent) return (void)ends.TryPush(sent);
        }
      },
      {.header = 200ms, .request = 300ms, .answer = 400ms, .idle = 200ms});
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"GET / HTTP/1.1\r\nHost: h", "HTTP/1.1 408 "},
      {"GET / HTTP/1.1\r\nHost: h\r\n\r\n", "HTTP/1.1 200 "},  // and then nothing more
      {"GET /work HTTP/1.1\r\nHost: h\r\n\r\n", ""},
      {"POST /read HTTP/1.1\r\nHost: h\r\nContent-Length: 5\r\n\r\nhell", "HTTP/1.1 200 "},
  };
  Caller deaf(served.port);
  deaf.Send("GET /flood HTTP/1.1\r\nHost: h\r\n\r\n");
  std::list<Caller> callers;
  for (const auto& [message, answer] : cases) callers.emplace_back(served.port).Send(message);
  for (const auto& [message, answer] : cases) {
    EXPECT_THAT(callers.front().Receive(), StartsWith(answer)) << message;
    callers.pop_front();
  }
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(ends.Pop(Context().Within(20s)).value().error().Is<DeadlinePassed>());
}

TEST(HttpServer, ContextEndsWhenTheClientLeaves) {
  Queue<std::string> begun(2);
  Queue<Result<>> ended(1);
  const Served served([&](const Context& ctx, Incoming& request, Reply& reply) {
    begun.TryPush(request.Path());
    if (request.Path() == "/stay") ended.TryPush(Sleep(ctx, 1min));
    reply.body = "done";
  });
  Caller caller(served.port);
  caller.Send("GET /go HTTP/1.1\r\nHost: h\r\n\r\nGET /stay HTTP/1.1\r\nHost: h\r\n\r\n");
  EXPECT_THAT(caller.Receive("done"), HasSubstr("200 OK"));
  const Context patience = Context().Within(20s);
  EXPECT_EQ(begun.Pop(patience).value(), "/go");
  EXPECT_EQ(begun.Pop(patience).value(), "/stay");
  caller.Leave();
  const Result<> outcome = ended.Pop(patience).value();
  ASSERT_FALSE(outcome);
  EXPECT_TRUE(outcome.error().Is<Cancelled>());
}

TEST(HttpServer, CutOffBodyIsNoBody) {
  Queue<Result<std::string>> bodies(1);
  const Served served([&](const Context&, Incoming& request, Reply&) { bodies.TryPush(request.ReadAll()); });
  for (const std::string_view framing :
       {"Content-Length: 9\r\n\r\nhello", "Transfer-Encoding: chunked\r\n\r\n5\r\nhello\r\n"}) {
    Caller caller(served.port);
    caller.Send("POST / HTTP/1.1\r\nHost: h\r\n" + std::string(framing));
    caller.Leave();
    EXPECT_FALSE(bodies.Pop(Context().Within(20s)).value());
  }
}

TEST(HttpServer, StopsInOrder) {
  Queue<std::string> begun(2);
  Queue<int> finish(1);
  const Handler handler = [&](const Context& ctx, Incoming& request, Reply& reply) {
    begun.TryPush(request.Path());
    if (request.Path() == "/finishes") EXPECT_TRUE(finish.Pop(ctx));
    if (request.Path() == "/hangs") EXPECT_TRUE(Sleep(ctx, 1min).error().Is<Cancelled>());
    reply.body = "done";
  };
  const Context patience = Context().Within(20s);
  Served patient(handler);
  Caller idle(patient.port);
  Caller busy(patient.port);
  busy.Send("GET /finishes HTTP/1.1\r\nHost: h\r\n\r\n");
  ASSERT_TRUE(begun.Pop(patience));
  std::thread stopping([&] { EXPECT_TRUE(patient.server.Stop(patience)); });
  EXPECT_EQ(idle.Receive(), "");
  finish.TryPush(1);
  EXPECT_THAT(busy.Receive(), AllOf(HasSubstr("Connection: close\r\n"), EndsWith("done")));
  stopping.join();
  EXPECT_EQ(patient.Ask("GET / HTTP/1.1\r\nHost: h\r\n\r\n"), "");

  Served hasty(handler);
  Caller hanging(hasty.port);
  hanging.Send("GET /hangs HTTP/1.1\r\nHost: h\r\n\r\n");
  ASSERT_TRUE(begun.Pop(patience));
  const Result<> stopped = hasty.server.Stop(Context().Within(10ms));
  ASSERT_FALSE(stopped);
  EXPECT_TRUE(stopped.error().Is<DeadlinePassed>());
  EXPECT_EQ(stopped.error().text(), "requests cut off: deadline passed");
}

TEST(HttpServer, FurtherConnectionsWaitForRoom) {
  const Served served(Served::Echo, {.connections = 2});
  const std::string request = "GET / HTTP/1.1\r\nHost: h\r\n\r\n";
  Caller first(served.port);
  Caller second(served.port, INADDR_LOOPBACK + 1);
  Caller third(served.port, INADDR_LOOPBACK + 2);
  for (Caller* caller : {&first, &second, &third}) caller->Send(request);
  EXPECT_THAT(first.Receive(" ."), StartsWith("HTTP/1.1 200 "));
  EXPECT_THAT(second.Receive(" ."), StartsWith("HTTP/1.1 200 "));
  second.Leave();
  EXPECT_THAT(third.Receive(" ."), StartsWith("HTTP/1.1 200 "));
}

TEST(HttpServer, AnAddressHoldsAQuarterOfThePlaces) {
  const Served served(Served::Echo, {.connections = 8});
  const std::string request = "GET / HTTP/1.1\r\nHost: h\r\n\r\n";
  const auto answers = [&](Caller& caller) {
    caller.Send(request);
    return caller.Receive(" .").starts_with("HTTP/1.1 200 ");
  };
  Caller first(served.port);
  Caller second(served.port);
  EXPECT_TRUE(answers(first) && answers(second));
  for (int i = 0; i < 20; ++i) EXPECT_EQ(Caller(served.port).Receive(), "");
  Caller other(served.port, INADDR_LOOPBACK + 1);
  EXPECT_TRUE(answers(other) && answers(first));

  first.Leave();
  for (bool answered = false; !answered;) {  // once the server has seen it leave
    Caller next(served.port);
    answered = answers(next);
  }
}

TEST(HttpServer, SaysWhyItCannotListen) {
  const TestCertificate certificate;
  Served served;
  const std::string taken = Format("127.0.0.1:{}", served.port);
  const std::string missing = certificate.files.chain + ".old";
  EXPECT_EQ(served.server.Listen(taken).error().text(), "listen " + taken + ": Address already in use");
  EXPECT_THAT(served.server.Listen("127.0.0.1").error().text(), HasSubstr("no port"));
  EXPECT_THAT(served.server.Listen("127.0.0.1:65536").error().text(), HasSubstr("no such port"));
  EXPECT_THAT(served.server.Listen(":0", Certificate{missing, certificate.files.key}).error().text(),
              HasSubstr(missing));
  EXPECT_THAT(served.server.Listen(":0", Certificate{certificate.files.chain, missing}).error().text(),
              HasSubstr(missing));
}

// What curl prints, headers included.
std::string Curl(const std::string& arguments) {
  const std::string command = "curl --silent --include --noproxy '*' --max-time 20 " + arguments;
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
  std::string output;
  std::array<char, 4096> piece;
  for (size_t size = 0; (size = fread(piece.data(), 1, piece.size(), pipe.get())) > 0;)
    output.append(piece.data(), size);
  return output;
}

TEST(HttpServer, ServesCurl) {
  const TestCertificate certificate;
  Served served([](const Context&, Incoming& request, Reply& reply) {
    request.body_limit = 2'000'000;
    const std::string body = request.ReadAll().value();
    EXPECT_TRUE(reply.Flush());
    reply.body = Format("{} {} secure={} {}", request.method, request.peer, request.secure, body.size());
    reply.trailers = {{"X-Total", "7"}};
  });
  const uint16_t secure = served.server.Listen(":0", certificate.files).value();
  const std::string file = certificate.files.chain + ".upload";
  ASSERT_TRUE(file::Replace(file, std::string(1'500'000, 'x')));

  EXPECT_THAT(Curl(Format("http://127.0.0.1:{}/", served.port)),
              AllOf(HasSubstr("\r\n\r\nGET 127.0.0.1 secure=false 0"), EndsWith("X-Total: 7\r\n")));
  const std::string tls = Format("--cacert {} https://127.0.0.1:{}/ ", certificate.files.chain, secure);
  const auto uploaded = HasSubstr("POST 127.0.0.1 secure=true 1500000");
  EXPECT_THAT(Curl(tls + "--tls-max 1.2 --data-binary @" + file), uploaded);
  EXPECT_THAT(Curl(tls + "--header 'Transfer-Encoding: chunked' --data-binary @" + file), uploaded);
  EXPECT_EQ(Curl(tls + "--tls-max 1.1 --ciphers DEFAULT:@SECLEVEL=0"), "");
  EXPECT_THAT(Curl(tls + tls), HasSubstr("secure=true 0"));
}

}  // namespace
}  // namespace kesp::http
