// Answers with a file from the disk, as browsers and players want it.
#pragma once

#include <string>

#include "base/http/handler.h"

namespace kesp::http {

// Sends the file at `path` piece by piece: the whole, the one range that the request asks for, or nothing when the
// client has it already. What stands in the reply's headers is sent with it, the Content-Type for one. After an error,
// when the file cannot be opened, the reply is as it was.
Result<> SendFile(const std::string& path, const Incoming& request, Reply& reply);

}  // namespace kesp::http
