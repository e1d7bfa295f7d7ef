// Google's login service on the loopback for tests, and an account that may log in there.
#pragma once

#include <atomic>
#include <string>
#include <string_view>
#include <utility>

#include "base/file.h"
#include "base/http/service_for_tests.h"
#include "base/http/url.h"
#include "base/json.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "google/account.h"

namespace kesp::google {

// How Google's services refuse a request.
inline http::Response Refuse(int status, std::string_view message) {
  return {.status = status, .body = json::Write(json::Object{{"error", json::Object{{"message", message}}}})};
}

class TestLogin final {
 public:
  TestLogin() {
    for (const char* secret : {"client_id", "client_secret", "refresh_token"}) {
      Write(secret, Format("my {}\n", secret));  // what stands in the file besides a line break
    }
  }

  // An account whose secrets stand in files of these names.
  Account account(std::string base_url = "") const {
    return {.base_url = std::move(base_url),
            .client_id_file = Path("client_id"),
            .client_secret_file = Path("client_secret"),
            .refresh_token_file = Path("refresh_token"),
            .token_url = service_.url() + "/token"};
  }

  http::TestService& service() { return service_; }

  std::string Path(std::string_view name) const { return folder_.Path(name); }
  void Write(std::string_view name, std::string_view content) const { file::Replace(Path(name), content).value(); }

  // Whether the request carries the token that was given last, as long as that counts.
  bool Admits(const http::Request& request) const {
    return counts_ && http::Find(request.headers, "Authorization") == Format("Bearer token-{}", given_.load());
  }

  // The token that was given last counts no more.
  void Expire() { counts_ = false; }

 private:
  http::Response Answer(const http::Request& request) {
    const std::string expected = http::WriteQuery({{"client_id", "my client_id"},
                                                   {"client_secret", "my client_secret"},
                                                   {"grant_type", "refresh_token"},
                                                   {"refresh_token", "my refresh_token"}});
    if (request.method != "POST" || request.url != "/token" || request.body != expected) {
      return {.status = 400, .body = R"({"error":"invalid_grant"})"};
    }
    counts_ = true;
    return {.body = Format(R"({{"access_token":"token-{}","expires_in":3599}})", ++given_)};
  }

  const TempFolder folder_;
  std::atomic<int> given_ = 0;
  std::atomic<bool> counts_ = false;
  http::TestService service_{[this](const http::Request& request) { return Answer(request); }};
};

}  // namespace kesp::google
