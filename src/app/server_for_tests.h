// `kesp serve` as a process of its own, which tests start, kill and start again.
#pragma once

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/http/client.h"
#include "base/temp_folder_for_tests.h"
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

class ServerForTests final {
 public:
  // The words that follow "serve", and settings such as "KESP_DATA_DIR=/tmp/data". Nobody else's settings count.
  explicit ServerForTests(std::vector<std::string> arguments = {}, std::vector<std::string> settings = {})
      : arguments_(std::move(arguments)), settings_(std::move(settings)) {
    arguments_.insert(arguments_.begin(), {"kesp", "serve"});
    settings_.insert(settings_.end(), {"PATH=/usr/bin:/bin", "HOME=" + folder_.path(), "TMPDIR=" + folder_.path()});
  }
  ~ServerForTests() { End(SIGKILL); }

  ServerForTests(const ServerForTests&) = delete;
  ServerForTests& operator=(const ServerForTests&) = delete;

  // Says whether it serves. If not, it has ended.
  bool Start() {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, log_.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    const int error =
        posix_spawn(&process_, Program().c_str(), &files, nullptr, Words(arguments_).data(), Words(settings_).data());
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) std::abort();
    while (!Log().contains("\"kesp listening\" addr=")) {
      if (::waitpid(process_, &status_, WNOHANG) == process_) {
        process_ = 0;
        return false;
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
  }

  void Signal(int signal) const {
    if (process_ != 0) ::kill(process_, signal);
  }

  // Sends the signal, waits for the process, and gives its exit status: -1 after a signal that ended it.
  int End(int signal) {
    if (process_ != 0) {
      Signal(signal);
      ::waitpid(process_, &status_, 0);
      process_ = 0;
    }
    return WIFEXITED(status_) ? WEXITSTATUS(status_) : -1;
  }

  // What this process has written on standard error.
  std::string Log() const { return file::Read(log_).value_or(""); }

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
    request.headers.push_back({"Authorization", "Bearer " + std::string(token)});
    Result<http::Response> response = client_.Fetch({}, std::move(request));
    return response ? *std::move(response) : http::Response{.status = 0, .body = response.error().text()};
  }

  const std::string& folder() const { return folder_.path(); }  // its home, and that of temporary files

 private:
  // The program lies at the top of the folder in which the tests were built.
  static std::string Program() {
    const std::filesystem::path tests = std::filesystem::read_symlink("/proc/self/exe");
    return tests.parent_path().parent_path().parent_path() / "kesp";
  }

  static std::vector<char*> Words(std::vector<std::string>& texts) {
    std::vector<char*> words;
    for (std::string& text : texts) words.push_back(text.data());
    words.push_back(nullptr);
    return words;
  }

  const TempFolder folder_;
  const std::string log_ = folder_.Path("log");
  std::vector<std::string> arguments_;
  std::vector<std::string> settings_;
  const http::Client client_;
  pid_t process_ = 0;  // 0 while there is none
  int status_ = 0;
};

}  // namespace kesp::app
