// What an HTTP server hands to the code that answers its requests.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/error.h"
#include "base/http/message.h"

namespace kesp::http {

// The payload of a read that went over `body_limit`.
struct BodyTooLarge : Error::Detail {};

// A request on its way through the handlers. Each may change what the next one sees.
struct Incoming {
  virtual ~Incoming() = default;

  // The path, and its parts between the slashes: each is decoded by itself, so that a part can hold a slash.
  std::string Path() const;
  std::vector<std::string> segments;

  // The first parameter of this name in the URL's query; empty when there is none.
  std::string_view Query(std::string_view name) const;

  // What stood in the path for a wildcard of the route's pattern.
  std::string_view Value(std::string_view name) const;

  // The next piece of the body, empty at its end. Nothing is read from the client before somebody asks. Once a read
  // has failed, all further ones fail.
  virtual Result<std::string> Read() { return std::string(); }

  // The whole body.
  Result<std::string> ReadAll();

  // How long the body is by the client's word, as far as `body_limit` allows it; 0 when the client does not say.
  size_t BodyLength() const;

  std::string method;
  std::vector<Parameter> query;
  std::vector<Parameter> values;
  Headers headers;
  std::string peer;              // the client's IP address
  bool secure = false;           // whether it came over TLS
  size_t body_limit = 64 << 10;  // reading more than this fails with BodyTooLarge
};

// The answer. It is sent when the handler returns, as it stands then: untouched, that is an empty 200. The server
// alone tells the length of the body, the date and what concerns the connection: such headers here are dropped.
struct Reply {
  virtual ~Reply() = default;

  // Sends what there is of the answer now; `body` is empty afterwards and takes what follows. Status and headers are
  // final with the first call. An error says that the client takes no more.
  virtual Result<> Flush() { return {}; }

  int status = 200;
  Headers headers;
  std::string body;
  std::optional<uint64_t> length;  // of a body sent in pieces, where it is known before they are
  Headers trailers;                // sent after a body of unknown length
};

// Answers a request, or passes it on: a handler that wraps another looks at the reply when that one has returned.
// The context ends when the client leaves (one that closes only its sending side has left, too), when the time to
// answer is over, and when the server stops for good. Handlers run at once, one for each connection. After an
// exception the client gets a 500, or a broken connection if the answer had begun.
using Handler = Procedure<const Context&, Incoming&, Reply&>;

}  // namespace kesp::http
