/*
 * Carries bytes between a server and its clients over TCP, TLS or a socket at a path, with a
 * deadline on each transfer. A Listener comes from Open or OpenAt, and its Accept yields one
 * Stream per client until the given Event is set. Sockets are made non-blocking, so the waiting is
 * done in Poll, which takes an absolute time; Read and Write reach it through Transfer, which
 * tries first and waits only when the socket is not ready. TLS streams share the listener's
 * context, but each has its own session, whose handshake runs inside the first transfers.
 */
#include "base/http/stream.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <climits>
#include <new>
#include <system_error>
#include <utility>

#include "base/context.h"
#include "base/http/address.h"

namespace kesp::http {
namespace {

using std::chrono::milliseconds;

// Waits until one of the descriptors is ready; false when `until` passes first.
bool Poll(std::span<pollfd> waits, Monotonic::time_point until) {
  for (;;) {
    // Rounded up, because 0.4 ms rounded down would be 0 and the loop would spin until the
    // deadline instead of sleeping.
    const auto left = std::chrono::ceil<milliseconds>(until - Monotonic::now()).count();
    // A deadline in the past becomes 0, so the descriptors are still looked at once. One too far
    // for an int is slept in rounds of INT_MAX ms, about 24 days each.
    const int ready = poll(waits.data(), waits.size(), static_cast<int>(std::clamp<int64_t>(left, 0, INT_MAX)));
    if (ready > 0) return true;
    // An early timeout or a signal goes round again with the remaining time worked out anew.
    if (ready == 0 && Monotonic::now() >= until) return false;
  }
}

std::string TlsReason() {
  // Takes the oldest error of this thread's queue and drops the rest, so that they are not blamed
  // on a later call. The queue is empty when the other side simply went away, hence the fallback.
  const char* reason = ERR_reason_error_string(ERR_get_error());
  ERR_clear_error();
  return reason != nullptr ? reason : "connection lost";
}

int ChooseProtocol(SSL*, const unsigned char** chosen, unsigned char* size, const unsigned char* offered,
                   unsigned int offered_size, void*) {
  // ALPN lists hold names with a length byte in front: 8, then the eight characters of "http/1.1".
  static constexpr std::string_view kOurs = "\x08http/1.1";
  const auto* ours = reinterpret_cast<const unsigned char*>(kOurs.data());
  unsigned char* found = nullptr;
  const int outcome = SSL_select_next_proto(&found, size, ours, kOurs.size(), offered, offered_size);
  *chosen = found;
  // A client that offers only other protocols has its handshake refused. One that offers none at
  // all does not get here, since OpenSSL calls this only when the extension was sent.
  return outcome == OPENSSL_NPN_NEGOTIATED ? SSL_TLSEXT_ERR_OK : SSL_TLSEXT_ERR_ALERT_FATAL;
}

// What all connections with this certificate share; nothing without one.
Result<std::shared_ptr<SSL_CTX>> LoadTls(const std::optional<Certificate>& certificate) {
  if (!certificate) return std::shared_ptr<SSL_CTX>();
  const std::shared_ptr<SSL_CTX> tls(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
  SSL_CTX_set_min_proto_version(tls.get(), TLS1_2_VERSION);
  SSL_CTX_set_options(tls.get(), SSL_OP_NO_RENEGOTIATION);
  // A write may end after a part of the data, which Stream::Write continues from there; and a
  // repeated write may pass its bytes from another address.
  SSL_CTX_set_mode(tls.get(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
  SSL_CTX_set_alpn_select_cb(tls.get(), ChooseProtocol, nullptr);
  ERR_clear_error();
  if (SSL_CTX_use_certificate_chain_file(tls.get(), certificate->chain.c_str()) != 1) {
    return Error("certificate " + certificate->chain + ": " + TlsReason());
  }
  // Comes after the certificate, so that OpenSSL also fails here when the key does not belong to
  // it.
  if (SSL_CTX_use_PrivateKey_file(tls.get(), certificate->key.c_str(), SSL_FILETYPE_PEM) != 1) {
    return Error("private key " + certificate->key + ": " + TlsReason());
  }
  return tls;
}

std::string PeerName(const sockaddr_storage& address, socklen_t size) {
  if (address.ss_family == AF_UNIX) return "";
  // Zeroed, so that a failed lookup gives an empty name. NI_NUMERICHOST keeps it to digits,
  // without asking a name server.
  std::array<char, NI_MAXHOST> host = {};
  getnameinfo(reinterpret_cast<const sockaddr*>(&address), size, host.data(), host.size(), nullptr, 0, NI_NUMERICHOST);
  const std::string_view name = host.data();
  static constexpr std::string_view kMapped = "::ffff:";  // an IPv4 client of a socket for both families
  return std::string(name.starts_with(kMapped) ? name.substr(kMapped.size()) : name);
}

// A listening socket of this family and address; none where the machine lacks the family.
Result<file::Handle> Bind(const addrinfo& place, const std::string& address) {
  file::Handle handle(socket(place.ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  // The negative handle is no error: it tells ListenAt to try the next family.
  if (handle.get() < 0 && errno == EAFNOSUPPORT) return handle;
  const int yes = 1;
  const int no = 0;
  // Lets a restarted server bind its port while old connections still linger in TIME_WAIT.
  setsockopt(handle.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  if (place.ai_family == AF_INET6) setsockopt(handle.get(), IPPROTO_IPV6, IPV6_V6ONLY, &no, sizeof no);
  if (bind(handle.get(), place.ai_addr, place.ai_addrlen) != 0 || listen(handle.get(), SOMAXCONN) != 0) {
    return file::SystemError("listen", address);
  }
  return handle;
}

// A socket that listens at "host:port".
Result<file::Handle> ListenAt(const std::string& address) {
  const std::optional<Place> place = ParsePlace(address);
  if (!place) return Error("listen " + address + ": no port");
  uint16_t port = 0;
  const auto read = std::from_chars(place->port.data(), place->port.data() + place->port.size(), port);
  // Only overflow is refused, such as 70000, which does not fit 16 bits. A port that is not a
  // number passes on to getaddrinfo, which may know it as a service name.
  if (read.ec == std::errc::result_out_of_range) return Error("listen " + address + ": no such port");
  std::vector<std::pair<std::string, int>> hosts = {{place->host, AF_INET},  // "localhost" is 127.0.0.1
                                                    {place->host, AF_INET6}};
  if (place->host.empty()) hosts = {{"::", AF_INET6}, {"0.0.0.0", AF_INET}};  // the first takes IPv4 as well

  int code = 0;
  for (const auto& [name, family] : hosts) {
    addrinfo hints = {};
    hints.ai_family = family;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    code = getaddrinfo(name.c_str(), place->port.c_str(), &hints, &found);
    if (code != 0) continue;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> places(found, freeaddrinfo);
    // A failed bind or listen ends the search here, so a port in use is reported rather than
    // hidden by success with the other family. Only a failed lookup or a missing family moves on.
    file::Handle socket = TRY(Bind(*places, address));
    if (socket.get() >= 0) return socket;
  }
  // `code` is that of the last lookup; 0 means that the name was found but the machine lacks the
  // family.
  return Error("listen " + address + ": " + (code != 0 ? gai_strerror(code) : "this machine has no such addresses"));
}

// A socket for this machine alone, and the address of a path.
struct Local {
  file::Handle socket;
  sockaddr_un address;

  static Result<Local> Make(const std::string& path) {
    Local local = {.socket = file::Handle(::socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)),
                   .address = {.sun_family = AF_UNIX, .sun_path = {}}};
    if (local.socket.get() < 0) return file::SystemError("socket", path);
    if (path.empty()) return Error("socket: no path");  // would name one that every user can listen at
    // Equal length is refused too, as the last byte must stay zero to end the path.
    if (path.size() >= sizeof local.address.sun_path) return Error("socket " + path + ": the path is too long");
    path.copy(local.address.sun_path, path.size());
    return local;
  }

  const sockaddr* Address() const { return reinterpret_cast<const sockaddr*>(&address); }
};

// Whether a listener that has ended left its file at the path.
bool IsLeftOver(const std::string& path) {
  struct stat found = {};
  // lstat does not follow a symbolic link, so only a socket that lies at the path itself can count
  // as left over.
  if (lstat(path.c_str(), &found) != 0 || !S_ISSOCK(found.st_mode)) return false;
  const Result<Stream> stream = ConnectTo(path);
  if (stream) return false;
  const auto* failure = stream.error().As<file::Failure>();
  // Refusal means that the file is there but nobody listens. Any other failure, such as a full
  // queue or missing permission, may hide a live listener, so the file stays.
  return failure != nullptr && failure->code == ECONNREFUSED;
}

}  // namespace

Event::Event() : event_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  if (event_.get() < 0) throw std::system_error(errno, std::generic_category(), "eventfd");
}

void Event::Set() {
  // The flag goes first, so whoever is woken by the descriptor finds it set. Nothing here reads
  // the eventfd back, so it stays readable and wakes every waiter, including those that come
  // later.
  is_set_ = true;
  eventfd_write(event_.get(), 1);
}

Stream::Stream(file::Handle socket, std::string peer, ssl_ctx_st* tls)
    : socket_(std::move(socket)), peer_(std::move(peer)), tls_(tls != nullptr ? SSL_new(tls) : nullptr, SSL_free) {
  const int yes = 1;
  // Small writes leave at once instead of waiting for earlier ones to be acknowledged. At a path
  // the option does not exist, and the failure is ignored.
  setsockopt(socket_.get(), IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
  if (tls == nullptr) return;
  if (!tls_ || SSL_set_fd(tls_.get(), socket_.get()) != 1) throw std::bad_alloc();  // never a plain connection instead
  // Only picks the server's role. The handshake happens in the first SSL_read or SSL_write, and so
  // under the deadline of that transfer.
  SSL_set_accept_state(tls_.get());
}

bool Stream::Await(Monotonic::time_point until, const Event& event) {
  // TLS may already have taken bytes off the socket that poll would no longer see; without this
  // the wait could last although there is input.
  if (tls_ && SSL_has_pending(tls_.get()) != 0) return true;
  std::array<pollfd, 2> waits = {{{socket_.get(), POLLIN, 0}, {event.descriptor(), POLLIN, 0}}};
  // True also when the client has hung up, since that makes the socket ready as well. If the event
  // and the socket are ready together, the socket wins.
  return Poll(waits, until) && waits[0].revents != 0;
}

// Tries to move bytes and waits for the socket in between. Both functions give back what they moved; the plain one
// waits for `ready`, TLS says itself what it waits for.
template <class Plain, class Secure>
Result<size_t> Stream::Transfer(short ready, Monotonic::time_point until, Plain plain, Secure secure) {
  while (Monotonic::now() < until) {  // also when the other side never keeps us waiting
    // SSL_get_error also looks at this thread's error queue, so an old entry would spoil its
    // verdict.
    ERR_clear_error();
    const ssize_t moved = tls_ ? secure(tls_.get()) : plain(socket_.get());
    if (moved > 0) return static_cast<size_t>(moved);
    if (tls_) {
      const int code = SSL_get_error(tls_.get(), static_cast<int>(moved));
      // The other side closed TLS in order, given back as 0 like the end of a plain stream. A
      // connection that drops without that notice is an error.
      if (code == SSL_ERROR_ZERO_RETURN) return 0;
      if (code != SSL_ERROR_WANT_READ && code != SSL_ERROR_WANT_WRITE) return Error("tls: " + TlsReason());
      // The direction can differ from that of the call: a read may have to send first, during the
      // handshake for example.
      ready = code == SSL_ERROR_WANT_READ ? POLLIN : POLLOUT;
    } else {
      if (moved == 0) return 0;
      if (errno != EAGAIN && errno != EINTR) return Error("connection lost");
    }
    pollfd wait = {socket_.get(), ready, 0};
    Poll({&wait, 1}, until);
  }
  return Error("deadline passed", DeadlinePassed());
}

Result<size_t> Stream::Read(std::span<char> into, Monotonic::time_point until) {
  return Transfer(
      POLLIN, until, [&](int socket) { return recv(socket, into.data(), into.size(), 0); },
      [&](SSL* tls) { return SSL_read(tls, into.data(), static_cast<int>(into.size())); });
}

Result<> Stream::Write(std::string_view data, Monotonic::time_point until) {
  // `until` holds for all the data together, not for each part. After a failure some of it may
  // already have been sent.
  while (!data.empty()) {
    const size_t written = TRY(Transfer(
        POLLOUT, until, [&](int socket) { return send(socket, data.data(), data.size(), 0); },
        [&](SSL* tls) {
          return SSL_write(tls, data.data(), static_cast<int>(std::min<size_t>(data.size(), INT_MAX)));
        }));
    data.remove_prefix(written);
  }
  return {};
}

void Stream::Close(Monotonic::time_point until) {
  ERR_clear_error();
  // The closing notice is only possible once the handshake is done. It must precede the shutdown
  // below, after which nothing can be sent.
  if (tls_ && SSL_is_init_finished(tls_.get()) != 0) SSL_shutdown(tls_.get());
  if (shutdown(socket_.get(), SHUT_WR) != 0) return;
  // Input is read and dropped until the client closes its side, because closing a TCP socket with
  // unread bytes resets the connection, and the client could lose the end of its answer. TLS is
  // bypassed, as the content does not matter.
  std::array<char, 16 << 10> unread;
  do {
    pollfd wait = {socket_.get(), POLLIN, 0};
    if (!Poll({&wait, 1}, until) || recv(socket_.get(), unread.data(), unread.size(), 0) <= 0) return;
  } while (Monotonic::now() < until);
}

// A socket that is connected to nobody is reset, where a shutdown would end its stream in order; at a path there is
// only the latter. The system is called directly because the thread sanitizer takes a connect() for the making of a
// socket that no other thread may know yet.
void Stream::Cut() {
  constexpr sockaddr kNobody = {.sa_family = AF_UNSPEC, .sa_data = {}};
  if (syscall(SYS_connect, socket_.get(), &kNobody, sizeof kNobody) != 0) shutdown(socket_.get(), SHUT_RDWR);
}

Listener::Listener(file::Handle socket, std::shared_ptr<ssl_ctx_st> tls)
    : socket_(std::move(socket)), tls_(std::move(tls)) {}

Result<Listener> Listener::Open(const std::string& address, const std::optional<Certificate>& certificate) {
  // Loaded before the socket opens, so a bad certificate fails without the port ever being taken.
  std::shared_ptr<SSL_CTX> tls = TRY(LoadTls(certificate));
  file::Handle socket = TRY(ListenAt(address));
  return Listener(std::move(socket), std::move(tls));
}

Result<Listener> Listener::OpenAt(const std::string& path) {
  Local local = TRY(Local::Make(path));
  // Local::Make has checked the path by now. With a live listener the file stays, and bind below
  // fails because the address is in use.
  if (IsLeftOver(path)) unlink(path.c_str());
  const int socket = local.socket.get();
  // Done before bind, so that the file never exists with a wider mode.
  fchmod(socket, S_IRUSR | S_IWUSR);  // the file gets the mode of the socket
  if (bind(socket, local.Address(), sizeof local.address) != 0 || listen(socket, SOMAXCONN) != 0) {
    return file::SystemError("listen", path);
  }
  return Listener(std::move(local.socket), nullptr);
}

uint16_t Listener::port() const {
  sockaddr_storage address = {};
  socklen_t size = sizeof address;
  // Asks the system, so a listener opened with port 0 gives the port that was chosen for it. This
  // is meant for listeners from Open; an address with a path holds no port.
  getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&address), &size);
  // Both families keep the port at the same place.
  return ntohs(reinterpret_cast<const sockaddr_in*>(&address)->sin_port);
}

Result<std::optional<Stream>> Listener::Accept(const Event& event) {
  for (;;) {
    std::array<pollfd, 2> waits = {{{socket_.get(), POLLIN, 0}, {event.descriptor(), POLLIN, 0}}};
    Poll(waits, Monotonic::time_point::max());
    // Looked at first, so a set event ends the accepting even while clients are queued.
    if (event.is_set()) return std::nullopt;
    sockaddr_storage address = {};
    socklen_t size = sizeof address;
    file::Handle socket(
        accept4(socket_.get(), reinterpret_cast<sockaddr*>(&address), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (socket.get() >= 0) return Stream(std::move(socket), PeerName(address, size), tls_.get());
    const bool exhausted = errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM;
    // The waiting client stays in the queue when descriptors or memory run out, so trying again
    // would spin. Other failures, such as a client that left before accept4, just lead to the next
    // wait.
    if (exhausted) return file::SystemError("accept", "connection");
  }
}

Result<Stream> ConnectTo(const std::string& path) {
  Local local = TRY(Local::Make(path));
  // Needs no wait although the socket is non-blocking: at a path, connect succeeds or fails at
  // once.
  if (connect(local.socket.get(), local.Address(), sizeof local.address) != 0) {
    return file::SystemError("connect", path);
  }
  return Stream(std::move(local.socket), "", nullptr);
}

}  // namespace kesp::http
