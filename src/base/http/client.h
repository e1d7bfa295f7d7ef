// Calls to other HTTP servers. Connections stay open and are shared by all clients; the first call starts their thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/context.h"
#include "base/http/message.h"
#include "base/http/stream.h"

namespace kesp::http {

// The payload of a call that got no whole answer for another reason than its context or time limit: an unknown name,
// a refused or broken connection, a certificate that nobody vouches for.
struct ConnectionFailed : Error::Detail {};

// Of these the payload when there was no connection at all: the server has got nothing.
struct NotConnected : ConnectionFailed {};

// The payload that a failed Fetch carries beside its reason when the answer had begun: what arrived of it.
struct Partial : Error::Detail {
  explicit Partial(Response begun) : response(std::move(begun)) {}
  Response response;
};

// The payload of an error that stands for an answer: the server refuses.
struct Refused : Error::Detail {
  explicit Refused(int with) : status(with) {}
  int status;
};

// Such an error: "stt: HTTP 502: Bad gateway". Of what the server says at most `length` characters are kept, and never
// the secret of the call, which some repeat.
Error RefusalOf(std::string_view service, const Response& answer, std::string_view secret, size_t length);

// What is there of an answer that did not arrive whole: its status alone tells what the server has done.
Result<Response> OrPartial(Result<Response> answer);

// An answer whose body is still arriving. One thread at a time; a reader that goes before the end ends the call.
class Reader final {
 public:
  Reader(Reader&& other) noexcept;
  Reader& operator=(Reader&& other) noexcept;
  ~Reader();

  int status() const;
  const Headers& headers() const;

  // Waits for the next piece of the body; an empty one is its end. What arrived before a failure comes before the
  // error. The server is held back while nobody reads.
  Result<std::string> Read();

  // Ends the call when the next piece is not there before `ctx` ends, too. The pieces after it have their time again.
  Result<std::string> Read(const Context& ctx);

 private:
  friend class Client;
  struct Call;

  explicit Reader(std::unique_ptr<Call> call);

  std::unique_ptr<Call> call_;
};

// Whether this is a whole address of http or https, which a client can call.
bool IsAddress(const std::string& url);

// The server that such an address names, with its port where one is given: all of it that may be shown. Empty for what
// is no address.
std::string ServerOf(const std::string& url);

// Whether passwords may go to this address: over TLS, to this machine itself, or to any with `allow_http`.
bool KeepsSecrets(const std::string& url, bool allow_http = false);

// A way to call servers under common rules. Copies are cheap, and readers may outlive it. All operations may run at
// once from any thread.
//
// A call ends at the earlier of the context's end and the client's limit, at once, with the payload Cancelled or
// DeadlinePassed. Addresses are http or https; errors name their host and nothing else of them. Proxies are taken from
// the environment, save for this machine itself.
class Client final {
 public:
  struct Options {
    Duration limit = std::chrono::seconds(30);  // of each call; none when zero, for one that waits on purpose
    size_t cap = 16 << 20;                      // bytes of a body that Fetch takes
    std::string authorities = {};               // PEM file of those whose certificates count; the system's when empty
    bool follow_redirects = false;  // without Authorization and Cookie to a new host; never from outside into the house
  };

  Client();
  explicit Client(Options options);

  // The whole answer, of any status. The limit covers its last byte; a body beyond the cap is an error.
  Result<Response> Fetch(const Context& ctx, Request request) const;

  // The answer as soon as its headers are there, or its first byte where redirects are followed. The limit ends with
  // the first byte of the body, the context holds on.
  Result<Reader> Open(const Context& ctx, Request request) const;

 private:
  Context Limited(const Context& ctx) const;
  Result<Reader> Start(const Context& ctx, const Context& until_first_byte, Request request) const;

  Options options_;
  std::shared_ptr<class Transfers> transfers_;
};

// A plain connection to a server that speaks another protocol. Fails when the context ends first.
Result<Stream> Connect(const Context& ctx, const std::string& host, uint16_t port);

}  // namespace kesp::http
