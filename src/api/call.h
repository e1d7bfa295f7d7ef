// One call of a device to the API, and how it is answered.
#pragma once

#include <semaphore>
#include <string>
#include <string_view>
#include <utility>

#include "api/components.h"
#include "api/devices.h"
#include "api/request_ids.h"
#include "base/context.h"
#include "base/error.h"
#include "base/http/handler.h"
#include "base/json.h"

namespace kesp::api {

// The payload of an error that the device is told: the answer has this status and says the error's text. Any other
// error is logged, and the device learns no more than that it is ours.
struct Refusal : Error::Detail {
  explicit Refusal(int http) : status(http) {}
  int status;
};

inline Error Refuse(int status, std::string text) { return Error(std::move(text), Refusal(status)); }

// What the calls of one API share.
struct State {
  static constexpr int kRecordings = 4;

  RequestIds ids;
  std::counting_semaphore<kRecordings> recordings{kRecordings};  // places for those that are listened to at once
};

// What a handler works with. The route's token, scope and body limit have been seen to.
struct Call {
  const Context& ctx;  // ends when the device hangs up
  http::Incoming& request;
  http::Reply& reply;
  const Device& device;
  const Components& components;
  State& state;
};

// What goes out as JSON, with the reply's status and headers as they stand then: a handler sets what differs from a
// plain 200, also before it refuses. Null says that it has written the reply itself; once it has sent a piece of that,
// it returns no error any more.
using Answer = Result<json::Value>;

// The whole body. What cannot be read is refused.
Result<std::string> ReadBody(http::Incoming& request);

// The JSON value at the beginning of the body. What is none, or of another form, is refused.
template <json::Record T>
Result<T> ReadJson(http::Incoming& request) {
  const std::string body = TRY(ReadBody(request));
  Result<T> record = json::Read<T>(body, json::Rest::kIgnored);
  if (!record) return Refuse(400, "invalid json");
  return record;
}

// Whether the device wants one line of text in place of JSON.
bool WantsText(const http::Incoming& request);

// The number from 1 to `most` that this parameter of the URL holds; `usual` for anything else.
int NumberOf(const http::Incoming& request, std::string_view parameter, int most, int usual);

// The token in the request's headers; empty without one.
std::string_view BearerToken(const http::Incoming& request);

// For replies that are no handler's.
void SetJson(http::Reply& reply, const json::Value& value);
void SetError(http::Reply& reply, int status, std::string_view text);

// What keeps browsers from misusing a reply.
void AddSecurityHeaders(http::Reply& reply);

}  // namespace kesp::api
