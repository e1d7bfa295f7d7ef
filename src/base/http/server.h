// The HTTP server: HTTP/1.0 and 1.1, plain or over TLS 1.2 and later, with a thread for each connection.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "base/context.h"
#include "base/http/handler.h"
#include "base/http/stream.h"
#include "base/tasks.h"

namespace kesp::http {

// What a client may take of the server.
struct Limits {
  Duration header = std::chrono::seconds(10);    // for a request's header, and before the first one
  Duration request = std::chrono::seconds(120);  // for the whole request, header included
  Duration answer = std::chrono::seconds(180);   // for the whole answer, from the end of the request's header
  Duration idle = std::chrono::seconds(120);     // between two requests of a connection
  size_t header_size = 64 << 10;
  size_t connections = 1000;  // at once; further ones wait, but those of an address that holds a quarter are closed
};

// All operations may run at once from any thread.
class Server final {
 public:
  explicit Server(Handler handler, Limits limits = {});

  // Stops at once, and waits for the handlers to return.
  ~Server();

  Server(const Server&) = delete;
  Server& operator=(const Server&) = delete;

  // Serves at "host:port" from now on, and gives back the port. Without a host it is every address of this machine,
  // port 0 picks a free one. With a certificate all connections use TLS.
  Result<uint16_t> Listen(const std::string& address, const std::optional<Certificate>& certificate = {});

  // Takes no more connections, closes idle ones and waits for the requests in flight until `ctx` ends. Those left are
  // then cut off, which is an error. Every handler has returned when this does.
  Result<> Stop(const Context& ctx);

 private:
  struct Connection;

  void Accept(const Context& ctx, Listener& listener);
  void Serve(Stream stream);
  void WatchHangUps(const Context& ctx);

  const Handler handler_;
  const Limits limits_;
  const file::Handle hang_ups_;  // an epoll that reports clients that leave
  Event closing_;

  std::mutex mutex_;  // guards what stands below, up to the blank line
  std::condition_variable_any changed_;
  uint64_t last_id_ = 0;
  std::map<uint64_t, std::weak_ptr<Connection>> connections_;
  std::map<std::string, size_t> held_;  // the number of connections by the client's address

  Cancellation life_;
  Tasks tasks_;
};

}  // namespace kesp::http
