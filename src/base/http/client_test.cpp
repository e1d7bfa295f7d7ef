/*
 * Exercises the client over real sockets, most of the time against a `Peer` on the loopback. A
 * `Peer` accepts connections in the background and runs the test's function on each one. That
 * function reads requests and writes raw bytes through a `Connection`, so a test can send answers
 * that are broken, stalled or endless. It runs on threads other than the test's, so what both
 * sides change is an atomic, a latch or a `Queue`, declared before the peer because the peer's
 * destructor waits for those threads. Name resolution is replaced for the whole program, which
 * lets lookups fail or hang without a network.
 */
#include "base/http/client.h"

#include <arpa/inet.h>
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <functional>
#include <latch>
#include <memory>
#include <optional>
#include <thread>
#include <vector>

#include "base/file.h"
#include "base/http/certificate_for_tests.h"
#include "base/http/server.h"
#include "base/queue.h"
#include "base/tasks.h"
#include "base/text.h"

namespace {

// While true, a lookup of "stuck.test" blocks. Whoever clears it must also call notify_all, or a
// thread already waiting may sleep on.
std::atomic<bool> resolver_stuck = false;

}  // namespace

// The system's name resolution, but of the domain "test" no name exists, and one takes as long as the test likes.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  // getaddrinfo accepts a null name, but a string_view must not be built from one.
  const std::string_view host = name != nullptr ? name : "";
  // Returns at once while the flag is false. Once released, the lookup falls through to the next
  // line and fails like other names in "test".
  if (host == "stuck.test") resolver_stuck.wait(true);
  if (host.ends_with(".test")) return EAI_NONAME;
  // The program's own definition hides the system's, so RTLD_NEXT asks for the next one in search
  // order. Calling getaddrinfo by name here would recurse. The static is initialised once, even
  // when several lookups arrive together.
  static const auto next = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  return next(name, service, hints, found);
}

namespace kesp::http {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::HasSubstr;
using testing::Not;

// The server's end of a connection.
class Connection final {
 public:
  // Borrows the socket, which stays in the peer's `sockets_`. The destructor only shuts it down:
  // the client sees the end as soon as the serving function returns, while the descriptor's number
  // stays taken and cannot come to mean another connection.
  explicit Connection(int socket) : socket_(socket) {}
  ~Connection() { shutdown(socket_, SHUT_RDWR); }

  // The next request as it came; empty when the client has left.
  std::string Receive() {
    // Reads until the header and the body it announces are there. The length stays at npos, and
    // the loop goes on, until the blank line has been found. What was read is returned whole, so
    // this relies on a client that sends its next request only after the answer.
    std::string text;
    size_t length = std::string::npos;
    while (text.size() < length) {
      char piece[4096];
      const ssize_t size = recv(socket_, piece, sizeof piece, 0);
      // A request that breaks off halfway also counts as none; what had arrived of it is dropped.
      if (size <= 0) return "";
      text.append(piece, static_cast<size_t>(size));
      const size_t end = text.find("\r\n\r\n");
      if (end == std::string::npos) continue;
      const size_t field = text.find("Content-Length: ");
      // The 16 skips "Content-Length: " itself. If the blank line starts at 80 and the field says
      // 4, the request is complete at 80 + 4 + 4 = 88 bytes. Without the field `field` is npos,
      // which is not below `end`, so the body counts as empty; the same test ignores such words
      // inside a body.
      length = end + 4 + (field < end ? std::strtoul(text.c_str() + field + 16, nullptr, 10) : 0);
    }
    return text;
  }

  // False when the client has left.
  bool Send(std::string_view text) {
    // send may take only part of the text, so the rest is offered again. It blocks while the
    // client does not read, which the test of held back servers builds on.
    while (!text.empty()) {
      const ssize_t size = send(socket_, text.data(), text.size(), 0);
      if (size <= 0) return false;
      text.remove_prefix(static_cast<size_t>(size));
    }
    return true;
  }

  // Whether the client takes nothing more for a while.
  bool IsHeldBack() {
    // Zero from poll means that 100 ms passed without room in the send buffer. A connection that
    // has broken makes poll return early, so a client that left does not pass for one that holds
    // back.
    pollfd socket = {socket_, POLLOUT, 0};
    return poll(&socket, 1, 100) == 0;
  }

 private:
  const int socket_;
};

// A server on the loopback that does with each connection what the test says.
class Peer final {
 public:
  explicit Peer(std::function<void(Connection&)> serve) : listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    // Port 0 lets the system choose a free one, so tests do not collide; getsockname then tells
    // which it was.
    sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
    // From here on the system queues connections by itself, so a test may call `url()` and connect
    // before the task below has reached accept4.
    listen(listener_, 64);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    // Each connection gets a task of its own with its own copy of `serve`. One that stalls on
    // purpose thus does not keep the next from being accepted.
    tasks_.Go("peer", [this, serve = std::move(serve)](const Context&) {
      for (int socket = 0; (socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
        // Keeps the descriptor until the peer goes. Only the accepting task touches the vector
        // while it runs.
        sockets_.emplace_back(socket);
        tasks_.Go("connection", [socket, serve](const Context&) {
          Connection connection(socket);
          serve(connection);
        });
      }
    });
  }

  ~Peer() {
    // The order matters. The shutdown makes the blocked accept4 fail, which ends the accepting
    // loop; Join then waits for the connections too, so each serving function has to return once
    // its client has left. Closing the listener first could hand its number to another socket
    // while accept4 still uses it.
    shutdown(listener_, SHUT_RDWR);
    tasks_.Join();
    close(listener_);
  }

  std::string url() const { return "http://127.0.0.1:" + std::to_string(port_); }

 private:
  const int listener_;
  int port_ = 0;
  std::vector<file::Handle> sockets_;
  Tasks tasks_;
};

// Compares each request byte for byte with what was asked for. The serving function loops instead
// of returning, so the connection stays open for the next call, and the count at the end shows
// that all cases shared it.
TEST(HttpClient, SendsWhatItIsGivenOverOneConnection) {
  Queue<std::string> requests(1);
  std::atomic<int> connections = 0;
  const Peer peer([&](Connection& connection) {
    ++connections;
    for (std::string request; !(request = connection.Receive()).empty();) {
      requests.TryPush(request);
      connection.Send("HTTP/1.1 201 Created\r\nSet-Cookie: a=1\r\nset-cookie: b=2\r\nContent-Length: 4\r\n\r\n");
      // An answer to HEAD tells the length but has no body. Four more bytes would be left on the
      // connection and spoil its reuse.
      if (!request.starts_with("HEAD ")) connection.Send("done");
    }
  });
  const std::string large(2 << 20, 'x');  // more than libcurl sends without asking first
  // An empty POST still has to tell its length, 0, while an empty GET, HEAD or DELETE tells none;
  // SetMethod makes that difference. SEARCH stands for a method that is sent under its own name
  // with a body.
  const struct {
    std::string method;
    std::string body;
    std::string length;  // as the request tells it
  } cases[] = {
      {"GET", "", ""},
      {"HEAD", "", ""},
      {"DELETE", "", ""},
      {"POST", "", "Content-Length: 0\r\n"},
      {"POST", large, "Content-Length: 2097152\r\n"},
      {"PUT", "word", "Content-Length: 4\r\n"},
      {"SEARCH", "word", "Content-Length: 4\r\n"},
  };
  const Client client;
  for (const auto& [method, body, length] : cases) {
    SCOPED_TRACE(method);
    const Headers headers = {{"X-One", "1"}, {"X-None", ""}, {"X-One", "2"}};
    const Result<Response> response = client.Fetch({}, {method, peer.url() + "/a?b=c", headers, body});
    ASSERT_TRUE(response) << response.error().text();
    EXPECT_EQ(response->status, 201);
    // Names keep the case they came in, and repeated ones stay apart and in order. Find below
    // ignores case and gives the first.
    EXPECT_EQ(response->headers, (Headers{{"Set-Cookie", "a=1"}, {"set-cookie", "b=2"}, {"Content-Length", "4"}}));
    EXPECT_EQ(Find(response->headers, "SET-COOKIE"), "a=1");
    EXPECT_EQ(response->body, method == "HEAD" ? "" : "done");

    const std::string host = peer.url().substr(std::string("http://").size());
    // The exact comparison also shows what must be absent: libcurl's own Expect and Content-Type,
    // which ToLines suppresses. The empty X-None is still sent, because ToLines passes it as
    // "X-None;".
    EXPECT_EQ(requests.Pop({}).value(), method + " /a?b=c HTTP/1.1\r\nHost: " + host +
                                            "\r\nAccept: */*\r\nX-One: 1\r\nX-None:\r\nX-One: 2\r\n" + length + "\r\n" +
                                            body);
  }
  EXPECT_EQ(connections, 1);
}

// Status 0 in the table marks answers whose header never became complete. The peer hangs up after
// sending, which cuts the unfinished ones off. The 103 is only an interim answer and must give way
// to the 204 after it.
TEST(HttpClient, HandsOutWhatArrived) {
  const struct {
    std::string answer;
    int status;
    std::string body;
    bool whole;
  } cases[] = {
      {"HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\n12345678", 200, "12345678", true},
      {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\n123456789", 200, "12345678", false},
      {"HTTP/1.1 404 Not Found\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nab\r\n1\r\nc\r\n0\r\n\r\n", 404, "abc", true},
      {"HTTP/1.1 103 Early Hints\r\nLink: a\r\n\r\nHTTP/1.1 204 No Content\r\n\r\n", 204, "", true},
      {"HTTP/1.1 302 Found\r\nLocation: /other\r\nContent-Length: 0\r\n\r\n", 302, "", true},
      {"HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\n123", 200, "123", false},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3\r\n123\r\n", 200, "123", false},
      {"HTTP/1.1 200 OK\r\nContent-", 0, "", false},
      {"", 0, "", false},
  };
  for (const auto& [answer, status, body, whole] : cases) {
    SCOPED_TRACE(answer);
    const Peer peer([&](Connection& connection) {
      connection.Receive();
      connection.Send(answer);
    });
    constexpr size_t kCap = 8;
    const Result<Response> response = Client({.cap = kCap}).Fetch({}, {.url = peer.url()});
    ASSERT_EQ(response.has_value(), whole);
    const Response* arrived = response ? &*response : nullptr;
    if (!response) {
      // Two kinds of failure are told apart by size. The 9-byte body is cut to the cap of 8 and is
      // no failure of the connection; "123" stays below 8 because the connection broke.
      EXPECT_EQ(response.error().Is<ConnectionFailed>(), body.size() < kCap) << response.error().text();
      const Partial* partial = response.error().As<Partial>();
      // Only an answer with a whole header leaves a Partial. After "Content-" there is a status
      // line, but the transfer was never `answered`, so nothing of it is handed out.
      ASSERT_EQ(partial != nullptr, status != 0);
      if (partial != nullptr) arrived = &partial->response;
    }
    if (arrived == nullptr) continue;
    EXPECT_EQ(arrived->status, status);
    EXPECT_EQ(arrived->body, body);
  }
}

// The peer hangs up without reading while 8 MiB are on their way. Writing to such a connection can
// raise SIGPIPE, which would end the process; the caller must get an error instead.
TEST(HttpClient, SurvivesAServerThatStopsReading) {
  const Peer peer([](Connection&) {});
  const Result<Response> response = Client().Fetch({}, {"POST", peer.url(), {}, std::string(8 << 20, 'x')});
  ASSERT_FALSE(response);
  EXPECT_TRUE(response.error().Is<ConnectionFailed>()) << response.error().text();
}

// On a reused connection that breaks, libcurl would send a request again, and a 307 asks for the
// same method and body at another place. `once` must prevent both, even though this client follows
// redirects.
TEST(HttpClient, SendsOnceWhatMustNotHappenTwice) {
  std::atomic<int> mails = 0;
  const Peer peer([&](Connection& connection) {
    std::string request;
    while ((request = connection.Receive()).starts_with("GET ")) connection.Send("HTTP/1.1 204 No Content\r\n\r\n");
    // A connection that ends without a further request is no mail.
    if (request.empty()) return;
    ++mails;
    if (request.starts_with("POST /old ")) connection.Send("HTTP/1.1 307 Moved\r\nLocation: /new\r\n\r\n");
  });
  const Client client({.follow_redirects = true});
  Request mail = {.method = "POST", .url = peer.url(), .body = "mail", .once = true};
  ASSERT_TRUE(client.Fetch({}, {.url = peer.url()}));  // leaves a connection that further calls could use
  const Result<Response> taken = client.Fetch({}, mail);
  EXPECT_TRUE(!taken && taken.error().Is<ConnectionFailed>()) << "the peer hangs up in place of an answer";
  // A second attempt after the hang-up would have made this 2.
  EXPECT_EQ(mails, 1);

  mail.url += "/old";
  const Result<Response> moved = client.Fetch({}, mail);
  EXPECT_EQ(moved ? moved->status : 0, 307);
  // One mail from the first call and one to /old. Had the redirect been followed, /new would have
  // made it 3.
  EXPECT_EQ(mails, 2);
}

// A sound that is still being spoken.
TEST(HttpClient, SendsABodyWhileItComesIntoBeing) {
  // The server reports each piece as it arrives, and the source waits for that report before it
  // gives the next one. A client that collected the body before sending it would fail here.
  Queue<std::string> arrived(10);
  Server server([&arrived](const Context&, Incoming& request, Reply& reply) {
    if (request.Path() == "/full") {
      reply.status = 413;
      return;
    }
    reply.body = request.method + " ";
    for (Result<std::string> piece = request.Read(); piece && !piece->empty(); piece = request.Read()) {
      reply.body += *piece;
      EXPECT_TRUE(arrived.TryPush(*piece));
    }
  });
  const std::string url = Format("http://127.0.0.1:{}", server.Listen("127.0.0.1:0").value());
  int given = 0;
  // The first call has nothing to wait for and gives "piece 1;". The second waits until that has
  // arrived and gives "piece 2;". The fourth waits for "piece 3;" and returns the empty string
  // that ends the body. The 10 s turn a piece that never arrives into a failed expectation instead
  // of a hang.
  const auto next = [&]() -> std::string {
    if (given > 0) EXPECT_EQ(arrived.Pop(Context().Within(10s)).value_or("nothing"), Format("piece {};", given));
    return given == 3 ? "" : Format("piece {};", ++given);
  };
  EXPECT_EQ(Client().Fetch({}, {.method = "POST", .url = url, .pieces = next}).value().body,
            "POST piece 1;piece 2;piece 3;");

  // Never gives the empty piece that ends a body. The call can finish in time only because Upload
  // stops asking once the server has answered, here with a 413 sent before it read anything.
  const auto endless = [] { return std::string(100'000, 'x'); };
  const auto refused =
      Client().Fetch(Context().Within(10s), {.method = "POST", .url = url + "/full", .pieces = endless});
  EXPECT_EQ(refused ? refused->status : 0, 413);
}

TEST(HttpClient, FollowsRedirectsWhenAsked) {
  const Peer peer([](Connection& connection) {
    const bool first = connection.Receive().starts_with("GET /old ");
    connection.Send(first ? "HTTP/1.1 302 Found\r\nLocation: /new\r\nX-Old: 1\r\nContent-Length: 3\r\n\r\nold"
                          : "HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nnew");
  });
  const Result<Response> response = Client({.follow_redirects = true}).Fetch({}, {.url = peer.url() + "/old"});
  ASSERT_TRUE(response) << response.error().text();
  EXPECT_EQ(response->status, 200);
  // Only the Content-Length of the last answer. X-Old would show up if the headers had been taken
  // over at the 302.
  EXPECT_EQ(response->headers.size(), 1);
  EXPECT_EQ(response->body, "new");
}

// /half and /slow get the first three of six bytes, /silent only the header, and /slow the rest
// once the test releases it.
TEST(HttpClient, LimitCoversTheLastByteOfFetchAndTheFirstOfOpen) {
  std::latch late(1);
  const Peer peer([&](Connection& connection) {
    const std::string request = connection.Receive();
    connection.Send("HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\n");
    if (!request.starts_with("GET /silent ")) connection.Send("one");
    if (request.starts_with("GET /slow ")) {
      late.wait();
      connection.Send("two");
    }
    // Waits for the client to leave. Returning would shut the connection down, and the client
    // would see a broken answer instead of its limit.
    connection.Receive();
  });
  constexpr Duration kLimit = 200ms;
  const Client client({.limit = kLimit});

  const Result<Response> fetched = client.Fetch({}, {.url = peer.url() + "/half"});
  ASSERT_FALSE(fetched);
  EXPECT_TRUE(fetched.error().Is<DeadlinePassed>());
  // The error carries both payloads: the reason, and beside it what had arrived.
  ASSERT_TRUE(fetched.error().Is<Partial>());
  EXPECT_EQ(fetched.error().As<Partial>()->response.body, "one");

  Result<Reader> silent = client.Open({}, {.url = peer.url() + "/silent"});
  ASSERT_TRUE(silent) << silent.error().text();
  // Open has returned with the header, but the limit still runs until the first byte of the body.
  const Result<std::string> nothing = silent->Read();
  ASSERT_FALSE(nothing);
  EXPECT_TRUE(nothing.error().Is<DeadlinePassed>());

  Result<Reader> slow = client.Open({}, {.url = peer.url() + "/slow"});
  ASSERT_TRUE(slow) << slow.error().text();
  EXPECT_EQ(slow->Read().value(), "one");
  // Outlasts the limit on purpose. The first Read has put the call's context in its place, and
  // that has no deadline.
  std::this_thread::sleep_for(kLimit);
  late.count_down();
  EXPECT_EQ(slow->Read().value(), "two");
  EXPECT_EQ(slow->Read().value(), "");
}

TEST(HttpClient, APieceCanHaveALimitOfItsOwn) {
  std::latch late(1);
  const Peer peer([&](Connection& connection) {
    connection.Receive();
    connection.Send("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\none");
    late.wait();
    connection.Send("two");
    connection.Receive();
  });
  constexpr Duration kLimit = 200ms;
  Cancellation call{Context()};
  Result<Reader> reader = Client().Open(call.context(), {.url = peer.url()});
  ASSERT_TRUE(reader) << reader.error().text();
  // The limit belongs to this one piece. The sleep after it takes just as long, yet the next Read
  // still gets "two".
  EXPECT_EQ(reader->Read(Context().Within(kLimit)).value(), "one");
  std::this_thread::sleep_for(kLimit);
  late.count_down();
  EXPECT_EQ(reader->Read().value(), "two");
  EXPECT_TRUE(reader->Read(Context().Within(10ms)).error().Is<DeadlinePassed>());
  // A piece that came too late ends the whole call. The transfer keeps its first failure, so a
  // Read without a limit reports the same one.
  EXPECT_TRUE(reader->Read().error().Is<DeadlinePassed>());

  // Assigning drops the old call, so the peer's connection for it can end. The latch is already
  // open, so both parts come at once, in one piece or several; the loop counts six bytes, not
  // pieces.
  reader = Client().Open(call.context(), {.url = peer.url()});
  for (size_t size = 0; size < 6;) size += reader->Read().value().size();
  const std::jthread canceller([&call] {
    std::this_thread::sleep_for(30ms);
    call.Cancel();
  });
  // The call's own context still counts while a piece has its limit: cancelling after 30 ms must
  // win over the 20 s.
  EXPECT_TRUE(reader->Read(Context().Within(20s)).error().Is<Cancelled>());
}

// The four addresses catch a call at different stages: looking up the name, connecting, waiting
// for the header, and in the middle of the body.
TEST(HttpClient, CancellingEndsACallAtOnceWhereverItIs) {
  const Peer peer([](Connection& connection) {
    const std::string request = connection.Receive();
    if (request.starts_with("GET /body ")) connection.Send("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\npart");
    if (request.starts_with("GET /whole ")) connection.Send("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    connection.Receive();
  });
  // A listener whose queue is full leaves further connections unanswered.
  const file::Handle full(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  socklen_t size = sizeof address;
  bind(full.get(), reinterpret_cast<sockaddr*>(&address), size);
  listen(full.get(), 0);
  getsockname(full.get(), reinterpret_cast<sockaddr*>(&address), &size);
  std::vector<file::Handle> waiting;
  for (int i = 0; i < 3; ++i) {
    // Non-blocking, because a connect that finds the queue full would otherwise hold up the test
    // itself.
    waiting.emplace_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    (void)connect(waiting.back().get(), reinterpret_cast<sockaddr*>(&address), size);
  }

  // Stays set through the whole loop, so the abandoned lookup still hangs while the later calls
  // run.
  resolver_stuck = true;
  const Client client({.limit = 10s});
  for (const std::string& url :
       {std::string("http://stuck.test/"), "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)),
        peer.url() + "/headers", peer.url() + "/body"}) {
    SCOPED_TRACE(url);
    Cancellation call{Context()};
    const std::jthread canceller([&call] {
      std::this_thread::sleep_for(30ms);
      call.Cancel();
    });
    const Monotonic::time_point start = Monotonic::now();
    const Result<Response> cancelled = client.Fetch(call.context(), {.url = url});
    ASSERT_FALSE(cancelled);
    EXPECT_TRUE(cancelled.error().Is<Cancelled>()) << cancelled.error().text();
    // Uses the same thread as the cancelled call. It would be stuck as well if ending that call
    // waited for its lookup.
    EXPECT_TRUE(client.Fetch({}, {.url = peer.url() + "/whole"}));  // others go on
    // Far more than the 30 ms until the cancellation, yet well below the client's limit of 10 s,
    // which therefore cannot be what ended the call.
    EXPECT_LT(Monotonic::now() - start, 2s);
  }
  resolver_stuck = false;
  resolver_stuck.notify_all();
}

TEST(HttpClient, HoldsTheServerBackWhileNobodyReads) {
  // Far more than the 256 KiB of kReadAhead and the sockets' buffers take, so the peer has to
  // stall before it has sent everything.
  constexpr size_t kSize = 64 << 20;
  std::latch held_back(1);
  const Peer peer([&](Connection& connection) {
    const bool endless = connection.Receive().starts_with("GET /endless ");
    connection.Send("HTTP/1.1 200 OK\r\n\r\n");
    const std::string piece(1 << 16, 'x');
    bool held = false;
    for (size_t sent = 0; endless || sent < kSize; sent += piece.size()) {
      // `held` makes this happen once: a latch of 1 must not be counted down again.
      if (!endless && !held && connection.IsHeldBack()) {
        held = true;
        held_back.count_down();
      }
      if (!connection.Send(piece)) return;
    }
  });
  const Client client;
  Result<Reader> reader = client.Open({}, {.url = peer.url()});
  ASSERT_TRUE(reader) << reader.error().text();
  held_back.wait();
  size_t total = 0;
  // Nothing may be lost by the pauses. OnBody refuses a block when it pauses, and libcurl delivers
  // the same block again later. The answer has no length, so its end is the peer's hanging up.
  for (std::string piece; !(piece = reader->Read().value()).empty();) total += piece.size();
  EXPECT_EQ(total, kSize);

  // A reader that goes early ends the call, or the peer would never join; a body without a pause does not outrun the
  // limit.
  ASSERT_TRUE(client.Open({}, {.url = peer.url() + "/endless"}));
  // The cap of 2^40 bytes is out of reach in 50 ms, so only the limit can end this call. Data is
  // nearly always waiting, which is why Await looks at the context before it looks at the body.
  const Result<Response> endless =
      Client({.limit = 50ms, .cap = size_t{1} << 40}).Fetch({}, {.url = peer.url() + "/endless"});
  ASSERT_FALSE(endless);
  EXPECT_TRUE(endless.error().Is<DeadlinePassed>());
}

TEST(HttpClient, ChildProcessesInheritNoConnection) {
  Queue<int> left(1);
  const Peer peer([&](Connection& connection) {
    while (!connection.Receive().empty()) connection.Send("HTTP/1.1 204 No Content\r\n\r\n");
    left.TryPush(1);
  });
  // Optional, so that the client can go while the child still runs. With the last client the
  // shared thread ends and its connections close.
  std::optional<Client> client(std::in_place);
  ASSERT_TRUE(client->Fetch({}, {.url = peer.url()}));
  // cat waits for its input and so lives until pclose. Had it inherited the socket, the connection
  // would stay open after the reset, and the peer's Receive would not return.
  const std::unique_ptr<FILE, int (*)(FILE*)> child(popen("cat", "w"), pclose);
  client.reset();
  EXPECT_TRUE(left.Pop(Context().Within(10s)));
}

TEST(HttpClient, RefusesWhatCouldSayMoreThanItShows) {
  std::atomic<int> connections = 0;
  const Peer peer([&](Connection&) { ++connections; });
  const std::string url = peer.url();
  const Request cases[] = {
      {"GET /\r\nX: y", url, {}, ""},
      {"", url, {}, ""},
      {"GET", url + "/a b", {}, ""},
      {"GET", url + "/a\r\nX: y", {}, ""},
      {"GET", url + "/a\0b"s, {}, ""},
      {"GET", "ftp" + url.substr(4), {}, ""},
      {"GET", "file:///etc/passwd", {}, ""},
      {"GET", "127.0.0.1", {}, ""},
      {"GET", url, {{"X-A", "b\r\nX-C: d"}}, ""},
      {"GET", url, {{"X-A", "b\0"s}}, ""},
      {"GET", url, {{"X-A: b\r\nX-C", "d"}}, ""},
      {"GET", url, {{"", "d"}}, ""},
  };
  for (const Request& request : cases) {
    const Result<Response> response = Client().Fetch({}, request);
    ASSERT_FALSE(response);
    // These are refused before a transfer is started, so the error must not look like trouble with
    // the connection.
    EXPECT_FALSE(response.error().Is<ConnectionFailed>()) << response.error().text();
  }
  EXPECT_EQ(connections, 0);
}

TEST(HttpClient, ErrorsKeepSecrets) {
  const std::string secret = "s3cret";
  // One fails at connecting, the other at the lookup. For both, FailureOf passes on libcurl's own
  // words, so those are checked for the secret as well.
  for (const std::string& host : {"127.0.0.1:1"s, "nowhere.test"s}) {
    const Result<Response> response = Client().Fetch(
        {},
        {"GET", "http://me:s3cret@" + host + "/s3cret?token=s3cret#s3cret", {{"Authorization", "Bearer s3cret"}}, ""});
    ASSERT_FALSE(response);
    // Scheme, host and port may be told; user, path, query and fragment may not.
    EXPECT_TRUE(response.error().text().starts_with("GET http://" + host + ": ")) << response.error().text();
    response.error().Each([&](const Error& error) { EXPECT_THAT(error.text(), Not(HasSubstr(secret))); });
  }
}

TEST(HttpClient, TrustsOnlyTheAuthoritiesNamed) {
  const TestCertificate certificate;
  Server server([](const Context&, Incoming&, Reply& reply) { reply.body = "hi"; });
  const std::string port = std::to_string(server.Listen("127.0.0.1:0", certificate.files).value());
  const Client trusting({.authorities = certificate.files.chain});

  const Result<Response> trusted = trusting.Fetch({}, {.url = "https://127.0.0.1:" + port});
  ASSERT_TRUE(trusted) << trusted.error().text();
  EXPECT_EQ(trusted->body, "hi");
  // In turn: authorities that do not know this certificate, a host name it does not cover, and a
  // file of authorities that is missing. The last must fail too, not fall back to the system's.
  const Result<Response> refused[] = {
      Client().Fetch({}, {.url = "https://127.0.0.1:" + port}),
      trusting.Fetch({}, {.url = "https://localhost:" + port}),
      Client({.authorities = "/missing.pem"}).Fetch({}, {.url = "https://127.0.0.1:" + port}),
  };
  for (const Result<Response>& response : refused) {
    ASSERT_FALSE(response);
    EXPECT_TRUE(response.error().Is<ConnectionFailed>()) << response.error().text();
  }
}

// Eight callers make 25 rounds each through the one shared thread, and each round leaves a
// cancelled call behind. The peer echoes bodies, so an answer given to the wrong call would show.
TEST(HttpClient, ManyCallsAtOnce) {
  const Peer peer([](Connection& connection) {
    for (std::string request; !(request = connection.Receive()).empty();) {
      const std::string body = request.substr(request.find("\r\n\r\n") + 4);
      // Leaves the request unanswered and waits on; Receive returns empty once the cancelled
      // client closes the connection.
      if (body == "never") continue;
      connection.Send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body);
    }
  });
  std::atomic<int> answered = 0;
  Tasks callers;
  for (int caller = 0; caller < 8; ++caller) {
    callers.Go("caller", [&, caller](const Context& ctx) {
      const Client client;
      for (int i = 0; i < 25; ++i) {
        // Two calls race, and the loser is cancelled.
        const std::string word = std::to_string(caller * 1000 + i);
        // Ends with each round and takes the loser with it, whose call gets no answer and so can
        // only be cancelled. Declared after `client`, which the loser uses by reference.
        Tasks race(ctx);
        race.Go("loser", [&](const Context& lost) {
          EXPECT_TRUE(client.Fetch(lost, {"POST", peer.url(), {}, "never"}).error().Is<Cancelled>());
        });
        const Result<Response> response = client.Fetch(ctx, {"POST", peer.url(), {}, word});
        // The word is unique to its round: caller 3 in round 7 sends "3007".
        if (response && response->body == word) ++answered;
      }
    });
  }
  callers.Join();
  EXPECT_EQ(answered, 8 * 25);
}

}  // namespace
}  // namespace kesp::http
