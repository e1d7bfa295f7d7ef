#include "base/http/server.h"

#include <sys/epoll.h>

#include <algorithm>
#include <utility>

#include "base/guard.h"
#include "base/http/connection.h"
#include "base/log.h"

namespace kesp::http {

// Known to the server for as long as it lives. Made with the server's mutex held.
struct Server::Connection {
  Connection(Server& owner, uint64_t number, Stream accepted) : server(owner), id(number), stream(std::move(accepted)) {
    ++server.held_[stream.peer()];
  }

  ~Connection() {
    const std::unique_lock lock(server.mutex_);
    server.connections_.erase(id);
    if (--server.held_[stream.peer()] == 0) server.held_.erase(stream.peer());
    server.changed_.notify_all();
  }

  Server& server;
  const uint64_t id;
  Stream stream;
  Cancellation life{Context()};  // until the client leaves or the server stops
};

Server::Server(Handler handler, Limits limits)
    : handler_(std::move(handler)),
      limits_(limits),
      hang_ups_(epoll_create1(EPOLL_CLOEXEC)),
      life_(Context()),
      tasks_(life_.context()) {
  tasks_.Loop("http hang-ups", [this](const Context& ctx) { WatchHangUps(ctx); });
}

Server::~Server() {
  closing_.Set();
  life_.Cancel();
}

Result<uint16_t> Server::Listen(const std::string& address, const std::optional<Certificate>& certificate) {
  Listener opened = TRY(Listener::Open(address, certificate));
  const uint16_t port = opened.port();
  const auto listener = std::make_shared<Listener>(std::move(opened));
  tasks_.Loop("http listener", [this, listener](const Context& ctx) { Accept(ctx, *listener); });
  return port;
}

Result<> Server::Stop(const Context& ctx) {
  closing_.Set();
  std::unique_lock lock(mutex_);
  Result<> finished = Wait(ctx, lock, changed_, [this] { return connections_.empty(); });
  lock.unlock();
  life_.Cancel();
  tasks_.Join();
  return Wrap("requests cut off", std::move(finished));
}

void Server::Accept(const Context& ctx, Listener& listener) {
  for (;;) {
    {
      std::unique_lock lock(mutex_);
      if (!Wait(ctx, lock, changed_, [this] { return connections_.size() < limits_.connections; })) return;
    }
    Result<std::optional<Stream>> stream = listener.Accept(closing_);
    if (!stream) {
      log::Warn("http: no new connections for a moment", {{"err", stream.error()}});
      if (!Sleep(ctx, std::chrono::milliseconds(100))) return;
    } else if (!*stream) {
      return;
    } else {
      // Without a thread for it the connection is dropped; the next may find one.
      (void)Do("http connection", [&] { Serve(**std::move(stream)); });
    }
  }
}

void Server::Serve(Stream stream) {
  std::shared_ptr<Connection> connection;
  {
    const std::unique_lock lock(mutex_);
    const auto held = held_.find(stream.peer());
    if (held != held_.end() && held->second >= std::max<size_t>(limits_.connections / 4, 1)) return;
    const uint64_t id = ++last_id_;
    connection = std::make_shared<Connection>(*this, id, std::move(stream));
    connections_.emplace(id, connection);
  }
  epoll_event hang_up = {.events = EPOLLRDHUP | EPOLLONESHOT, .data = {.u64 = connection->id}};
  epoll_ctl(hang_ups_.get(), EPOLL_CTL_ADD, connection->stream.descriptor(), &hang_up);
  tasks_.Go("http connection", [this, connection](const Context& ctx) {
    const std::stop_callback stop(ctx.token(), [&connection] {
      connection->stream.Cut();  // first, or a handler that gives up could still end its half answer in order
      connection->life.Cancel();
    });
    Converse(connection->life.context(), connection->stream, handler_, limits_, closing_);
  });
}

void Server::WatchHangUps(const Context& ctx) {
  Event end;
  epoll_event ending = {.events = EPOLLIN, .data = {.u64 = 0}};
  epoll_ctl(hang_ups_.get(), EPOLL_CTL_ADD, end.descriptor(), &ending);
  const std::stop_callback wake(ctx.token(), [&end] { end.Set(); });
  while (!end.is_set()) {
    epoll_event hang_up = {};
    if (epoll_wait(hang_ups_.get(), &hang_up, 1, -1) != 1) continue;
    std::shared_ptr<Connection> connection;
    {
      const uint64_t id = hang_up.data.u64;  // the event itself is packed: no reference into it
      std::unique_lock lock(mutex_);
      const auto found = connections_.find(id);
      if (found != connections_.end()) connection = found->second.lock();
    }
    if (connection) connection->life.Cancel();
  }
}

}  // namespace kesp::http
