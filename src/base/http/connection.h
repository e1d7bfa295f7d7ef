// One connection's talk in HTTP/1. For the server only.
#pragma once

#include "base/http/server.h"

namespace kesp::http {

// Answers the requests of a connection one after the other, until either side ends it or `closing` happens. `ctx`
// ends with the connection.
void Converse(const Context& ctx, Stream& stream, const Handler& handler, const Limits& limits, const Event& closing);

}  // namespace kesp::http
