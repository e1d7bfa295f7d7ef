// Keeps clients from trying out tokens.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration.h"
#include "base/http/address.h"
#include "base/http/handler.h"

namespace kesp::api {

// Reads a list such as "10.0.0.1, 192.168.0.0/16".
Result<std::vector<http::Network>> ParseProxies(std::string_view list);

// Stands before everything that is served. An address that got too many refusals (401) within a time is blocked for the
// rest of it, with good tokens, too. All operations may run at once from any thread.
class Limiter final {
 public:
  struct Options {
    std::vector<http::Network> proxies = {};  // those whose X-Forwarded-For is believed
    int most = 10;                            // refusals
    Duration window = std::chrono::seconds(60);
    std::function<Monotonic::time_point()> now = Monotonic::now;
  };

  Limiter(http::Handler served, Options options) : served_(std::move(served)), options_(std::move(options)) {}

  void Serve(const Context& ctx, http::Incoming& request, http::Reply& reply);

 private:
  struct Refusals {
    int count = 0;
    Monotonic::time_point since;  // the first of them
  };

  std::string ClientOf(const http::Incoming& request) const;
  bool IsTrusted(std::string_view address) const;
  Duration BlockOf(const std::string& client);  // how long it lasts; zero when there is none
  void Count(const std::string& client);

  const http::Handler served_;
  const Options options_;

  std::mutex mutex_;  // guards `refusals_`
  std::map<std::string, Refusals> refusals_;
};

}  // namespace kesp::api
