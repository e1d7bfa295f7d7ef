#include "base/http/server.h"

#include <sys/epoll.h>

#include <utility>

#include "base/guard.h"
#include "base/http/connection.h"
#include "base/log.h"

namespace kesp::http {

// A connection, known to the server for as long as this lives.
struct Server::Guest {
  Guest(Server& host, uint64_t number, Stream connection)
      : server(host), id(number), stream(std::move(connection)), stay(host.life_.context()) {}

  ~Guest() {
    const std::unique_lock lock(server.mutex_);
    server.guests_.erase(id);
    server.changed_.notify_all();
  }

  Server& server;
  const uint64_t id;
  Stream stream;
  Cancellation stay;  // until the client leaves
};

Server::Server(Handler handler, Limits limits)
    : handler_(std::move(handler)),
      limits_(limits),
      departures_(epoll_create1(EPOLL_CLOEXEC)),
      life_(Context()),
      tasks_(life_.context()) {
  tasks_.Loop("http departures", [this](const Context& ctx) { Watch(ctx); });
}

Server::~Server() {
  closing_.Ring();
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
  closing_.Ring();
  std::unique_lock lock(mutex_);
  Result<> finished = Wait(ctx, lock, changed_, [this] { return guests_.empty(); });
  lock.unlock();
  life_.Cancel();
  tasks_.Join();
  return Wrap("requests cut off", std::move(finished));
}

void Server::Accept(const Context& ctx, Listener& listener) {
  for (;;) {
    {
      std::unique_lock lock(mutex_);
      if (!Wait(ctx, lock, changed_, [this] { return guests_.size() < limits_.connections; })) return;
    }
    Result<std::optional<Stream>> stream = listener.Accept(closing_);
    if (!stream) {
      log::Warn("http: no new connections for a moment", {{"err", stream.error()}});
      if (!Sleep(ctx, std::chrono::milliseconds(100))) return;
    } else if (!*stream) {
      return;
    } else {
      // Without a thread for it the connection is dropped; the next may find one.
      (void)Do("http connection", [&] { Welcome(**std::move(stream)); });
    }
  }
}

void Server::Welcome(Stream stream) {
  std::shared_ptr<Guest> guest;
  {
    const std::unique_lock lock(mutex_);
    const uint64_t id = ++last_id_;
    guest = std::make_shared<Guest>(*this, id, std::move(stream));
    guests_.emplace(id, guest);
  }
  epoll_event departure = {.events = EPOLLRDHUP | EPOLLONESHOT, .data = {.u64 = guest->id}};
  epoll_ctl(departures_.get(), EPOLL_CTL_ADD, guest->stream.descriptor(), &departure);
  tasks_.Go("http connection", [this, guest](const Context& ctx) {
    const std::stop_callback cut(ctx.token(), [&guest] { guest->stream.Cut(); });
    Converse(guest->stay.context(), guest->stream, handler_, limits_, closing_);
  });
}

void Server::Watch(const Context& ctx) {
  Bell end;
  epoll_event ending = {.events = EPOLLIN, .data = {.u64 = 0}};
  epoll_ctl(departures_.get(), EPOLL_CTL_ADD, end.descriptor(), &ending);
  const std::stop_callback ring(ctx.token(), [&end] { end.Ring(); });
  while (!end.rung()) {
    epoll_event departure = {};
    if (epoll_wait(departures_.get(), &departure, 1, -1) != 1) continue;
    std::shared_ptr<Guest> guest;
    {
      const uint64_t id = departure.data.u64;  // the event itself is packed: no reference into it
      std::unique_lock lock(mutex_);
      const auto found = guests_.find(id);
      if (found != guests_.end()) guest = found->second.lock();
    }
    if (guest) guest->stay.Cancel();
  }
}

}  // namespace kesp::http
