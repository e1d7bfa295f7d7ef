// Connections as streams of bytes: sockets of the network, through TLS where a certificate is given, and those that
// stand at a path of this machine. Every wait has an end.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/duration.h"
#include "base/error.h"
#include "base/file.h"

struct ssl_ctx_st;
struct ssl_st;

namespace kesp::http {

// What a TLS server shows: PEM files with its chain of certificates and with the private key.
struct Certificate {
  std::string chain;
  std::string key;
};

// Happens once, and ends the waits of all threads that watch for it.
class Event final {
 public:
  Event();

  void Set();

  bool is_set() const { return is_set_; }
  int descriptor() const { return event_.get(); }  // readable once set

 private:
  const file::Handle event_;
  std::atomic<bool> is_set_ = false;
};

// Belongs to one thread, but for Cut; without TLS a second one may read while the first writes.
class Stream final {
 public:
  Stream(file::Handle socket, std::string peer, ssl_ctx_st* tls);

  const std::string& peer() const { return peer_; }  // the other side's IP address; empty at a path
  bool secure() const { return tls_ != nullptr; }
  int descriptor() const { return socket_.get(); }

  // Whether there is something to read, its end included, before `until` passes or `event` happens.
  bool Await(Monotonic::time_point until, const Event& event);

  // Reads what is there, waiting for the first byte; 0 when the other side has ended its stream.
  Result<size_t> Read(std::span<char> into, Monotonic::time_point until);

  Result<> Write(std::string_view data, Monotonic::time_point until);

  // Ends the sending side, and reads until the other side has ended too or `until` has passed: a socket that goes over
  // unread bytes takes back what the other side has not yet read.
  void Close(Monotonic::time_point until);

  // Breaks the connection: everything above fails from now on, and the other side sees that its stream has no end; at a
  // path it sees one. From any thread.
  void Cut();

 private:
  template <class Plain, class Secure>
  Result<size_t> Transfer(short ready, Monotonic::time_point until, Plain plain, Secure secure);

  file::Handle socket_;
  std::string peer_;
  std::unique_ptr<ssl_st, void (*)(ssl_st*)> tls_;
};

class Listener final {
 public:
  // Listens at "host:port"; without a host at every address of the machine, with port 0 at a free one.
  static Result<Listener> Open(const std::string& address, const std::optional<Certificate>& certificate);

  // Listens at a path, where nobody but this user and root can connect. The file of a listener that is gone gives way,
  // that of a running one is an error. One call at a time for each path.
  static Result<Listener> OpenAt(const std::string& path);

  uint16_t port() const;

  // The next connection; none once `event` has happened.
  Result<std::optional<Stream>> Accept(const Event& event);

 private:
  Listener(file::Handle socket, std::shared_ptr<ssl_ctx_st> tls);

  file::Handle socket_;
  std::shared_ptr<ssl_ctx_st> tls_;
};

// Connects to whoever listens at this path.
Result<Stream> ConnectTo(const std::string& path);

}  // namespace kesp::http
