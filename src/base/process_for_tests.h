// Another program as a process of its own, which tests start, hang, kill and start again.
#pragma once

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/process.h"
#include "base/temp_folder_for_tests.h"

namespace kesp {

class ProcessForTests final {
 public:
  // The program's path, the words that follow its name, and settings such as "KESP_DATA_DIR=/tmp/data". Nobody else's
  // settings count.
  explicit ProcessForTests(std::string program, std::vector<std::string> arguments = {},
                           std::vector<std::string> settings = {})
      : program_(std::move(program)), arguments_(std::move(arguments)), settings_(std::move(settings)) {
    arguments_.insert(arguments_.begin(), program_);
    settings_.insert(settings_.end(), {"PATH=/usr/bin:/bin", "HOME=" + folder_.path(), "TMPDIR=" + folder_.path()});
  }
  ~ProcessForTests() { End(SIGKILL); }

  ProcessForTests(const ProcessForTests&) = delete;
  ProcessForTests& operator=(const ProcessForTests&) = delete;

  // Waits until it has written `ready` on standard error, and says whether it did. If not, it has ended.
  bool Start(std::string_view ready) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, log_.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    const int error = posix_spawn(&process_, program_.c_str(), &files, nullptr, process::Words(arguments_).data(),
                                  process::Words(settings_).data());
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) std::abort();
    while (!Log().contains(ready)) {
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

  // The process does nothing any more until it gets SIGCONT.
  void Hang() const {
    int status = 0;
    Signal(SIGSTOP);
    if (process_ != 0) ::waitpid(process_, &status, WUNTRACED);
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

  const TempFolder& folder() const { return folder_; }  // its home, and that of temporary files

 private:
  const TempFolder folder_;
  const std::string log_ = folder_.Path("log");
  const std::string program_;
  std::vector<std::string> arguments_;
  std::vector<std::string> settings_;
  pid_t process_ = 0;  // 0 while there is none
  int status_ = 0;
};

}  // namespace kesp
