// `kesp serve` as a process of its own, which tests start, kill and start again.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/http/client.h"
#include "base/process_for_tests.h"
#include "base/text.h"

namespace kesp::app {

// Flags for the devices of the examples, and the token of one of them.
inline const std::vector<std::string> kLocal = {"-insecure-example-tokens", "-addr", "127.0.0.1:0"};
inline constexpr char kBrowser[] = "change-me-token-of-the-browser";

// A sentence, which is answered with one line.
inline http::Request Say(std::string_view text) {
  return {.method = "POST",
          .url = "/v1/input/text",
          .headers = {{"Content-Type", "text/plain"}, {"Accept", "text/plain"}},
          .body = std::string(text)};
}

// The program that tests start lies at the top of the folder in which they were built.
inline std::string Program() {
  const std::filesystem::path tests = std::filesystem::read_symlink("/proc/self/exe");
  return tests.parent_path().parent_path().parent_path() / "kesp";
}

class ServerForTests final {
 public:
  // The words that follow "serve", and settings such as "KESP_DATA_DIR=/tmp/data". Nobody else's settings count.
  explicit ServerForTests(std::vector<std::string> arguments = {}, std::vector<std::string> settings = {})
      : process_(Program(), Behind("serve", std::move(arguments)), std::move(settings)) {}

  // Says whether it serves. If not, it has ended.
  bool Start() { return process_.Start("\"kesp listening\" addr="); }

  void Signal(int signal) const { process_.Signal(signal); }

  // Sends the signal, waits for the process, and gives its exit status: -1 after a signal that ended it.
  int End(int signal) { return process_.End(signal); }

  // What this process has written on standard error.
  std::string Log() const { return process_.Log(); }

  // The address behind `message` in the log, such as "127.0.0.1:40123".
  std::string Address(std::string_view message = "kesp listening") const {
    const std::string log = Log();
    const std::string before = Format("\"{}\" addr=", message);
    const size_t start = log.find(before) + before.size();
    return log.substr(start, log.find(' ', start) - start);
  }

  // What the device with this token is answered.
  http::Response Call(std::string_view token, http::Request request) const {
    request.url = "http://" + Address() + request.url;
    http::Authorize(request, token);
    Result<http::Response> response = client_.Fetch({}, std::move(request));
    return response ? *std::move(response) : http::Response{.status = 0, .body = response.error().text()};
  }

  const std::string& folder() const { return process_.folder().path(); }  // its home, and that of temporary files

 private:
  static std::vector<std::string> Behind(std::string_view first, std::vector<std::string> words) {
    words.insert(words.begin(), std::string(first));
    return words;
  }

  ProcessForTests process_;
  const http::Client client_;
};

}  // namespace kesp::app
