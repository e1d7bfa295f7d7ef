// How services of speech fail.
#pragma once

#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/http/message.h"

namespace kesp::voice {

// The payload of a service's refusal.
struct Refused : Error::Detail {
  explicit Refused(int http) : status(http) {}
  int status;
};

// The refusal that an answer is. `service` is "stt" or "tts"; `key` is taken out of what the service says, of which at
// most `length` characters are kept.
Error Refusal(std::string_view service, const http::Response& answer, std::string_view key, size_t length);

// One error for all services that were asked.
Error AllFailed(std::string_view service, std::vector<Error> errors);

// The header that shows who we are; none without a key.
http::Headers Bearer(std::string_view key);

}  // namespace kesp::voice
