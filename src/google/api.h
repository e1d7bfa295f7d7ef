// Calls to Google's services: token, time limit, attempts and errors are the same for all of them.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/http/client.h"
#include "base/json.h"
#include "google/tokens.h"

namespace kesp::google {

// What an answer of this status means: the kind of the failure, and whether trying again cannot help.
struct Refusal {
  int status;
  std::string_view kind;
  bool final;
};

// All operations may run at once from any thread.
class Api final {
 public:
  struct Options {
    std::string url;                 // what stands in front of all paths
    std::shared_ptr<Tokens> tokens;  // without them every call fails
    std::string service;             // how errors call it: "the calendar"

    // Makes the service's own errors. `status` is that of the answer, 0 without one; where it is one of success, the
    // service has done what was asked and only its answer got lost.
    Error (*failed)(std::string_view kind, std::string_view message, bool final, int status);

    std::vector<Refusal> refusals = {};        // before those that all services share
    Duration limit = std::chrono::seconds(4);  // of each attempt
  };

  struct Call {
    std::string method = "GET";  // is tried up to three times; all others go out once
    std::string path;
    std::vector<http::Parameter> query = {};
    json::Value body = {};  // none is sent when null
    bool answered = true;   // with an object; else any answer will do, and null is given
  };

  explicit Api(Options options);

  // The object that the service answers with. What fails has one of the kinds "auth", "bad_request", "forbidden",
  // "not_found", "rate_limited", "timeout", "unavailable" and those of `refusals`; a call that was cancelled has none.
  Result<json::Value> Ask(const Context& ctx, const Call& call) const;

 private:
  struct Attempt;

  Attempt Try(const Context& ctx, const Call& call) const;
  Attempt Judge(const Result<http::Response>& whole, bool answered) const;
  Error NoToken(const Error& error) const;
  Error NoAnswer(const Error& error, int status = 0) const;
  Error Refused(const http::Response& response) const;

  const Options options_;
  const http::Client http_;
};

}  // namespace kesp::google
