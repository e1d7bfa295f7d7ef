// Another program that a test talks with, over its standard input and output.
#pragma once

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_for_tests.h"

namespace kesp {

class DialogueForTests final {
 public:
  // The program, found as a shell finds it, with its arguments, and settings such as "KESP_DATA_DIR=/tmp/data". Nobody
  // else's settings count.
  explicit DialogueForTests(std::vector<std::string> command, std::vector<std::string> settings = {}) {
    int ends[2];
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) std::abort();
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO}) {
      posix_spawn_file_actions_adddup2(&files, ends[1], stream);
    }
    settings.emplace_back("PATH=/usr/bin:/bin");
    const int error = ::posix_spawnp(&process_, command[0].c_str(), &files, nullptr, process::Words(command).data(),
                                     process::Words(settings).data());
    posix_spawn_file_actions_destroy(&files);
    ::close(ends[1]);
    stream_.reset(::fdopen(ends[0], "r"));
    if (error != 0 || stream_ == nullptr) std::abort();
  }

  ~DialogueForTests() { End(); }

  DialogueForTests(const DialogueForTests&) = delete;
  DialogueForTests& operator=(const DialogueForTests&) = delete;

  // What it does not read any more is lost.
  void Say(std::string_view text) {
    while (!text.empty()) {
      const ssize_t sent = ::send(::fileno(stream_.get()), text.data(), text.size(), MSG_NOSIGNAL);
      if (sent <= 0) return;
      text.remove_prefix(static_cast<size_t>(sent));
    }
  }

  // The next line without its end; none when there will be no more.
  std::optional<std::string> Hear() {
    char* line = nullptr;
    size_t capacity = 0;
    const ssize_t size = ::getline(&line, &capacity, stream_.get());
    const std::unique_ptr<char, decltype(&std::free)> owner(line, std::free);
    if (size < 0) return std::nullopt;
    return std::string(line, static_cast<size_t>(line[size - 1] == '\n' ? size - 1 : size));
  }

  // Says no more, waits for the program, and gives its exit status: -1 after a signal that ended it.
  int End() {
    stream_.reset();
    if (process_ != 0) ::waitpid(process_, &status_, 0);
    process_ = 0;
    return WIFEXITED(status_) ? WEXITSTATUS(status_) : -1;
  }

 private:
  pid_t process_ = 0;  // 0 once it has ended
  int status_ = 0;
  std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream_{nullptr, std::fclose};
};

}  // namespace kesp
